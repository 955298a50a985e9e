const INTERVALO_ENTRE_AVISOS = 10 * 60_000

/** Para o que pode se repetir a cada mensagem: o gestor ouve cada motivo uma vez, e de novo só dez minutos depois. */
export function avisoEspacado(): (avisar: () => void, motivo?: string) => void {
  const ultimos = new Map<string, number>()
  return (avisar, motivo = '') => {
    const agora = Date.now()
    for (const [outro, em] of ultimos) if (agora - em >= INTERVALO_ENTRE_AVISOS) ultimos.delete(outro)
    if (ultimos.has(motivo)) return
    ultimos.set(motivo, agora)
    try {
      avisar()
    } catch {
      // Quem chama já registrou o fato; o aviso é só uma cortesia.
    }
  }
}
