/*
 * Exercises the two ways a company profile is put in order: the clean-up applied to data being
 * saved, brand colours included, and the repair of a damaged profile read from disk. The inputs
 * mix good values with wrong types and blanks.
 */
import { expect, test } from 'vitest'
import { empresaDoDisco, marcaNormalizada, normalizarEmpresa } from './empresa'

test('as cores ficam válidas, em maiúsculas, sem repetir e no máximo seis', () => {
  const cores = ['a1b2c3', '#A1B2C3', ' #fff ', '#12345', 7, '', '#1111', '11223344']
  // The bare 'a1b2c3' gains a '#' and then equals the second entry. '#12345' and '#1111' fall out
  // because five and four digits are not accepted lengths.
  expect(marcaNormalizada({ cores })).toEqual({ cores: ['#A1B2C3', '#FFF', '#11223344'] })
  const sete = Array.from({ length: 7 }, (_, i) => `#00${i}`)
  expect(marcaNormalizada({ cores: sete, fonte: ' Inter ' })).toEqual({
    cores: sete.slice(0, 6),
    fonte: 'Inter',
  })
  expect(marcaNormalizada({ cores: ['vermelho'], logo: ' ' })).toBeUndefined()
})

test('os vazios saem antes do corte, e o que a tela inventa não entra', () => {
  // Cutting the raw list to three first would leave just 'a' here. toEqual ignores undefined keys,
  // so the blank cnpj needs no mention.
  const dados = { naoQuero: [' ', 'a', '', 'b ', 'c', 'd'], cnpj: ' ', site: ' x.example ', rascunho: 1 }
  expect(normalizarEmpresa(dados, 'agora')).toEqual({
    nome: '',
    oQueFaz: '',
    tomDeVoz: '',
    naoQuero: ['a', 'b', 'c'],
    pessoas: [],
    regras: [],
    site: 'x.example',
    atualizadoEm: 'agora',
  })
})

test('um perfil estragado no disco volta com os tipos certos e com o que ninguém conhece', () => {
  const bruto = {
    nome: 3,
    regras: 'x',
    pessoas: [null, { nome: 'Ana', quemE: 4 }],
    marca: 5,
    cnpj: {},
    novo: 1,
  }
  expect(empresaDoDisco(bruto)).toEqual({
    nome: '',
    oQueFaz: '',
    tomDeVoz: '',
    naoQuero: [],
    regras: [],
    pessoas: [{ nome: 'Ana', quemE: '' }],
    atualizadoEm: '',
    novo: 1,
  })
})
