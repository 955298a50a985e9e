import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { apagarTudo } from './apagar'

let pasta: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'apagar-'))
})
afterEach(() => rmSync(pasta, { recursive: true, force: true }))

test('sai tudo o que há na pasta, e nada do que está além de um atalho dela', () => {
  const [fora, joao] = [join(pasta, 'fora'), join(pasta, 'João')]
  mkdirSync(join(joao, 'anexos'), { recursive: true })
  mkdirSync(fora)
  writeFileSync(join(fora, 'do-gestor.txt'), '')
  writeFileSync(join(joao, 'anexos', 'ação.txt'), '')
  symlinkSync(fora, join(joao, 'atalho'))
  symlinkSync(join(pasta, 'nada'), join(joao, 'quebrado'))

  apagarTudo(joao)
  apagarTudo(joao)
  expect(existsSync(joao)).toBe(false)
  expect(readdirSync(fora)).toEqual(['do-gestor.txt'])
})
