const VERSAO_DISPENSADA = 'talvim:versao-dispensada'

/** Avisa a página toda que o gestor dispensou a versão nova. */
export function avisarDispensa(): void {
  window.dispatchEvent(new Event(VERSAO_DISPENSADA))
}

export function aoDispensar(ouvinte: () => void): () => void {
  window.addEventListener(VERSAO_DISPENSADA, ouvinte)
  return () => window.removeEventListener(VERSAO_DISPENSADA, ouvinte)
}
