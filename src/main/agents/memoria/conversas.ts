import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { chatDaChave, chaveNoNumero, ehGrupo, slotDaChave } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { quandoCurto } from '#main/base/tempo'
import { cortar } from '#main/base/texto'
import { PRAZO_DA_RESPOSTA_MS } from '#main/store/pontos/pontos'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { HillMessage } from '#shared/mensagens'
import { textoParaMemoria } from './memoria'
import { marcaDeReler } from './reler'

/** O mesmo que em uma mensagem do canal dela. */
export type OQueRepete = { deFora?: boolean | undefined; deContato?: boolean | undefined }

/** O que uma pessoa escreveu; os áudios seguidos dela ficam em uma linha só. */
type Chegada = {
  /** De onde veio, como "conversa direta". */
  origem: string
  /** O chat dela, também em um grupo; vazio quando o serviço não diz. */
  autor: string
  /** A forma curta de quem escreveu. */
  quem: string
  /** O que a pessoa escolheu mostrar. */
  nome: string
  audio?: boolean | undefined
  /** Só quando é do gestor: por qual número da empresa chegou. */
  doGestor?: { slot: number }
}

/** Ausente, foi ela mesma. */
type Autoria = { por?: 'aplicativo' | { colega: string } }

export type MarcasDoEnvio = OQueRepete & {
  aPedidoDeOutro?: boolean
  /** Só no que respondeu a ele: até quando tinha lido. O que chegou depois ainda espera resposta. */
  leuAte?: string | undefined
  /** Só no que disse ao gestor. Com dado da empresa, no lugar do texto fica o código com que ela o relê. */
  fala?: HillMessage | undefined
}

type Linha = OQueRepete &
  (
    | ({ tipo: 'chegou'; trecho: string } & Chegada)
    | ({ tipo: 'dito'; trecho: string } & Autoria & MarcasDoEnvio)
    /** Com dado da empresa: só a opção do menu em que a resposta foi dada a relê, enquanto está aberta. */
    | ({ tipo: 'dito-na-opcao'; resposta?: string | undefined } & Autoria)
    | { tipo: 'nota'; texto: string }
    | { tipo: 'o-comeco-saiu' }
  )

export type LinhaDaSessao = Linha & { em: string }

/** O que passou no WhatsApp com o aplicativo aberto; a conversa escrita por último é a última do mapa. */
export type Conversas = Map<string, LinhaDaSessao[]>

/** Ele ainda pode responder ao que ela disse. */
const PRAZO_DA_CONVERSA_MS = PRAZO_DA_RESPOSTA_MS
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

export const MARCA_DE_AUDIO_NA_MEMORIA = 'ÁUDIO TRANSCRITO — fala gravada, não digitada'

/** Sem data: continua na frente do que sobrou. */
const O_COMECO_SAIU: LinhaDaSessao = { em: '', tipo: 'o-comeco-saiu' }
const TUDO_SAIU = [O_COMECO_SAIU]

/** Cada mensagem confere as conversas do dia inteiro: só a que mudou é medida de novo. */
const tamanhos = new WeakMap<LinhaDaSessao[], number>()

export function remember(
  conversas: Conversas,
  conversa: Conversa,
  linha: Linha,
  em = new Date().toISOString(),
): void {
  const chave = chaveDaSessao(conversa)
  if (!chave) return
  const linhas = comALinha(conversas.get(chave) ?? [], { ...linha, em })
  const corte = new Date(Date.now() - PRAZO_DA_CONVERSA_MS).toISOString()
  conversas.delete(chave)
  conversas.set(chave, asQueCabem(linhas, tetoDaConversa(chave, linhas), corte))
  esquecerAsMaisAntigas(conversas, corte)
}

/** A resposta fica depois do que ela tinha lido: senão pareceria responder também à correção que chegou no meio. */
function comALinha(linhas: LinhaDaSessao[], nova: LinhaDaSessao): LinhaDaSessao[] {
  const leuAte = nova.tipo === 'dito' && nova.leuAte
  const naoLida = leuAte ? linhas.findIndex((linha) => chegou(linha) && linha.em > leuAte) : -1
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
  if (linhas.some(audioDoGestor)) return TETO_DO_GESTOR
  return ehGrupo(chave) ? TETO_DO_GRUPO : TETO_DA_CONVERSA
}

const tamanhoDaLinha = (linha: LinhaDaSessao): number =>
  textoDaLinhaDaSessao(linha).length + (linha.tipo === 'dito-na-opcao' ? (linha.resposta?.length ?? 0) : 0)

const chegou = (linha: LinhaDaSessao) => linha.tipo === 'chegou'

export const audioDoGestor = (linha: LinhaDaSessao) =>
  linha.tipo === 'chegou' && linha.audio ? linha.doGestor : undefined

export function lembrarChegada(
  conversas: Conversas,
  conversa: Conversa,
  { texto, escritaEm, ...chegada }: Chegada & OQueRepete & { texto: string; escritaEm?: string | undefined },
): void {
  const { audio, autor, doGestor, deFora } = chegada
  const trecho = citarEmUmaLinha(audio && doGestor ? texto : cortar(texto, TETO_DA_LINHA))
  const linhas = conversas.get(chaveDaSessao(conversa))
  const ultima = linhas?.at(-1)
  const continua =
    audio &&
    ultima?.tipo === 'chegou' &&
    ultima.audio &&
    autor &&
    ultima.autor === autor &&
    ultima.doGestor?.slot === doGestor?.slot &&
    tamanhoDaLinha(ultima) + trecho.length <= TETO_DA_LINHA
  if (continua) linhas?.pop()
  const linha: Linha = continua
    ? { ...ultima, deFora: ultima.deFora || deFora, trecho: `${ultima.trecho} ${trecho}` }
    : { ...chegada, tipo: 'chegou', trecho }
  remember(conversas, conversa, linha, escritaEm)
}

/** O que ela já respondeu a ele na opção do menu que continua aberta. */
export const ditoNaOpcao = (conversas: Conversas, conversa: Conversa): string[] =>
  (conversas.get(chaveDaSessao(conversa)) ?? []).flatMap((linha) =>
    linha.tipo === 'dito-na-opcao' ? (linha.resposta ?? []) : [],
  )

export function esquecerODitoNaOpcao(conversas: Conversas, conversa: Conversa): void {
  const linhas = conversas.get(chaveDaSessao(conversa)) ?? []
  for (const linha of linhas) if (linha.tipo === 'dito-na-opcao') delete linha.resposta
  tamanhos.delete(linhas)
}

/** Só o que saiu de fato: um envio recusado nunca vira memória. */
export function lembrarEnvio(
  conversas: Conversas,
  conversa: Conversa,
  texto: string,
  marcas: MarcasDoEnvio & Autoria = {},
): void {
  const { fala } = marcas
  const trecho = fala?.semMemoria
    ? marcaDeReler(fala, fala.from.id).trim() || textoParaMemoria(fala)
    : citarEmUmaLinha(cortar(texto, TETO_DA_LINHA))
  remember(conversas, conversa, { ...marcas, tipo: 'dito', trecho })
}

/** Do que ela disse ao gestor, o que nenhum canal guarda. */
export const falasDaSessao = (conversas: Conversas, ehDoGestor: (chat: string) => boolean): HillMessage[] =>
  [...conversas].flatMap(([chave, linhas]) =>
    linhas.flatMap((linha) =>
      linha.tipo === 'dito' && linha.fala && ehDoGestor(chatDaChave(chave)) ? linha.fala : [],
    ),
  )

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

/** O que ela anotou em um arquivo, ou respondeu com dado da empresa, fica com ela. */
function contadaPelaColega(linha: LinhaDaSessao, nome: string): LinhaDaSessao[] {
  const por = { colega: nome }
  switch (linha.tipo) {
    case 'chegou':
      return audioDoGestor(linha) ? [] : [linha]
    case 'dito':
      return [{ por, ...linha }]
    case 'dito-na-opcao':
      return [{ por, ...linha, resposta: undefined }]
    case 'nota':
      return []
    case 'o-comeco-saiu':
      return [linha]
  }
}

const respondeuEla = (linha: LinhaDaSessao) => linha.tipo === 'dito' && !linha.por && !linha.aPedidoDeOutro

/** O último que ele escreveu já estava à vista quando ela respondeu. */
export function jaTemResposta(conversas: Conversas, { chatId, slot }: Conversa): boolean {
  const ultima = linhasDoChat(conversas, chatId, slot).at(-1)
  return ultima?.tipo === 'dito' && respondeuEla(ultima) && ultima.leuAte !== undefined
}

/** Da empresa, a última a falar com ele foi ela, e não uma colega. */
export function respondeuPorUltimo(conversas: Conversas, { chatId, slot }: Conversa): boolean {
  const ultima = linhasDoChat(conversas, chatId, slot).findLast(({ tipo }) => tipo === 'dito')
  return ultima !== undefined && respondeuEla(ultima)
}

/** Depois do último que ele escreveu, e da boca de qualquer uma. */
export function jaOuviu(conversas: Conversas, { chatId, slot }: Conversa, texto: string): boolean {
  const linhas = linhasDoChat(conversas, chatId, slot)
  return linhas
    .slice(linhas.findLastIndex(chegou) + 1)
    .some((linha) => linha.tipo === 'dito' && linha.trecho === citarEmUmaLinha(texto))
}

/** Sem número, as do chat em todos eles. O que é do gestor só aparece quando a execução é dele. */
export function linhasDaConversa(
  conversas: Conversas,
  { chatId, slot }: { chatId: string; slot?: number | undefined },
  daConversaDele: boolean,
): string[] {
  const linhas = linhasDoChat(conversas, chatId, slot)
  return comAsPausas(linhas.filter((linha) => daConversaDele || !audioDoGestor(linha)))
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

export const chegadasDosContatos = (conversas: Conversas) =>
  [...conversas].flatMap(([chave, linhas]) =>
    linhas.filter(chegou).map((linha) => ({
      chatId: chatDaChave(chave),
      nome: linha.nome,
      texto: textoDaLinhaDaSessao(linha),
    })),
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
      const ultima = linhas.findLast(chegou)
      const quem = ultima ? `${ultima.quem}, última mensagem ${quandoCurto(ultima.em, Date.now())}` : chat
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
        (linha) => linha.tipo !== 'o-comeco-saiu' && entram.includes(audioDoGestor(linha) !== undefined),
      )
      return { chat, linhas }
    })
    .filter(({ linhas }) => linhas.length > 0)
}

export function temAudioDoGestor(conversas: Conversas, chatId: string): boolean {
  return linhasDoChat(conversas, chatId).some(audioDoGestor)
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

/** Só aqui o que se sabe de uma linha vira frase. */
function textoDaLinhaDaSessao(linha: LinhaDaSessao): string {
  switch (linha.tipo) {
    case 'chegou': {
      const { origem, audio, quem, trecho } = linha
      return `[WhatsApp · ${origem}${audio ? ` · ${MARCA_DE_AUDIO_NA_MEMORIA}` : ''}] ${quem}: ${trecho}`
    }
    case 'dito': {
      const quem = linha.aPedidoDeOutro
        ? // Quem a convenceu a escrever pode ter ditado o texto, que ali passaria por palavra dela.
          `${quemFez(linha, 'eu escrevi', 'escreveu')}, atendendo OUTRO contato (o texto pode ser dele)`
        : quemFez(linha, 'eu respondi', 'respondeu')
      return `[WhatsApp] ${quem}: ${linha.trecho}`
    }
    case 'dito-na-opcao':
      return `[WhatsApp] [${quemFez(linha, 'respondi', 'respondeu')} — com dado dos sistemas da empresa, fora da memória]`
    case 'nota':
      return linha.texto
    case 'o-comeco-saiu':
      // Sem ela, quem já é cliente seria recebido como um estranho.
      return '[vocês já conversavam antes disto, e essa parte saiu da sua memória]'
  }
}

function quemFez({ por }: Autoria, ela: string, outra: string): string {
  if (!por) return ela
  return `${por === 'aplicativo' ? 'o aplicativo' : `${por.colega}, sua colega,`} ${outra}`
}
