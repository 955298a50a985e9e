import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { abrirChaveiro, type Chaveiro } from '#apoio/chaveiro'
import * as arquivosDoCliente from '#main/base/arquivos-do-cliente'
import { travarGravacaoDoCliente } from '#main/base/trava'
import { idDaChave } from './conta'
import {
  chaveDaConta,
  contasNaTela,
  esquecerConta,
  lembrarConta,
  lembrarContaJaAberta,
} from './contas-lembradas'

let chaveiro: Chaveiro
let casa: string
let arquivo: string

beforeAll(async () => {
  chaveiro = await abrirChaveiro()
})
afterAll(() => chaveiro.fechar())

beforeEach(() => {
  casa = mkdtempSync(join(tmpdir(), 'contas-'))
  arquivo = join(casa, 'Talvim', 'contas.json')
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', chaveiro.ambiente.DBUS_SESSION_BUS_ADDRESS)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(casa, { recursive: true, force: true })
})

test('a conta lembrada volta sem digitar a chave, que nunca fica legível no disco', () => {
  lembrarConta(' aaa-1 ', 'Ana')
  lembrarConta('BBB-2', 'Bruno')
  lembrarConta('AAA-1', 'Ana e filhos')
  lembrarContaJaAberta('bbb-2', 'não troca o nome')

  expect(contasNaTela(idDaChave('bbb-2'))).toEqual([
    {
      id: idDaChave('AAA-1'),
      cliente: 'Ana e filhos',
      ultimoAcessoEm: expect.any(String),
      ativa: false,
      deixouDeAtender: false,
    },
    {
      id: idDaChave('BBB-2'),
      cliente: 'Bruno',
      ultimoAcessoEm: expect.any(String),
      ativa: true,
      deixouDeAtender: false,
    },
  ])
  expect(chaveDaConta(idDaChave('AAA-1'))).toBe('AAA-1')
  expect(readFileSync(arquivo, 'utf8')).not.toMatch(/aaa-1/i)

  expect(esquecerConta('nao-existe')).toBe(false)
  expect(esquecerConta(idDaChave('AAA-1'))).toBe(true)
  expect(chaveDaConta(idDaChave('AAA-1'))).toBeNull()
})

test('uma lista ilegível é posta de lado antes de a nova ser gravada', () => {
  lembrarConta('AAA-1', 'Ana')
  const cortada = readFileSync(arquivo, 'utf8').slice(0, -5)
  writeFileSync(arquivo, cortada)
  expect(contasNaTela(null)).toEqual([])
  lembrarConta('BBB-2', 'Bruno')
  expect(contasNaTela(null)).toHaveLength(1)
  expect(readFileSync(`${arquivo}.ilegivel`, 'utf8')).toBe(cortada)
})

test('a lista presa por um instante não é trocada por uma só com a conta nova', () => {
  lembrarConta('AAA-1', 'Ana')
  const presa = { estado: 'ilegivel', erro: Object.assign(new Error(), { code: 'EBUSY' }) } as const
  vi.spyOn(arquivosDoCliente, 'lerArquivo').mockReturnValueOnce(presa)
  lembrarConta('BBB-2', 'Bruno')
  expect(contasNaTela(null)).toMatchObject([{ cliente: 'Ana' }])
})

test('entradas quebradas somem da tela, e um selo estragado não abre', () => {
  lembrarConta('AAA-1', 'Ana')
  const { contas } = JSON.parse(readFileSync(arquivo, 'utf8'))
  const estragada = {
    ...contas[0],
    id: 'b',
    cliente: 7,
    chaveCifrada: contas[0].chaveCifrada.replace(/^.../, 'AAA'),
  }
  writeFileSync(arquivo, JSON.stringify({ contas: [null, { id: 'sem-selo' }, estragada] }))
  expect(contasNaTela(null)).toMatchObject([{ id: 'b', cliente: '', ativa: false }])
  expect(chaveDaConta('b')).toBeNull()
})

// Fica por último: a trava não se solta até o fim do processo.
test('quem acabou de entrar é lembrado com a gravação da conta já travada', () => {
  travarGravacaoDoCliente()
  lembrarConta('AAA-1', 'Ana')
  expect(existsSync(arquivo)).toBe(true)
})
