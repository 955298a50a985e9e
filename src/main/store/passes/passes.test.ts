import { expect, test } from 'vitest'
import type { ConfigAtendimento } from '#shared/atendimento'
import { horasDoPasse, montarPasse, passesVivos, prazoDoPasse, sanearPasse } from './passes'

const CHAT = '5541999998888@c.us'
const DESDE = '2026-03-10T12:00:00.000Z'
const HORA = 3_600_000

test.each([
  ['sem quem pediu', {}, { por: 'obrela', slot: 0 }],
  ['quem pediu não é o gestor', { por: 'humano', slot: 1.5 }, { por: 'obrela', slot: 0 }],
  [
    'motivo em várias linhas',
    { por: 'gestor', motivo: ' quer\n desconto ', slot: 3 },
    { por: 'gestor', motivo: 'quer desconto', slot: 3 },
  ],
  ['motivo de espaços', { motivo: '  ' }, { por: 'obrela', slot: 0 }],
  ['motivo de 120', { motivo: 'x'.repeat(120) }, { por: 'obrela', motivo: 'x'.repeat(120), slot: 0 }],
  [
    'motivo de 121',
    { motivo: 'x'.repeat(121) },
    { por: 'obrela', motivo: `${'x'.repeat(110)}…[cortado]`, slot: 0 },
  ],
])('pedido de passe: %s', (_, pedido, esperado) => {
  const passe = { chatId: CHAT, desde: DESDE, devolveEm: '2026-03-10T18:00:00.000Z', ...esperado }
  expect(montarPasse(CHAT, DESDE, 6 * HORA, pedido)).toEqual(passe)
  // O que foi gravado volta igual, com o que uma versão mais nova tiver posto nele.
  expect(sanearPasse(CHAT, { ...passe, cor: 'azul' }, 6 * HORA)).toEqual({ ...passe, cor: 'azul' })
})

test.each([
  ['chave que não é conversa', 'x', { chatId: 'x', desde: DESDE }],
  ['outra conversa', CHAT, { chatId: '12345@lid', desde: DESDE }],
  ['sem hora legível', CHAT, { chatId: CHAT, desde: 'ontem' }],
  ['lista', CHAT, []],
  ['null', CHAT, null],
])('não volta do disco: %s', (_, chave, bruto) => expect(sanearPasse(chave, bruto, HORA)).toBeNull())

test.each([
  ['nunca configurado', null, 360, 6],
  ['90 minutos', { minutosComHumano: 90 }, 90, 2],
  ['15 minutos', { minutosComHumano: 15 }, 15, 1],
  ['abaixo da faixa', { minutosComHumano: 1 }, 15, 1],
  ['acima da faixa', { minutosComHumano: 9999 }, 1440, 24],
  ['ilegível', { minutosComHumano: 'muito' }, 360, 6],
])('prazo do passe: %s', (_, config, minutos, horas) => {
  const prazo = prazoDoPasse(config as ConfigAtendimento | null)
  expect([prazo / 60_000, horasDoPasse(prazo)]).toEqual([minutos, horas])
})

test('a lista traz os vivos, do mais antigo para o mais novo', () => {
  const passe = (chatId: string, desde: string) => montarPasse(chatId, desde, HORA, {})
  const passes = {
    b: passe('22222@lid', '2026-03-10T11:30:00.000Z'),
    vencido: passe('33333@lid', '2026-03-10T11:00:00.000Z'),
    a: passe('11111@lid', '2026-03-10T11:00:00.001Z'),
  }
  expect(passesVivos(passes, Date.parse(DESDE), HORA).map(({ chatId }) => chatId)).toEqual([
    '11111@lid',
    '22222@lid',
  ])
})
