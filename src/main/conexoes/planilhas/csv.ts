import iconv from 'iconv-lite'
import { comFolego, novoFolego } from '#main/base/aos-poucos'
import { codificacaoDe } from '#main/base/codificacao'
import { posicaoDoCabecalho } from './cabecalho'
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

type Lidas = { linhas: string[][]; truncado: boolean }

/** Com `escondeColunas`, um separador dentro de uma célula recusa o arquivo: pode ser uma aspa solta, e o que é de uma
 * coluna escondida cairia em uma visível. */
export async function lerSeparadoPorTexto(bytes: Buffer, escondeColunas: boolean): Promise<LeituraDaGrade> {
  let inteiro = ''
  for await (const pedaco of comFolego(textoDoArquivo(bytes))) inteiro += pedaco
  if (OUTRO_TIPO.test(inteiro.slice(0, BYTES_POR_PEDACO))) return { ok: false, recusa: COM_O_NOME_TROCADO }
  const separador = separadorDoTexto(inteiro)
  const { linhas, truncado } = await separar(inteiro.slice(linhaDoSeparador(inteiro).length), separador)
  if (linhas.length === 0) {
    const vazio = inteiro.trim() === ''
    return {
      ok: false,
      recusa: vazio ? 'o arquivo está vazio' : 'o arquivo não tem nenhuma linha com conteúdo',
    }
  }
  const largura = linhas[Math.max(0, posicaoDoCabecalho(linhas))]?.length
  const torta = (linha: string[]) =>
    linha.slice(largura).some((celula) => celula.trim()) || linha.some((celula) => celula.includes(separador))
  if (escondeColunas && linhas.some(torta))
    return { ok: false, recusa: linhaTorta(linhas.findIndex(torta) + 1) }
  return { ok: true, linhas, truncado }
}

const linhaTorta = (numero: number): string =>
  `perto da linha ${numero} há uma aspa ou um separador fora do lugar, e assim uma coluna escondida poderia aparecer (é preciso corrigir a linha, ou salvar a planilha como .xlsx)`

function* textoDoArquivo(bytes: Buffer): Generator<string> {
  const decodificador = iconv.getDecoder(codificacaoDe(bytes))
  for (let inicio = 0; inicio < bytes.length; inicio += BYTES_POR_PEDACO)
    yield decodificador.write(bytes.subarray(inicio, inicio + BYTES_POR_PEDACO))
}

async function separar(texto: string, separador: string): Promise<Lidas> {
  const lidas: Lidas = { linhas: [], truncado: false }
  const fimDaCelula = new RegExp(`[\\n${separador}]`, 'g')
  const folego = novoFolego()
  let linha: string[] = []
  let inicio = 0
  while (inicio <= texto.length) {
    const { entreAspas, depois } = lerEntreAspas(texto, inicio)
    fimDaCelula.lastIndex = depois
    const fim = fimDaCelula.exec(texto)?.index ?? texto.length
    inicio = fim + 1
    const resto = texto.slice(depois, fim).replaceAll('\r', '')
    const celula = entreAspas + resto
    lidas.truncado ||= linha.length === TETO_COLUNAS_LIDAS || celula.length > TETO_TEXTO_DA_CELULA
    if (linha.length < TETO_COLUNAS_LIDAS) linha.push(arrumar(celula.slice(0, TETO_TEXTO_DA_CELULA)))
    if (folego.acabou()) await folego.tomar()
    if (texto[fim] === separador) continue

    if (linha.some((uma) => uma.trim())) lidas.linhas.push(linha)
    linha = []
    if (lidas.linhas.length === TETO_LINHAS_LIDAS) return { ...lidas, truncado: true }
  }
  return lidas
}

/** Só no começo de uma célula uma aspa abre um trecho; duas seguidas, dentro dele, são uma. */
function lerEntreAspas(texto: string, inicio: number): { entreAspas: string; depois: number } {
  const partes: string[] = []
  let depois = inicio
  while (texto[depois] === '"') {
    const fecha = texto.indexOf('"', depois + 1)
    partes.push(texto.slice(depois + 1, fecha < 0 ? undefined : fecha))
    depois = fecha < 0 ? texto.length + 1 : fecha + 1
  }
  return { entreAspas: partes.join('"'), depois }
}

const arrumar = (celula: string): string =>
  NUMERO_DE_PROGRAMA.test(celula) ? semSobras(celula) : naHoraDaqui(celula)
