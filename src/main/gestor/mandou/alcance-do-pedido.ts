import { lerChegada } from '#main/store/conversas/mensagens'
import type { Chegada } from '#shared/mensagens'

/** De quais áudios ele fala quando não diz o número. */
type AlcanceDoPedido = {
  /** Os de um "transcreva"; `null` quando a conversa não deixa contar. */
  numeros: number[] | null
  esseAudio: number | null
  depoisDoPedido: number[]
}

type ConversaDele = {
  /** As linhas dele pelo WhatsApp, da mais antiga para a mais nova. */
  falasDele: { id: string; chegada?: unknown }[]
  /** As que a execução está atendendo. */
  idsDoLote: string[]
}

/** Conta pelas marcas de chegada, nunca pelo texto; a marca que não se lê encerra a conta. */
export function alcanceDoPedido({ falasDele, idsDoLote }: ConversaDele): AlcanceDoPedido {
  const marcas = falasDele.map(({ chegada }) => lerChegada(chegada))
  const lote = falasDele.flatMap(({ id }, posicao) => (id && idsDoLote.includes(id) ? [posicao] : []))
  // Sem nada digitado, o pedido é o próprio áudio.
  const pedido = lote.findLast((posicao) => marcas[posicao]?.digitada) ?? lote.at(-1)
  if (pedido === undefined) return { numeros: null, esseAudio: null, depoisDoPedido: [] }

  const antes = marcas.slice(0, pedido)
  const depoisDoPedido = audiosDe(
    lote.filter((posicao) => posicao > pedido).map((posicao) => marcas[posicao]),
  )
  const esseAudio = antes.findLast((marca) => !marca || marca.audio)?.audio ?? null
  const comeco = antes.findLastIndex((marca) => !marca || marca.digitada)
  if (!antes[comeco]) return { numeros: null, esseAudio, depoisDoPedido }
  const numeros = new Set([...audiosDe(antes.slice(comeco + 1)), ...depoisDoPedido])
  return { numeros: [...numeros].sort((a, b) => a - b), esseAudio, depoisDoPedido }
}

const audiosDe = (marcas: (Chegada | null | undefined)[]): number[] =>
  marcas.flatMap((marca) => marca?.audio ?? [])
