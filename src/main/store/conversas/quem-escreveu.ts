import { chaveDeChat, ehGrupo, telefoneDoChat } from '#main/base/chats'
import type { QuemEscreveu } from '#shared/contatos'
import type { HillMessage } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'

/** As pessoas que escreveram há pouco, uma linha por conversa, da mais nova para a mais antiga. */
export function quemEscreveu(
  messages: HillMessage[],
  teto: number,
  serveOCanal: (canal: string) => boolean,
): QuemEscreveu[] {
  const linhas = new Map<string, QuemEscreveu & { hora: number }>()
  for (const { channelId, from, createdAt, escritaEm } of messages) {
    if (from.kind !== 'sistema' || !serveOCanal(channelId)) continue
    const chatId = chaveDeChat(from.id)
    const hora = Date.parse(createdAt) || 0
    if (!chatId || ehGrupo(chatId) || hora <= (linhas.get(chatId)?.hora ?? Number.NEGATIVE_INFINITY)) continue
    const nome = from.name.trim()
    linhas.set(chatId, {
      chatId,
      numero: telefoneDoChat(chatId),
      // O feed põe o número no lugar do nome de quem não tem um.
      nome: chatId.startsWith(`${nome}@`) ? '' : nome,
      quando: escritaEm ?? createdAt,
      hora,
    })
  }
  return [...linhas.values()]
    .sort((a, b) => b.hora - a.hora)
    .slice(0, Math.max(1, teto))
    .map(({ hora, ...linha }) => linha)
}

/** O nome, a hora e o número da empresa da última mensagem de uma conversa, se o feed ainda a tem. */
export function ultimaDoFeed(messages: HillMessage[], ehEla: (chat: string) => boolean) {
  const ultima = messages.findLast(
    ({ channelId, from }) => numeroDoCanal(channelId) !== null && ehEla(from.id),
  )
  return (
    ultima && {
      slot: numeroDoCanal(ultima.channelId) ?? undefined,
      nome: ultima.from.name,
      escreveuEm: ultima.escritaEm ?? ultima.createdAt,
    }
  )
}
