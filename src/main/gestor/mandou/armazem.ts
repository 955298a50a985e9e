import { createHash } from 'node:crypto'
import type { Dirent } from 'node:fs'
import { join } from 'node:path'
import { aosPoucos } from '#main/base/aos-poucos'
import { mensagemDoErro } from '#main/base/erros'
import { acrescentarLinha, registroDaLinha } from '#main/base/linhas-json'
import { Raia } from '#main/base/raia'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { chaveTexto, dentroDe } from '#main/caminhos/caminhos'
import { pastaDoGestor } from '#main/conta/conta'
import { gravarInteiro, lerTexto, mudar, remover } from './disco'
import type { DocumentoDoGestor, TranscricaoDoGestor } from './itens'
import { documentoDe, transcricaoDe } from './registros'

/** A pasta de uma conta e o que já se leu dela. Depois de uma falha, quem sabe o que ficou é o disco. */
export type Armazem = {
  pasta: string
  proximo?: number
  documentos?: DocumentoDoGestor[] | undefined
  /** Pelo nome da pasta de cada Obrela. */
  transcricoes: Map<string, TranscricaoDoGestor[]>
}

type Operacao<T> = (armazem: Armazem) => Promise<T>

export const ARQUIVOS = 'arquivos'
export const CONTADOR = 'contador.json'
export const TRANSCRICOES = 'transcricoes.jsonl'
export const INDICE = 'arquivos.jsonl'
const ID_QUE_SERVE_DE_PASTA = /^[a-z0-9][a-z0-9_-]{0,39}$/

const raia = new Raia(Number.POSITIVE_INFINITY)
let aberto: Armazem | undefined

/** Uma operação por vez, leituras também. Nunca rejeita. */
export function emSerie<T>(seFalhar: T, operar: Operacao<T>): Promise<T> {
  return raia.entrar(async () => {
    try {
      const pasta = pastaDoGestor()
      if (aberto?.pasta !== pasta) aberto = { pasta, transcricoes: new Map() }
      return await operar(aberto)
    } catch (erro) {
      console.error('[do-gestor] falha (sem conteúdo no log):', mensagemDoErro(erro))
      return seFalhar
    }
  })
}

export function gravandoEmSerie<T>(seFalhar: T, operar: Operacao<T>): Promise<T> {
  return emSerie(seFalhar, async (armazem) => (gravacaoDoClienteTravada() ? seFalhar : operar(armazem)))
}

/** Quem desconecta o número e fecha o aplicativo em seguida conta com o que foi apagado. */
export const esperarOArmazem = (): Promise<void> => raia.entrar(async () => {})

/** O id vem do catálogo: nenhum pode apontar para fora daqui. */
export function pastaDaObrelaNoArmazem(antId: string): string {
  if (ID_QUE_SERVE_DE_PASTA.test(antId) && antId !== ARQUIVOS) return antId
  return `o-${createHash('sha256').update(antId).digest('hex').slice(0, 16)}`
}

export const pastasDeObrelas = (entradas: Dirent[]): string[] =>
  entradas.filter((entrada) => entrada.isDirectory() && entrada.name !== ARQUIVOS).map(({ name }) => name)

export function estaEntreOsArquivos({ pasta }: Armazem, caminho: string): boolean {
  const [chave, base] = [chaveTexto(caminho), chaveTexto(join(pasta, ARQUIVOS))]
  return chave !== base && dentroDe(chave, base)
}

export async function lerTranscricoes(armazem: Armazem, dela: string): Promise<TranscricaoDoGestor[] | null> {
  const lidas =
    armazem.transcricoes.get(dela) ??
    (await lerRegistros(join(armazem.pasta, dela, TRANSCRICOES), transcricaoDe))
  if (lidas) armazem.transcricoes.set(dela, lidas)
  return lidas
}

export async function acrescentarTranscricao(
  armazem: Armazem,
  dela: string,
  nova: TranscricaoDoGestor,
): Promise<boolean> {
  const arquivo = join(armazem.pasta, dela, TRANSCRICOES)
  const gravou = await mudar(arquivo, 'não guardei a transcrição', () => acrescentarLinha(arquivo, nova))
  if (gravou) armazem.transcricoes.get(dela)?.push(nova)
  else armazem.transcricoes.delete(dela)
  return gravou
}

export async function gravarTranscricoes(
  armazem: Armazem,
  dela: string,
  todas: TranscricaoDoGestor[],
): Promise<boolean> {
  const arquivo = join(armazem.pasta, dela, TRANSCRICOES)
  armazem.transcricoes.delete(dela)
  const gravou = await (todas.length > 0 ? gravarRegistros(arquivo, todas) : remover(arquivo))
  if (gravou) armazem.transcricoes.set(dela, todas)
  return gravou
}

export function removerPastaDaObrela(armazem: Armazem, dela: string): Promise<boolean> {
  armazem.transcricoes.delete(dela)
  return remover(join(armazem.pasta, dela))
}

export async function lerDocumentos(armazem: Armazem): Promise<DocumentoDoGestor[] | null> {
  armazem.documentos ??= (await lerRegistros(join(armazem.pasta, INDICE), documentoDe)) ?? undefined
  return armazem.documentos ?? null
}

export async function gravarDocumentos(armazem: Armazem, todos: DocumentoDoGestor[]): Promise<boolean> {
  const gravou = await gravarRegistros(join(armazem.pasta, INDICE), todos)
  armazem.documentos = gravou ? todos : undefined
  return gravou
}

/** O caminho vem do índice, que é um arquivo como outro qualquer: o que aponta para fora não é tocado. */
export async function removerArquivos(
  armazem: Armazem,
  documentos: DocumentoDoGestor[],
): Promise<{ removidos: number; presos: DocumentoDoGestor[] }> {
  const daqui = documentos.filter(({ caminho }) => estaEntreOsArquivos(armazem, caminho))
  const presos: DocumentoDoGestor[] = []
  for (const documento of daqui) if (!(await remover(documento.caminho))) presos.push(documento)
  return { removidos: daqui.length - presos.length, presos }
}

/** Sempre inteiro: é desta lista que o arquivo é reescrito, e o que ficasse de fora dela se perderia. */
async function lerRegistros<T>(
  arquivo: string,
  peneirar: (bruto: Record<string, unknown>) => T | null,
): Promise<T[] | null> {
  const texto = await lerTexto(arquivo)
  if (texto === null) return null
  return aosPoucos(texto.split('\n'), (linha) => {
    const registro = peneirar(registroDaLinha(linha))
    return registro ? [registro] : []
  })
}

async function gravarRegistros(arquivo: string, registros: object[]): Promise<boolean> {
  const linhas = await aosPoucos(registros, (registro) => [`${JSON.stringify(registro)}\n`])
  return gravarInteiro(arquivo, linhas.join(''))
}
