import { expect, test } from 'vitest'
import { descreverExpediente, fimNoHorario, seCruzam } from '#shared/expediente'

const casos: [days: number[], start: string, end: string, esperado: string][] = [
  [[5, 1, 3, 2, 4], '08:00', '18:00', 'seg a sex, 08:00 às 18:00'],
  [[1, 2], '22:00', '06:00', 'seg, ter, 22:00 às 06:00'],
  [[0, 6], '08:00', '18:00', 'dom, sáb, 08:00 às 18:00'],
  [[1, 2, 3, 5], '08:00', '18:00', 'seg, ter, qua, sex, 08:00 às 18:00'],
  [[0, 1, 2, 3, 4, 5, 6], '00:00', '00:00', 'todos os dias, 24 horas'],
  [[], '08:00', '18:00', 'nenhum dia, 08:00 às 18:00'],
]
for (const [days, start, end, esperado] of casos) {
  test(esperado, () => {
    const dias = [...days]
    expect(descreverExpediente({ days, start, end })).toBe(esperado)
    expect(days).toEqual(dias)
  })
}

// 10 de março de 2026 é uma terça-feira.
const em = (dia: number, hora: number, minuto = 0) => new Date(2026, 2, dia, hora, minuto).getTime()
const UTEIS = { days: [1, 2, 3, 4, 5], start: '08:00', end: '18:00' }
const NOTURNO = { days: [5], start: '22:00', end: '06:00' }

test.each([
  ['todo dentro do horário', UTEIS, em(10, 9), em(10, 15)],
  ['até o último minuto', UTEIS, em(10, 12), em(10, 18)],
  ['depois de fechar, conta da manhã seguinte', UTEIS, em(10, 18, 30), em(11, 14)],
  ['o que faltou na sexta corre na segunda', UTEIS, em(13, 17), em(16, 13)],
  ['a madrugada é do turno da véspera', NOTURNO, em(14, 1), em(20, 23)],
  ['24 horas, só no domingo', { ...UTEIS, days: [0], end: '08:00' }, em(10, 9), em(15, 6)],
  ['sem nenhum dia, o tempo todo', { ...UTEIS, days: [] }, em(10, 22), em(11, 4)],
])('seis horas contadas no horário: %s', (_caso, horas, desde, fim) => {
  expect(new Date(fimNoHorario(horas, desde, 6 * 3_600_000))).toEqual(new Date(fim))
})

test.each([
  ['um começa quando o outro termina', UTEIS, { ...UTEIS, start: '18:00', end: '23:00' }, false],
  ['um minuto em comum', UTEIS, { ...UTEIS, start: '17:59', end: '23:00' }, true],
  ['um dentro do outro', UTEIS, { ...UTEIS, start: '12:00', end: '13:00' }, true],
  ['as mesmas horas, em outros dias', UTEIS, { ...UTEIS, days: [0, 6] }, false],
  ['a madrugada do turno da véspera', NOTURNO, { days: [6], start: '09:00', end: '09:00' }, true],
  ['a noite do dia seguinte', NOTURNO, { days: [6], start: '06:00', end: '22:00' }, false],
])('dois horários que se cruzam ou não: %s', (_caso, um, outro, cruzam) => {
  expect([seCruzam(um, outro), seCruzam(outro, um)]).toEqual([cruzam, cruzam])
})

test('uma data no fim do calendário não prende a conta', () =>
  expect(fimNoHorario(UTEIS, 8_640_000_000_000_000, 1)).toBeNaN())
