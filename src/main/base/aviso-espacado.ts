const INTERVALO_ENTRE_AVISOS = 10 * 60_000

/** Para o que pode se repetir a cada mensagem: o gestor ouve a primeira vez, e de novo só dez minutos depois. */
export function avisoEspacado(): (avisar: () => void) => void {
  let ultimo = 0
  return (avisar) => {
    if (Date.now() - ultimo < INTERVALO_ENTRE_AVISOS) return
    ultimo = Date.now()
    try {
      avisar()
    } catch {
      // Quem chama já registrou o fato; o aviso é só uma cortesia.
    }
  }
}
