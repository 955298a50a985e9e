import { chatDoNumero } from '#main/base/chats'
import { store } from '#main/store/store'

/** `destino` como o modelo o escreveu. Na dúvida, não é ele: a resposta decide o que entra na conversa dele. */
export function ehAConversaDoGestor(destino: string): boolean {
  try {
    return store.ehONumeroDoGestor(destino.includes('@') ? destino : chatDoNumero(destino))
  } catch {
    return false
  }
}
