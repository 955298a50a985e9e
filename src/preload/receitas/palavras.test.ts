import { expect, test } from 'vitest'
import { mesmasPalavras } from './palavras'

test.for<[um: string, outro: string, sao: boolean]>([
  ['Bom dia, Nair!', 'Boa tarde, Nair!', true],
  ['Bom dia, Nair!', 'Boa tarde, Rosa!', false],
  ['Olá!', 'Boa noite', true],
  ['Agenda de terça, 12 de agosto', 'Agenda de quinta, 14 de agosto', true],
  ['Pedido 1187 confirmado', 'Pedido 1201 confirmado', true],
  ['Pedido 1187 confirmado', 'Pedido 1187 recusado', false],
  ['Carrinho (4 itens)', 'Carrinho (1 item)', true],
  ['4 avisos', '11 avisos', true],
  ['4 avisos', '4 pedidos', false],
  ['Pagar parcela 1', 'Pagar parcela 2', false],
  ['2026-1187', '2026-1188', false],
  ['12/08', '14/08', true],
  ['Saída', 'SAIDA', true],
])('«%s» e «%s» têm as mesmas palavras: %s', ([um, outro, sao]) => {
  expect(mesmasPalavras(um, outro)).toBe(sao)
})
