import { ehGrupo } from '#main/base/chats'
import { comoSeChamaOGrupo } from '#main/whatsapp/nome-do-grupo'
import { rotuloDaPessoa } from '#main/whatsapp/nomes-dados'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { limparNomeExibido } from './remetente'

/** Como uma frase para o gestor diz quem, para uma Obrela, é um chat. */
export function quemE(chatId: string, conhecidos: { chatId: string; nome: string }[] = []): string {
  if (ehGrupo(chatId)) {
    const grupo = limparNomeExibido(comoSeChamaOGrupo(chatId))
    return grupo ? `o grupo “${grupo}”` : 'um grupo'
  }
  const pessoa = chatDaPessoa(chatId)
  const noPerfil = conhecidos.findLast((um) => chatDaPessoa(um.chatId) === pessoa)?.nome
  return rotuloDaPessoa(pessoa, noPerfil)
}
