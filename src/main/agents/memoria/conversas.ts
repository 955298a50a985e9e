import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'

/** Os áudios seguidos de uma pessoa ficam em uma linha só: uma rajada não apaga o resto da conversa. */
export type LinhaDaSessao =
  | { tipo: 'texto'; texto: string }
  | { tipo: 'audio'; cabeca: string; doGestor: boolean; partes: { slot: number; trecho: string }[] }

/** O que passou no WhatsApp com o aplicativo aberto; a conversa escrita por último é a última do mapa. */
export type Conversas = Map<string, LinhaDaSessao[]>

export type Chegada = {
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
const TETO_LINHA_DE_AUDIOS = 12_000

export const MARCA_DE_AUDIO_NA_MEMORIA = 'ÁUDIO TRANSCRITO — fala gravada, não digitada'

export function remember(conversas: Conversas, chatId: string, linha: string | LinhaDaSessao): void {
  const chave = chaveDaSessao(chatId)
  if (!chave) return
  const nova: LinhaDaSessao = typeof linha === 'string' ? { tipo: 'texto', texto: linha } : linha
  const linhas = [...(conversas.get(chave) ?? []), nova].slice(-LINHAS_POR_CONVERSA)
  conversas.delete(chave)
  conversas.set(chave, linhas)
  const [maisAntiga] = conversas.keys()
  if (conversas.size > TETO_CONVERSAS_NA_SESSAO && maisAntiga) conversas.delete(maisAntiga)
}

export function lembrarChegada(conversas: Conversas, chatId: string, chegada: Chegada): void {
  const { origem, quemCurta, texto, audioTranscrito = false, doGestor } = chegada
  const trecho = citarEmUmaLinha(texto)
  if (!audioTranscrito) {
    remember(conversas, chatId, `[WhatsApp · ${origem}] ${quemCurta}: ${trecho}`)
    return
  }

  const cabeca = `[WhatsApp · ${origem} · ${MARCA_DE_AUDIO_NA_MEMORIA}] ${quemCurta}:`
  const linhas = conversas.get(chaveDaSessao(chatId))
  const ultima = linhas?.at(-1)
  // Pela cabeça que o aplicativo montou: o texto de um terceiro não passa por continuação.
  const continua =
    ultima?.tipo === 'audio' &&
    ultima.cabeca === cabeca &&
    textoDaLinhaDaSessao(ultima).length < TETO_LINHA_DE_AUDIOS
  if (continua) linhas?.pop()
  const linha: LinhaDaSessao = continua ? ultima : { tipo: 'audio', cabeca, doGestor: !!doGestor, partes: [] }
  remember(conversas, chatId, { ...linha, partes: [...linha.partes, { slot: doGestor?.slot ?? 0, trecho }] })
}

/** Só o que saiu de fato: um envio recusado nunca vira memória. */
export function lembrarEnvio(conversas: Conversas, chatId: string, texto: string): void {
  remember(conversas, chatId, `[WhatsApp] eu respondi: ${citarEmUmaLinha(texto)}`)
}

/** Sem conversa, as últimas de todas. O que é do gestor só aparece quando a execução é dele. */
export function linhasDaSessao(
  conversas: Conversas,
  chatId: string | undefined,
  daConversaDele: boolean,
  talvezSejaDele: (chave: string) => boolean,
): string[] {
  if (chatId !== undefined) {
    return recortarDaSessao(conversas.get(chaveDaSessao(chatId)) ?? [], daConversaDele).map(
      textoDaLinhaDaSessao,
    )
  }
  return [...conversas]
    .filter(([chave]) => daConversaDele || !talvezSejaDele(chave))
    .flatMap(([, linhas]) => recortarDaSessao(linhas, daConversaDele))
    .slice(-LINHAS_SEM_CONVERSA)
    .map(textoDaLinhaDaSessao)
}

export function recortarDaSessao(linhas: LinhaDaSessao[], daConversaDele: boolean): LinhaDaSessao[] {
  return linhas.filter((linha) => daConversaDele || linha.tipo === 'texto' || !linha.doGestor)
}

export function temAudioDoGestor(conversas: Conversas, chatId: string): boolean {
  return (conversas.get(chaveDaSessao(chatId)) ?? []).some(
    (linha) => linha.tipo === 'audio' && linha.doGestor,
  )
}

function chaveDaSessao(chatId: string): string {
  return chatId.trim().toLowerCase()
}

function textoDaLinhaDaSessao(linha: LinhaDaSessao): string {
  return linha.tipo === 'texto'
    ? linha.texto
    : [linha.cabeca, ...linha.partes.map(({ trecho }) => trecho)].join(' ')
}
