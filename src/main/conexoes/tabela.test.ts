import { expect, test } from 'vitest'
import { recortarTabela, textoDeCelula } from './tabela'

const repetir = <T>(vezes: number, valor: T): T[] => Array(vezes).fill(valor)

test.for([
  ['nada', null, ''],
  ['quebras de linha', ' rua\r\n\t7 ', 'rua 7'],
  ['200 caracteres', 'a'.repeat(200), 'a'.repeat(200)],
  ['201', 'a'.repeat(201), `${'a'.repeat(200)}…[cortado]`],
  ['um emoji no corte', `${'a'.repeat(199)}😀`, `${'a'.repeat(199)}…[cortado]`],
])('célula com %s', ([, valor, texto]) => expect(textoDeCelula(valor)).toBe(texto))

test.for([
  ['cabe exatamente', 30, 2, 90, { linhas: 2, bytes: 90, truncado: false }],
  ['uma linha a mais', 1, 3, 90, { linhas: 2, bytes: 3, truncado: true }],
  ['uma coluna a mais', 31, 2, 90, { linhas: 2, bytes: 90, truncado: true }],
  ['nem a primeira cabe com os nomes das colunas', 30, 1, 59, { linhas: 0, bytes: 30, truncado: true }],
] as const)('recorte: %s', ([, colunas, linhas, tetoBytes, esperado]) => {
  const inteira = {
    colunas: repetir(colunas, 'c'),
    linhas: repetir(linhas, repetir(colunas, 'x')),
    truncado: false,
  }
  const { tabela, bytes } = recortarTabela(inteira, 2, tetoBytes)
  expect({ linhas: tabela.linhas.length, bytes, truncado: tabela.truncado }).toEqual(esperado)
})
