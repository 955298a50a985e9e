import type { LugarNaTela } from '#shared/telas'

const TELA_PEDIDA = 'talvim:tela-pedida'

/** Para quem não recebe a casca, como os avisos. */
export function irATela(lugar: LugarNaTela): void {
  window.dispatchEvent(new CustomEvent(TELA_PEDIDA, { detail: lugar }))
}

export function aoPedirTela(abrir: (lugar: LugarNaTela) => void): () => void {
  const ouvinte = (evento: Event) => abrir((evento as CustomEvent<LugarNaTela>).detail)
  window.addEventListener(TELA_PEDIDA, ouvinte)
  return () => window.removeEventListener(TELA_PEDIDA, ouvinte)
}
