import type { IdDaTela } from '#shared/telas'

const TELA_PEDIDA = 'talvim:tela-pedida'

/** Para quem não recebe a casca, como os avisos. */
export function irATela(tela: IdDaTela): void {
  window.dispatchEvent(new CustomEvent(TELA_PEDIDA, { detail: tela }))
}

export function aoPedirTela(abrir: (tela: IdDaTela) => void): () => void {
  const ouvinte = (evento: Event) => abrir((evento as CustomEvent<IdDaTela>).detail)
  window.addEventListener(TELA_PEDIDA, ouvinte)
  return () => window.removeEventListener(TELA_PEDIDA, ouvinte)
}
