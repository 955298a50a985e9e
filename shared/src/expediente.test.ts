import { expect, test } from 'vitest'
import { descreverExpediente } from '#shared/expediente'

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
