import { expect, test } from 'vitest'
import { canalDoNumero, numeroDoCanal, slotDoPedido } from './numeros'

test('um pedido da tela só aponta um número que pode existir', () => {
  expect(['3', 7].map(slotDoPedido)).toEqual([3, 7])
  expect([8, -1, 2.5, 'x', undefined].map(slotDoPedido)).toEqual([0, 0, 0, 0, 0])
})

const canais: [canal: string, slot: number | null][] = [
  [canalDoNumero(0), 0],
  [canalDoNumero(7), 7],
  ['whatsapp:07', 7],
  ['whatsapp:0', null],
  ['whatsapp:', null],
  ['whatsapp:1a', null],
  ['Whatsapp', null],
]
test.each(canais)('o canal %s é o feed do número %s', (canal, slot) =>
  expect(numeroDoCanal(canal)).toBe(slot),
)
