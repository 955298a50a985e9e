import { chatDoNumero } from '#main/base/chats'
import { store } from '#main/store/store'
import { chatDaPessoa } from './telefone-do-lid'

/** O que uma mensagem faz chegar ao celular do gestor, por todas as Obrelas que a leem: mais do que isto, ele não lê. */
const TETO = 5

/** Por pessoa ou grupo, desde a última mensagem. */
const quantas = new Map<string, number>()

/** `aindaVao` são as que ela já deixou, e que só saem quando terminar. */
export const cabeNoCelularDele = (porCausaDe: string, aindaVao = 0): boolean =>
  (quantas.get(chatDaPessoa(porCausaDe)) ?? 0) + aindaVao < TETO

export function contarNoCelularDele(porCausaDe: string): void {
  const chat = chatDaPessoa(porCausaDe)
  quantas.set(chat, (quantas.get(chat) ?? 0) + 1)
}

export const escreveuDeNovo = (chatId: string): boolean => quantas.delete(chatDaPessoa(chatId))

/** `destino` como o modelo o escreveu. Na dúvida, não é ele: a resposta decide o que entra na conversa dele. */
export function ehAConversaDoGestor(destino: string): boolean {
  try {
    return store.ehONumeroDoGestor(destino.includes('@') ? destino : chatDoNumero(destino))
  } catch {
    return false
  }
}
