import { beforeEach, expect, test, vi } from 'vitest'

const MINUTO = 60_000
const HORA = 60 * MINUTO
const AGORA = Date.parse('2033-03-08T21:10:30.400Z')

let quandoFoiEscrita: typeof import('./quando-foi-escrita')['quandoFoiEscrita']
beforeEach(async () => {
  vi.resetModules()
  ;({ quandoFoiEscrita } = await import('./quando-foi-escrita'))
})

/** O atraso que se vê em uma mensagem que chega `em`. */
function atraso(timestamp: number | undefined, em = AGORA): number {
  const escritaEm = quandoFoiEscrita(timestamp === undefined ? {} : { timestamp }, new Date(em).toISOString())
  return escritaEm ? Math.round((em - Date.parse(escritaEm)) / 1000) : 0
}
const segundos = (ms: number) => Math.floor(ms / 1000)

const casos: [caso: string, timestamp: number | undefined, segundosDeAtraso: number][] = [
  ['sem hora', undefined, 0],
  ['quatro minutos depois, chegou logo', segundos(AGORA - 4 * MINUTO), 0],
  ['seis minutos depois', segundos(AGORA - 6 * MINUTO), 360],
  ['da noite anterior', segundos(AGORA - 18 * HORA), 18 * 3600],
  ['do futuro', segundos(AGORA + 2 * HORA), 0],
  ['em milissegundos', AGORA - 18 * HORA, 0],
  ['de antes do WhatsApp', 1_000_000_000, 0],
  ['um número que não é hora', Number.NaN, 0],
]
test.each(casos)('quando foi escrita: %s', (_caso, timestamp, esperado) => {
  expect(Math.abs(atraso(timestamp) - esperado)).toBeLessThanOrEqual(1)
})

test('com o relógio do computador três horas adiantado, só é velha a que atrasou mesmo', () => {
  const chega = (minuto: number, atrasada = 0) =>
    atraso(segundos(AGORA + minuto * MINUTO - 3 * HORA - atrasada), AGORA + minuto * MINUTO)
  for (let minuto = 0; minuto < 4; minuto++) chega(minuto)
  expect([chega(9), chega(9, 2 * HORA), chega(10)]).toEqual([0, expect.closeTo(2 * 3600, -1), 0])
  // Acertado o relógio, nada mais é descontado.
  expect(atraso(segundos(AGORA), AGORA)).toBe(0)
  expect(atraso(segundos(AGORA - 2 * HORA), AGORA)).toBeCloseTo(2 * 3600, -1)
})

test('o que chega junto depois de uma noite não passa por um relógio adiantado', () => {
  for (let minuto = 0; minuto < 5; minuto++)
    atraso(segundos(AGORA + minuto * MINUTO), AGORA + minuto * MINUTO)
  const acordou = AGORA + 18 * HORA
  const atrasos = [18, 17, 12].map((horas) => atraso(segundos(acordou - horas * HORA), acordou) / 3600)
  expect(atrasos.map(Math.round)).toEqual([18, 17, 12])
})
