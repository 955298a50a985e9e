/** Por slot. Uma limpeza tira a marca, e quem a guardou percebe que ela já não é a mesma. */
const marcas = new Map<number, symbol>()

/** Responde uma pergunta para depois: este número foi limpo desde agora? */
export function vigiarLimpeza(slot: number): () => boolean {
  const marca = marcas.get(slot) ?? Symbol()
  marcas.set(slot, marca)
  return () => marcas.get(slot) !== marca
}

/** O que ainda espera a vez não é mais entregue: traria de volta o cliente que acabou de ser apagado. */
export function largarOQueEsperaAVez(slot?: number): void {
  if (slot === undefined) marcas.clear()
  else marcas.delete(slot)
}
