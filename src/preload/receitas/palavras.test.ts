import { expect, test } from 'vitest'
import { acertarHoje } from './datas'
import { ehOMesmo, semContagens, semOQueMuda } from './palavras'

acertarHoje('2026-12-28')

test.for<[gravado: string, hoje: string, eh: boolean]>([
  ['Loja 310', 'Loja 412', false],
  ['Recarga de R$ 20', 'Recarga de R$ 50', false],
  ['Ligar para (43) 3300-1322', 'Ligar para (44) 3300-1322', false],
  ['A+', 'A-', false],
  ['Saída', 'SAIDA:', true],
  ['Vendas de hoje', 'Vendas de 28/12', true],
  ['Vendas de hoje', 'Vendas de 27/12', false],
])('«%s» é «%s»: %s', ([gravado, hoje, eh]) => expect(ehOMesmo(gravado, hoje)).toBe(eh))

test.for<[texto: string, gravado: string]>([
  ['Carrinho (4 itens)', 'Carrinho'],
  ['4 avisos', '… avisos'],
  ['5 kg', '5 kg'],
  ['Quarto 12 livre', 'Quarto 12 livre'],
])('de «%s», o que se conta fica em branco: «%s»', ([texto, gravado]) => {
  expect(semContagens(texto)).toBe(gravado)
  expect(ehOMesmo(gravado, texto)).toBe(true)
})

test.for<[texto: string, gravado: string]>([
  ['Bom dia, Nair! São 14:32', '…, Nair! São …'],
  ['Fechamento de 27/09/2026', 'Fechamento de …'],
  ['Pedido 1187, de R$ 5,00', 'Pedido …, de …'],
  ['Pagar parcela 2 do P13', 'Pagar parcela 2 do P13'],
])('em volta de uma coisa só, «%s» é «%s»', ([texto, gravado]) => {
  expect(semOQueMuda(texto)).toBe(gravado)
  expect(ehOMesmo(gravado, texto)).toBe(true)
})
