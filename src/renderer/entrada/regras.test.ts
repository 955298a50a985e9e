import { expect, test } from 'vitest'
import { oQueFaltaNaConta, quandoFoi } from './regras'

const AGORA = Date.parse('2025-03-10T12:00:00.000Z')
const HORA = 3_600_000
const haHoras = (horas: number) => new Date(AGORA - horas * HORA).toISOString()

const usos: [caso: string, iso: string, esperado: string][] = [
  ['23 horas ainda são hoje, mesmo na véspera', haHoras(23), 'usada hoje'],
  ['24 horas completas são ontem', haHoras(24), 'usada ontem'],
  ['relógio atrasado: um momento futuro é hoje', haHoras(-50), 'usada hoje'],
  ['29 dias e 23 horas ainda se contam em dias', haHoras(30 * 24 - 1), 'usada há 29 dias'],
  ['30 dias mostram a data', haHoras(30 * 24), 'usada em 08/02/2025'],
  ['texto que não é data', 'ontem', 'nunca usada aqui'],
]
for (const [caso, iso, esperado] of usos) test(caso, () => expect(quandoFoi(iso, AGORA)).toBe(esperado))

const completa = { nome: 'Bia', email: 'bia@loja.com', documento: '123.456.789-01' }
const contas: [caso: string, mudanca: Partial<typeof completa>, falta: string | undefined][] = [
  ['CPF com pontos e hífen completa a conta', {}, undefined],
  ['dez dígitos não são um documento', { documento: '123.456.789-0' }, 'CPF'],
  ['espaços não contam no nome', { nome: ' B ' }, 'seu nome'],
  ['e-mail sem ponto depois da arroba', { email: 'bia.s@loja' }, 'e-mail'],
]
for (const [caso, mudanca, falta] of contas) {
  test(caso, () =>
    expect(oQueFaltaNaConta({ ...completa, ...mudanca })).toEqual(falta && expect.stringContaining(falta)),
  )
}
