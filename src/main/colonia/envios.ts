import { aprenderComAColega, lembrarEnvio } from '#main/agents/memoria/conversas'
import type { Colonia, RespostaDada } from '#main/agents/runtime/contratos'
import type { RuntimeDe } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { horaDe } from '#main/base/tempo'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import { darPorRespondida } from '#main/whatsapp/quem-espera'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import { numerosDaObrela } from '#shared/acessos'
import { canalDoNumero } from '#shared/numeros'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'

/** Quem atender a pessoa depois, ou contar dela ao gestor, precisa saber o que ela já ouviu, e de quem. */
export function contarEnvioAEquipe(runtimeDe: RuntimeDe): Colonia['contarEnvioAEquipe'] {
  return (conversa, texto, { de, ...marcas } = {}) => {
    // O que o gestor conversa com uma Obrela fica entre os dois.
    if (store.ehONumeroDoGestor(chatDaPessoa(conversa.chatId))) return
    const por = de ? { colega: nomeDaObrela(de) } : 'aplicativo'
    const le = (ant: Ant) => numerosDaObrela(ant).some(({ slot, ler }) => ler && slot === conversa.slot)
    for (const ant of store.listAnts())
      if (ant.hired && ant.id !== de?.id && le(ant))
        lembrarEnvio(runtimeDe(ant.id).conversas, conversa, texto, { ...marcas, por })
  }
}

/** Também com a que já saiu: quem entra no lugar dela continua a conversa. */
export function aprenderComAsColegas(runtimeDe: RuntimeDe): Colonia['aprenderComAsColegas'] {
  return ({ ant, conversas }, conversa, antesDe) => {
    for (const colega of store.listAnts())
      if (colega.id !== ant.id && (colega.hired || temOrdens(colega))) {
        const dela = { nome: nomeDaObrela(colega), conversas: runtimeDe(colega.id).conversas }
        aprenderComAColega(conversas, conversa, dela, antesDe)
      }
  }
}

/** Quem escreveu a quem, e quando, fica na própria mensagem; o texto, só na memória de quem pode lê-lo. */
export function contarRespostaNoFeed(
  { chatId, slot }: Conversa,
  { id: por }: Ant,
  { dividida = false, ...resposta }: RespostaDada,
): void {
  const pessoa = chatDaPessoa(chatId)
  const respondidas = darPorRespondida({ chatId, slot }, resposta)
  if (ehGrupo(pessoa) || store.ehONumeroDoGestor(pessoa)) return
  const aindaEsperam = store.emAberto().map(({ id }) => id)
  // A que ainda é atendida só se fecha quando a última que a lê termina.
  if (dividida)
    for (const uma of respondidas) if (!uma.porque) store.deixarEmAberto({ ...uma, respondeu: por })
  const agora = new Date()
  for (const { id, from, createdAt, semResposta, respondida } of store.listMessages(canalDoNumero(slot))) {
    if (respondida || createdAt > resposta.leuAte || chatDaPessoa(from.id) !== pessoa) continue
    if (aindaEsperam.includes(id)) continue
    store.mudarNoFeed(id, { respondida: { por, em: agora.toISOString() } })
    // O conselho de assumir a conversa já não vale.
    if (semResposta) explicarNoFeed(id, quemEscreveu(por, agora))
  }
}

export const quemEscreveu = (obrelaId: string, em: Date): string =>
  `Às ${horaDe(em)}, ${store.nomeDe(obrelaId)} escreveu a esta pessoa.`
