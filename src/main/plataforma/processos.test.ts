import { expect, test } from 'vitest'
import { memoriaNaLinha } from './processos'

test.each([
  ['do ps', '  4312 1234567'],
  ['do Windows em português', '"msedge.exe","4312","Console","1","1.234.567 K"\r'],
  ['do Windows em inglês', '"Meu Programa 2.exe","4312","RDP-Tcp#3","2","1,234,567 K"\r'],
])('a memória de um processo na linha %s', (_caso, linha) => {
  expect(memoriaNaLinha(linha)).toEqual([4312, 1_234_567 * 1024])
})
