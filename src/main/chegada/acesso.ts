import { numerosDaObrela } from '#shared/acessos'
import type { Ant } from '#shared/obrelas'

export type Falta = 'ler' | 'responder'

/** `null` quando ela lê e responde neste número. */
export function oQueFaltaNoNumero(ant: Ant, slot: number): Falta | null {
  const numero = numerosDaObrela(ant).find((um) => um.slot === slot)
  if (!numero?.ler) return 'ler'
  return numero.responder ? null : 'responder'
}

/** Para atender o gestor serve qualquer número. */
export function oQueFaltaNoWhatsApp(ant: Ant): Falta | null {
  const numeros = numerosDaObrela(ant)
  if (!numeros.some(({ ler }) => ler)) return 'ler'
  return numeros.some(({ responder }) => responder) ? null : 'responder'
}
