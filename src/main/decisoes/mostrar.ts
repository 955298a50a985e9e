import { ehGrupo } from '#main/base/chats'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { aindaEspera, type Decisao, quemEspera } from '#shared/decisoes'
import { type HillMessage, O_TALVIM } from '#shared/mensagens'

export const mensagemCom = (id: string): HillMessage | undefined =>
  store.listMessages().find((mensagem) => mensagem.id === id)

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

/** O que ela leu para escrever a esta pessoa pode já não valer. Com várias, em um grupo ou do próprio gestor, não diria nada. */
export function contarQueEscreveu(chatId: string): void {
  if (ehGrupo(chatId) || ehAConversaDoGestor(chatId)) return
  const pessoa = chatDaPessoa(chatId)
  for (const { id, decisao } of store.listMessages()) {
    const [destino, outro] = aindaEspera(decisao) ? quemEspera(decisao) : []
    if (decisao && destino && !outro && chatDaPessoa(destino.para) === pessoa)
      mudarDecisao(id, { ...decisao, escreveuEm: new Date().toISOString() })
  }
}
