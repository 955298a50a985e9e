import { avisoEspacado } from '#main/base/aviso-espacado'
import { chaveDeChat } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import type { Atendentes } from '#shared/canais'
import { nomeDaObrela } from '#shared/obrelas'
import {
  type ListaDePasses,
  type MudancaDePasse,
  type PasseParaHumano,
  type QuemPediu,
  valeNoNumero,
} from '#shared/passes'
import { TELAS } from '#shared/telas'
import { rotuloDaPessoa } from './nomes-dados'
import { avisarDeQuemEspera, conferirAvisoDeQuemEspera, daMesmaPessoa, largarRespostasA } from './quem-espera'

type Passagem = { ok: true; passe: PasseParaHumano } | { ok: false; erro: string }
type Devolucao = { ok: true; devolvido: boolean } | { ok: false; erro: string }

/** `slot` é o número por onde a conversa chega: é no feed dele que o gestor acha o passe. */
type PedidoDePassagem = {
  chatId: string
  slot?: number
  por: QuemPediu
  obrelaId?: string | undefined
  motivo?: string
  noRelatorio?: string | undefined
}

/** Uma execução que já respondia ao contato quando ele foi passado a uma pessoa. */
export type RespondendoA = { obrelaId: string; chatId: string }

const NAO_GRAVEI =
  'Não consegui gravar que esta conversa está com uma pessoa. As Obrelas continuam atendendo este contato — tente de novo antes de responder por elas.'
const NAO_RECONHECI =
  'Não reconheci esse contato do WhatsApp, então não passei a conversa para ninguém. Use o chatId exato que veio com a mensagem (ex.: 554199990000@c.us).'
const E_A_SUA =
  'Esta conversa é a sua, e ela nunca fica reservada: senão as Obrelas deixariam de responder a você no WhatsApp.'
const NAO_DEVOLVI =
  'Não consegui devolver esta conversa agora. Ela continua com a pessoa (as Obrelas seguem sem ver as mensagens) — tente de novo.'

const deVezEmQuando = avisoEspacado()

/** Os vivos da última leitura, e os vencidos de que o gestor ainda não soube. */
let passesConhecidos: PasseParaHumano[] = []

export const canaisDosPasses = {
  'whatsapp:passes': passesParaTela,
  'whatsapp:assumirConversa': (chatId, slot) =>
    comALista(passarConversaParaHumano({ chatId, slot, por: 'gestor' })),
  'whatsapp:devolverConversa': (chatId) => comALista(devolverConversaAsObrelas(chatId)),
} satisfies Atendentes

/** Sem saber de quem é a conversa, ninguém a recebe: nenhuma Obrela pode responder por cima de uma pessoa. */
export function podeEntregarAsObrelas(conversa: Conversa): boolean {
  try {
    return store.donoDaConversa(conversa) !== 'humano'
  } catch (erro) {
    console.error('[passe] não consegui saber de quem é esta conversa:', erro)
    deVezEmQuando(avisarQueNaoSeiDosPasses)
    return false
  }
}

/** Reserva a conversa para uma pessoa da empresa, e conta ao gestor quando quem pediu foi uma Obrela. */
export function passarConversaParaHumano({ chatId, ...pedido }: PedidoDePassagem): Passagem {
  let passe: PasseParaHumano | null
  try {
    if (store.ehONumeroDoGestor(chatId)) return { ok: false, erro: E_A_SUA }
    passe = store.passarParaHumano(chatId, pedido)
  } catch (erro) {
    console.error('[passe] não consegui gravar o passe para humano:', erro)
    return { ok: false, erro: NAO_GRAVEI }
  }
  if (!passe) return { ok: false, erro: NAO_RECONHECI }
  if (passe.por === 'gestor') largarRespostasA(passe.chatId, () => true)
  if (passe.por === 'obrela') avisarDaPassagem(passe.chatId)
  avisarPassesMudaram()
  return { ok: true, passe }
}

/** Só muda quem atende: quem ninguém respondeu continua na lista. */
export function devolverConversaAsObrelas(escrito: string): Devolucao {
  // A linha dela pode trazer outro endereço.
  const { chatId } = lerPasses()?.find(daMesmaPessoa({ chatId: escrito })) ?? { chatId: escrito }
  let devolvido: boolean
  try {
    devolvido = store.devolverParaObrela(chatId, 'gestor')
  } catch (erro) {
    console.error('[passe] não consegui devolver a conversa às Obrelas:', erro)
    return { ok: false, erro: NAO_DEVOLVI }
  }
  avisarPassesMudaram()
  return { ok: true, devolvido }
}

/**
 * As que uma pessoa atende neste número; `null` quer dizer que não deu para ler, e então ninguém pode receber nada.
 * Para quem já respondia a um contato, não conta o passe de uma colega; o que o gestor assumiu fecha na hora.
 */
export function conversasComHumano(slot: number, respondendo?: RespondendoA): string[] | null {
  const deUmaColega = ({ chatId, por, obrelaId }: PasseParaHumano) =>
    respondendo !== undefined &&
    por === 'obrela' &&
    obrelaId !== respondendo.obrelaId &&
    chatId === chaveDeChat(respondendo.chatId)
  const daqui = lerPasses()?.filter((passe) => valeNoNumero(passe, slot) && !deUmaColega(passe))
  return daqui?.map(({ chatId }) => chatId) ?? null
}

export function avisarPassesMudaram(): void {
  avisarTela('talvim:passes', passesParaTela())
  // A lista de quem espera também muda.
  avisarTela('talvim:antsChanged')
  conferirAvisoDeQuemEspera()
}

/** Depois de o passe ser gravado: é dele que saem quem a passou e por quê. */
export function avisarDaPassagem(chatId: string, acrescimo = ''): void {
  const daPessoa = (um: { chatId: string }) => um.chatId === chaveDeChat(chatId)
  const noFeed = store.numerosDoFeed(Infinity).find(daPessoa)
  const passe = lerPasses()?.find(daPessoa)
  const titulo = `${(passe && nomeDeQuemPassou(passe)) || 'Uma Obrela'} passou uma conversa para você`
  const motivo = (passe?.motivo ?? 'Ela não disse o motivo.') + acrescimo
  const corpo = noFeed ? `${rotuloDaPessoa(chatId, noFeed.nome)} — ${motivo}` : motivo
  avisarDeQuemEspera({ titulo, corpo: `Veja qual é em ${TELAS.equipe}.` }, { titulo, corpo })
}

/** Cada passe vencido é respondido uma vez só. */
export function recolherPassesVencidos(): PasseParaHumano[] {
  const vivos = lerPasses()
  if (!vivos) return []
  const vencidos = quaisVenceram(passesConhecidos, vivos, Date.now())
  passesConhecidos = vivos
  return vencidos
}

/** `null` também para a Obrela que saiu da equipe: nenhum nome é inventado. */
export function nomeDeQuemPassou({ obrelaId = '' }: PasseParaHumano): string | null {
  const ant = store.getAnt(obrelaId)
  return ant?.hired ? nomeDaObrela(ant) : null
}

function comALista(resposta: Passagem | Devolucao): MudancaDePasse {
  return { ...(resposta.ok ? { ok: true } : resposta), ...passesParaTela() }
}

function passesParaTela(): ListaDePasses {
  const lidos = lerPasses()
  if (lidos) passesConhecidos = [...lidos, ...quaisVenceram(passesConhecidos, lidos, Date.now())]
  const passes = (lidos ?? []).map((passe) => ({
    ...passe,
    nome: rotuloDaPessoa(passe.chatId, passe.nome),
    obrelaNome: nomeDeQuemPassou(passe),
  }))
  return { sabemos: lidos !== null, passes }
}

function lerPasses(): PasseParaHumano[] | null {
  try {
    return store.conversasComHumano()
  } catch (erro) {
    console.error('[passe] não consegui ler quais conversas estão com atendimento humano:', erro)
    deVezEmQuando(avisarQueNaoSeiDosPasses)
    return null
  }
}

/** O que sumiu antes do prazo foi devolvido à mão. */
function quaisVenceram(
  conhecidos: PasseParaHumano[],
  vivos: PasseParaHumano[],
  agora: number,
): PasseParaHumano[] {
  const reservadas = new Set(vivos.map(({ chatId }) => chatId))
  return conhecidos.filter(
    ({ chatId, devolveEm }) => !reservadas.has(chatId) && Date.parse(devolveEm) <= agora,
  )
}

function avisarQueNaoSeiDosPasses(): void {
  notify(
    'Não sei quais conversas estão com você',
    'Enquanto eu não conseguir ler isso, as Obrelas não atendem o WhatsApp — nenhuma pode responder por cima de você. Me chame.',
  )
}
