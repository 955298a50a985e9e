import { chaveDeChat, ehGrupo } from '#main/base/chats'
import { semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { sendWhatsApp } from '#main/integrations/whatsapp'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { publicarMensagem } from '#main/tela/mensagens'
import { notificarSemVazar, notify } from '#main/tela/notificacoes'
import { CAMINHOS } from '#shared/telas'
import { DIGITOS } from '#shared/token'
import { conferirToken, estadoDoToken, tokenAtivo } from './autenticador'
import * as textos from './textos'
import { ehSoUmCodigo, temSeisDigitos } from './totp'

export type PedidoDeToken = textos.AcaoAAprovar & {
  /** Ausente quando quem pede é o próprio aplicativo. */
  obrelaId?: string | undefined
  chat: string
  /** O número da empresa para o qual ele escreveu: a pergunta sai por ele. */
  slot: number
  /** A tarefa que pediu acabou ou foi interrompida: não há mais o que aprovar. */
  desistiu?: (() => boolean) | undefined
}

export type RespostaDoToken = 'aprovado' | 'recusado' | 'ja-em-andamento'

type Conversa = { chat: string; slot: number }

type Coleta = {
  pedido: PedidoDeToken
  erros: number
  relogio: NodeJS.Timeout
  responder(resposta: RespostaDoToken): void
}

export const PRAZO_DO_TOKEN_MS = textos.MINUTOS_PARA_O_CODIGO * 60_000
const TENTATIVAS_DO_TOKEN = 3
/** Sem este teto, quem tomasse o número dele acertaria um código de tanto pedir de novo. */
const ERROS_POR_HORA = 9
const UMA_HORA = 60 * 60_000

/** As perguntas de pé, uma por chat. */
const coletasDeToken = new Map<string, Coleta>()
/** Quando vieram os códigos errados, em qualquer pergunta, desde o último certo. */
let errouEm: number[] = []

/** Pergunta pelo WhatsApp e espera o código até o prazo. */
export async function pedirTokenDoGestor(bruto: PedidoDeToken): Promise<RespostaDoToken> {
  const obrelaId = bruto.obrelaId?.trim().toLowerCase()
  const pedido = { ...bruto, chat: chaveDeChat(bruto.chat), obrelaId }
  const pergunta = textos.perguntaAoGestor(pedido)
  if (!pergunta || obrelaId === '' || pedido.desistiu?.()) return 'recusado'
  if (!store.ehONumeroDoGestor(pedido.chat) || !daParaConferir()) return 'recusado'
  if (errouDemais()) return recusarSemPerguntar(pedido)
  if (coletaDePe(pedido.chat)) {
    console.log('[token] já existe uma confirmação de pé neste chat: não perguntei de novo')
    return 'ja-em-andamento'
  }

  return new Promise((responder) => {
    const relogio = setTimeout(() => vencer(pedido.chat), PRAZO_DO_TOKEN_MS)
    const coleta = { pedido, erros: 0, relogio, responder }
    coletasDeToken.set(pedido.chat, coleta)
    dizer(pedido, pergunta, obrelaId ? [obrelaId] : []).catch((erro: unknown) => {
      console.error('[token] não consegui perguntar o código:', erro)
      fecharColetaDeToken(coleta, 'recusado')
    })
  })
}

/** Perguntado de toda mensagem que chega, antes de tudo: a que é consumida aqui ninguém mais vê. */
export function consumiuTokenDoGestor({ from, participant, body: texto, slot }: EventoWhatsApp): boolean {
  if (ehGrupo(from)) return codigoForaDoLugar({ chat: chaveDeChat(participant), slot }, texto)
  const chat = chaveDeChat(from)
  const coleta = coletaDePe(chat)
  if (!coleta) return codigoSemPedido({ chat, slot }, texto) || codigoForaDoLugar({ chat, slot }, texto)

  if (!temSeisDigitos(texto)) cancelar(coleta)
  else if (store.ehONumeroDoGestor(chat) && conferirToken(texto)) aprovar(coleta)
  else contarErro(coleta)
  return true
}

/** O que ele ainda aprova com um código nesta conversa; vazio quando nada espera por um. */
export function perguntaDePe(chat: string): string {
  const coleta = coletaDePe(chaveDeChat(chat))
  return (coleta && textos.perguntaAoGestor(coleta.pedido)) ?? ''
}

/** Sem dizer nada a ele: se o código ainda vier, é descartado como todo código sem pedido. */
export function largarPedidosDeToken(quais: (pedido: PedidoDeToken) => boolean = () => true): void {
  for (const coleta of coletasDeToken.values())
    if (quais(coleta.pedido)) fecharColetaDeToken(coleta, 'recusado')
}

export function levarPedidosDeTokenParaOutroId(de: string, para: string): void {
  for (const { pedido } of coletasDeToken.values()) if (pedido.obrelaId === de) pedido.obrelaId = para
}

/** Sem a chave ele gastaria as três tentativas com códigos certos. */
function daParaConferir(): boolean {
  const { ativo, semChave } = estadoDoToken()
  if (semChave)
    notify(
      'Não consegui pedir o seu código',
      `A chave do autenticador não abriu neste computador, então nada foi aprovado. Veja em ${CAMINHOS.gestor}.`,
    )
  return ativo && !semChave
}

function errouDemais(): boolean {
  errouEm = errouEm.filter((quando) => Date.now() - quando < UMA_HORA)
  return errouEm.length >= ERROS_POR_HORA
}

function recusarSemPerguntar(conversa: Conversa): 'recusado' {
  console.log('[token] códigos errados demais na última hora: recusei sem perguntar')
  avisar('Aprovações por código suspensas: vieram códigos errados demais do seu WhatsApp. Foi você?')
  semEsperar(dizer(conversa, textos.ERROU_DEMAIS), '[token] não consegui avisar da suspensão:')
  return 'recusado'
}

function coletaDePe(chat: string): Coleta | undefined {
  const coleta = coletasDeToken.get(chat)
  if (!coleta?.pedido.desistiu?.()) return coleta
  fecharColetaDeToken(coleta, 'recusado')
  return undefined
}

function vencer(chat: string): void {
  const coleta = coletaDePe(chat)
  if (!coleta) return
  console.log('[token] prazo esgotado sem código: aprovação negada')
  semEsperar(dizer(coleta.pedido, textos.PRAZO_VENCEU), '[token] não consegui avisar que o prazo venceu:')
  fecharColetaDeToken(coleta, 'recusado')
}

/** O código atrasado não vira conversa, feed nem memória. */
function codigoSemPedido(conversa: Conversa, texto: string): boolean {
  if (!ehSoUmCodigo(texto) || !store.ehONumeroDoGestor(conversa.chat) || !tokenAtivo()) return false
  descartar(conversa, textos.CODIGO_DESCARTADO)
  return true
}

/** Em um grupo ou no meio de uma frase, seis dígitos podem ser qualquer coisa: só sai o código que ainda vale, queimado. */
function codigoForaDoLugar(conversa: Conversa, texto: string): boolean {
  if (!temSeisDigitos(texto) || !store.ehONumeroDoGestor(conversa.chat) || !conferirToken(texto)) return false
  descartar(conversa, textos.CODIGO_FORA_DO_LUGAR)
  return true
}

function descartar(conversa: Conversa, aviso: string): void {
  console.log('[token] código sem pedido em voo: descartei sem entregar a ninguém')
  semEsperar(dizer(conversa, aviso), '[token] não consegui avisar que o código foi descartado:')
}

function cancelar(coleta: Coleta): void {
  console.log(`[token] resposta não é um código de ${DIGITOS} dígitos: cancelei a aprovação`)
  avisar(
    `Não fiz o que esperava o seu código do autenticador: a resposta não era um código de ${DIGITOS} dígitos.`,
  )
  fecharColetaDeToken(coleta, 'recusado')
  // "Avisa a Olga que chegou": ninguém mais vê esta mensagem, e ele contaria com ela.
  semEsperar(dizer(coleta.pedido, textos.NAO_REPASSEI), '[token] não consegui dizer que ninguém o ouviu:')
}

function aprovar(coleta: Coleta): void {
  const { pedido } = coleta
  console.log('[token] código conferido: ação sensível aprovada')
  errouEm = []
  // O envio e o cancelamento já aparecem no relatório, um por um.
  if (pedido.acao === 'ordem' && pedido.obrelaId) ecoarOrdemNoObreleiro(pedido.obrelaId, pedido.resumo)
  fecharColetaDeToken(coleta, 'aprovado')
}

function contarErro(coleta: Coleta): void {
  errouEm.push(Date.now())
  const restantes = TENTATIVAS_DO_TOKEN - ++coleta.erros
  if (restantes > 0) {
    const aviso = dizer(coleta.pedido, textos.codigoNaoConfere(restantes))
    semEsperar(aviso, '[token] não consegui pedir o código de novo:')
    return
  }
  console.log('[token] código errado nas três tentativas: aprovação recusada')
  avisar('Aprovação recusada: o código do autenticador não conferiu.')
  fecharColetaDeToken(coleta, 'recusado')
}

function fecharColetaDeToken(coleta: Coleta, resposta: RespostaDoToken): void {
  clearTimeout(coleta.relogio)
  // A falha de um envio pode chegar quando a pergunta de pé já é outra.
  if (coletasDeToken.get(coleta.pedido.chat) === coleta) coletasDeToken.delete(coleta.pedido.chat)
  coleta.responder(resposta)
}

/** Quem a grava avisa o gestor: aqui fica só o texto exato do que ele aprovou. */
function ecoarOrdemNoObreleiro(obrelaId: string, ordem: string): void {
  const from = { kind: 'sistema', id: 'talvim', name: 'Talvim' } as const
  const ecoar = () => {
    const text = textos.ecoDaOrdem(ordem, paraQuemVale(obrelaId, store.listAnts()))
    publicarMensagem(novaMensagem({ channelId: obrelaId, from, text }))
  }
  semFalhar(ecoar, '[token] não consegui ecoar a ordem no Obreleiro:')
}

/** O aviso do sistema já leva este título. */
function avisar(corpo: string): void {
  notificarSemVazar({
    noWindows: { titulo: '', corpo },
    naJanela: { titulo: 'Notificação Talvim:', corpo },
    vai: undefined,
  })
}

/** `delas` são as Obrelas que escreveram uma parte do texto. */
async function dizer({ chat, slot }: Conversa, texto: string, delas: string[] = []): Promise<void> {
  // A chave já é a da outra conta: a mensagem sairia pelo número de outra empresa.
  if (gravacaoDoClienteTravada()) throw new Error('a conta foi fechada neste computador')
  store.contarQueFalaram(delas)
  await sendWhatsApp(chat, texto, slot)
}
