import type {
  FileEditOutput,
  FileReadOutput,
  FileWriteOutput,
} from '@anthropic-ai/claude-agent-sdk/sdk-tools'
import { abreComoPlanilha } from '#main/agents/guarda/formulas'
import { substituir } from '#main/agents/kit/documentos/entrega'
import { escrever, lerEscrita, precisaDaMarca, textoDosBytes } from '#main/base/codificacao'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import { aspasComoAntes } from '#main/conexoes/planilhas/aspas'

/** O Excel salva o CSV comum em windows-1252, e o agente só lê UTF-8: "Preço" chegaria a ela como "Pre�o". */
const OUTRAS_CODIFICACOES = new Set(['not_utf8', 'utf16be'])
/** Nos maiores o agente não confere o texto. */
const TETO = 10 * 1_024 * 1_024

/** A resposta da leitura, com as mesmas linhas escritas como estão no arquivo, que não muda. */
export async function comOTextoDoArquivo(resposta: unknown): Promise<unknown> {
  const lido = resposta as FileReadOutput
  if (lido.type !== 'text') return lido
  const { notText, ...file } = lido.file
  if (!OUTRAS_CODIFICACOES.has(notText ?? '')) return lido
  const bytes = await lerArquivoAteOTeto(file.filePath, TETO)
  if (!bytes.ok) return lido
  const linhas = textoDosBytes(bytes.valor).split(/\r?\n/)
  const content = linhas.slice(file.startLine - 1, file.startLine - 1 + file.numLines).join('\n')
  return { ...lido, file: { ...file, content } }
}

/** O que o agente acabou de gravar: ele não fecha as aspas, nem põe a marca sem a qual o Excel estraga os acentos. */
export async function arrumarParaOExcel(resposta: unknown): Promise<void> {
  const { filePath, originalFile } = resposta as FileEditOutput | FileWriteOutput
  if (!abreComoPlanilha(filePath)) return
  const bytes = await lerArquivoAteOTeto(filePath, TETO)
  const escrita = bytes.ok ? lerEscrita(bytes.valor) : undefined
  if (!escrita) return
  const antes = originalFile ?? ''
  const texto = aspasComoAntes(antes, escrita.texto)
  const comMarca = escrita.comMarca || precisaDaMarca(filePath, antes, texto)
  if (texto !== escrita.texto || comMarca !== escrita.comMarca)
    await substituir(filePath, escrever(texto, { ...escrita, comMarca }))
}
