import { store } from '#main/store/store'
import type { AConferir, HillMessage } from '#shared/mensagens'
import { avisarTela } from './janela-principal'

/** À tela vai o que o store guardou: ele pode ter mascarado um segredo. */
export function publicarMensagem(mensagem: HillMessage): void {
  avisarTela('talvim:message', store.appendMessage(mensagem))
}

/** A linha que já está na tela, como o store a guarda agora. */
export function republicarMensagem(id: string): void {
  const linha = store.mensagemDoFeed(id)
  if (linha) avisarTela('talvim:message', linha)
}

/** Depois de ninguém responder, o porquê fica junto da mensagem. */
export function explicarNoFeed(id: string, texto: string, aConferir?: AConferir): void {
  const mudou = store.mudarNoFeed(id, { semResposta: texto, ...(aConferir && { aConferir }) })
  if (mudou) republicarMensagem(id)
}
