import { estaNaEspera, temLugarNaFila } from '#main/agents/entradas/whatsapp/fila'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { horaDe, quandoCurto } from '#main/base/tempo'
import { store } from '#main/store/store'
import { quemFicouSemResposta } from '#main/whatsapp/quem-espera'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { roteiroDoNumero } from '#shared/atendimento'
import { TELAS } from '#shared/telas'
import type { Chegada } from './feed'

const FORA_DA_LISTA =
  'Quem não está nela, e em uma conversa aparece sem resposta, pode ter sido respondido por ele pelo celular: não diga que ficou sem.'
const SEM_RESPOSTA = `Esta é a lista de quem ficou sem resposta desde ontem, como o gestor a vê em ${TELAS.equipe}. ${FORA_DA_LISTA}`
const NINGUEM = `A lista de quem ficou sem resposta, que o gestor vê em ${TELAS.equipe}, está vazia. ${FORA_DA_LISTA}`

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

/** Como ela os lê em uma tarefa do gestor: as conversas que ela lembra não passam do fechamento do aplicativo. */
export function semRespostaParaEla(ela: AntRuntime, slots: number[]): string[] {
  const daqui = quemFicouSemResposta().filter(({ chatId, slot }) => chatId && slots.includes(slot))
  const linhas = new Map(
    daqui.map(({ chatId, nome, chegouEm, escritaEm, porque }) => [
      chatDaPessoa(chatId),
      `- ${quemEscreveu(ela, nome, chatId).curta}, ${quandoCurto(escritaEm ?? chegouEm, Date.now())}: ${porque}`,
    ]),
  )
  return [linhas.size > 0 ? SEM_RESPOSTA : NINGUEM, ...linhas.values()]
}
