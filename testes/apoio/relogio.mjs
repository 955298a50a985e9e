// Carregado antes do aplicativo (`--import`): a cada SIGUSR2, os prazos longos dele perdem cinco minutos.
const MINUTO = 60_000
const SALTO = 5 * MINUTO

const { setTimeout: marcar, clearTimeout: desmarcar } = globalThis
const longos = new Map()

globalThis.setTimeout = Object.defineProperties((fazer, ms, ...argumentos) => {
  const vencer = () => {
    clearTimeout(relogio)
    fazer(...argumentos)
  }
  const relogio = marcar(vencer, ms)
  if (ms > MINUTO) longos.set(relogio, { vencer, falta: ms })
  return relogio
}, Object.getOwnPropertyDescriptors(marcar))

globalThis.clearTimeout = (relogio) => {
  longos.delete(relogio)
  desmarcar(relogio)
}

process.on('SIGUSR2', () => {
  for (const prazo of [...longos.values()]) {
    prazo.falta -= SALTO
    if (prazo.falta <= 0) prazo.vencer()
  }
})
