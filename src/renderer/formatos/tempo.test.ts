import { expect, test } from 'vitest'
import { formatarQuando, minutosEmTexto } from './tempo'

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
