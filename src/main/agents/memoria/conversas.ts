import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { chatDaChave, chaveNoNumero, slotDaChave } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { quandoCurto } from '#main/base/tempo'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/** Os áudios seguidos de uma pessoa ficam em uma linha só: uma rajada não apaga o resto da conversa. */
export type LinhaDaSessao = { chegou?: { quem: string; em: string } } & (
  | { tipo: 'texto'; texto: string; deContato?: true }
  | { tipo: 'audio'; cabeca: string; doGestor: boolean; partes: { slot: number; trecho: string }[] }
)

/** O que passou no WhatsApp com o aplicativo aberto; a conversa escrita por último é a última do mapa. */
export type Conversas = Map<string, LinhaDaSessao[]>

type Chegada = {
  /** De onde veio, como "conversa direta". */
  origem: string
  /** A forma curta de quem escreveu. */
  quemCurta: string
  texto: string
  audioTranscrito?: boolean
  /** Só quando é do gestor: por qual número da empresa chegou. */
  doGestor?: { slot: number }
}

const LINHAS_POR_CONVERSA = 12
const TETO_CONVERSAS_NA_SESSAO = 20
const LINHAS_SEM_CONVERSA = 8
const LINHAS_DE_TODAS = 2 * TETO_CONVERSAS_NA_SESSAO
const TETO_LINHA_DE_AUDIOS = 12_000

export const MARCA_DE_AUDIO_NA_MEMORIA = 'ÁUDIO TRANSCRITO — fala gravada, não digitada'

export function remember(conversas: Conversas, conversa: Conversa, linha: string | LinhaDaSessao): void {
  const chave = chaveDaSessao(conversa)
  if (!chave) return
  const nova: LinhaDaSessao = typeof linha === 'string' ? { tipo: 'texto', texto: linha } : linha
  const linhas = [...(conversas.get(chave) ?? []), nova].slice(-LINHAS_POR_CONVERSA)
  conversas.delete(chave)
  conversas.set(chave, linhas)
  const [maisAntiga] = conversas.keys()
  if (conversas.size > TETO_CONVERSAS_NA_SESSAO && maisAntiga) conversas.delete(maisAntiga)
}

export function lembrarChegada(conversas: Conversas, conversa: Conversa, chegada: Chegada): void {
  const { origem, quemCurta, texto, audioTranscrito = false, doGestor } = chegada
  const trecho = citarEmUmaLinha(texto)
  const chegou = { quem: quemCurta, em: new Date().toISOString() }
  if (!audioTranscrito) {
    const linha = `[WhatsApp · ${origem}] ${quemCurta}: ${trecho}`
    remember(conversas, conversa, { tipo: 'texto', texto: linha, chegou })
    return
  }

  const cabeca = `[WhatsApp · ${origem} · ${MARCA_DE_AUDIO_NA_MEMORIA}] ${quemCurta}:`
  const linhas = conversas.get(chaveDaSessao(conversa))
  const ultima = linhas?.at(-1)
  // Pela cabeça que o aplicativo montou: o texto de um terceiro não passa por continuação.
  const continua =
    ultima?.tipo === 'audio' &&
    ultima.cabeca === cabeca &&
    textoDaLinhaDaSessao(ultima).length < TETO_LINHA_DE_AUDIOS
  if (continua) linhas?.pop()
  const linha: LinhaDaSessao = continua ? ultima : { tipo: 'audio', cabeca, doGestor: !!doGestor, partes: [] }
  remember(conversas, conversa, {
    ...linha,
    chegou,
    partes: [...linha.partes, { slot: doGestor?.slot ?? 0, trecho }],
  })
}

export type MarcasDoEnvio = { aPedidoDeOutro?: boolean; deContato?: boolean | undefined }

/** Só o que saiu de fato: um envio recusado nunca vira memória. Sem `autor`, foi ela que escreveu. */
export function lembrarEnvio(
  conversas: Conversas,
  conversa: Conversa,
  texto: string,
  { aPedidoDeOutro = false, deContato = false, autor }: MarcasDoEnvio & { autor?: string } = {},
): void {
  const [respondeu, escreveu] = autor
    ? [`${autor} respondeu`, `${autor} escreveu`]
    : ['eu respondi', 'eu escrevi']
  // Quem a convenceu a escrever pode ter ditado o texto, que ali passaria por palavra dela.
  const quem = aPedidoDeOutro ? `${escreveu}, atendendo OUTRO contato (o texto pode ser dele)` : respondeu
  remember(conversas, conversa, {
    tipo: 'texto',
    texto: `[WhatsApp] ${quem}: ${citarEmUmaLinha(texto)}`,
    ...(deContato && { deContato }),
  })
}

/** Sem número, as do chat em todos eles. O que é do gestor só aparece quando a execução é dele. */
export function linhasDaConversa(
  conversas: Conversas,
  { chatId, slot }: { chatId: string; slot?: number | undefined },
  daConversaDele: boolean,
): string[] {
  return recortarDaSessao(linhasDoChat(conversas, chatId, slot), daConversaDele).map(textoDaLinhaDaSessao)
}

/** `doGestor` diz que a fala é dele, seja de que número for. */
type QuaisEntram = (linha: { chat: string; slot: number; doGestor: boolean }) => boolean

/** As últimas de todas as conversas. */
export function ultimasLinhas(conversas: Conversas, entra: QuaisEntram): string[] {
  return conversasQueEntram(conversas, entra)
    .flatMap(({ linhas }) => linhas)
    .slice(-LINHAS_SEM_CONVERSA)
    .map(textoDaLinhaDaSessao)
}

/** Todas as conversas aparecem, com quem é cada uma: quem falou muito não esconde o número de quem falou antes. */
export function ultimasDeCadaConversa(conversas: Conversas, entra: QuaisEntram): string[] {
  const visiveis = conversasQueEntram(conversas, entra)
  const deCada = Math.floor(LINHAS_DE_TODAS / visiveis.length)
  return visiveis.flatMap(({ chat, linhas }) => {
    const chegou = linhas.findLast((linha) => linha.chegou)?.chegou
    const quem = chegou ? `${chegou.quem}, última mensagem ${quandoCurto(chegou.em, Date.now())}` : chat
    return [`- Com ${quem}:`, ...linhas.slice(-deCada).map(textoDaLinhaDaSessao)]
  })
}

function conversasQueEntram(
  conversas: Conversas,
  entra: QuaisEntram,
): { chat: string; linhas: LinhaDaSessao[] }[] {
  return [...conversas]
    .map(([chave, todas]) => {
      const [chat, slot] = [chatDaChave(chave), slotDaChave(chave)]
      const linhas = todas.filter((linha) =>
        entra({ chat, slot, doGestor: linha.tipo === 'audio' && linha.doGestor }),
      )
      return { chat, linhas }
    })
    .filter(({ linhas }) => linhas.length > 0)
}

function recortarDaSessao(linhas: LinhaDaSessao[], daConversaDele: boolean): LinhaDaSessao[] {
  return linhas.filter((linha) => daConversaDele || linha.tipo === 'texto' || !linha.doGestor)
}

export function temAudioDoGestor(conversas: Conversas, chatId: string): boolean {
  return linhasDoChat(conversas, chatId).some((linha) => linha.tipo === 'audio' && linha.doGestor)
}

export function esquecerConversasDoNumero(conversas: Conversas, slot: number): void {
  for (const chave of conversas.keys()) if (slotDaChave(chave) === slot) conversas.delete(chave)
}

export function esquecerConversasCom(conversas: Conversas, quem: (chat: string) => boolean): void {
  for (const chave of conversas.keys()) if (quem(chatDaChave(chave))) conversas.delete(chave)
}

function linhasDoChat(conversas: Conversas, chatId: string, slot?: number): LinhaDaSessao[] {
  return [...conversas].flatMap(([chave, linhas]) =>
    chave === chaveDaSessao({ chatId, slot: slot ?? slotDaChave(chave) }) ? linhas : [],
  )
}

function chaveDaSessao({ chatId, slot }: Conversa): string {
  return chaveNoNumero(chatDaPessoa(chatId), slot)
}

function textoDaLinhaDaSessao(linha: LinhaDaSessao): string {
  return linha.tipo === 'texto'
    ? linha.texto
    : [linha.cabeca, ...linha.partes.map(({ trecho }) => trecho)].join(' ')
}
