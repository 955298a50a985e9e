import iconv from 'iconv-lite'
import { comFolego } from '#main/base/aos-poucos'
import { codificacaoDe } from '#main/base/codificacao'
import { posicaoDoCabecalho } from './cabecalho'
import { separarColunasFixas } from './colunas-fixas'
import { naHoraDaqui } from './datas'
import { semSobras } from './formatos'
import { type LeituraDaGrade, TETO_COLUNAS_LIDAS, TETO_LINHAS_LIDAS, TETO_TEXTO_DA_CELULA } from './grade'
import { linhaDoSeparador, separadorDoTexto } from './separador'

const BYTES_POR_PEDACO = 32 * 1024
/** Um .xls antigo, ou a página que muito sistema entrega com esse nome. */
const OUTRO_TIPO = /\0|^\s*<(?:!doctype|html|head|meta|style|table|\?xml)/i
const COM_O_NOME_TROCADO =
  'ele é de outro tipo, com o nome trocado (é preciso abrir no Excel e usar "Salvar como", escolhendo .xlsx)'
/** "4.1988000002E10" e "41988000002.0" são um telefone que um programa tomou por uma conta. */
const NUMERO_DE_PROGRAMA = /^-?(?:\d\.\d+E\+?\d+|\d{5,}\.0)$/

/** Depois de uma aspa ainda não se sabe se ela fechou o trecho ou se é a primeira de duas. */
type Lugar = 'fora' | 'entre-aspas' | 'depois-da-aspa'
type Andamento = {
  linhas: string[][]
  truncado: boolean
  separador: string
  linha: string[]
  celula: string
  lugar: Lugar
  /** O número da primeira linha com uma aspa que engoliu células. */
  aspaSolta?: number
}

/** Com `escondeColunas`, uma linha torta recusa o arquivo: o que é de uma coluna escondida cairia em uma visível. */
export async function lerSeparadoPorTexto(bytes: Buffer, escondeColunas: boolean): Promise<LeituraDaGrade> {
  const [comeco = ''] = textoDoArquivo(bytes)
  if (OUTRO_TIPO.test(comeco)) return { ok: false, recusa: COM_O_NOME_TROCADO }
  const andamento: Andamento = {
    linhas: [],
    truncado: false,
    separador: '',
    linha: [],
    celula: '',
    lugar: 'fora',
  }
  const emBranco = await percorrer(bytes, andamento)
  const { linhas, truncado } = andamento
  const torta = escondeColunas ? (andamento.aspaSolta ?? (await acharLinhaTorta(andamento))) : undefined
  if (torta) return { ok: false, recusa: linhaTorta(torta) }
  // Com colunas escondidas, não: a célula que não coubesse na sua cairia em outra.
  const semSeparador = !escondeColunas && linhas.every(({ length }) => length === 1)
  const alinhadas = semSeparador ? await separarColunasFixas(linhas.flat()) : undefined
  if (linhas.length > 0) return { ok: true, linhas: alinhadas ?? linhas, truncado }
  return {
    ok: false,
    recusa: emBranco ? 'o arquivo está vazio' : 'o arquivo não tem nenhuma linha com conteúdo',
  }
}

const linhaTorta = (numero: number): string =>
  `perto da linha ${numero} há uma aspa ou um separador fora do lugar, e assim uma coluna escondida poderia aparecer (é preciso corrigir a linha, ou salvar a planilha como .xlsx)`

/** Responde se o arquivo só tinha espaços. */
async function percorrer(bytes: Buffer, andamento: Andamento): Promise<boolean> {
  let emBranco = true
  for await (const inteiro of comFolego(textoDoArquivo(bytes))) {
    const pedaco = andamento.separador ? inteiro : inteiro.slice(linhaDoSeparador(inteiro).length)
    andamento.separador ||= separadorDoTexto(inteiro)
    emBranco &&= !pedaco.trim()
    for (const trecho of pedaco.split(new RegExp(`(["\r\n${andamento.separador}])`))) {
      if (trecho) andar(andamento, trecho)
      if (andamento.linhas.length < TETO_LINHAS_LIDAS) continue
      andamento.truncado = true
      return false
    }
  }
  if (andamento.lugar === 'entre-aspas') anotarAspaSolta(andamento)
  fecharLinha(andamento)
  return emBranco
}

function* textoDoArquivo(bytes: Buffer): Generator<string> {
  const decodificador = iconv.getDecoder(codificacaoDe(bytes))
  for (let inicio = 0; inicio < bytes.length; inicio += BYTES_POR_PEDACO)
    yield decodificador.write(bytes.subarray(inicio, inicio + BYTES_POR_PEDACO))
}

/** Um trecho é uma aspa, um separador, um fim de linha, ou o texto entre dois deles. */
function andar(andamento: Andamento, trecho: string): void {
  const { lugar, celula, separador } = andamento
  if (lugar === 'entre-aspas') {
    if (trecho === '"') andamento.lugar = 'depois-da-aspa'
    else acrescentar(andamento, trecho)
    return
  }
  if (trecho === '"' && (lugar === 'depois-da-aspa' || !celula)) {
    if (lugar === 'depois-da-aspa') acrescentar(andamento, trecho)
    andamento.lugar = 'entre-aspas'
    return
  }
  andamento.lugar = 'fora'
  if (trecho === separador) fecharCelula(andamento)
  else if (trecho === '\n') fecharLinha(andamento)
  else if (trecho !== '\r') {
    if (lugar === 'depois-da-aspa' && trecho.trim()) anotarAspaSolta(andamento)
    acrescentar(andamento, trecho)
  }
}

/** A que nunca fecha, ou fecha no meio de uma célula, engoliu as que havia pelo caminho. */
function anotarAspaSolta(andamento: Andamento): void {
  if (andamento.celula.includes(andamento.separador)) andamento.aspaSolta ??= andamento.linhas.length + 1
}

function acrescentar(andamento: Andamento, trecho: string): void {
  const cabe = TETO_TEXTO_DA_CELULA - andamento.celula.length
  andamento.celula += trecho.slice(0, cabe)
  if (trecho.length > cabe) andamento.truncado = true
}

function fecharCelula(andamento: Andamento): void {
  const { linha, celula } = andamento
  if (linha.length >= TETO_COLUNAS_LIDAS) andamento.truncado = true
  else linha.push(NUMERO_DE_PROGRAMA.test(celula) ? semSobras(celula) : naHoraDaqui(celula))
  andamento.celula = ''
}

function fecharLinha(andamento: Andamento): void {
  fecharCelula(andamento)
  const { linhas, linha } = andamento
  andamento.linha = []
  if (linha.some((texto) => texto.trim())) linhas.push(linha)
}

/** O número da primeira em que uma célula parece ter saído da coluna dela. */
async function acharLinhaTorta({ linhas, separador }: Andamento): Promise<number | undefined> {
  const cabecalho = posicaoDoCabecalho(linhas)
  const largura = linhas[Math.max(0, cabecalho)]?.length ?? 0
  for await (const [posicao, linha] of comFolego(linhas.entries()))
    if (posicao > cabecalho && saiuDasColunas(linha, largura, separador)) return posicao + 1
  return undefined
}

/** Duas aspas soltas fazem um par, e aí só a forma da linha as denuncia. */
function saiuDasColunas(linha: string[], largura: number, separador: string): boolean {
  const engoliu = (celula: string) =>
    linha.length < largura || (celula.includes('\n') && celula.split(separador, largura).length === largura)
  return linha.some((celula, coluna) =>
    coluna >= largura ? celula.trim() !== '' : celula.includes(separador) && engoliu(celula),
  )
}
