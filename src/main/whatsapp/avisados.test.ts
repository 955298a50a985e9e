import { expect, test } from 'vitest'
import { telefonesEm } from './avisados'
import { citadosEm } from './nomes-dados'

const textos: [ordens: string, numeros: string[]][] = [
  ['Avise a Ana, (41) 98888-0001, ou a loja: 041 3333-0000.', ['5541988880001', '554133330000']],
  ['Em Lisboa, +351 912 345 678; em Lima, +51 987 654 321.', ['351912345678', '51987654321']],
  ['CPF 123.456.789-09, CNPJ 12.345.678/0001-90, pedido 4711, de 28/12/2026 a 30/12/2026', []],
  ['41 98888-0001 e 5541988880001', ['5541988880001']],
]
test.each(textos)('em %j, ele é perguntado sobre %j', (ordens, numeros) => {
  expect(telefonesEm(ordens)).toEqual(numeros)
})

test('um grupo é achado pelo nome inteiro, e o que é só o começo de outro não', () => {
  const nomes = ['Turma A', 'Turma A Manhã', 'Pais 👪', 'Pais', '🚚', 'Direção']
  const grupos = nomes.map((nome, i) => ({ chatId: `${i}`, slot: 0, nome }))
  const achar = (ordens: string) => citadosEm(ordens, grupos).map(({ nome }) => nome)
  expect(achar('Falta: avise a turma a manhã e o grupo "Pais".')).toEqual([
    'Turma A Manhã',
    'Pais 👪',
    'Pais',
  ])
  expect(achar('Avise a Turma A, e depois a Turma A Manhã.')).toEqual(['Turma A', 'Turma A Manhã'])
})
