import { gestorEstaFalando, palavrasDoPedido } from '#main/agents/origens/servido'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import type { ExecucaoDasFerramentas } from './ferramenta'

/** Ele pode ditar em uma mensagem e, na seguinte, dizer para quem, ou só "pode". */
const FALAS_DE_ANTES = 2

type FalasDoGestor = { pedido: HillMessage | undefined; antes: HillMessage[] }

/** A mensagem deste pedido e as logo antes dela, na mesma conversa. */
export function mensagensDoGestor(
  { fatos: { servido } }: ExecucaoDasFerramentas,
  prazo = Number.POSITIVE_INFINITY,
): FalasDoGestor {
  const doPedido = gestorEstaFalando(servido) ? servido.mensagem : undefined
  const todas = doPedido ? store.listMessages() : []
  const agora = todas.findLastIndex(({ id }) => id === doPedido)
  const pedido = todas[agora]
  const antes = todas.slice(0, Math.max(0, agora)).filter(
    ({ from, channelId, via, createdAt }) =>
      from.kind === 'gestor' &&
      channelId === pedido?.channelId &&
      // Sem o autenticador, o que veio pelo celular dele não vale como palavra dele.
      !via === !pedido.via &&
      Date.now() - Date.parse(createdAt) <= prazo,
  )
  return { pedido, antes: antes.slice(-FALAS_DE_ANTES) }
}

/** Da mais antiga à deste pedido. */
export const falasDoGestor = (execucao: ExecucaoDasFerramentas, prazo?: number): string[] =>
  [
    ...mensagensDoGestor(execucao, prazo).antes.map(({ text }) => text),
    palavrasDoPedido(execucao.fatos),
  ].filter(Boolean)
