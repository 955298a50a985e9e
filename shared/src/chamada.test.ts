import { expect, test } from 'vitest'
import { comoChamar, comoElaFoiChamada, obrelaChamada, obrelasChamadas } from './chamada'

const contratada = (name: string, apelido?: string) => ({
  id: name.toLowerCase(),
  name,
  hired: true,
  ...(apelido && { apelido }),
})
const lia = contratada('Lia', 'Bía')
const ziva = contratada('Ziva')
const bia = contratada('Bia')

const casos: [caso: string, texto: string, equipe: (typeof lia)[], quem: string][] = [
  ['pelo apelido, sem acento nem vírgula', 'bia manda o pedido', [lia, ziva], 'lia'],
  ['pelo nome do catálogo', 'Lia, bom dia', [lia, ziva], 'lia'],
  ['pelo apelido com arroba', '@Bia', [lia, ziva], 'lia'],
  ['apelido trocado deixa de valer', 'Bia, oi', [contratada('Lia', 'Nina'), ziva], ''],
  ['apelido de duas palavras', 'dona zi: oi', [lia, contratada('Ziva', 'Dona  Zi')], 'ziva'],
  ['o nome próprio de uma contratada ganha do apelido', 'Bia, oi', [lia, bia], 'bia'],
  ['o apelido ganha do nome de quem não está na equipe', 'Bia, oi', [{ ...bia, hired: false }, lia], 'lia'],
  ['apelido de duas não chama nenhuma', 'Bia, oi', [lia, contratada('Ziva', 'Bia')], 'Lia ou Ziva'],
  ['e o nome do catálogo as distingue', 'Ziva, oi', [lia, contratada('Ziva', 'Bia')], 'ziva'],
  ['apelido que é um cumprimento', 'Bom dia, tudo bem?', [contratada('Lia', 'Bom dia')], ''],
  ['apelido que é um tratamento', 'Amor, chego tarde', [contratada('Lia', 'Amor')], ''],
  ['e a arroba o torna um chamado', '@Amor manda o pedido', [contratada('Lia', 'Amor')], 'lia'],
  [
    'apelido que é uma palavra comum, no meio da frase',
    'Vendas de ontem?',
    [contratada('Lia', 'Vendas')],
    '',
  ],
  ['a mesma palavra antes de uma pausa', 'Vendas, de quanto foi?', [contratada('Lia', 'Vendas')], 'lia'],
  ['apelido só de desenhos', '🌸 oi', [contratada('Lia', '🌸')], ''],
]
test.each(casos)('chamar: %s', (_, texto, equipe, quem) => {
  const chamada = obrelaChamada(texto, equipe)
  expect(
    chamada?.porque === 'apelido-repetido' ? chamada.nomes.join(' ou ') : (chamada?.obrelaId ?? ''),
  ).toBe(quem)
})

test.each([
  ['Lia e Ziva, quanto custa?', 'lia ziva'],
  ['ziva, Bia: venham', 'ziva lia'],
  ['Lia, a Ziva já foi?', 'lia'],
  ['Lia, Ziva já foi embora?', 'lia'],
  ['Lia e eu já vamos', 'lia'],
  ['Lia, Lia!', 'lia'],
  ['Gente, Lia e Ziva', ''],
])('em um grupo, "%s" chama: %s', (texto, quem) => {
  expect(
    obrelasChamadas(texto, [lia, ziva])
      .map(({ id }) => id)
      .join(' '),
  ).toBe(quem)
})

test.each([
  ['o apelido', lia, [lia, ziva], 'Bía'],
  ['o do catálogo, sem apelido', ziva, [lia, ziva], 'Ziva'],
  ['o do catálogo, se o apelido é o nome de outra', lia, [lia, bia], 'Lia'],
  [
    'o do catálogo, se o apelido é uma palavra comum',
    contratada('Lia', 'Oi'),
    [contratada('Lia', 'Oi')],
    'Lia',
  ],
])('o nome que se ensina a usar: %s', (_, ant, equipe, nome) => expect(comoChamar(ant, equipe)).toBe(nome))

test('ela sabe qual dos nomes era o chamado', () => {
  expect(['Lia, oi', 'bia oi'].map((texto) => comoElaFoiChamada(texto, lia))).toEqual(['Lia', 'Bía'])
})
