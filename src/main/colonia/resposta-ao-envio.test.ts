/*
 * Checks how a short reply from the manager is matched to the open sends: whether it is yes or no,
 * how strong it is and which recipients it covers. Two people called Olga are there on purpose, so
 * a name alone can fit more than one. The same reader must return nothing when the text says more
 * than an answer.
 */
import { expect, test } from 'vitest'
import { comecaRespondendo, lerRespostaAoEnvio } from './resposta-ao-envio'

const para = (nome: string, numero: string) => ({ para: `${numero}@c.us`, slot: 0, nome, texto: '' })
const OLGA = para('Olga (+55 41 98888-0001)', '5541988880001')
const OUTRA_OLGA = para('Olga (+55 41 98888-0002)', '5541988880002')
const ANA = para('Ana Souza (+55 41 98888-0003)', '5541988880003')
const TODAS = [OLGA, OUTRA_OLGA, ANA]

// Every word that points must fit the same recipient: "Olga" fits two, "0002" leaves one. With no
// name, the reply covers all three.
test.each<[texto: string, sim: boolean, quais: (typeof OLGA)[]]>([
  ['Pode, responda a ela.', true, TODAS],
  ['Lia, sim, pode mandar por favor', true, TODAS],
  ['👍', true, TODAS],
  ['a da Ana', true, [ANA]],
  ['Manda pra Olga final 0002', true, [OUTRA_OLGA]],
  ['não manda pra Ana', false, [ANA]],
  ['todas', true, TODAS],
  ['deixa pra lá', false, TODAS],
  ['Para com isso!', false, TODAS],
])('%j responde', (texto, sim, quais) => {
  expect(lerRespostaAoEnvio(texto, TODAS, ['Lia'])).toMatchObject({ sim, quais })
})

test('"tudo certo" é um "ok", e não "mande tudo"', () => {
  expect(lerRespostaAoEnvio('Tudo certo', TODAS, ['Lia'])).toMatchObject({ forca: 'ok', todas: false })
  expect(lerRespostaAoEnvio('Manda tudo', TODAS, ['Lia'])).toMatchObject({ forca: 'nome', todas: true })
})

test.each([
  'pode, mas fala 20',
  'pode gravar',
  'pode deixar',
  'Pode mandar?',
  'ok, pode abrir às 8h',
  'manda o relatório',
  'Diz pra Olga que acabou',
  'obrigado',
  '',
])('%j é para a Obrela', (texto) => expect(lerRespostaAoEnvio(texto, TODAS, ['Lia'])).toBeUndefined())

// Looks at the opening only, so "pode, mas fala 20" counts here although the full reader above
// returns nothing for it.
test.each([
  ['pode, mas fala 20', true],
  ['Pode.', true],
  ['não, deixa pra amanhã', true],
  ['pode mandar pra Olga', true],
  ['manda o relatório de ontem', false],
  ['pode me dizer quanto vendemos?', false],
  ['bom dia', false],
])('%j começa respondendo: %s', (texto, responde) => {
  expect(comecaRespondendo(texto, ['Olga'])).toBe(responde)
})
