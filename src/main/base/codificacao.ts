import { isUtf8 } from 'node:buffer'
import iconv from 'iconv-lite'

type Codificacao = 'utf-8' | 'utf-16le' | 'utf-16be' | 'windows-1252'

/** Como um arquivo guarda o texto dele. */
export type Escrita = { codificacao: Codificacao; comMarca: boolean }

const MARCA = '\uFEFF'

/** O Excel salva o "Texto Unicode" em UTF-16, e o CSV comum em windows-1252. */
export function codificacaoDe(bytes: Buffer): Codificacao {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be'
  return isUtf8(bytes) ? 'utf-8' : 'windows-1252'
}

export const textoDosBytes = (bytes: Buffer): string => iconv.decode(bytes, codificacaoDe(bytes))

/** Sem resposta quando gravá-lo de novo mudaria o que já está lá: é um binário, ou um UTF-8 estragado. */
export function lerEscrita(bytes: Buffer): (Escrita & { texto: string }) | undefined {
  const codificacao = codificacaoDe(bytes)
  if (codificacao === 'windows-1252' && soUmPedacoEstragado(bytes.toString())) return undefined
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
export function soUmPedacoEstragado(texto: string): boolean {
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
