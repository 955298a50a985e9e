/*
 * Turns the bytes of a delimited text file into rows of cells, or into a refusal with its reason.
 * The order is fixed: the bytes are decoded first, the text is checked for another file type, the
 * separator is chosen from the whole text, and only then are cells cut and cleaned. The long loops
 * pause now and then, so other work can run between chunks and cells.
 */
import iconv from 'iconv-lite'
import { novoFolego } from '#main/base/aos-poucos'
import { codificacaoDe } from '#main/base/codificacao'
import { posicaoDoCabecalho } from './cabecalho'
import { naHoraDaqui } from './datas'
import { semSobras } from './formatos'
import {
  type LeituraDaGrade,
  recusar,
  TETO_COLUNAS_LIDAS,
  TETO_LINHAS_LIDAS,
  TETO_TEXTO_DA_CELULA,
} from './grade'
import { linhaDoSeparador, separadorDoTexto } from './separador'

/**
 * Also the number of characters in which OUTRO_TIPO is looked for; a NUL further on goes
 * unnoticed.
 */
const BYTES_POR_PEDACO = 32 * 1024
/** Um .xls antigo, ou a página que muito sistema entrega com esse nome. */
const OUTRO_TIPO = /\0|^\s*<(?:!doctype|html|head|meta|style|table|\?xml)/i
const COM_O_NOME_TROCADO =
  'ele é de outro tipo, com o nome trocado (é preciso abrir no Excel e usar "Salvar como", escolhendo .xlsx)'
const LETRAS_PERDIDAS =
  'Há letras que se perderam neste arquivo, e no lugar delas está um "\uFFFD": um nome com acento pode estar nele sem ser achado'
/** "4.1988000002E10" e "41988000002.0" são um telefone que um programa tomou por uma conta. */
const NUMERO_DE_PROGRAMA = /^-?(?:\d\.\d+E\+?\d+|\d{5,}\.0)$/

/**
 * Com `escondeColunas`, um separador dentro de uma célula recusa o arquivo: pode ser uma aspa solta, e o que é de uma
 * coluna escondida cairia em uma visível.
 */
export async function lerSeparadoPorTexto(bytes: Buffer, escondeColunas: boolean): Promise<LeituraDaGrade> {
  const texto = await textoDoArquivo(bytes)
  if (OUTRO_TIPO.test(texto.slice(0, BYTES_POR_PEDACO))) return recusar(COM_O_NOME_TROCADO)
  const separador = separadorDoTexto(texto)
  const { linhas, truncado } = await separar(texto, separador)
  if (linhas.length === 0)
    return recusar(texto.trim() ? 'o arquivo não tem nenhuma linha com conteúdo' : 'o arquivo está vazio')
  // Without a header position, the first row gives the width; there is one, since an empty list
  // was refused above.
  const largura = linhas[Math.max(0, posicaoDoCabecalho(linhas))]?.length
  // Under the header "a;b", the row "x;y;z" is crooked because of "z", while "x;y;" is not, since
  // its third cell is blank.
  const torta = (linha: string[]) =>
    linha.slice(largura).some((celula) => celula.trim()) || linha.some((celula) => celula.includes(separador))
  // Counts kept rows from 1; dropped blank rows and breaks inside quotes move it away from the
  // line in the file.
  if (escondeColunas && linhas.some(torta)) return recusar(linhaTorta(linhas.findIndex(torta) + 1))
  return { ok: true, linhas, truncado, ressalva: texto.includes('\uFFFD') ? LETRAS_PERDIDAS : undefined }
}

const linhaTorta = (numero: number): string =>
  `perto da linha ${numero} há uma aspa ou um separador fora do lugar, e assim uma coluna escondida poderia aparecer (é preciso corrigir a linha, ou salvar a planilha como .xlsx)`

/** Aos pedaços: o arquivo todo de uma vez pararia o aplicativo. */
async function textoDoArquivo(bytes: Buffer): Promise<string> {
  // One decoder for all chunks: it holds the bytes of a letter cut at the end of one until the
  // next arrives.
  const decodificador = iconv.getDecoder(codificacaoDe(bytes))
  const folego = novoFolego()
  let texto = ''
  for (let inicio = 0; inicio < bytes.length; inicio += BYTES_POR_PEDACO) {
    texto += decodificador.write(bytes.subarray(inicio, inicio + BYTES_POR_PEDACO))
    if (folego.acabou()) await folego.tomar()
  }
  return texto
}

async function separar(texto: string, separador: string) {
  const lidas = { linhas: [] as string[][], truncado: false }
  const fimDaCelula = new RegExp(`[\\n${separador}]`, 'g')
  const folego = novoFolego()
  let linha: string[] = []
  let inicio = linhaDoSeparador(texto).length
  // With "<=", a text that ends in a separator still gets its last empty cell: "c;d;" gives three.
  while (inicio <= texto.length) {
    const { entreAspas, depois } = lerEntreAspas(texto, inicio)
    fimDaCelula.lastIndex = depois
    const fim = fimDaCelula.exec(texto)?.index ?? texto.length
    inicio = fim + 1
    const celula = entreAspas + texto.slice(depois, fim).replaceAll('\r', '')
    // Must come before the push: afterwards, a row with exactly the ceiling would count as cut.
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
  // In "a""b" within quotes, the first stretch closes at the doubled quote and the next opens
  // there; joining "a" and "b" puts one quote back.
  while (texto[depois] === '"') {
    const fecha = texto.indexOf('"', depois + 1)
    partes.push(texto.slice(depois + 1, fecha < 0 ? undefined : fecha))
    // Past the end when the quote never closes, so the search for the cell's end finds nothing and
    // the row ends with the text.
    depois = fecha < 0 ? texto.length + 1 : fecha + 1
  }
  return { entreAspas: partes.join('"'), depois }
}

const arrumar = (celula: string): string =>
  NUMERO_DE_PROGRAMA.test(celula) ? semSobras(celula) : naHoraDaqui(celula)
