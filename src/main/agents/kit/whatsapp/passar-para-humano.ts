/*
 * Hands a WhatsApp conversation over to a person in the company, after which she stops receiving
 * that contact's messages. The checks run from the narrowest case to the widest: a contact someone
 * else answers, a group, the conversation being served, and then any other chat, which only the
 * gestor may ask for. Both paths that go ahead meet in one inner function, which refuses the
 * gestor's own conversation. Refusals are returned as text rather than thrown, so the model reads
 * why and what to do instead.
 */
import { z } from 'zod'
import { enviaNoWhatsApp, leWhatsApp } from '#main/agents/kit/condicoes'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import { ferrolhoLiberaPara } from '#main/agents/origens/ferrolho'
import {
  atendeOGestor,
  chatDaExecucao,
  contatoServido,
  marcasDoRecado,
  quemRespondeNoLugarDela,
  slotDaExecucao,
} from '#main/agents/origens/servido'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado, destinoDeEnvio, mesmoDestino } from '#main/base/destinatario'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import { conversasComHumano } from '#main/whatsapp/passes'

const A_PEDIDO_DE_COLEGA =
  'NÃO passei a conversa: nesta tarefa quem me pediu foi uma colega, e só passa uma conversa para uma pessoa quem está atendendo aquele contato, ou quem ouviu isso do gestor. Responda isso a ela.'

const E_O_GESTOR =
  'NÃO passei a conversa: ela é a do próprio gestor, e passada a uma pessoa ele deixaria de ser atendido por vocês no WhatsApp. Responda a ele normalmente.'

const E_UM_GRUPO =
  'NÃO passei a conversa: isto é um grupo, e passado a uma pessoa ninguém mais seria atendido nele. Se quem pediu precisa de alguém, diga a ele que escreva direto para este número, e use pedir_aprovacao dizendo quem é e o que ele quer.'

const eDaColega = (quemResponde: string): string =>
  `NÃO passei a conversa: este contato é atendido por ${quemResponde}, e você só o acompanha. Se ele pediu uma pessoa, isso fica com quem o atende. Se o gestor precisa saber de algo, use avisar_gestor.`

/** Uma colega que respondia junto já a passou, ou o gestor a assumiu. */
const JA_ESTA =
  'Esta conversa já está com uma pessoa da empresa, e o gestor já teve um aviso no computador. Não é preciso passá-la de novo, nem dizer isso outra vez a quem escreveu.'

const deOutroContato = (chat: string): string =>
  `NÃO passei essa conversa: nesta tarefa eu só passo para uma pessoa a conversa que estou atendendo (${chat}). Quem escreve para a empresa não decide o atendimento de outro contato. Se aquela conversa precisa de uma pessoa, use avisar_gestor dizendo qual é e por quê.`

/**
 * Title of the separate message to the gestor; the constant below it takes the reason's place in
 * the list the others read.
 */
const PASSEI = 'Por que passei esta conversa para uma pessoa'
const NO_RECADO = 'O motivo está no recado que ela deixou para você.'

/** O contato que ela atende já está com uma pessoa da empresa. */
export const comUmaPessoa = ({ fatos }: ExecucaoDasFerramentas): boolean =>
  contatoServido(fatos) !== undefined &&
  (conversasComHumano(slotDaExecucao(fatos)) ?? []).some((chat) => mesmoDestino(chat, chatDaExecucao(fatos)))

export const passarParaHumano = ferramenta({
  nome: 'passar_para_humano',
  tentativa: 'passar a conversa para uma pessoa',
  quando: leWhatsApp,
  // Computed for each execution, so that the advice to tell the customer first, which names
  // whatsapp_enviar, appears only when she can send.
  descricao: ({ fatos }) =>
    `Passa uma conversa do WhatsApp para uma PESSOA da empresa atender. Use quando o cliente pedir para falar com alguém, quando o assunto sai do que você pode resolver ou quando você errou algo que uma pessoa precisa consertar. ${enviaNoWhatsApp(fatos) ? 'Diga isso ao cliente antes, com whatsapp_enviar. ' : ''}Depois disso você para de receber as mensagens desse contato (nem no feed) até o gestor devolver. Use o chatId exato que veio com a mensagem.`,
  campos: {
    chatId: z.string().describe('chatId exato que veio com a mensagem (ex.: 554199990000@c.us)'),
    motivo: z.string().describe('Uma linha para o gestor: por que a conversa precisa de uma pessoa'),
  },
  usar({ chatId, motivo }, execucao) {
    const { fatos, colonia, ganchos, ferrolho, obterAnt } = execucao
    const daExecucao = chatDaExecucao(fatos)
    // Shared by the two paths that pass a conversation. The slot is given for the conversation
    // being served and left out when the gestor names another chat.
    const passar = (chat: string, slot?: number): string => {
      if (ehAConversaDoGestor(chat)) return E_O_GESTOR
      // As Obrelas leem a lista de quem está com uma pessoa: o que esta não ouviria vai em um recado.
      const livre = ferrolhoLiberaPara(ferrolho, chat)
      const { id } = obterAnt()
      // When the ferrolho does not clear this chat, the list gets only the fixed sentence and the
      // real reason stays out of it.
      const { passou, frase } = colonia.passarParaHumano(id, chat, livre ? motivo : NO_RECADO, slot)
      if (passou) ganchos.aoPassarConversa()
      // Sent only if the conversation was really passed, so the gestor gets no reason for
      // something that did not happen. It carries the marks of what she had read.
      if (passou && !livre) colonia.avisarGestor(id, PASSEI, motivo, marcasDoRecado(ferrolho, fatos))
      return frase
    }
    // Comes before the chatId is compared: even the exact chat of this task is refused when
    // someone else answers it and she only follows along.
    const quemResponde = quemRespondeNoLugarDela(fatos)
    if (quemResponde) return eDaColega(quemResponde)
    // Um só participante calaria as Obrelas para todos os outros.
    if (contatoServido(fatos) && ehGrupo(daExecucao)) return E_UM_GRUPO
    // O chat como chegou: um passe em outra grafia do mesmo número não seguraria nada.
    if (destinoConfirmado(daExecucao, chatId))
      return comUmaPessoa(execucao) ? JA_ESTA : passar(daExecucao, slotDaExecucao(fatos))
    // The gestor may name any contact, so the chatId here comes from the model and goes through
    // destinoDeEnvio first, unlike the served chat, which is used just as it arrived.
    if (atendeOGestor(fatos)) return passar(destinoDeEnvio(chatId))
    // Um estranho não cala as Obrelas para outro cliente, nem por meio de uma colega.
    return fatos.servido.tipo === 'colega' ? A_PEDIDO_DE_COLEGA : deOutroContato(daExecucao)
  },
})
