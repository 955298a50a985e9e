import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { chatDaChave, chaveNoNumero, ehGrupo, slotDaChave } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { quandoCurto } from '#main/base/tempo'
import { cortar } from '#main/base/texto'
import { PRAZO_ESTADO_CONTATO_MS } from '#main/store/contatos/contatos'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/** O mesmo que em uma mensagem do canal dela. */
export type OQueRepete = { deFora?: boolean | undefined; deContato?: boolean | undefined }

/** `quem` só no que chegou. Os áudios seguidos de uma pessoa ficam em uma linha só, com o começo escrito uma vez. */
export type LinhaDaSessao = { em: string; quem?: string } & OQueRepete &
  (
    | {
        tipo: 'texto'
        texto: string
        /** Só no que respondeu a ele: até quando tinha lido. O que chegou depois ainda espera resposta. */
        leuAte?: string | undefined
        /** Só no que a empresa disse: foi ela, e não uma colega. */
        respondi?: boolean
        /** A resposta inteira, que traz dado da empresa: só a opção do menu em que ela foi dada a relê. */
        naOpcao?: string
      }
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
  /** Só no que chegou atrasado. */
  escritaEm?: string | undefined
  audioTranscrito?: boolean
  /** Na conversa dele, o que outra pessoa pode ter dito. */
  deFora?: boolean
  /** Só quando é do gestor: por qual número da empresa chegou. */
  doGestor?: { slot: number }
}

/** O mesmo do que ela anota de um contato. */
const PRAZO_DA_CONVERSA_MS = PRAZO_ESTADO_CONTATO_MS
/** Em caracteres, que é o que cada pedido ao modelo paga. */
const TETO_DA_LINHA = 3_000
/** Um pedido inteiro, com o cardápio que ela mandou no meio. */
const TETO_DA_CONVERSA = 11_000
/** Em um grupo, cada mensagem de qualquer um traria a conversa de todos. */
const TETO_DO_GRUPO = 4_000
/** O áudio dele que ela não guarda só existe aqui, e ele pode pedir o texto inteiro. */
const TETO_DO_GESTOR = 100_000
/** O dia cheio de uma loja, com sobra: uns 4 MB por Obrela. */
const TETO_DE_TODAS = 2_000_000

const LINHAS_SEM_CONVERSA = 8
const CONVERSAS_MOSTRADAS = 40
const LINHAS_MOSTRADAS = 40
const TETO_DA_LINHA_MOSTRADA = 600
/** Com mais do que isto no meio, não é a mesma fala, e o pedido pode já não ser de agora. */
export const PAUSA_MS = 60 * 60_000

const DITO_PELA_EMPRESA = '[WhatsApp] '
const DITO_POR_ELA = /^\[WhatsApp\] eu (respond|escrev)i/

export const MARCA_DE_AUDIO_NA_MEMORIA = 'ÁUDIO TRANSCRITO — fala gravada, não digitada'

/** Sem ela, quem já é cliente seria recebido como um estranho. Sem data: continua na frente do que sobrou. */
const O_COMECO_SAIU: LinhaDaSessao = {
  em: '',
  tipo: 'texto',
  texto: '[vocês já conversavam antes disto, e essa parte saiu da sua memória]',
}
const TUDO_SAIU = [O_COMECO_SAIU]

/** Cada mensagem confere as conversas do dia inteiro: só a que mudou é medida de novo. */
const tamanhos = new WeakMap<LinhaDaSessao[], number>()

export function remember(conversas: Conversas, conversa: Conversa, linha: string | LinhaDaSessao): void {
  const chave = chaveDaSessao(conversa)
  if (!chave) return
  const nova: LinhaDaSessao =
    typeof linha === 'string' ? { em: new Date().toISOString(), tipo: 'texto', texto: linha } : linha
  const linhas = comALinha(conversas.get(chave) ?? [], nova)
  const corte = new Date(Date.now() - PRAZO_DA_CONVERSA_MS).toISOString()
  conversas.delete(chave)
  conversas.set(chave, asQueCabem(linhas, tetoDaConversa(chave, linhas), corte))
  esquecerAsMaisAntigas(conversas, corte)
}

/** A resposta fica depois do que ela tinha lido: senão pareceria responder também à correção que chegou no meio. */
function comALinha(linhas: LinhaDaSessao[], nova: LinhaDaSessao): LinhaDaSessao[] {
  const leuAte = nova.tipo === 'texto' ? nova.leuAte : undefined
  const naoLida = leuAte ? linhas.findIndex(({ quem, em }) => quem && em > leuAte) : -1
  return naoLida < 0 ? [...linhas, nova] : linhas.toSpliced(naoLida, 0, nova)
}

/** Quem escreve muito só perde o começo da própria conversa. */
function asQueCabem(linhas: LinhaDaSessao[], teto: number, corte: string): LinhaDaSessao[] {
  let resta = teto
  const ultimaQueSai = linhas.findLastIndex((linha) => {
    resta -= tamanhoDaLinha(linha)
    return resta < 0 || linha.em < corte
  })
  return ultimaQueSai < 0 ? linhas : [O_COMECO_SAIU, ...linhas.slice(ultimaQueSai + 1)]
}

function esquecerAsMaisAntigas(conversas: Conversas, corte: string): void {
  let resta = TETO_DE_TODAS
  for (const [chave, linhas] of [...conversas].reverse()) {
    resta -= tamanhoDaConversa(linhas)
    const venceu = (linhas.at(-1)?.em ?? '') < corte
    if (resta < 0 || venceu) conversas.set(chave, TUDO_SAIU)
  }
}

function tamanhoDaConversa(linhas: LinhaDaSessao[]): number {
  const medido = tamanhos.get(linhas)
  if (medido !== undefined) return medido
  const tamanho = linhas.reduce((soma, linha) => soma + tamanhoDaLinha(linha), 0)
  tamanhos.set(linhas, tamanho)
  return tamanho
}

function tetoDaConversa(chave: string, linhas: LinhaDaSessao[]): number {
  if (linhas.some(ehAudioDoGestor)) return TETO_DO_GESTOR
  return ehGrupo(chave) ? TETO_DO_GRUPO : TETO_DA_CONVERSA
}

const tamanhoDaLinha = (linha: LinhaDaSessao): number =>
  linha.tipo === 'texto'
    ? linha.texto.length + (linha.naOpcao?.length ?? 0)
    : linha.partes.reduce((soma, { trecho }) => soma + trecho.length, linha.cabeca.length)

const ehAudioDoGestor = (linha: LinhaDaSessao): boolean => linha.tipo === 'audio' && linha.doGestor

export function lembrarChegada(conversas: Conversas, conversa: Conversa, chegada: Chegada): void {
  const { origem, quemCurta, texto, audioTranscrito = false, deFora, doGestor } = chegada
  const inteiro = doGestor && audioTranscrito
  const trecho = citarEmUmaLinha(inteiro ? texto : cortar(texto, TETO_DA_LINHA))
  const chegou = { quem: quemCurta, em: chegada.escritaEm ?? new Date().toISOString() }
  if (!audioTranscrito) {
    const linha = `[WhatsApp · ${origem}] ${quemCurta}: ${trecho}`
    remember(conversas, conversa, { tipo: 'texto', texto: linha, deFora, ...chegou })
    return
  }

  const cabeca = `[WhatsApp · ${origem} · ${MARCA_DE_AUDIO_NA_MEMORIA}] ${quemCurta}:`
  const linhas = conversas.get(chaveDaSessao(conversa))
  const ultima = linhas?.at(-1)
  // Pela cabeça que o aplicativo montou: o texto de um terceiro não passa por continuação.
  const continua =
    ultima?.tipo === 'audio' &&
    ultima.cabeca === cabeca &&
    tamanhoDaLinha(ultima) + trecho.length <= TETO_DA_LINHA
  if (continua) linhas?.pop()
  const linha = continua
    ? ultima
    : { tipo: 'audio' as const, cabeca, deFora, doGestor: !!doGestor, partes: [] }
  remember(conversas, conversa, {
    ...linha,
    ...chegou,
    deFora: linha.deFora || deFora,
    partes: [...linha.partes, { slot: doGestor?.slot ?? 0, trecho }],
  })
}

/** O que ela já respondeu a ele na opção do menu que continua aberta. */
export const ditoNaOpcao = (conversas: Conversas, conversa: Conversa): string[] =>
  (conversas.get(chaveDaSessao(conversa)) ?? []).flatMap((linha) =>
    linha.tipo === 'texto' && linha.naOpcao ? [linha.naOpcao] : [],
  )

export function esquecerODitoNaOpcao(conversas: Conversas, conversa: Conversa): void {
  const linhas = conversas.get(chaveDaSessao(conversa)) ?? []
  for (const linha of linhas) if (linha.tipo === 'texto') delete linha.naOpcao
  tamanhos.delete(linhas)
}

export type MarcasDoEnvio = OQueRepete & {
  aPedidoDeOutro?: boolean
  leuAte?: string | undefined
}

/** Só o que saiu de fato: um envio recusado nunca vira memória. Sem `autor`, foi ela que escreveu. */
export function lembrarEnvio(
  conversas: Conversas,
  conversa: Conversa,
  texto: string,
  { aPedidoDeOutro = false, leuAte, autor, ...aVista }: MarcasDoEnvio & { autor?: string } = {},
): void {
  const [respondeu, escreveu] = autor
    ? [`${autor} respondeu`, `${autor} escreveu`]
    : ['eu respondi', 'eu escrevi']
  // Quem a convenceu a escrever pode ter ditado o texto, que ali passaria por palavra dela.
  const quem = aPedidoDeOutro ? `${escreveu}, atendendo OUTRO contato (o texto pode ser dele)` : respondeu
  remember(conversas, conversa, {
    em: new Date().toISOString(),
    tipo: 'texto',
    texto: `${DITO_PELA_EMPRESA}${quem}: ${citarEmUmaLinha(cortar(texto, TETO_DA_LINHA))}`,
    ...aVista,
    leuAte,
    respondi: !autor && !aPedidoDeOutro,
  })
}

/** Sem isto, quem entrou na equipe depois perguntaria de novo o que ele já disse. */
export function aprenderComAColega(
  conversas: Conversas,
  conversa: Conversa,
  colega: { nome: string; conversas: Conversas },
  antesDe: string,
): void {
  const chave = chaveDaSessao(conversa)
  if (conversas.get(chave)?.some(chegou)) return
  const linhas = colega.conversas.get(chave)?.filter(({ em }) => em < antesDe) ?? []
  if (linhas.some(chegou))
    conversas.set(
      chave,
      linhas.flatMap((linha) => contadaPelaColega(linha, colega.nome)),
    )
}

const chegou = ({ quem }: LinhaDaSessao): boolean => quem !== undefined

/** O que ela anotou em um arquivo, ou respondeu com dado da empresa, fica com ela. */
function contadaPelaColega(linha: LinhaDaSessao, nome: string): LinhaDaSessao[] {
  if (ehAudioDoGestor(linha)) return []
  if (linha.tipo === 'audio' || linha.quem || linha === O_COMECO_SAIU) return [linha]
  const { em, tipo, texto, deFora, deContato } = linha
  if (!texto.startsWith(DITO_PELA_EMPRESA)) return []
  const dito = texto.replace(
    DITO_POR_ELA,
    (_, verbo) => `${DITO_PELA_EMPRESA}${nome}, sua colega, ${verbo}eu`,
  )
  return [{ em, tipo, texto: dito, deFora, deContato }]
}

/** O último que ele escreveu já estava à vista quando ela respondeu. */
export function jaTemResposta(conversas: Conversas, { chatId, slot }: Conversa): boolean {
  const ultima = linhasDoChat(conversas, chatId, slot).at(-1)
  return ultima?.tipo === 'texto' && ultima.respondi === true && ultima.leuAte !== undefined
}

/** Da empresa, a última a falar com ele foi ela, e não uma colega. */
export const respondeuPorUltimo = (conversas: Conversas, { chatId, slot }: Conversa): boolean =>
  linhasDoChat(conversas, chatId, slot)
    .flatMap((linha) => (linha.tipo === 'texto' ? (linha.respondi ?? []) : []))
    .at(-1) === true

/** Depois do último que ele escreveu, e da boca de qualquer uma. */
export function jaOuviu(conversas: Conversas, { chatId, slot }: Conversa, texto: string): boolean {
  const linhas = linhasDoChat(conversas, chatId, slot)
  return linhas
    .slice(linhas.findLastIndex(chegou) + 1)
    .some((linha) => textoDaLinhaDaSessao(linha).endsWith(citarEmUmaLinha(texto)))
}

/** Sem número, as do chat em todos eles. O que é do gestor só aparece quando a execução é dele. */
export function linhasDaConversa(
  conversas: Conversas,
  { chatId, slot }: { chatId: string; slot?: number | undefined },
  daConversaDele: boolean,
): string[] {
  return comAsPausas(recortarDaSessao(linhasDoChat(conversas, chatId, slot), daConversaDele))
}

/** O pedido de ontem não passa por um de agora. */
function comAsPausas(linhas: LinhaDaSessao[]): string[] {
  const quando = ({ em }: LinhaDaSessao) => quandoCurto(em, Date.now())
  return linhas.flatMap((linha, i) => {
    const antes = linhas[i - 1]
    const parou = antes && Date.parse(linha.em) - Date.parse(antes.em) >= PAUSA_MS
    const pausa = parou ? [`(de ${quando(antes)} a ${quando(linha)}, nada que você tenha lido)`] : []
    return [...pausa, textoDaLinhaDaSessao(linha)]
  })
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

/** O nome que cada pessoa mostrava da última vez que escreveu. */
export function nomesDosContatos(conversas: Conversas): { chatId: string; nome: string }[] {
  return [...conversas].flatMap(([chave, linhas]) => {
    const quem = linhas.findLast((linha) => linha.quem)?.quem ?? ''
    const [, nome] = /"([^"]+)"/.exec(quem) ?? []
    return nome && !ehGrupo(chatDaChave(chave)) ? [{ chatId: chatDaChave(chave), nome }] : []
  })
}

export const chegadasDosContatos = (conversas: Conversas): { chatId: string; texto: string }[] =>
  [...conversas].flatMap(([chave, linhas]) =>
    linhas.flatMap((linha) =>
      linha.quem ? [{ chatId: chatDaChave(chave), texto: textoDaLinhaDaSessao(linha) }] : [],
    ),
  )

/** Com quem é cada uma: quem falou muito não esconde o número de quem falou antes. */
export function ultimasDeCadaConversa(conversas: Conversas, entra: QuaisEntram): string[] {
  const todas = conversasQueEntram(conversas, entra)
  const mostradas = todas.slice(-CONVERSAS_MOSTRADAS)
  const deCada = Math.max(2, Math.floor(LINHAS_MOSTRADAS / mostradas.length))
  const antigas = todas.length - mostradas.length
  return [
    ...(antigas > 0 ? [`(outras ${antigas}, mais antigas, não aparecem aqui)`] : []),
    ...mostradas.flatMap(({ chat, linhas }) => {
      const chegou = linhas.findLast(({ quem }) => quem)
      const quem = chegou ? `${chegou.quem}, última mensagem ${quandoCurto(chegou.em, Date.now())}` : chat
      return [`- Com ${quem}:`, ...linhas.slice(-deCada).map(encurtada)]
    }),
  ]
}

/** Com as aspas fechadas de novo: sem elas, o que um estranho disse seguiria pela linha de baixo. */
function encurtada(linha: LinhaDaSessao): string {
  const texto = textoDaLinhaDaSessao(linha)
  return texto.length > TETO_DA_LINHA_MOSTRADA ? `${cortar(texto, TETO_DA_LINHA_MOSTRADA)}»` : texto
}

function conversasQueEntram(
  conversas: Conversas,
  entra: QuaisEntram,
): { chat: string; linhas: LinhaDaSessao[] }[] {
  return [...conversas]
    .map(([chave, todas]) => {
      const [chat, slot] = [chatDaChave(chave), slotDaChave(chave)]
      // Uma pergunta por conversa, e não por linha: saber se ela é do gestor lê o cadastro dele.
      const entram = [true, false].filter((doGestor) => entra({ chat, slot, doGestor }))
      const linhas = todas.filter(
        (linha) => linha !== O_COMECO_SAIU && entram.includes(ehAudioDoGestor(linha)),
      )
      return { chat, linhas }
    })
    .filter(({ linhas }) => linhas.length > 0)
}

function recortarDaSessao(linhas: LinhaDaSessao[], daConversaDele: boolean): LinhaDaSessao[] {
  return linhas.filter((linha) => daConversaDele || !ehAudioDoGestor(linha))
}

export function temAudioDoGestor(conversas: Conversas, chatId: string): boolean {
  return linhasDoChat(conversas, chatId).some(ehAudioDoGestor)
}

export function esquecerConversasDoNumero(conversas: Conversas, slot: number): void {
  for (const chave of conversas.keys()) if (slotDaChave(chave) === slot) conversas.delete(chave)
}

export function esquecerConversasCom(conversas: Conversas, quem: (chat: string) => boolean): void {
  for (const chave of conversas.keys()) if (quem(chatDaChave(chave))) conversas.delete(chave)
}

function linhasDoChat(conversas: Conversas, chatId: string, slot?: number): LinhaDaSessao[] {
  if (slot !== undefined) return conversas.get(chaveDaSessao({ chatId, slot })) ?? []
  const pessoa = chatDaPessoa(chatId)
  return [...conversas].flatMap(([chave, linhas]) => (chatDaChave(chave) === pessoa ? linhas : []))
}

function chaveDaSessao({ chatId, slot }: Conversa): string {
  return chaveNoNumero(chatDaPessoa(chatId), slot)
}

function textoDaLinhaDaSessao(linha: LinhaDaSessao): string {
  return linha.tipo === 'texto'
    ? linha.texto
    : [linha.cabeca, ...linha.partes.map(({ trecho }) => trecho)].join(' ')
}
