import { expirou } from '#main/base/chats'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { resolverPerguntasSobre } from './perguntas-resolvidas'
import { chatDaPessoa } from './telefone-do-lid'

/**
 * `leuAte`: o que a pessoa disse depois não tinha sido lido por quem escreveu. Vazio, nada do que ela disse tinha.
 * `opcaoId`: a opção do menu que respondeu.
 */
export type Resposta = { de: 'menu' | 'obrela' | 'gestor'; leuAte: string; opcaoId?: string }

/** O serviço não manda depois o que chegou com o aplicativo fechado. */
export const QUEM_NAO_ESTA =
  'Quem escreveu com o Talvim fechado não está nesta lista, e só aparece no celular da empresa.'

/** Até aqui, quem leu o menu ainda pode escolher. */
const SILENCIO_MS = 10 * 60_000

let retirarAviso: (() => void) | undefined

/** Um por vez: o mais novo também fala dos que já esperavam. */
export function avisarDeQuemEspera(titulo: string, corpo: string): void {
  retirarAviso?.()
  retirarAviso = notify(titulo, corpo)
}

/** O que sai responde só ao que quem o escreveu tinha lido; a quem espera por uma pessoa, só o gestor. Diz quem saiu. */
export function darPorRespondida({ chatId, slot }: Conversa, { de, leuAte, opcaoId }: Resposta): EmAberto[] {
  const pessoa = chatDaPessoa(chatId)
  if (de === 'gestor') resolverPerguntasSobre(pessoa, leuAte)
  return deixarDeEsperar(
    (uma) =>
      uma.slot === slot &&
      uma.chegouEm <= leuAte &&
      (de === 'gestor' ||
        (de === 'menu' && uma.opcaoId ? uma.opcaoId === opcaoId : uma.quieta || !uma.promessa)) &&
      chatDaPessoa(uma.chatId) === pessoa,
  )
}

/** Alguém respondeu a estes, ou ficou com eles. */
export function deixarDeEsperar(sai: (mensagem: EmAberto) => boolean): EmAberto[] {
  const sairam = store.fecharEmAberto(sai)
  if (!sairam.some(({ porque }) => porque)) return sairam
  avisarTela('talvim:antsChanged')
  conferirAvisoDeQuemEspera()
  return sairam
}

/** Sem ninguém à espera, ele deixa de ser verdade. */
export function conferirAvisoDeQuemEspera(): void {
  if (!retirarAviso || quemContaComAlguem().length > 0) return
  retirarAviso()
  retirarAviso = undefined
}

/**
 * A lista que as telas, os avisos e as Obrelas leem. Quem está com uma pessoa, dizem os passes: só volta aqui se o prazo
 * acabar sem ninguém dizer que respondeu.
 */
export function quemFicouSemResposta(): EmAberto[] {
  const passes = store.conversasComHumano()
  const comUmaPessoa = ({ chatId, slot }: EmAberto) =>
    passes.some((passe) => passe.slot === slot && chatDaPessoa(passe.chatId) === chatDaPessoa(chatId))
  return umaPorConversa(store.emAberto().filter((uma) => uma.porque && !comUmaPessoa(uma))).filter(
    ({ quieta, chegouEm }) => !quieta || expirou(chegouEm, Date.now(), SILENCIO_MS),
  )
}

/** Sem os que ainda podem escolher no menu. */
export const quemContaComAlguem = (): EmAberto[] => quemFicouSemResposta().filter(({ quieta }) => !quieta)

/** A mais nova de cada uma, com tudo o que a pessoa ainda quer saber. Reler o menu não desfaz um pedido. */
export function umaPorConversa(lista: EmAberto[]): EmAberto[] {
  const conversas = new Map<string, EmAberto>()
  for (const uma of lista.toSorted((a, b) => Date.parse(a.chegouEm) - Date.parse(b.chegouEm))) {
    const chave = chaveDaConversa(uma)
    const anterior = conversas.get(chave)
    const { id, chegouEm, escritaEm } = uma
    const esta = uma.quieta && anterior && !anterior.quieta ? { ...anterior, id, chegouEm, escritaEm } : uma
    const assuntos = new Set([anterior?.assunto, uma.assunto].filter(Boolean))
    conversas.set(chave, { ...esta, ...(assuntos.size > 0 && { assunto: [...assuntos].join('; ') }) })
  }
  return [...conversas.values()]
}
