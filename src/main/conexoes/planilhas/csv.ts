import iconv from 'iconv-lite'
import { novoFolego } from '#main/base/aos-poucos'
import { codificacaoDe } from '#main/base/codificacao'
import { posicaoDoCabecalho } from './cabecalho'
import { naHoraDaqui } from './datas'
import { semSobras } from './formatos'
import { type LeituraDaGrade, TETO_COLUNAS_LIDAS, TETO_LINHAS_LIDAS, TETO_TEXTO_DA_CELULA } from './grade'
import { linhaDoSeparador, separadorDoTexto } from './separador'

const BYTES_POR_PEDACO = 32 * 1024
/** Com as aspas, dobradas. */
const MAIOR_CELULA = 2 * TETO_TEXTO_DA_CELULA
/** Um .xls antigo, ou a página que muito sistema entrega com esse nome. */
const OUTRO_TIPO = /\0|^\s*<(?:!doctype|html|head|meta|style|table|\?xml)/i
const COM_O_NOME_TROCADO =
  'ele é de outro tipo, com o nome trocado (é preciso abrir no Excel e usar "Salvar como", escolhendo .xlsx)'
/** "4.1988000002E10" e "41988000002.0" são um telefone que um programa tomou por uma conta. */
const NUMERO_DE_PROGRAMA = /^-?(?:\d\.\d+E\+?\d+|\d{5,}\.0)$/

type Lidas = { linhas: string[][]; truncado: boolean }

/**
 * Com `escondeColunas`, um separador dentro de uma célula recusa o arquivo: pode ser uma aspa solta, e o que é de uma
 * coluna escondida cairia em uma visível.
 */
export async function lerSeparadoPorTexto(bytes: Buffer, escondeColunas: boolean): Promise<LeituraDaGrade> {
  const pedacos = textoDoArquivo(bytes)
  const comeco: string = pedacos.next().value ?? ''
  if (OUTRO_TIPO.test(comeco)) return { ok: false, recusa: COM_O_NOME_TROCADO }
  const separador = separadorDoTexto(comeco)
  const { linhas, truncado } = await separar(
    comeco.slice(linhaDoSeparador(comeco).length),
    pedacos,
    separador,
  )
  if (linhas.length === 0) {
    const vazio = comeco.trim() === ''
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

async function separar(comeco: string, resto: Generator<string>, separador: string): Promise<Lidas> {
  const lidas: Lidas = { linhas: [], truncado: false }
  const fimDaCelula = new RegExp(`[\\n${separador}]`, 'g')
  const folego = novoFolego()
  let linha: string[] = []
  let texto = comeco
  let inicio = 0
  for (;;) {
    // A célula seguinte cabe inteira no que já se leu: o arquivo todo em um texto só pararia o aplicativo.
    while (texto.length - inicio < MAIOR_CELULA) {
      const { value: pedaco, done } = resto.next()
      if (done) break
      texto = texto.slice(inicio) + pedaco
      inicio = 0
    }
    if (inicio > texto.length) return lidas
    const { entreAspas, depois } = lerEntreAspas(texto, inicio)
    fimDaCelula.lastIndex = depois
    const fim = fimDaCelula.exec(texto)?.index ?? texto.length
    inicio = fim + 1
    const celula = entreAspas + texto.slice(depois, fim).replaceAll('\r', '')
    lidas.truncado ||= linha.length === TETO_COLUNAS_LIDAS || celula.length > TETO_TEXTO_DA_CELULA
    if (linha.length < TETO_COLUNAS_LIDAS) linha.push(arrumar(celula.slice(0, TETO_TEXTO_DA_CELULA)))
    if (folego.acabou()) await folego.tomar()
    if (texto[fim] === separador) continue

    if (linha.some((uma) => uma.trim())) lidas.linhas.push(linha)
    linha = []
    if (lidas.linhas.length === TETO_LINHAS_LIDAS) return { ...lidas, truncado: true }
  }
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
