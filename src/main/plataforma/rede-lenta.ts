import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net'

const ESPERA_POR_ENDERECO_MS = 1_500

/**
 * O Node larga cada endereço de um nome em 250 ms e passa ao seguinte. Em uma internet lenta, ou com um pacote
 * perdido, ele largaria o que ia responder por um IPv6 que a empresa não tem, e a ligação falharia.
 */
export function aguentarRedeLenta(): void {
  setDefaultAutoSelectFamilyAttemptTimeout(ESPERA_POR_ENDERECO_MS)
}
