// Carregado antes do aplicativo (`--import`). A cada SIGUSR2, os prazos longos dele perdem cinco minutos;
// a cada SIGALRM, `Date.now` avança os mesmos cinco e roda uma vez o que ele faz de minuto em minuto.
const MINUTO = 60_000
const SALTO = 5 * MINUTO

const { setTimeout: marcar, clearTimeout: desmarcar, setInterval: repetir, clearInterval: parar } = globalThis
const longos = new Map()
const deMinuto = new Map()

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

globalThis.setInterval = (fazer, ms, ...argumentos) => {
  const relogio = repetir(fazer, ms, ...argumentos)
  if (ms === MINUTO) deMinuto.set(relogio, () => fazer(...argumentos))
  return relogio
}

globalThis.clearInterval = (relogio) => {
  deMinuto.delete(relogio)
  parar(relogio)
}

process.on('SIGALRM', () => {
  const antes = Date.now
  Date.now = () => antes() + SALTO
  for (const fazer of [...deMinuto.values()]) fazer()
  console.log('[relógio] passaram cinco minutos')
})

process.on('SIGUSR2', () => {
  for (const prazo of [...longos.values()]) {
    prazo.falta -= SALTO
    if (prazo.falta <= 0) prazo.vencer()
  }
})
