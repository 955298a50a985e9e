import type { FileReadOutput } from '@anthropic-ai/claude-agent-sdk/sdk-tools'
import iconv from 'iconv-lite'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'

/** O Excel salva o CSV comum em windows-1252, e o agente só lê UTF-8: "Preço" chegaria a ela como "Pre�o". */
const CODIFICACOES = new Map([
  ['not_utf8', 'windows-1252'],
  ['utf16be', 'utf-16be'],
])
/** Nos maiores o agente não confere o texto. */
const TETO = 10 * 1_024 * 1_024

/** A resposta da leitura, com as mesmas linhas escritas como estão no arquivo, que não muda. */
export async function comOTextoDoArquivo(resposta: unknown): Promise<unknown> {
  const lido = resposta as FileReadOutput
  if (lido.type !== 'text') return lido
  const { notText, ...file } = lido.file
  const codificacao = CODIFICACOES.get(notText ?? '')
  if (!codificacao || (notText === 'not_utf8' && soUmPedacoEstragado(file.content))) return lido
  const bytes = await lerArquivoAteOTeto(file.filePath, TETO)
  if (!bytes.ok) return lido
  const linhas = iconv.decode(bytes.valor, codificacao).split(/\r?\n/)
  const content = linhas.slice(file.startLine - 1, file.startLine - 1 + file.numLines).join('\n')
  return { ...lido, file: { ...file, content } }
}

/** O UTF-8 cortado no meio de uma letra ainda tem as outras. */
function soUmPedacoEstragado(texto: string): boolean {
  const quantas = (letras: RegExp) => texto.match(letras)?.length ?? 0
  return quantas(/[\u0080-\uFFFC]/g) > quantas(/\uFFFD/g)
}
