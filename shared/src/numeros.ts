/** Um número extra de WhatsApp da empresa; o principal (slot 0) sempre existe e não é gravado. */
export type NumeroWhatsApp = { slot: number; rotulo: string; criadoEm: string }

export const SLOT_PADRAO = 0
export const TETO_DE_NUMEROS = 8
export const CANAL_WHATSAPP = 'whatsapp'

export function canalDoNumero(slot: number): string {
  return slot === SLOT_PADRAO ? CANAL_WHATSAPP : `${CANAL_WHATSAPP}:${slot}`
}

/** `null` quer dizer que o canal não é o feed de um número. */
export function numeroDoCanal(canal: string): number | null {
  if (canal === CANAL_WHATSAPP) return SLOT_PADRAO
  const digitos = /^whatsapp:([0-9]+)$/.exec(canal)?.[1]
  const slot = Number.parseInt(digitos ?? '0', 10)
  return slot > 0 ? slot : null
}
