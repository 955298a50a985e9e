import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import { comoSeChamaOGrupo } from '#main/whatsapp/nome-do-grupo'

/** Vazio quando ninguém sabe. Limpo: quem está no grupo pode mudá-lo. */
export const nomeLimpoDoGrupo = (chatId: string): string => limparNomeExibido(comoSeChamaOGrupo(chatId))

/** De onde veio uma mensagem, como as Obrelas e o gestor o leem. */
export function ondeFoiEscrita(chatId: string): string {
  if (!ehGrupo(chatId)) return 'conversa direta'
  return `grupo ${nomeLimpoDoGrupo(chatId) || 'do WhatsApp'}`
}
