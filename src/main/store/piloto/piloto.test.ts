import { expect, test } from 'vitest'
import type { ConfigPiloto } from '#shared/piloto'
import {
  comChatsAchados,
  estaNaLista,
  ligadoNoNumero,
  normalizarPiloto,
  numerosQueSairamDoPiloto,
  saiuAlguemDoPiloto,
} from './piloto'

const EM = '2026-03-10T12:00:00.000Z'
const ler = (bruto: unknown) => normalizarPiloto(bruto, { atualizadoEm: EM, agora: EM, numeros: [0, 3] })
const lista = (...contatos: object[]): ConfigPiloto => ler({ ligadoEm: [0], contatos }).config

test.each([
  [
    'lista com texto, repetido, fora da faixa e quebrado',
    { ligadoEm: ['3', 1, 1, 8, 7, -1, 1.5, 'x', {}] },
    [1, 3, 7],
    false,
  ],
  ['botão antigo ligado', { ativo: true }, [0, 3], false],
  ['botão antigo desligado', { ativo: false }, [], false],
  ['nada', {}, [], false],
  ['botão antigo ilegível', { ativo: 'sim' }, [0, 3], true],
  ['texto no lugar da lista', { ligadoEm: 'todos', ativo: false }, [0, 3], true],
  ['a configuração inteira virou outra coisa', 'ligado', [0, 3], true],
])('em que números está ligado: %s', (_, bruto, ligadoEm, ilegivel) => {
  const lido = ler(bruto)
  expect(lido.config).toEqual({ ligadoEm, contatos: [], atualizadoEm: EM })
  expect(lido.ilegivel).toBe(ilegivel)
})

test('a lista guarda 20 pessoas, cada uma uma vez, e conta quem não deu para usar', () => {
  const vinteECinco = Array.from({ length: 25 }, (_, i) => ({ numero: `41 99999-88${10 + i}` }))
  const lido = ler({
    contatos: [
      vinteECinco[0],
      ...vinteECinco,
      { chatId: '554199998888-16@g.us' },
      { numero: '9999-8888' },
      null,
    ],
  })
  expect(lido.config.contatos).toHaveLength(20)
  expect(lido.config.contatos[0]).toEqual({ numero: '5541999998810', apelido: '', em: EM, chatId: '' })
  expect(lido.recusados).toBe(5 + 3)
})

test('campos que ninguém conhece continuam, e o botão antigo não', () => {
  const bruto = { ativo: true, tema: 'x', contatos: [{ numero: '4133334444', cor: 'azul' }] }
  expect(ler(bruto).config).toMatchObject({ tema: 'x', contatos: [{ cor: 'azul' }] })
  expect(ler(bruto).config).not.toHaveProperty('ativo')
})

const LIBERADOS = lista({ numero: '41 99999-8888' }, { numero: '+51 999 998 888' }, { chatId: '777777@lid' })
test.each([
  ['5541999998888@c.us', true],
  ['5541999998888@s.whatsapp.net', true],
  ['51999998888@c.us', true],
  ['5551999998888@c.us', false],
  ['554199998888@c.us', false],
  ['777777@lid', true],
  ['777778@lid', false],
  ['5541999998888@g.us', false],
  ['', false],
])('na lista: %s', (chat, esperado) => expect(estaNaLista(LIBERADOS, chat)).toBe(esperado))

test('um número que não é inteiro vale como o principal', () => {
  expect(ligadoNoNumero(lista(), Number.NaN)).toBe(true)
  expect(ligadoNoNumero(lista(), 1)).toBe(false)
})

const ANA = { numero: '5541999998888', apelido: 'Ana', em: EM, chatId: '' }
const BIA = { numero: '', apelido: 'Bia', em: EM, chatId: '777777@lid' }
test.each([
  ['a mesma lista', [ANA, BIA], lista(ANA, BIA), false, []],
  ['entrou mais um', [ANA], lista(ANA, BIA), false, []],
  [
    'saiu um número',
    [{ ...ANA, numero: '41 99999-8888' }, BIA],
    lista(BIA),
    true,
    ['41 99999-8888', '5541999998888'],
  ],
  ['saiu quem só tinha o chat', [ANA, BIA], lista(ANA), true, ['777777@lid']],
  ['mudou o apelido', [ANA], lista({ ...ANA, apelido: '' }), true, []],
  ['mudou só a forma do número', [{ ...ANA, numero: '41 99999-8888' }], lista(ANA), true, []],
  ['ganhou número quem só tinha o chat', [BIA], lista({ ...BIA, numero: ANA.numero }), true, []],
  ['nunca deu para comparar', [{ ...ANA, numero: '9999-8888' }], lista(), true, ['9999-8888']],
  ['a lista gravada não era lista', 'x', lista(ANA), false, []],
])('quem saiu do piloto: %s', (_, antes, depois, saiu, identidades) => {
  expect(saiuAlguemDoPiloto({ contatos: antes }, depois)).toBe(saiu)
  expect(numerosQueSairamDoPiloto({ contatos: antes }, depois)).toEqual(identidades)
})

test('o endereço achado não traz de volta quem saiu nem troca o que já estava', () => {
  const agora = lista(ANA, { numero: '4133334444', chatId: '888888@lid' })
  const { config, completados } = comChatsAchados(agora, [
    { numero: ANA.numero, chatId: '999999@LID' },
    { numero: '554133334444', chatId: '111111@lid' },
    { numero: '5541911112222', chatId: '222222@lid' },
  ])
  expect(config.contatos.map((contato) => contato.chatId)).toEqual(['999999@lid', '888888@lid'])
  expect(completados).toBe(1)
})
