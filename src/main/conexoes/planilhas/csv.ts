import iconv from 'iconv-lite'
import { novoFolego } from '#main/base/aos-poucos'
import { codificacaoDe } from '#main/base/codificacao'
import {
  type Grade,
  type LeituraDaGrade,
  TETO_CELULAS_LIDAS,
  TETO_LINHAS_LIDAS,
  TETO_TEXTO_DA_CELULA,
  temConteudo,
} from './grade'

const BYTES_POR_PEDACO = 32 * 1024
const AMOSTRA_DO_SEPARADOR = 8_000
/** A linha com que o Excel e outros programas dizem o separador; ela não é a dos nomes das colunas. */
const SEPARADOR_DITO = /^"?sep=([;,\t|])"?(?:\r?\n|$)/i
/** Na ordem em que vencem um empate. */
const SEPARADORES = [';', '\t', ',']

/** Depois de uma aspa ainda não se sabe se ela fechou o trecho ou se é a primeira de duas. */
type Lugar = 'fora' | 'entre-aspas' | 'depois-da-aspa'
type Andamento = Grade & {
  separador: string
  linha: string[]
  celula: string
  lugar: Lugar
  /** O número da primeira linha em que uma célula parece ter saído da coluna dela. */
  torta?: number
}

/** Com `escondeColunas`, uma linha torta recusa o arquivo: o que é de uma coluna escondida cairia em uma visível. */
export async function lerSeparadoPorTexto(bytes: Buffer, escondeColunas: boolean): Promise<LeituraDaGrade> {
  const andamento: Andamento = {
    linhas: [],
    truncado: false,
    separador: '',
    linha: [],
    celula: '',
    lugar: 'fora',
  }
  const emBranco = await percorrer(bytes, andamento)
  const { linhas, truncado, torta } = andamento
  if (escondeColunas && torta) return { ok: false, recusa: linhaTorta(torta) }
  if (linhas.length > 0) return { ok: true, linhas, truncado }
  return {
    ok: false,
    recusa: emBranco ? 'o arquivo está vazio' : 'o arquivo não tem nenhuma linha com conteúdo',
  }
}

const linhaTorta = (numero: number): string =>
  `perto da linha ${numero} há uma aspa ou um separador fora do lugar, e assim uma coluna escondida poderia aparecer (é preciso corrigir a linha, ou salvar a planilha como .xlsx)`

/** Responde se o arquivo só tinha espaços. */
async function percorrer(bytes: Buffer, andamento: Andamento): Promise<boolean> {
  const folego = novoFolego()
  let emBranco = true
  for (const inteiro of textoDoArquivo(bytes)) {
    const [linhaDoSeparador = ''] = (!andamento.separador && SEPARADOR_DITO.exec(inteiro)) || []
    const pedaco = inteiro.slice(linhaDoSeparador.length)
    andamento.separador ||= separadorDoTexto(inteiro)
    emBranco &&= !pedaco.trim()
    for (const trecho of pedaco.split(new RegExp(`(["\r\n${andamento.separador}])`))) {
      if (trecho) andar(andamento, trecho)
      if (andamento.linhas.length < TETO_LINHAS_LIDAS) continue
      andamento.truncado = true
      return false
    }
    if (folego.acabou()) await folego.tomar()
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

export const separadorDoTexto = (texto: string): string =>
  SEPARADOR_DITO.exec(texto)?.[1] ?? descobrirSeparador(texto)

function descobrirSeparador(texto: string): string {
  const [primeiraLinha = ''] = /[^\r\n].*/.exec(texto.slice(0, AMOSTRA_DO_SEPARADOR)) ?? []
  const foraDasAspas = primeiraLinha.replace(/"[^"]*"?/g, '')
  const vezes = SEPARADORES.map((separador) => foraDasAspas.split(separador).length - 1)
  const maior = Math.max(...vezes)
  return (maior > 0 && SEPARADORES[vezes.indexOf(maior)]) || ','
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
  if (andamento.celula.includes(andamento.separador)) andamento.torta ??= andamento.linhas.length + 1
}

function acrescentar(andamento: Andamento, trecho: string): void {
  const cabe = TETO_TEXTO_DA_CELULA - andamento.celula.length
  andamento.celula += trecho.slice(0, cabe)
  if (trecho.length > cabe) andamento.truncado = true
}

function fecharCelula(andamento: Andamento): void {
  if (andamento.linha.length < TETO_CELULAS_LIDAS) andamento.linha.push(andamento.celula)
  else andamento.truncado = true
  andamento.celula = ''
}

function fecharLinha(andamento: Andamento): void {
  fecharCelula(andamento)
  const { linhas, linha, separador } = andamento
  andamento.linha = []
  if (!temConteudo(linha)) return
  linhas.push(linha)
  if (saiuDasColunas(linha, linhas[0]?.length ?? 0, separador)) andamento.torta ??= linhas.length
}

/** Duas aspas soltas fazem um par, e aí só a forma da linha as denuncia. */
function saiuDasColunas(linha: string[], largura: number, separador: string): boolean {
  const engoliu = (celula: string) =>
    linha.length < largura || (celula.includes('\n') && celula.split(separador, largura).length === largura)
  return linha.some((celula, coluna) =>
    coluna >= largura ? celula.trim() !== '' : celula.includes(separador) && engoliu(celula),
  )
}
