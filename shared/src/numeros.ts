/** Um número extra de WhatsApp da empresa; o principal (slot 0) sempre existe e não é gravado. */
export type NumeroWhatsApp = {
  slot: number
  rotulo: string
  criadoEm: string
  /** Estava em um celular da última vez que se soube. */
  vinculado?: boolean
}

export type NumeroAdicionado = { ok: true; numero: NumeroWhatsApp } | { ok: false; erro: string }

/** A palavra é do serviço: "WORKING" é o número conectado. */
export type StatusDoNumero = { slot: number; status: string; saiu?: SaidaDoNumero }

/** O vínculo de um número. Além das palavras do serviço: SEM_CHAVE, UNKNOWN, OFFLINE e SEM_MULTINUMERO. */
export type InfoDoWhatsApp = {
  status: string
  conta: { id: string; nome: string } | null
  slot?: number
  saiu?: SaidaDoNumero
}

/** O gestor não o desconectou por aqui. `desde` é nulo quando foi com o aplicativo fechado. */
export type SaidaDoNumero = { desde: string | null }

/** As palavras do serviço para um número que não está em celular nenhum. */
export const FORA_DO_WHATSAPP = ['STOPPED', 'SCAN_QR_CODE', 'FAILED']

/** A ligação por onde chegam as mensagens de todos os números. */
export type EstadoDoRelay = {
  aoVivo: boolean
  desde: string | null
  ultimaMensagem: string | null
  tentativas: number
  /** Sem a chave certa, tentar de novo não adianta. */
  chaveRecusada?: boolean
}

export const SLOT_PADRAO = 0
export const TETO_NUMEROS_WHATSAPP = 8
export const TETO_DO_ROTULO = 20
export const CANAL_WHATSAPP = 'whatsapp'

/** Quanto tempo a mensagem de um cliente, e o arquivo que ela trouxe, ficam neste computador. */
export const MINUTOS_DO_FEED = 30

/** O maior arquivo que sai pelo WhatsApp, em bytes. */
export const TETO_ARQUIVO_WHATSAPP = 16 * 1024 * 1024

export function canalDoNumero(slot: number): string {
  return slot === SLOT_PADRAO ? CANAL_WHATSAPP : `${CANAL_WHATSAPP}:${slot}`
}

/** O número que um pedido da tela aponta; o que não for um deles é o principal. */
export function slotDoPedido(bruto: unknown): number {
  const slot = Number(bruto)
  return Number.isInteger(slot) && slot > 0 && slot < TETO_NUMEROS_WHATSAPP ? slot : SLOT_PADRAO
}

/** `null` quer dizer que o canal não é o feed de um número. */
export function numeroDoCanal(canal: string): number | null {
  if (canal === CANAL_WHATSAPP) return SLOT_PADRAO
  // Quase nenhum é, e as varreduras perguntam isto de cada mensagem guardada.
  if (!canal.startsWith(CANAL_WHATSAPP)) return null
  const digitos = /^whatsapp:([0-9]+)$/.exec(canal)?.[1]
  const slot = Number.parseInt(digitos ?? '0', 10)
  return slot > 0 ? slot : null
}

/** "+55 41 99999-0000"; o de outro país, só o sinal e os dígitos. */
export const numeroLegivel = (digitos: string): string =>
  `+${digitos.replace(/^\+/, '').replace(/^55(\d\d)(\d{4,5})(\d{4})$/, '55 $1 $2-$3')}`
