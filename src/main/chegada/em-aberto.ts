import { comTelefone, nomeEntreAspas, quemDizSer } from '#main/agents/entradas/whatsapp/lote'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import { ehGrupo } from '#main/base/chats'
import { chaveDaConversa } from '#main/base/conversa'
import { quandoCurto } from '#main/base/tempo'
import { comecoDe, umaLinha } from '#main/base/texto'
import { deixarRecado } from '#main/colonia/colonia'
import { getRuntime } from '#main/equipe/runtimes'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { semVazios } from '#main/store/estado/conserto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { explicarNoFeed } from '#main/tela/mensagens'
import { rotuloDaPessoa } from '#main/whatsapp/nomes-dados'
import {
  avisarDeQuemEspera,
  darPorRespondida,
  deixarDeEsperar,
  jaRespondida,
  largarRespostasA,
  QUEM_NAO_ESTA,
  type QuemEspera,
  quemFicouSemResposta,
  umaPorConversa,
} from '#main/whatsapp/quem-espera'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { Atendentes } from '#shared/canais'
import type { ClienteSemResposta, HillMessage } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { rotuloDoNumero } from './atendente'
import { ASSUMA_E_RESPONDA, soAParteDela } from './explicacoes'
import { papeisDaEquipe } from './papeis'
import type { Recebida } from './recebida'

/** O gestor sabe do primeiro na hora; dos seguintes, juntos, de dez em dez minutos. */
const JANELA_DO_AVISO = 10 * 60_000
const TETO_DA_PERGUNTA = 200
const FECHOU = 'O aplicativo fechou, ou o computador desligou,'
const ONDE_ASSUMIR = `Para assumir uma conversa, abra ${TELAS.equipe}: o botão 🙋 está ao lado do nome de cada um.`
export const QUEM_E = `Veja quem é em ${TELAS.equipe}.`

type Porque = Partial<EmAberto> & { porque: string }

/** Enquanto corre, quem se perde espera por ela. */
let janela: NodeJS.Timeout | undefined

export const canaisDoEmAberto = {
  'whatsapp:semResposta': semRespostaPorObrela,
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

/** Por algo que dura, como uma pausa: não há um recado para cada um. Responde se ele aparece na linha de alguém. */
export function marcarSemResposta(recebida: Recebida, porque: Porque): boolean {
  return anotarPorque(recebida, { ...porque, contado: true }) && store.listAnts().some(({ hired }) => hired)
}

/** `semPressa`, de quem ouviu o que fazer: se ele escrever de novo e for atendido, não há o que contar. */
export function contarPerdida(recebida: Recebida, porque: Porque, semPressa = false): void {
  if (!anotarPorque(recebida, porque)) return
  if (semPressa) setTimeout(() => janela ?? contarPerdidas(), JANELA_DO_AVISO).unref()
  // As mensagens seguidas de um cliente terminam juntas.
  else janela ??= setTimeout(contarPerdidas)
}

/** Quem era atendido, ou esperava a vez, quando o aplicativo fechou ou caiu; ou, com `limpou`, no que ficou da limpeza. */
export function contarQuemFicouNoMeio(limpou?: string): void {
  for (const uma of store.emAberto()) {
    if (jaOuviuTudo(uma)) {
      deixarDeEsperar(({ id }) => id === uma.id)
      continue
    }
    // As Obrelas esqueceram o que todos eles escreveram.
    const perdida = uma.porque ? uma : cortada(uma, limpou ?? FECHOU)
    store.deixarEmAberto({ promessa: 'pessoa', ...perdida })
    if (uma.porque || limpou) continue
    explicarNoFeed(uma.id, perdida.porque ?? '', perdida.aConferir)
    if (!uma.respondeu) relatarQueFechou(uma)
  }
  contarPerdidas(!limpou)
  // Os avisos de ontem ficaram na janela que fechou.
  if (!janela && !limpou) avisarQueEsperam()
}

/** Sem colegas que dividam a mensagem com ela, a resposta que saiu era a única. */
const jaOuviuTudo = ({ porque, respondeu, slot }: EmAberto): boolean =>
  !porque && !!respondeu && papeisDaEquipe(store.listAnts(), slot).respondem.length < 2

const cortada = ({ respondeu, ...uma }: EmAberto, oQueHouve: string) => ({
  ...uma,
  ...(respondeu && { aConferir: 'em-parte' as const }),
  porque: respondeu
    ? `${oQueHouve} antes de a equipe terminar de responder. ${soAParteDela(store.nomeDe(respondeu))}`
    : `${oQueHouve} antes de alguém responder. ${ASSUMA_E_RESPONDA}`,
})

/** Ela não chegou a dizer nada no relatório; a linha fica no dia em que a pessoa escreveu. */
function relatarQueFechou(uma: EmAberto): void {
  const dona = quemConta(uma)
  if (!dona) return
  const quem = comTelefone(nomeEntreAspas(remetenteDe(uma, dona)), uma.chatId)
  const resumo = `Não consegui atender a mensagem de ${quem}: o aplicativo fechou, ou o computador desligou, antes de alguém responder.`
  store.relatar(dona, 'erro', 'contato', resumo, { agora: Date.parse(uma.chegouEm) })
}

/** Pelo id da Obrela, até alguém responder a eles ou o gestor dizer que já cuidou disso. */
function semRespostaPorObrela(): Record<string, ClienteSemResposta[]> {
  const clientes: Record<string, ClienteSemResposta[]> = {}
  const emAberto = new Set(store.emAberto().map(({ id }) => id))
  const esperam = store
    .listMessages()
    .filter(({ id, channelId, respondida }) => ehFeed(channelId) && (!respondida || emAberto.has(id)))
  for (const uma of quemFicouSemResposta()) {
    const dona = quemConta(uma)
    if (!dona) continue
    const { chatId, slot, porque = '' } = uma
    const numero = noNumero(slot) || undefined
    const emGrupo = ehGrupo(chatId) || undefined
    const nome = emGrupo ? uma.nome : rotuloDaPessoa(chatId, uma.nome)
    const cliente = { ...uma, ...oQueEscreveu(uma, esperam), porque, nome, emGrupo, numero }
    clientes[dona] = [...(clientes[dona] ?? []), semVazios(cliente)]
  }
  return clientes
}

/** Tudo desde a última resposta, até onde o feed o guarda. Em um grupo, só a própria mensagem. */
function oQueEscreveu({ id, chatId, slot, desde }: QuemEspera, esperam: HillMessage[]) {
  const pessoa = chatDaPessoa(chatId)
  if (ehGrupo(pessoa)) return { escreveu: esperam.flatMap((uma) => (uma.id === id ? uma.text : [])) }
  const dela = esperam.filter(
    ({ channelId, from, createdAt }) =>
      createdAt >= desde && channelId === canalDoNumero(slot) && chatDaPessoa(from.id) === pessoa,
  )
  const [primeira] = dela
  if (!primeira) return { escreveu: [] }
  const escreveuAntes = primeira.createdAt > desde || undefined
  return { escreveu: dela.map(({ text }) => text), escreveuAntes }
}

/** O que a pessoa escreveu depois que ele leu a lista continua esperando. */
function jaRespondi(ids: string[]): void {
  for (const vista of store.emAberto().filter(({ id }) => ids.includes(id))) {
    store.ficarComUmaPessoa(vista)
    darPorRespondida(vista, { de: 'gestor', leuAte: vista.chegouEm, responde: vista.id })
    // O aviso que vai a um grupo não responde a quem perguntou nele.
    largarRespostasA(
      vista.chatId,
      ({ para, responde }) => jaRespondida(responde) || (!responde && !ehGrupo(para)),
    )
  }
}

function quantosEsperam(): number {
  return new Set(
    store.emAberto().flatMap((uma) => (uma.porque || uma.respondeu ? [] : [chaveDaConversa(uma)])),
  ).size
}

function anotarPorque(recebida: Recebida, porque: Porque): boolean {
  if (!recebida.esperaResposta || recebida.foiLimpa()) return false
  store.deixarEmAberto(semVazios({ ...anotacaoDe(recebida), ...porque }))
  avisarTela('talvim:antsChanged')
  return true
}

function anotacaoDe(recebida: Recebida): EmAberto {
  const { idNoFeed: id, slot, chatId, quem: nome, chegouEm, escritaEm, respondeA, opcao } = recebida
  const assunto = respondeA
    ? `A empresa lhe tinha escrito: “${comecoDe(umaLinha(respondeA), TETO_DA_PERGUNTA)}”`
    : opcao?.rotulo
  return semVazios({ id, slot, chatId, nome, chegouEm, escritaEm, opcaoId: opcao?.id, assunto })
}

/** De quem não chegou a uma Obrela, ou era de uma que saiu, conta a primeira que responderia. */
function quemConta({ obrelaId, slot }: EmAberto): string | undefined {
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const dela = contratadas.find(({ id }) => id === obrelaId)
  return (dela ?? papeisDaEquipe(contratadas, slot).respondem[0] ?? contratadas[0])?.id
}

export function contarPerdidas(reabriu = false): void {
  // O que falta contar fica para a próxima abertura.
  if (aplicativoFechando()) return
  const novas = store.emAberto().filter(({ porque, contado }) => porque && !contado)
  clearTimeout(janela)
  janela = novas.length > 0 ? setTimeout(contarPerdidas, JANELA_DO_AVISO).unref() : undefined
  if (!janela) return

  const donas = [...new Set(novas.flatMap((uma) => quemConta(uma) ?? []))]
  const noFim = reabriu ? `${QUEM_NAO_ESTA}\n\n${ONDE_ASSUMIR}` : ONDE_ASSUMIR
  for (const id of donas)
    deixarORecado(id, umaPorConversa(novas.filter((uma) => quemConta(uma) === id)), noFim)
  for (const uma of novas) store.deixarEmAberto({ ...uma, contado: true })
  avisarQueEsperam()
}

/** Sem o nome de ninguém, que o sistema guardaria; e sem quantos são, que muda a cada resposta. */
function avisarQueEsperam(): void {
  const [uma, outra] = Object.values(semRespostaPorObrela())
    .flat()
    .filter(({ quieta }) => !quieta)
  if (outra) avisarDeQuemEspera('Há clientes à sua espera', `Quem são e por quê está em ${TELAS.equipe}.`)
  else if (uma) avisarDeQuemEspera('Um cliente espera por você', `${uma.porque} ${QUEM_E}`)
}

/** Cada um pode estar em um celular; vazio quando a empresa só tem um. */
const noNumero = (slot: number): string => (store.numerosDeWhatsApp().length > 1 ? rotuloDoNumero(slot) : '')

const remetenteDe = ({ nome, chatId }: EmAberto, obrelaId: string) =>
  quemEscreveu(getRuntime(obrelaId), nome, chatId)

function quandoEscreveu({ chegouEm, escritaEm }: EmAberto): string {
  const chegou = quandoCurto(chegouEm, Date.now())
  return escritaEm ? `${quandoCurto(escritaEm, Date.now())} (só chegou ${chegou})` : chegou
}

function deixarORecado(obrelaId: string, perdidas: EmAberto[], noFim: string): void {
  const linhas = perdidas.map((uma) => {
    const { slot, porque } = uma
    const numero = noNumero(slot)
    const onde = numero && `, no número "${numero}"`
    const quem = comTelefone(quemDizSer(remetenteDe(uma, obrelaId)), uma.chatId)
    return `- ${quem}${onde}, ${quandoEscreveu(uma)}: ${porque}`
  })
  const texto = `${linhas.join('\n')}\n\n${noFim}`
  deixarRecado(obrelaId, 'Confira estes clientes no WhatsApp', texto, { citaContatos: true })
}
