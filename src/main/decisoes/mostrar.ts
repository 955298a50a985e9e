import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import type { Decisao } from '#shared/decisoes'
import { type HillMessage, O_TALVIM } from '#shared/mensagens'

/** Fora da memória dela: o texto de um estranho, ou o dado da empresa, não pode voltar por aqui. */
export function dizerNaConversa(
  channelId: string,
  text: string,
  marcas: Partial<HillMessage> = {},
): HillMessage {
  const mensagem = novaMensagem({ channelId, from: O_TALVIM, text, semMemoria: true, ...marcas })
  publicarMensagem(mensagem)
  return mensagem
}

/** O cartão que ele tem na tela muda junto. */
export function mudarDecisao(id: string, decisao: Decisao | undefined, texto?: string): void {
  const trocada = store.trocarDecisao(id, decisao, texto)
  if (trocada) avisarTela('talvim:message', trocada)
}
