/*
 * Checks both limits at their exact edge: 49 other menus plus the first make 50 and fit, a
 * fiftieth pushes the first out, and a mark can be taken out only once.
 */
import { expect, test } from 'vitest'
import { MenusMontados } from './menus-montados'

const CINCO_MINUTOS = 5 * 60_000

test.each([
  ['outro menu aos 5 minutos exatos', 1, CINCO_MINUTOS, 'marca'],
  ['outro menu 1 ms depois', 1, CINCO_MINUTOS + 1, null],
  ['50 menus a caminho', 49, 0, 'marca'],
  ['51 menus a caminho', 50, 0, null],
])('a confirmação do primeiro menu, com %s', (_, outros, depois, marca) => {
  const menus = new MenusMontados()
  menus.lembrar('primeiro', 'marca', 'mensagem', 0)
  for (let i = 0; i < outros; i++) menus.lembrar(`outro ${i}`, 'outra', 'mensagem', depois)
  expect(menus.retirar('primeiro', 'mensagem')).toBe(marca)
  expect(menus.retirar('primeiro', 'mensagem')).toBeNull()
})
