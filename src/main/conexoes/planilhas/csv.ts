import { isUtf8 } from 'node:buffer'
import iconv from 'iconv-lite'
import { novoFolego } from '#main/base/aos-poucos'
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
/** Na ordem em que vencem um empate. */
const SEPARADORES = [';', '\t', ',']

/** Depois de uma aspa ainda não se sabe se ela fechou o trecho ou se é a primeira de duas. */
type Lugar = 'fora' | 'entre-aspas' | 'depois-da-aspa'
type Andamento = Grade & { linha: string[]; celula: string; lugar: Lugar }

export async function lerSeparadoPorTexto(bytes: Buffer): Promise<LeituraDaGrade> {
  const andamento: Andamento = { linhas: [], truncado: false, linha: [], celula: '', lugar: 'fora' }
  const folego = novoFolego()
  let separador = ''
  let emBranco = true

  for (const pedaco of textoDoArquivo(bytes)) {
    separador ||= descobrirSeparador(pedaco)
    emBranco &&= !pedaco.trim()
    for (const trecho of pedaco.split(new RegExp(`(["\r\n${separador}])`))) {
      if (trecho) andar(andamento, trecho, separador)
      if (andamento.linhas.length === TETO_LINHAS_LIDAS)
        return { ok: true, linhas: andamento.linhas, truncado: true }
    }
    if (folego.acabou()) await folego.tomar()
  }
  fecharLinha(andamento)

  const { linhas, truncado } = andamento
  if (linhas.length > 0) return { ok: true, linhas, truncado }
  return {
    ok: false,
    recusa: emBranco ? 'o arquivo está vazio' : 'o arquivo não tem nenhuma linha com conteúdo',
  }
}

function* textoDoArquivo(bytes: Buffer): Generator<string> {
  const decodificador = iconv.getDecoder(codificacaoDe(bytes))
  for (let inicio = 0; inicio < bytes.length; inicio += BYTES_POR_PEDACO)
    yield decodificador.write(bytes.subarray(inicio, inicio + BYTES_POR_PEDACO))
}

/** O Excel salva o "Texto Unicode" em UTF-16, e o CSV comum em windows-1252. */
function codificacaoDe(bytes: Buffer) {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  return isUtf8(bytes) ? 'utf-8' : 'windows-1252'
}

function descobrirSeparador(texto: string): string {
  const [primeiraLinha = ''] = /[^\r\n].*/.exec(texto.slice(0, AMOSTRA_DO_SEPARADOR)) ?? []
  const foraDasAspas = primeiraLinha.replace(/"[^"]*"?/g, '')
  const vezes = SEPARADORES.map((separador) => foraDasAspas.split(separador).length - 1)
  const maior = Math.max(...vezes)
  return (maior > 0 && SEPARADORES[vezes.indexOf(maior)]) || ','
}

/** Um trecho é uma aspa, um separador, um fim de linha, ou o texto entre dois deles. */
function andar(andamento: Andamento, trecho: string, separador: string): void {
  const { lugar, celula } = andamento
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
  else if (trecho !== '\r') acrescentar(andamento, trecho)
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
  if (temConteudo(andamento.linha)) andamento.linhas.push(andamento.linha)
  andamento.linha = []
}
