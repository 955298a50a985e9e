import { comTelefone, nomeEntreAspas } from '#main/agents/entradas/whatsapp/lote'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import { ehGrupo } from '#main/base/chats'
import { chaveDaConversa } from '#main/base/conversa'
import { comecoDe, enumerar, umaLinha } from '#main/base/texto'
import { getRuntime } from '#main/equipe/runtimes'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { semVazios } from '#main/store/estado/conserto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { explicarNoFeed } from '#main/tela/mensagens'
import { rotuloDaPessoa } from '#main/whatsapp/nomes-dados'
import { devolverConversaAsObrelas } from '#main/whatsapp/passes'
import {
  avisarDeQuemEspera,
  comUmaPessoa,
  daMesmaPessoa,
  darPorRespondida,
  deixarDeEsperar,
  jaRespondida,
  largarRespostasA,
  type QuemEspera,
  quemContaComAlguem,
  quemEspera,
} from '#main/whatsapp/quem-espera'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { Atendentes } from '#shared/canais'
import { aindaEspera, quemEspera as quemRecebe } from '#shared/decisoes'
import { type ClienteSemResposta, type HillMessage, MARCA_RECADO, PEDE_APROVACAO } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import { rotuloDoNumero } from './atendente'
import { respostaEsperaOSim, soAParteDela } from './explicacoes'
import { papeisDaEquipe } from './papeis'
import type { Recebida } from './recebida'

const TETO_DA_PERGUNTA = 200
const FECHOU = 'O aplicativo fechou, ou o computador desligou,'

export const canaisDoEmAberto = {
  'whatsapp:semResposta': quemEsperaNaTela,
  'whatsapp:jaRespondi': jaRespondi,
  'whatsapp:esperandoResposta': quantosEsperam,
} satisfies Atendentes

/** Do começo: se o aplicativo cair, é por aqui que ele sabe quem esperava. */
export function deixarEmAberto(recebida: Recebida): void {
  if (recebida.esperaResposta) store.deixarEmAberto(anotacaoDe(recebida))
}

export const fecharMensagem = ({ idNoFeed }: Recebida): void =>
  void deixarDeEsperar(({ id }) => id === idNoFeed)

/** O que ele ouviu responde também o que tinha escrito antes. */
export const fecharConversa = (recebida: Recebida): void =>
  void darPorRespondida(recebida, { de: 'menu', leuAte: recebida.chegouEm })

/** Quem ainda não estava na lista renova o aviso, a não ser que a espera seja `calada`. */
export function deixarSemResposta(
  recebida: Recebida,
  porque: Partial<EmAberto> & { porque: string },
  calada = false,
): void {
  if (!recebida.esperaResposta || recebida.foiLimpa()) return
  const jaEsperava = quemContaComAlguem().some(daMesmaPessoa(recebida))
  store.deixarEmAberto(semVazios({ ...anotacaoDe(recebida), ...porque }))
  avisarTela('talvim:antsChanged')
  if (!calada && !jaEsperava) avisarDeQuemEspera()
}

/** Quem era atendido, ou esperava a vez, quando o aplicativo fechou ou caiu; ou, com `limpou`, no que ficou da limpeza. */
export function contarQuemFicouNoMeio(limpou?: string): void {
  for (const uma of store.emAberto()) {
    if (jaOuviuTudo(uma)) {
      deixarDeEsperar(({ id }) => id === uma.id)
      continue
    }
    const { respondeu, porque = porQueParouNoMeio(uma, limpou ?? FECHOU), ...resto } = uma
    // As Obrelas esqueceram o que todos eles escreveram.
    store.deixarEmAberto({ promessa: 'pessoa', ...resto, porque })
    if (uma.porque || limpou) continue
    explicarNoFeed(uma.id, porque, respondeu ? 'em-parte' : undefined)
    if (!respondeu) relatarQueFechou(uma)
  }
  // Os avisos de ontem ficaram na janela que fechou; os de agora, a limpeza levou.
  if (quemContaComAlguem().length > 0) avisarDeQuemEspera()
}

/** Sem colegas que dividam a mensagem com ela, a resposta que saiu era a única. */
const jaOuviuTudo = ({ porque, respondeu, slot }: EmAberto): boolean =>
  !porque && !!respondeu && papeisDaEquipe(store.listAnts(), slot).respondem.length < 2

const porQueParouNoMeio = ({ respondeu }: EmAberto, oQueHouve: string): string =>
  respondeu
    ? `${oQueHouve} antes de a equipe terminar de responder. ${soAParteDela(store.nomeDe(respondeu))}`
    : `${oQueHouve} antes de alguém responder.`

/** Ela não chegou a dizer nada no relatório; a linha fica no dia em que a pessoa escreveu. */
function relatarQueFechou({ nome, chatId, slot, chegouEm }: EmAberto): void {
  const [dona] = papeisDaEquipe(store.listAnts(), slot).respondem
  if (!dona) return
  const quem = comTelefone(nomeEntreAspas(quemEscreveu(getRuntime(dona.id), nome, chatId)), chatId)
  const resumo = `Não consegui atender a mensagem de ${quem}: o aplicativo fechou, ou o computador desligou, antes de alguém responder.`
  store.relatar(dona.id, 'erro', 'contato', resumo, { agora: Date.parse(chegouEm) })
}

/** Até alguém responder a eles ou o gestor dizer que já cuidou disso. */
function quemEsperaNaTela(): ClienteSemResposta[] {
  const mensagens = store.listMessages()
  const feed = mensagens
    .filter(({ channelId }) => ehFeed(channelId))
    .map((mensagem) => ({ ...mensagem, pessoa: chatDaPessoa(mensagem.from.id) }))
  // O que uma Obrela deixou com ele sobre a pessoa, como está na conversa dela.
  const perguntas = new Map(
    mensagens.flatMap(({ espera, decisao, text }) => (espera && !decisao ? [[espera, text]] : [])),
  )
  const oQueQuer = ({ id, assunto }: EmAberto) =>
    perguntas.get(id)?.replace(MARCA_RECADO, '').replaceAll('**', '').replace(`${PEDE_APROVACAO}\n`, '') ??
    assunto
  const prontas = mensagens.flatMap(({ channelId, decisao }) =>
    aindaEspera(decisao) ? quemRecebe(decisao).map(({ para: chatId }) => ({ chatId, channelId })) : [],
  )
  const variosNumeros = store.numerosDeWhatsApp().length > 1
  return quemEspera(oQueQuer, true).map((uma) => {
    const { id, chatId, slot, desde, assunto, quieta, comVoceAte, esperas } = uma
    const pronta = prontas.findLast(daMesmaPessoa(uma))
    const porque = pronta ? respostaEsperaOSim(store.nomeDe(pronta.channelId)) : (uma.porque ?? '')
    const emGrupo = ehGrupo(chatId) || undefined
    const nome = emGrupo ? uma.nome : rotuloDaPessoa(chatId, uma.nome)
    const numeros = new Set(esperas.map((espera) => rotuloDoNumero(espera.slot)))
    const numero = variosNumeros ? enumerar(numeros) : undefined
    const escrito = oQueEscreveu(uma, feed)
    const daTela = { id, chatId, slot, desde, assunto, porque, quieta, comVoceAte, emGrupo, nome, numero }
    return semVazios({ ...daTela, ...escrito })
  })
}

/**
 * Tudo desde a última resposta, até onde o feed o guarda. Um "vou confirmar" não respondeu ao que ainda espera. Em um
 * grupo, só a própria mensagem.
 */
function oQueEscreveu(
  { id, chatId, desde, esperas }: QuemEspera,
  feed: (HillMessage & { pessoa: string })[],
) {
  const dePessoa = chatDaPessoa(chatId)
  if (ehGrupo(chatId)) return { escreveu: feed.flatMap((uma) => (uma.id === id ? uma.text : [])) }
  const quando = ({ createdAt, escritaEm = createdAt }: HillMessage) => escritaEm
  const canais = esperas.map(({ slot }) => canalDoNumero(slot))
  const dela = feed.filter(({ channelId, pessoa }) => canais.includes(channelId) && pessoa === dePessoa)
  const ate = (hora: string) => dela.findLast((mensagem) => quando(mensagem) <= hora)
  const queEsperam = new Set(esperas.map(({ chegouEm, escritaEm = chegouEm }) => ate(escritaEm)))
  const escreveu = dela.filter(
    (mensagem) => queEsperam.has(mensagem) || (!mensagem.respondida && quando(mensagem) > desde),
  )
  return { escreveu: escreveu.map(({ text }) => text), leiaNoCelular: !ate(desde) || undefined }
}

/** O que a pessoa escreveu depois que ele leu a lista continua esperando. */
function jaRespondi(ids: string[]): void {
  const comEle = comUmaPessoa()
  const esperas = [...store.emAberto(), ...comEle]
  const vistas = esperas.filter(({ id }) => ids.includes(id))
  // A mesma pessoa pode ter escrito em dois números.
  const daVista = (uma: EmAberto) => (vista: EmAberto) =>
    vista.id === uma.id ||
    (!ehGrupo(uma.chatId) && daMesmaPessoa(uma)(vista) && uma.chegouEm <= vista.chegouEm)
  for (const uma of esperas.filter((espera) => vistas.some(daVista(espera)))) {
    if (comEle.some(daMesmaPessoa(uma))) devolverConversaAsObrelas(uma.chatId)
    store.ficarComUmaPessoa(uma)
    darPorRespondida(uma, { de: 'gestor', leuAte: uma.chegouEm, responde: uma.id })
    // O aviso que vai a um grupo não responde a quem perguntou nele.
    largarRespostasA(
      uma.chatId,
      ({ para, responde }) => jaRespondida(responde) || (!responde && !ehGrupo(para)),
    )
  }
}

function quantosEsperam(): number {
  return new Set(
    store.emAberto().flatMap((uma) => (uma.porque || uma.respondeu ? [] : [chaveDaConversa(uma)])),
  ).size
}

function anotacaoDe(recebida: Recebida): EmAberto {
  const { idNoFeed: id, slot, chatId, quem: nome, chegouEm, escritaEm, respondeA, opcao } = recebida
  const assunto = respondeA
    ? `A empresa lhe tinha escrito: “${comecoDe(umaLinha(respondeA), TETO_DA_PERGUNTA)}”`
    : opcao?.rotulo
  return semVazios({ id, slot, chatId, nome, chegouEm, escritaEm, opcaoId: opcao?.id, assunto })
}
