import { expect, test } from 'vitest'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { estaEscrito, gruposNomeados } from './quem-recebe'

const CELULAR = '5511987654321@c.us'

const numeros: [palavras: string, destino: string, escrito: boolean][] = [
  ['O João (11) 98765-4321 entrega.', CELULAR, true],
  ['O João 11 8765.4321 entrega.', CELULAR, true],
  ['wa.me/5511987654321', '551187654321', true],
  ['+55 (011) 9 8765-4321', CELULAR, true],
  ['Em Lisboa, +351 912 345 678', '351912345678@c.us', true],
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

const grupos: [caso: string, palavras: string, nomes: string[], citados: string[]][] = [
  ['com aspas e emoji', 'Avise no grupo "Entregas" na hora.', ['Entregas 🚚', 'Caixa'], ['Entregas 🚚']],
  [
    'vários',
    'Avise os grupos Entregas, Caixa e Cozinha.',
    ['Entregas', 'Caixa', 'Cozinha'],
    ['Entregas', 'Caixa', 'Cozinha'],
  ],
  ['o nome inteiro', 'Avise o grupo da Loja Centro.', ['Loja', 'Loja Centro'], ['Loja Centro']],
  ['dois com o mesmo nome', 'Avise o grupo Entregas.', ['Entregas', 'ENTREGAS!'], []],
  ['uma palavra das ordens', 'No grupo Entregas, trate bem os clientes.', ['Clientes', 'de', 'os'], []],
  ['um nome só de desenhos', 'Avise o grupo Entregas.', ['🚚'], []],
]
test.each(grupos)('grupos que o gestor cita: %s', (_caso, palavras, nomes, citados) => {
  const todos = nomes.map((nome, i) => ({ chatId: `${i}`, nome }))
  expect(gruposNomeados(palavrasDoNome(palavras), todos).map(({ nome }) => nome)).toEqual(citados)
})
