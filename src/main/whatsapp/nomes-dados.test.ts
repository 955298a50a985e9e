import { expect, test } from 'vitest'
import { estaEscrito } from './nomes-dados'

const CELULAR = '5511987654321@c.us'

const numeros: [palavras: string, destino: string, escrito: boolean][] = [
  ['O João (11) 98765-4321 entrega.', CELULAR, true],
  ['O João 11 8765.4321 entrega.', CELULAR, true],
  ['wa.me/5511987654321', '551187654321', true],
  ['+55 (011) 9 8765-4321', CELULAR, true],
  ['Em Lisboa, +351 912 345 678', '351912345678@c.us', true],
  ['Em Lima, +51 999 998 888', '51999998888@c.us', true],
  ['Em Porto Alegre, 51 99999-8888', '51999998888@c.us', false],
  ['Em Porto Alegre, 51 99999-8888', '5551999998888@c.us', true],
  ['chatId 123456789012345@lid.', '123456789012345@lid', true],
  ['só 98765-4321, sem DDD', CELULAR, false],
  ['o João (21) 98765-4321', CELULAR, false],
  ['pedido 911987654321', CELULAR, false],
  ['pedido 119876543210', CELULAR, false],
  ['o João 11\n98765-4321', CELULAR, false],
  ['9123456789012345@lid', '123456789012345@lid', false],
]
test.each(numeros)('em %j, o número de %s está escrito: %s', (palavras, destino, escrito) => {
  expect(estaEscrito(destino, palavras)).toBe(escrito)
})
