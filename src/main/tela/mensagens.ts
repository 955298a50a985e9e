import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { avisarTela } from './janela-principal'

/** À tela vai o que o store guardou: ele pode ter mascarado um segredo. */
export function publicarMensagem(mensagem: HillMessage): void {
  avisarTela('talvim:message', store.appendMessage(mensagem))
}
