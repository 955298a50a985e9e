import { expect, test } from 'vitest'
import type { Ant } from '#shared/obrelas'
import { lerCarrinho, podarCarrinho } from './useCarrinho'

const obrela = (id: string, hired: boolean) => ({ id, hired }) as Ant

test('só ids em texto voltam do que estava guardado', () => {
  const guardados = [null, 'não é json', '{"a":1}', '["b",3,null,"a"]']
  expect(guardados.map(lerCarrinho)).toEqual([[], [], [], ['b', 'a']])
})

test('a poda tira quem foi contratada e quem saiu do catálogo, mas espera a lista chegar', () => {
  const escolhidas = ['c', 'b', 'fora', 'a']
  expect(podarCarrinho(escolhidas, [obrela('a', false), obrela('b', true), obrela('c', false)])).toEqual([
    'c',
    'a',
  ])
  expect(podarCarrinho(escolhidas, [])).toBe(escolhidas)
})
