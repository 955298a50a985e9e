import { numerosDaObrela } from '#shared/acessos'
import type { Ant } from '#shared/obrelas'

export type Falta = 'ler' | 'responder'

/** `null` quando ela lê e responde neste número. */
export function oQueFaltaNoNumero(ant: Ant, slot: number): Falta | null {
  const numero = numerosDaObrela(ant).find((um) => um.slot === slot)
  if (!numero?.ler) return 'ler'
  return numero.responder ? null : 'responder'
}
