import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pastaDeDados } from './aplicativo'
import { encerrarProcessosCom } from './processos'

/** A configuração do agente, uma só para todas as contas e Obrelas. */
export const pastaSdk = (): string => join(pastaDeDados(), 'agent-sdk')
const pastaDosRestos = (): string => join(pastaSdk(), 'tmp')
/** Respostas de ferramenta longas demais para o pedido ao modelo. */
export const pastaDasRespostas = (): string => join(pastaSdk(), 'projects')

/** Só o começo: um nome longo deixaria sem lugar os endereços locais que o agente abre dentro da pasta. */
const TAMANHO_DO_NOME = 8

/** Uma por execução: ficam nela registros com dados de clientes. O nome diz de que sessão do agente ela é. */
export function criarPastaTemporaria(sessao: string): string {
  const pasta = join(pastaDosRestos(), sessao.slice(0, TAMANHO_DO_NOME))
  mkdirSync(pasta, { recursive: true })
  return pasta
}

export function apagarRestos(temporaria: string): void {
  // O processo pode levar um instante para soltar os arquivos.
  rm(temporaria, { recursive: true, force: true, maxRetries: 5, retryDelay: 500 }).catch((erro) => {
    console.error('[runtime] os restos de uma execução ficam no disco até a próxima abertura:', erro)
  })
}

/**
 * Na abertura, antes de qualquer execução: o que ficou de um aplicativo morto no meio de uma. O agente dela
 * pode estar vivo, à espera do modelo.
 */
export async function limparSobrasDoAgente(): Promise<void> {
  const sessoes = existsSync(pastaDosRestos()) ? readdirSync(pastaDosRestos()) : []
  rmSync(pastaDasRespostas(), { recursive: true, force: true })
  if (sessoes.length === 0) return
  await encerrarProcessosCom(sessoes.map((sessao) => `--session-id=${sessao}`))
  for (const sessao of sessoes) apagarRestos(join(pastaDosRestos(), sessao))
}
