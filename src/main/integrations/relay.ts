import { semEsperar } from '#main/base/sem-esperar'
import { registroDe } from '#main/base/texto'
import { chaveAtiva } from '#main/conta/conta'
import type { Atendentes } from '#shared/canais'
import type { EstadoDoRelay } from '#shared/numeros'
import { type AoReceberEvento, cursorDoEvento, entregarEvento, lerEvento } from './eventos-do-whatsapp'
import { type GanchosDaLigacao, manterLigacao, type Transporte } from './ligacao-do-relay'

type Ouvintes = {
  aoReceber: AoReceberEvento
  aoMudar: (estado: EstadoDoRelay) => void
  /** Um número da empresa entrou no WhatsApp, ou saiu dele. */
  aoMudarNumero?: () => void
}

const PRIMEIRA_ESPERA = 2_000
const TETO_DA_ESPERA = 30_000

const estado: EstadoDoRelay = { aoVivo: false, desde: null, ultimaMensagem: null, tentativas: 0 }
let ouvintes: Ouvintes | undefined
/** Só na memória: um processo novo não pede o que chegou com o aplicativo fechado. */
let cursor: number | null = null
let transporte: Transporte = 'cabecalho'
let transporteFixado = false

const ganchos: GanchosDaLigacao = {
  aoAbrir: () => publicar({ aoVivo: true, desde: new Date().toISOString() }),
  aoValidar: validar,
  aoReceber: receber,
  aoFalhar: () => publicar({ aoVivo: false, desde: null }),
  aoRecusarChave: () => publicar({ aoVivo: false, desde: null, chaveRecusada: true }),
}

export const canaisDoRelay = { 'whatsapp:monitor': estadoRelay } satisfies Atendentes

/** Liga uma vez por processo, e nunca desiste; outra chamada só troca quem ouve. */
export function connectRelay(
  endereco: string,
  aoReceber: Ouvintes['aoReceber'],
  aoMudar: Ouvintes['aoMudar'],
  aoMudarNumero?: Ouvintes['aoMudarNumero'],
): void {
  const jaIniciado = ouvintes !== undefined
  ouvintes = { aoReceber, aoMudar, aoMudarNumero }
  publicar({})
  if (!jaIniciado) semEsperar(manterLigado(endereco), '[relay] parou:')
}

export function estadoRelay(): EstadoDoRelay {
  return { ...estado }
}

/** Depois de uma limpeza, a próxima ligação não pode trazer de volta o que veio antes dela. */
export function descartarBacklog(): void {
  cursor = null
  publicar({ ultimaMensagem: null })
}

async function manterLigado(endereco: string): Promise<never> {
  for (;;) {
    const chave = chaveAtiva()?.trim() ?? ''
    const respondeu = await manterLigacao({ endereco, chave, transporte, cursor }, ganchos)
    publicar({ aoVivo: false, desde: null, tentativas: estado.tentativas + 1 })

    // Na query a chave passa pelos registros do caminho: só vai para lá se o serviço respondeu.
    if (chave && !transporteFixado)
      transporte = transporte === 'cabecalho' && respondeu ? 'query' : 'cabecalho'

    const espera = Math.min(PRIMEIRA_ESPERA * 2 ** (estado.tentativas - 1), TETO_DA_ESPERA)
    console.warn(`[relay] desconectado — nova tentativa em ${espera / 1000}s`)
    await new Promise((acordar) => setTimeout(acordar, espera).unref())
  }
}

/** Abrir não basta: o serviço aceita a ligação e só depois recusa a chave. */
function validar(): void {
  publicar({ tentativas: 0, chaveRecusada: false })
  if (transporteFixado) return
  transporteFixado = true
  if (transporte === 'query') console.warn('[relay] o serviço só aceita a credencial na query')
}

function receber(quadro: string): void {
  publicar({ ultimaMensagem: new Date().toISOString() })
  const bruto = lerEvento(quadro, '[relay]')
  // Antes de tratar: um evento que falha não pode voltar a cada religação.
  cursor = cursorDoEvento(bruto) ?? cursor
  if (registroDe(bruto).event === 'session.status') ouvintes?.aoMudarNumero?.()
  if (ouvintes) entregarEvento(bruto, ouvintes.aoReceber, '[relay]')
}

function publicar(mudanca: Partial<EstadoDoRelay>): void {
  Object.assign(estado, mudanca)
  try {
    ouvintes?.aoMudar(estadoRelay())
  } catch (erro) {
    console.error('[relay] não consegui avisar do estado da ligação:', erro)
  }
}
