import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { listarGrupos, nomeDoGrupo } from '#main/integrations/whatsapp'
import { grupoVigiado } from './historico-grupo/indice'

/** Vazio enquanto ninguém o disse: quem escreve nele não é o nome dele. */
export const comoSeChamaOGrupo = (chatId: string): string => grupoVigiado(chatId)?.nome || nomeDoGrupo(chatId)

/** A mensagem não traz o nome, que só vem na lista dos grupos do número: quem a atende espera por ela. */
export async function procurarONomeDoGrupo({ chatId, slot }: Conversa): Promise<void> {
  if (ehGrupo(chatId) && !comoSeChamaOGrupo(chatId)) await listarGrupos(slot)
}
