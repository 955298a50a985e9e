import { mensagemDoErro } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import type { Atendentes } from '#shared/canais'

/** O que a página recebe de volta: o valor, ou a frase do erro que derrubou só aquele pedido. */
export type Resposta = { valor: unknown } | { erro: string }

type Atendente = (...argumentos: unknown[]) => unknown

const PRAZO_DOS_ULTIMOS = 2_000

const atendentes = new Map<string, Atendente>()
const emAndamento = new Set<unknown>()

/** Cada assunto traz a sua tabela; um canal tem um só atendente enquanto o processo vive. */
export function atenderPedidos(tabela: Atendentes): void {
  for (const [canal, atendente] of Object.entries(tabela)) {
    if (atendentes.has(canal)) throw new Error(`O canal ${canal} já tem quem o atenda.`)
    atendentes.set(canal, atendente as Atendente)
  }
}

/** Só a janela principal chama: ela já conferiu que o pedido veio da página do aplicativo. */
export async function responderPedido(canal: string, argumentos: unknown[]): Promise<Resposta> {
  const atendente = atendentes.get(canal)
  if (!atendente) return { erro: `O Talvim ainda não atende este pedido (${canal}).` }
  const atendimento = (async () => atendente(...argumentos))()
  emAndamento.add(atendimento)
  try {
    return { valor: await atendimento }
  } catch (erro) {
    console.error(`[pedidos] ${canal} falhou:`, erro)
    return { erro: mensagemDoErro(erro) }
  } finally {
    emAndamento.delete(atendimento)
  }
}

/** Fechada pelo X, a página manda o que tinha e some sem esperar: quem espera, com prazo, é a saída. */
export async function terminarPedidos(): Promise<void> {
  await dentroDoPrazo(Promise.allSettled(emAndamento), PRAZO_DOS_ULTIMOS)
}
