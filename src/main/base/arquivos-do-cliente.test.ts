import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { gravarArquivo, gravarArquivoDaMaquina, lerArquivo } from './arquivos-do-cliente'
import { travarGravacaoDoCliente } from './trava'

let pasta: string
let arquivo: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'arquivos-'))
  arquivo = join(pasta, 'conta', 'agenda.json')
})
afterEach(() => rmSync(pasta, { recursive: true, force: true }))

test('ausente não é ilegível, e só uma gravação põe o ilegível de lado', () => {
  expect(lerArquivo(arquivo)).toEqual({ estado: 'ausente' })
  expect(gravarArquivo(arquivo, { a: 1 }, { segredo: true })).toEqual({ ok: true })
  expect(readFileSync(arquivo, 'utf8')).toBe('{\n  "a": 1\n}')
  expect(statSync(arquivo).mode & 0o777).toBe(0o600)

  writeFileSync(arquivo, '{"a": 1, "cort')
  expect(lerArquivo(arquivo).estado).toBe('ilegivel')
  expect(readdirSync(join(pasta, 'conta'))).toEqual(['agenda.json'])
  expect(gravarArquivo(arquivo, [])).toEqual({ ok: true })
  expect(readFileSync(`${arquivo}.ilegivel`, 'utf8')).toBe('{"a": 1, "cort')
  expect(lerArquivo(arquivo)).toEqual({ estado: 'lido', valor: [] })
})

test('uma gravação que falha deixa o que havia e não deixa sobra', () => {
  gravarArquivo(arquivo, 'antes')
  const circular: Record<string, unknown> = {}
  circular.eu = circular
  expect(gravarArquivo(arquivo, circular)).toMatchObject({ ok: false, motivo: 'falhou' })
  expect(lerArquivo(arquivo)).toEqual({ estado: 'lido', valor: 'antes' })
  expect(readdirSync(join(pasta, 'conta'))).toEqual(['agenda.json'])
})

// Fica por último: a trava não se solta até o fim do processo.
test('com a troca de conta em andamento só o que é do computador é gravado', () => {
  travarGravacaoDoCliente()
  expect(gravarArquivo(arquivo, 1)).toEqual({ ok: false, motivo: 'travado' })
  expect(lerArquivo(arquivo)).toEqual({ estado: 'ausente' })
  expect(gravarArquivoDaMaquina(arquivo, 1)).toEqual({ ok: true })
})
