/*
 * Checks, through the whole request, how colleagues' orders share the 8,000 character limit.
 */
import { expect, test } from 'vitest'
import { pedidoDoContato } from './contato'

const pedidoCom = (ordens: string[]) =>
  pedidoDoContato({
    chatId: '5541988880000@c.us',
    contexto: 'conversa direta',
    falas: [],
    equipe: {
      colegas: ordens.map((delas, i) => ({ nome: `Obrela ${i}`, faz: 'parada', ordens: delas })),
    },
  })

test('das ordens de uma colega ela lê tudo; das que não cabem, o começo e o fim, que divide o trabalho', () => {
  // The emoji takes two UTF-16 units, so a careless cut could split it, and encodeURIComponent
  // throws on a lone half. With 200 lines the orders have about 5,000 characters and fit whole.
  const ordens = (linhas: number) =>
    [
      'Responda sobre bolos 🎂.',
      ...Array(linhas).fill('Bolo 🎂 de milho: R$ 40.'),
      'Entrega é com a Dora.',
    ].join('\n')
  expect(pedidoCom([ordens(200)])).toContain(`«${ordens(200).replaceAll('\n', ' ')}»`)

  // About 50,000 characters each, so every one of the three is cut to roughly 2,666.
  const tres = pedidoCom(Array(3).fill(ordens(2_000)))
  expect(
    tres.match(/«Responda sobre bolos 🎂\. .* não coube aqui\] .* Entrega é com a Dora\.»/g),
  ).toHaveLength(3)
  expect(tres.length).toBeLessThan(12_000)
  // O que as curtas não usam fica para a longa.
  expect(pedidoCom(['Só o caixa.', 'Só a agenda.', ordens(200)])).not.toContain('não coube aqui')
  // Nenhum emoji pela metade.
  expect(() => encodeURIComponent(tres)).not.toThrow()
})
