import { gestorEstaFalando, palavrasDoPedido } from '#main/agents/origens/servido'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import type { ExecucaoDasFerramentas } from './ferramenta'

/** Ele pode ditar em uma mensagem e, na seguinte, dizer para quem, ou só "pode". */
const FALAS_DE_ANTES = 2

type FalasDoGestor = { pedido: HillMessage | undefined; antes: HillMessage[] }

/** Até a mensagem deste pedido, que é a última. */
export function conversaDoPedido({ fatos: { servido } }: ExecucaoDasFerramentas): HillMessage[] {
  const doPedido = gestorEstaFalando(servido) ? servido.mensagem : undefined
  const todas = doPedido ? store.listMessages() : []
  const agora = todas.findLastIndex(({ id }) => id === doPedido)
  const pedido = todas[agora]
  // Sem o autenticador, o que veio pelo celular dele não vale como palavra dele.
  return todas
    .slice(0, agora + 1)
    .filter(({ channelId, via }) => channelId === pedido?.channelId && !via === !pedido.via)
}

/** A mensagem deste pedido e as logo antes dela, na mesma conversa. */
export function mensagensDoGestor(
  execucao: ExecucaoDasFerramentas,
  prazo = Number.POSITIVE_INFINITY,
): FalasDoGestor {
  const conversa = conversaDoPedido(execucao)
  const antes = conversa
    .slice(0, -1)
    .filter(({ from, createdAt }) => from.kind === 'gestor' && Date.now() - Date.parse(createdAt) <= prazo)
  return { pedido: conversa.at(-1), antes: antes.slice(-FALAS_DE_ANTES) }
}

/** Da mais antiga à deste pedido. */
export const falasDoGestor = (execucao: ExecucaoDasFerramentas, prazo?: number): string[] =>
  [
    ...mensagensDoGestor(execucao, prazo).antes.map(({ text }) => text),
    palavrasDoPedido(execucao.fatos),
  ].filter(Boolean)
