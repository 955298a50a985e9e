import { isUtf8 } from 'node:buffer'
import iconv from 'iconv-lite'

/** As de um byte por letra, na ordem em que vencem um empate: a do Excel, as do DOS e a dos Macs antigos. */
const DE_UM_BYTE = ['windows-1252', 'cp850', 'cp860', 'macroman'] as const
type Codificacao = 'utf-8' | 'utf-16le' | 'utf-16be' | (typeof DE_UM_BYTE)[number]

/** Como um arquivo guarda o texto dele. */
export type Escrita = { codificacao: Codificacao; comMarca: boolean }

const MARCA = '\uFEFF'

const AMOSTRA = 2 ** 20
/** Uma letra comum, ou duas, e o que vem colado a elas. */
const COM_ACENTO = /[a-z]{1,2}[\x80-\xff]+/gi
/** O que não fica no meio nem no fim de uma palavra em português, nem é de outra caixa que a dela. */
const FORA_DO_LUGAR = /[^\0-\x7fáàâãéêíóôõúüçñÁÀÂÃÉÊÍÓÔÕÚÜÇÑªº°²³®™’”…–—\xa0]|[a-z][À-Ý]|[A-Z]{2}[à-ý]/g

/** O Excel salva o "Texto Unicode" em UTF-16, e o CSV comum em windows-1252; muito sistema antigo, como no DOS. */
export function codificacaoDe(bytes: Buffer): Codificacao {
  const comeco = bytes.toString('latin1', 0, 4)
  if (/^(?:\xff\xfe|[^\0]\0[^\0]\0)/.test(comeco)) return 'utf-16le'
  if (/^(?:\xfe\xff|\0[^\0]\0[^\0])/.test(comeco)) return 'utf-16be'
  const amostra = bytes.subarray(0, AMOSTRA)
  if (isUtf8(bytes) || soUmPedacoEstragado(amostra.toString())) return 'utf-8'
  const acentos = Buffer.from(amostra.toString('latin1').match(COM_ACENTO)?.join(' ') ?? '', 'latin1')
  const erros = (codificacao: Codificacao) =>
    iconv.decode(acentos, codificacao).match(FORA_DO_LUGAR)?.length ?? 0
  return DE_UM_BYTE.reduce((melhor, outra) => (erros(outra) < erros(melhor) ? outra : melhor))
}

export const textoDosBytes = (bytes: Buffer): string => iconv.decode(bytes, codificacaoDe(bytes))

/** Sem resposta quando gravá-lo de novo mudaria o que já está lá: é um binário, ou um UTF-8 estragado. */
export function lerEscrita(bytes: Buffer): (Escrita & { texto: string }) | undefined {
  const codificacao = codificacaoDe(bytes)
  const comMarca = iconv.decode(bytes, codificacao, { stripBOM: false }).startsWith(MARCA)
  const texto = iconv.decode(bytes, codificacao)
  const deVolta = escrever(texto, { codificacao, comMarca })
  return !texto.includes('\0') && deVolta.equals(bytes) ? { codificacao, comMarca, texto } : undefined
}

export const escrever = (texto: string, { codificacao, comMarca }: Escrita): Buffer =>
  iconv.encode(texto, codificacao, { addBOM: comMarca })

/** As letras que virariam "?". */
export const letrasQueFaltam = (texto: string, { codificacao }: Escrita): string[] =>
  [...new Set(texto)].filter((letra) => iconv.decode(iconv.encode(letra, codificacao), codificacao) !== letra)

/** Lido como UTF-8: o que foi cortado no meio de uma letra ainda tem as outras. */
function soUmPedacoEstragado(texto: string): boolean {
  const quantas = (letras: RegExp) => texto.match(letras)?.length ?? 0
  return quantas(/[\u0080-\uFFFC]/g) > quantas(/\uFFFD/g)
}

/**
 * Sem a marca, o Excel lê o UTF-8 como o texto comum dele, e "São" vira "SÃ£o". Só para os primeiros acentos do
 * arquivo: o que já os tinha sem ela pode servir a outro programa.
 */
export const precisaDaMarca = (arquivo: string, antes: string, depois: string): boolean =>
  /\.csv$/i.test(arquivo) && !foraDoAscii(antes) && foraDoAscii(depois)

const foraDoAscii = (texto: string): boolean => /[^\0-\x7f]/.test(texto)
