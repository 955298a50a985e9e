import { ehGrupo, numeroDoChatDireto } from '#main/base/chats'
import { comoSeChamaOGrupo } from '#main/whatsapp/nome-do-grupo'
import { comONomeDado } from '#main/whatsapp/nomes-dados'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { numeroLegivel } from '#shared/numeros'
import { limparNomeExibido } from './remetente'

/**
 * Como o gestor lê quem, para uma Obrela, é um chat. O nome que ele deu vem antes do número, que o WhatsApp garante; o que
 * a pessoa escolheu mostrar, quando se sabe, vem depois, e nele não cabe outro número.
 */
export function quemE(chatId: string, conhecidos: { chatId: string; nome: string }[] = []): string {
  if (ehGrupo(chatId)) {
    const grupo = limparNomeExibido(comoSeChamaOGrupo(chatId))
    return grupo ? `o grupo “${grupo}”` : 'um grupo'
  }
  const pessoa = chatDaPessoa(chatId)
  const conhecido = comONomeDado(pessoa)
  if (conhecido) return conhecido
  const digitos = numeroDoChatDireto(pessoa)
  const numero = digitos ? numeroLegivel(digitos) : 'alguém sem telefone visível'
  const noPerfil = conhecidos.findLast((um) => chatDaPessoa(um.chatId) === pessoa)?.nome
  const escolhido = limparNomeExibido(noPerfil ?? '')
    .split(' ')
    .filter((palavra) => !/\p{N}/u.test(palavra))
    .join(' ')
  return escolhido ? `${numero} (${escolhido})` : numero
}
