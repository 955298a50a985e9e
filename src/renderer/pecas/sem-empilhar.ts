/** Os pedidos que chegam com um a caminho viram um só, feito quando ele volta. */
export function semEmpilhar(pedir: () => Promise<void>): () => void {
  let aCaminho = false
  let faltaOutro = false
  return async () => {
    faltaOutro = true
    if (aCaminho) return
    aCaminho = true
    while (faltaOutro) {
      faltaOutro = false
      await pedir()
    }
    aCaminho = false
  }
}
