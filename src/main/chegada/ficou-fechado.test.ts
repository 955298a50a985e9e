import { expect, test } from 'vitest'
import type { Expediente } from '#shared/obrelas'
import { fezFalta } from './ficou-fechado'

const UTEIS: Expediente = {
  days: [1, 2, 3, 4, 5],
  start: '08:00',
  end: '18:00',
  timezone: 'America/Sao_Paulo',
}

test.each<[caso: string, horarios: Expediente[], de: string, ate: string, esperado: boolean]>([
  ['uma noite, com a equipe de folga', [UTEIS], '2026-03-10T18:20', '2026-03-11T07:50', false],
  ['59 minutos do expediente', [UTEIS], '2026-03-10T18:20', '2026-03-11T08:59', false],
  ['uma hora do expediente', [UTEIS], '2026-03-10T18:20', '2026-03-11T09:00', true],
  ['o fim de semana, em que ninguém trabalharia', [UTEIS], '2026-03-13T18:20', '2026-03-16T07:50', true],
  ['sem ninguém na equipe', [], '2026-03-13T18:20', '2026-03-16T07:50', false],
  ['a primeira abertura', [UTEIS], '', '2026-03-16T07:50', false],
])('ter ficado fechado fez falta: %s', (_, horarios, de, ate, esperado) => {
  expect(fezFalta(horarios, Date.parse(de), Date.parse(ate))).toBe(esperado)
})
