// Carregado antes do aplicativo (`--import`). A cada SIGUSR2, os prazos longos dele perdem cinco minutos;
// a cada SIGALRM, a data avança os mesmos cinco e roda uma vez o que ele faz de minuto em minuto.
// Na abertura e a cada SIGURG, ela é acertada pelo desvio que o teste deixou na pasta pessoal.
import { existsSync, readFileSync } from 'node:fs'

const MINUTO = 60_000
const SALTO = 5 * MINUTO
const ACERTO = `${process.env.HOME}/desvio-do-relogio`

const lerDesvio = () => (existsSync(ACERTO) ? Number(readFileSync(ACERTO, 'utf8')) : 0)
const { now: deVerdade } = Date
let desvio = lerDesvio()

Date.now = () => deVerdade() + desvio
globalThis.Date = new Proxy(Date, {
  construct: (Data, partes, nova) => Reflect.construct(Data, partes.length > 0 ? partes : [Date.now()], nova),
})

const { setTimeout: marcar, clearTimeout: desmarcar, setInterval: repetir, clearInterval: parar } = globalThis
const longos = new Map()
const deMinuto = new Map()

globalThis.setTimeout = Object.defineProperties((fazer, ms, ...argumentos) => {
  // O `fetch` reaproveita o dele com `refresh`, que não acorda um relógio desmarcado.
  if (!(ms > MINUTO)) return marcar(fazer, ms, ...argumentos)
  const vencer = () => {
    clearTimeout(relogio)
    fazer(...argumentos)
  }
  const relogio = marcar(vencer, ms)
  longos.set(relogio, { vencer, falta: ms })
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

function mudarAHora(novoDesvio, oQueHouve) {
  desvio = novoDesvio
  for (const fazer of [...deMinuto.values()]) fazer()
  console.log(`[relógio] ${oQueHouve}`)
}

process.on('SIGALRM', () => mudarAHora(desvio + SALTO, 'passaram cinco minutos'))
process.on('SIGURG', () => mudarAHora(lerDesvio(), 'acertado'))

process.on('SIGUSR2', () => {
  for (const prazo of [...longos.values()]) {
    prazo.falta -= SALTO
    if (prazo.falta <= 0) prazo.vencer()
  }
})
