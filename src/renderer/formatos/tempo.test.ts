import { expect, test } from 'vitest'
import { diaPorExtenso, formatarQuando, minutosEmTexto, quandoCurto } from './tempo'

const duracoes: [minutos: number, esperado: string][] = [
  [1, '1 minuto'],
  [59, '59 minutos'],
  [60, '1 hora'],
  [65, '1h05'],
  [90, '1h30'],
  [1440, '24 horas'],
]
for (const [minutos, esperado] of duracoes) {
  test(`${minutos} minutos se leem ${esperado}`, () => expect(minutosEmTexto(minutos)).toBe(esperado))
}

test('a data vem sem o ano, e a meia-noite é 00', () => {
  expect(formatarQuando('2025-08-05T00:30:00')).toBe('05/08, 00:30')
  expect(formatarQuando('logo mais')).toBe('logo mais')
})

test('só o que foi no dia de hoje deste computador perde a data', () => {
  const agora = new Date('2025-08-05T23:59:00')
  expect(quandoCurto('2025-08-05T00:05:00', agora)).toBe('hoje\u00a0às\u00a000:05')
  expect(quandoCurto('2025-08-04T23:59:00', agora)).toBe('04/08, 23:59')
  expect(quandoCurto('', agora)).toBe('')
})

const AGORA = new Date('2026-01-02T00:05:00')
const dias: [iso: string, esperado: string][] = [
  ['2026-01-02T00:00:00', 'Hoje'],
  ['2026-01-01T23:59:59', 'Ontem'],
  ['2025-12-31T23:59:59', 'quarta, 31 de dezembro de 2025'],
  ['2026-01-03T00:00:00', 'sábado, 3 de janeiro'],
  ['logo mais', ''],
]
for (const [iso, esperado] of dias) {
  test(`o dia de ${iso} se lê "${esperado}"`, () => expect(diaPorExtenso(iso, AGORA)).toBe(esperado))
}
