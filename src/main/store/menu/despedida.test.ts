/*
 * Two tables run `soSeDespede` over whole messages: the first as if the company had said nothing
 * just before, the second with `respondido` set to true.
 */
import { expect, test } from 'vitest'
import { soSeDespede } from './despedida'

// "perfeito, obrigada!" fails here because only goodbyes are cut out and "perfeito" is left over.
test.each([
  ['OBRIGADA!!', true],
  ['Muito obrigada, Lia 😊', true],
  ['Valeu, boa noite', true],
  ['obrigado pela atenção, até mais', true],
  ['obrigada linda', true],
  ['Valeu, bom trabalho', true],
  ['Deus abençoe', true],
  ['linda', false],
  ['perfeito, obrigada!', false],
  ['Desde já agradeço', false],
  ['Quero cancelar, obrigada', false],
  ['Centro, obrigada', false],
  ['Obrigada, e o endereço?', false],
  ['Perfeito, quero!', false],
  ['ok', false],
  ['👍', false],
  ['[figurinha]', false],
  ['Boa noite', false],
  ['Lia', false],
  ['', false],
])('"%s" é só uma despedida: %s', (texto, esperado) =>
  expect(soSeDespede(texto, ['Lia', 'Zi da Tarde', ''])).toBe(esperado),
)

// Now the words of agreement are cut out too, so the same "perfeito, obrigada!" passes, while "Ok,
// quero" still leaves "quero".
test.each([
  ['ok, obrigada', true],
  ['Tá bom, brigada Lia', true],
  ['show, valeu!', true],
  ['muito obrigado viu', true],
  ['ta bom querida, deus abençoe', true],
  ['perfeito, obrigada!', true],
  ['👍🏽', true],
  ['[figurinha]', true],
  ['Ok, quero', false],
  ['ok?', false],
  ['?', false],
  ['3', false],
])('depois de uma resposta, "%s" encerra a conversa: %s', (texto, esperado) =>
  expect(soSeDespede(texto, ['Lia'], true)).toBe(esperado),
)
