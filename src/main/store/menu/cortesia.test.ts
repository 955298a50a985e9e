import { expect, test } from 'vitest'
import { agradece, soSeDespede } from './cortesia'

const casos: [texto: string, agradece: boolean, soSeDespede: boolean][] = [
  ['OBRIGADA!!', true, true],
  ['Valeu, era só isso 😊', true, true],
  ['Muito obrigado pela atenção, Lia', true, true],
  ['não, obrigada', true, true],
  ['Não, resolveu, obrigada', true, true],
  ['Obrigada, e o endereço?', false, false],
  ['obrigada mas queria outro horario', false, false],
  ['Não foi resolvido, obrigada', false, false],
  ['ok', false, true],
  ['👍🏽', false, true],
  ['[figurinha]', false, true],
  ['Combinado, até mais', false, true],
  ['ok, quero a pizza', false, false],
  ['não entendi', false, false],
  ['ok, não consegui', false, false],
  ['Boa noite', false, false],
  ['??', false, false],
  ['👍 2', false, false],
  ['', false, false],
  ['[imagem]', false, false],
]
test.each(casos)('"%s" agradece: %s; só se despede: %s', (texto, ...esperado) =>
  expect([agradece(texto), soSeDespede(texto)]).toEqual(esperado),
)

test('"boa noite" de quem já foi atendido é uma despedida, e "oi" não', () => {
  expect(['Boa noite!', 'Oi'].map((texto) => soSeDespede(texto, true))).toEqual([true, false])
})
