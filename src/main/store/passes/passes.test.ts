import { expect, test } from 'vitest'
import type { ConfigAtendimento } from '#shared/atendimento'
import { horasDoPasse, montarPasse, passesVivos, passeVenceu, prazoDoPasse, sanearPasse } from './passes'

const CHAT = '5541999998888@c.us'
const DESDE = '2026-03-10T12:00:00.000Z'
const HORA = 3_600_000
const prazo = (horas: number, days = [1, 2, 3, 4, 5]) => ({
  ms: horas * HORA,
  horario: { days, start: '08:00', end: '18:00', timezone: '' },
})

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
  expect(montarPasse(CHAT, DESDE, prazo(6), pedido)).toEqual(passe)
  // O que foi gravado volta igual, com o que uma versão mais nova tiver posto nele.
  expect(sanearPasse(CHAT, { ...passe, cor: 'azul' }, prazo(6))).toEqual({ ...passe, cor: 'azul' })
})

test('quem leu que alguém responde no próximo horário atravessa a noite, também no disco', () => {
  // Uma terça-feira, no relógio do computador.
  const as = (dia: number, hora: number) => new Date(2026, 2, dia, hora).getTime()
  const desde = new Date(as(10, 19)).toISOString()
  const passe = montarPasse(CHAT, desde, prazo(6), { soNoHorario: true })
  expect(passe.devolveEm).toBe(new Date(as(11, 14)).toISOString())
  expect(horasDoPasse(passe, prazo(6))).toBe(19)
  expect(sanearPasse(CHAT, passe, prazo(6))).toEqual(passe)
  expect(sanearPasse(CHAT, { ...passe, soNoHorario: 'sim' }, prazo(6))).toEqual(
    montarPasse(CHAT, desde, prazo(6), {}),
  )
  expect([as(11, 13), as(11, 14)].map((agora) => passeVenceu(passe, agora, prazo(6)))).toEqual([false, true])
  expect(passeVenceu(passe, as(11, 2), prazo(6, []))).toBe(true)
  // O gestor tirou a quarta-feira do horário da equipe, com a conversa já reservada.
  expect(passesVivos({ [CHAT]: passe }, as(10, 20), prazo(6, [2, 4]))).toEqual([
    { ...passe, devolveEm: new Date(as(12, 14)).toISOString() },
  ])
})

test.each([
  ['chave que não é conversa', 'x', { chatId: 'x', desde: DESDE }],
  ['outra conversa', CHAT, { chatId: '12345@lid', desde: DESDE }],
  ['sem hora legível', CHAT, { chatId: CHAT, desde: 'ontem' }],
  ['lista', CHAT, []],
  ['null', CHAT, null],
])('não volta do disco: %s', (_, chave, bruto) => expect(sanearPasse(chave, bruto, prazo(1))).toBeNull())

test.each([
  ['nunca configurado', null, 360, 6],
  ['90 minutos', { minutosComHumano: 90 }, 90, 2],
  ['15 minutos', { minutosComHumano: 15 }, 15, 1],
  ['abaixo da faixa', { minutosComHumano: 1 }, 15, 1],
  ['acima da faixa', { minutosComHumano: 9999 }, 1440, 24],
  ['ilegível', { minutosComHumano: 'muito' }, 360, 6],
])('prazo do passe: %s', (_, config, minutos, horas) => {
  const ms = prazoDoPasse(config as ConfigAtendimento | null)
  expect([ms / 60_000, horasDoPasse({ desde: DESDE }, { ms, horario: null })]).toEqual([minutos, horas])
})

test('a lista traz os vivos, do mais antigo para o mais novo', () => {
  const passe = (chatId: string, desde: string) => montarPasse(chatId, desde, prazo(1), {})
  const passes = {
    b: passe('22222@lid', '2026-03-10T11:30:00.000Z'),
    vencido: passe('33333@lid', '2026-03-10T11:00:00.000Z'),
    a: passe('11111@lid', '2026-03-10T11:00:00.001Z'),
  }
  expect(passesVivos(passes, Date.parse(DESDE), prazo(1)).map(({ chatId }) => chatId)).toEqual([
    '11111@lid',
    '22222@lid',
  ])
})
