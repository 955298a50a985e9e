import { ehGrupo, expirou } from '#main/base/chats'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { concluida } from '#main/store/conversas/decisoes'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notificarSemVazar } from '#main/tela/notificacoes'
import { aindaEspera, type DestinoDaDecisao } from '#shared/decisoes'
import { TELAS } from '#shared/telas'
import { chatDaPessoa } from './telefone-do-lid'

/**
 * `leuAte`: o que a pessoa disse depois não tinha sido lido por quem escreveu. Vazio, nada do que ela disse tinha, ou o
 * mesmo texto foi a várias.
 * `responde`: o id da espera para a qual ele foi escrito. Em um grupo, só essa termina.
 * `opcaoId`: a opção do menu que respondeu.
 */
export type Resposta = {
  de: 'menu' | 'obrela' | 'gestor'
  leuAte: string
  responde?: string | undefined
  opcaoId?: string
}

/** `desde`: quando escreveu o que ninguém respondeu. `comVoceAte`: a conversa está com o gestor. */
export type QuemEspera = EmAberto & {
  desde: string
  esperas: EmAberto[]
  comVoceAte?: string | undefined
}

/** O serviço não manda depois o que chegou com o aplicativo fechado. */
export const QUEM_NAO_ESTA =
  'Quem escreveu com o Talvim fechado não está nesta lista, e só aparece no celular da empresa.'

/** Até aqui, quem leu o menu ainda pode escolher. */
const SILENCIO_MS = 10 * 60_000

const AVISO = { titulo: 'Alguém espera por você', corpo: `Veja quem é em ${TELAS.equipe}.` }
const SOBRE = 'quem-espera'

let retirarDoWindows: (() => void) | undefined

/** Um só, que se renova: quem são, e por quê, está na lista. */
export function avisarDeQuemEspera(noWindows = AVISO, naJanela = noWindows): void {
  retirarAviso()
  retirarDoWindows = notificarSemVazar({ noWindows, naJanela, vai: { tela: 'equipe' }, sobre: SOBRE })
}

function retirarAviso(): void {
  retirarDoWindows?.()
  retirarDoWindows = undefined
  avisarTela('talvim:notificacoesRevogadas', { sobre: SOBRE })
}

/** O que sai responde só ao que quem o escreveu tinha lido; a quem espera por uma pessoa, só o gestor. Diz quem saiu. */
export function darPorRespondida(
  { chatId, slot }: Conversa,
  { de, leuAte, responde, opcaoId }: Resposta,
): EmAberto[] {
  const pessoa = chatDaPessoa(chatId)
  const ateAli = (uma: EmAberto) =>
    !ehGrupo(pessoa) &&
    uma.slot === slot &&
    uma.chegouEm <= leuAte &&
    (de === 'gestor' ||
      (de === 'menu' && uma.opcaoId ? uma.opcaoId === opcaoId : uma.quieta || !uma.promessa))
  return deixarDeEsperar((uma) => chatDaPessoa(uma.chatId) === pessoa && (uma.id === responde || ateAli(uma)))
}

/**
 * Ele responde a esta pessoa de outro jeito: o que ainda esperava o sim dele para ir a ela seria uma segunda resposta.
 * Sem `quais`, só o que respondia a uma pergunta que já teve resposta.
 */
export function largarRespostasA(
  chatId: string,
  quais = ({ responde }: DestinoDaDecisao) => jaRespondida(responde),
): void {
  const pessoa = chatDaPessoa(chatId)
  const sai = (um: DestinoDaDecisao) => !um.estado && chatDaPessoa(um.para) === pessoa && quais(um)
  for (const { id, decisao } of store.listMessages()) {
    if (!aindaEspera(decisao) || !decisao.destinos.some(sai)) continue
    const destinos = decisao.destinos.map((um) =>
      sai(um) ? { ...um, estado: 'ja-cuidou' as const, falha: undefined } : um,
    )
    const trocada = store.trocarDecisao(id, concluida({ ...decisao, destinos }))
    if (trocada) avisarTela('talvim:message', trocada)
  }
}

/** Pelo id da espera: quem contava com a resposta a uma pergunta já a teve. */
export const jaRespondida = (espera: string | undefined): boolean =>
  espera !== undefined && !store.emAberto().some(({ id }) => id === espera)

/** Alguém respondeu a estes, ou ficou com eles. */
export function deixarDeEsperar(sai: (mensagem: EmAberto) => boolean): EmAberto[] {
  const sairam = store.fecharEmAberto(sai)
  for (const { id, promessa } of sairam)
    if (promessa) avisarTela('talvim:notificacoesRevogadas', { sobre: id })
  if (!sairam.some(({ porque }) => porque)) return sairam
  avisarTela('talvim:antsChanged')
  conferirAvisoDeQuemEspera()
  return sairam
}

/** Sem ninguém à espera, ele deixa de ser verdade. */
export function conferirAvisoDeQuemEspera(): void {
  if (retirarDoWindows && quemContaComAlguem().length === 0) retirarAviso()
}

/**
 * A lista que as telas, os avisos e as Obrelas leem: quem ninguém respondeu, e quem está com uma pessoa. Sem `porPessoa`,
 * cada conversa dela, que uma Obrela responde por um número só.
 */
export function quemEspera(oQueQuer = ({ assunto }: EmAberto) => assunto, porPessoa = false): QuemEspera[] {
  const comEle = comUmaPessoa()
  const esperam = [...store.emAberto().filter(({ porque }) => porque), ...comEle]
  const comAssunto = esperam.map((uma) => ({ ...uma, assunto: oQueQuer(uma) }))
  return juntar(comAssunto, porPessoa ? ({ chatId }) => chatId : chaveDaConversa)
    .map((uma) => ({ ...uma, comVoceAte: comEle.find(daMesmaPessoa(uma))?.comVoceAte }))
    .filter(({ quieta, desde }) => !quieta || expirou(desde, Date.now(), SILENCIO_MS))
}

/**
 * Também quem não escreveu mais nada: é o passe que diz que ele espera. Quem está fora do piloto, o gestor atende como
 * sempre; de um grupo assumido, ninguém em especial espera.
 */
export const comUmaPessoa = (): (EmAberto & { comVoceAte: string })[] =>
  store.conversasComHumano().flatMap(({ chatId, slot, nome = '', motivo: assunto, origem, ...passe }) => {
    if (origem || ehGrupo(chatId)) return []
    const chegouEm = passe.escreveuEm ?? passe.desde
    return { id: chatId, slot, chatId, nome, chegouEm, assunto, comVoceAte: passe.devolveEm }
  })

type DeAlguem = { chatId: string }
/** Em qualquer número, e por qualquer endereço dela. */
export const daMesmaPessoa =
  (uma: DeAlguem) =>
  (outra: DeAlguem): boolean =>
    chatDaPessoa(uma.chatId) === chatDaPessoa(outra.chatId)

/** Sem os que ainda podem escolher no menu. */
export const quemContaComAlguem = (): QuemEspera[] => quemEspera().filter(({ quieta }) => !quieta)

/** De cada um, por que espera desde o começo e tudo o que ainda quer saber. Reler o menu não desfaz um pedido. */
function juntar(lista: EmAberto[], chaveDe: (conversa: Conversa) => string): QuemEspera[] {
  const juntas = new Map<string, QuemEspera>()
  for (const uma of lista.toSorted((a, b) => Date.parse(a.chegouEm) - Date.parse(b.chegouEm))) {
    // Em um grupo, cada pergunta é de alguém.
    const chave = ehGrupo(uma.chatId) ? uma.id : chaveDe({ slot: uma.slot, chatId: chatDaPessoa(uma.chatId) })
    const anterior = juntas.get(chave)
    const { id, chegouEm, escritaEm } = uma
    const esta = anterior && (uma.quieta || !anterior.quieta) ? { ...anterior, id, chegouEm, escritaEm } : uma
    const assuntos = new Set([anterior?.assunto, uma.assunto].filter(Boolean))
    const desde = anterior?.desde ?? escritaEm ?? chegouEm
    juntas.set(chave, {
      ...esta,
      desde,
      esperas: [...(anterior?.esperas ?? []), uma],
      ...(assuntos.size > 0 && { assunto: [...assuntos].join('\n') }),
    })
  }
  return [...juntas.values()]
}
