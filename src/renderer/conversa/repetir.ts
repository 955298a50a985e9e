/** Pede agora e a cada período; devolve como parar. */
export function repetir(pedir: () => void, periodo: number): () => void {
  pedir()
  const relogio = setInterval(pedir, periodo)
  return () => clearInterval(relogio)
}
