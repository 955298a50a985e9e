import { expect, test } from 'vitest'
import type { MemoriaEmpresa } from '#shared/empresa'
import { assinatura, FICHA_VAZIA, limpar, tokensDaFicha } from './ficha'

const com = (campos: Partial<MemoriaEmpresa>): MemoriaEmpresa => ({ ...FICHA_VAZIA, ...campos })

const mudancas: [caso: string, campos: Partial<MemoriaEmpresa>, salva: boolean][] = [
  ['só espaços', { nome: '  ', cnpj: ' ' }, false],
  ['linhas em branco', { naoQuero: [''], regras: [' '], pessoas: [{ nome: '', quemE: '' }] }, false],
  ['uma pessoa só com o chat', { pessoas: [{ nome: '', quemE: ' ', chatId: '5511988887777@c.us' }] }, false],
  ['uma marca esvaziada', { marca: { logo: '', cores: [' '], fonte: ' ', estilo: '' } }, false],
  ['a hora do salvamento', { atualizadoEm: '2025-03-10T12:00:00Z' }, false],
  ['uma pessoa só com o que faz', { pessoas: [{ nome: '', quemE: 'entrega' }] }, true],
  ['uma cor', { marca: { cores: ['#fff'] } }, true],
  ['o site', { site: 'sol.example' }, true],
]
for (const [caso, campos, salva] of mudancas) {
  test(`${caso}: ${salva ? 'salva' : 'não salva'}`, () =>
    expect(assinatura(com(campos)) !== assinatura(FICHA_VAZIA)).toBe(salva))
}

test('as três proibições que ficam são as três primeiras preenchidas', () => {
  expect(limpar(com({ naoQuero: ['', ' a ', 'b', 'c', 'd'] })).naoQuero).toEqual(['a', 'b', 'c'])
})

test('cada pedaço preenchido custa o texto mais o rótulo, e a marca não custa nada', () => {
  const ficha = com({
    nome: 'x'.repeat(36),
    tomDeVoz: '   ',
    pessoas: [{ nome: 'Ana', quemE: 'caixa' }],
    regras: ['x'.repeat(37), ''],
    missao: 'pão',
    marca: { estilo: 'x'.repeat(500) },
  })
  expect(tokensDaFicha(ficha)).toBe(16 + 9 + 17 + 7)
})
