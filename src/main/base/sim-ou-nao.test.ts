import { expect, test } from 'vitest'
import { lerSimOuNao } from './sim-ou-nao'

test.each([
  ...[
    'sim',
    'SIM!!',
    'sim, por favor',
    'pode anotar',
    'isso, pode gravar',
    'ok pode',
    '👍',
    '👍🏽',
    'tá bom',
    's',
  ],
  ...['Pode sim, Lia', 'Sim, é isso mesmo', 'pode gravar essa ordem', 'com certeza', 'Isso aí, obrigado!'],
])('sim: %s', (texto) => expect(lerSimOuNao(texto, 'ordem', ['Lia'])).toEqual({ sim: true, resto: '' }))

test.each([
  ['sim! e avisa a Íris que não abrimos amanhã', 'e avisa a Íris que não abrimos amanhã'],
  ['pode gravar e manda a lista pro Caio', 'e manda a lista pro Caio'],
  ['👍 quanto vendemos hoje?', 'quanto vendemos hoje?'],
  ['Sim! Lia, depois me diz o total', 'Lia, depois me diz o total'],
])('sim, e outro pedido: %s', (texto, resto) =>
  expect(lerSimOuNao(texto, 'ordem', ['Lia'])).toEqual({ sim: true, resto }),
)

test.each(['não', 'Não, obrigado', 'não precisa', 'nao grave', 'deixa pra lá', 'para com isso', '👎'])(
  'não: %s',
  (texto) => expect(lerSimOuNao(texto, 'ordem', ['Lia'])).toEqual({ sim: false, resto: '' }),
)

test.each([
  ...[
    'não, espera',
    'sim, mas troca o preço do pudim',
    'sim! o pudim subiu pra 13',
    'sim e troca o preço do pudim',
  ],
  ...['sim, só de manhã', 'pode?', 'Que ordem é essa?', 'obrigado', 'avisa a Íris', 'não! avisa a Íris', ''],
  ...['pode mandar', 'pode mandar pra Olga'],
])('nem sim nem não: %s', (texto) => expect(lerSimOuNao(texto, 'ordem', ['Lia'])).toBeUndefined())
