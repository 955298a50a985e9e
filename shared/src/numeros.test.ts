import { expect, test } from 'vitest'
import { slotDoPedido } from './numeros'

test('um pedido da tela só aponta um número que pode existir', () => {
  expect(['3', 7].map(slotDoPedido)).toEqual([3, 7])
  expect([8, -1, 2.5, 'x', undefined].map(slotDoPedido)).toEqual([0, 0, 0, 0, 0])
})
