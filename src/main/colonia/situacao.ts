import { estaNaEspera, temLugarNaFila } from '#main/agents/entradas/whatsapp/fila'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { destinoConfirmado } from '#main/base/destinatario'
import { horaDe } from '#main/base/tempo'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { roteiroDoNumero } from '#shared/atendimento'
import type { Chegada } from './feed'

/** Em que pé está a última mensagem de um cliente, para quem a lê a pedido do gestor. */
export function situacaoDaConversa(
  runtimeDe: (obrelaId: string) => AntRuntime,
  obrelaId: string,
  { mensagem, slot }: Chegada,
): string | undefined {
  const conversa = { chatId: mensagem.from.id, slot }
  const pessoa = chatDaPessoa(conversa.chatId)
  // Em um grupo ninguém espera resposta.
  if (ehGrupo(pessoa) || store.ehONumeroDoGestor(pessoa)) return undefined

  const equipe = store.listAnts().flatMap(({ id, hired }) => (hired ? [runtimeDe(id)] : []))
  const titular = equipe.find((ela) => temLugarNaFila(ela, conversa))
  if (titular) {
    const quem = titular.ant.id === obrelaId ? 'você mesma' : store.nomeDe(titular.ant.id)
    return estaNaEspera(titular, conversa)
      ? `esperando a vez na fila de atendimento de ${quem}`
      : `sendo atendida AGORA por ${quem}, em outra tarefa`
  }
  const { respondida, semResposta } = mensagem
  if (respondida) {
    const quem = respondida.por === obrelaId ? 'você mesma' : store.nomeDe(respondida.por)
    return `já respondida por ${quem}, às ${horaDe(new Date(respondida.em))}`
  }
  if (!semResposta && roteiroDoNumero(store.getConfigAtendimento(), slot).ativo)
    return 'com o menu de atendimento, que responde sozinho'
  return ['ainda sem resposta.', semResposta].filter(Boolean).join(' ')
}

/** O feed esquece logo; a lista de quem ficou em aberto, não. */
export function esperaResposta(chatId: string): boolean {
  const ehEla = (outro: string) => destinoConfirmado(chatDaPessoa(outro), chatDaPessoa(chatId))
  if (ehGrupo(chatId)) return false
  const ultima = store.listMessages().findLast(({ channelId, from }) => ehFeed(channelId) && ehEla(from.id))
  return (ultima && !ultima.respondida) || store.emAberto().some((uma) => !uma.respondeu && ehEla(uma.chatId))
}
