import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { gravarCygpath } from '../plataforma/cygpath'
import { bashParaOCliJs, resolveCliPath } from '../plataforma/programa-do-agente'
import { ambienteDoModelo, type BaldeDeStderr, baldeDeStderr, opcoesDeProcesso } from './processo'

afterEach(() => vi.unstubAllEnvs())

const agente = (balde: BaldeDeStderr) => ({ modelo: 'claude-haiku-4-5', balde, temporaria: '/tmp' })

test('o programa do agente deste computador vem com o pacote', () => {
  expect(existsSync(resolveCliPath() ?? '')).toBe(true)
})

test('o agente só recebe do ambiente o que é do aplicativo', () => {
  vi.stubEnv('ANTHROPIC_API_KEY', 'de outra pessoa')
  vi.stubEnv('ANTHROPIC_MODEL', 'outro')
  vi.stubEnv('CLAUDECODE', '1')
  vi.stubEnv('CLAUDE_CODE_USE_BEDROCK', '1')
  vi.stubEnv('CLAUDE_CONFIG_DIR', '/de/outro')
  vi.stubEnv('ANTHROPIC_AUTH_TOKEN', 'da conta')
  vi.stubEnv('XDG_CONFIG_HOME', '/srv/dados')
  const { env = {} } = opcoesDeProcesso(agente(baldeDeStderr()))
  expect(env).not.toHaveProperty('ANTHROPIC_API_KEY')
  expect(env).not.toHaveProperty('ANTHROPIC_MODEL')
  expect(env).not.toHaveProperty('CLAUDECODE')
  expect(env).not.toHaveProperty('CLAUDE_CODE_USE_BEDROCK')
  expect(env).toMatchObject({ ANTHROPIC_AUTH_TOKEN: 'da conta', PATH: process.env.PATH })
})

test('só o nome em minúsculas leva os modelos da família', () => {
  expect(ambienteDoModelo('deepseek-v5')).toMatchObject({
    ANTHROPIC_MODEL: 'deepseek-v5',
    CLAUDE_CODE_SUBAGENT_MODEL: 'deepseek-v4-flash',
  })
  expect(ambienteDoModelo('DeepSeek-v5')).toEqual({})
})

test('no Windows, o interpretador do sistema só entra quando ninguém escolheu outro', () => {
  expect(bashParaOCliJs({ CLAUDE_CODE_GIT_BASH_PATH: 'C:\\Git\\bash.exe', PATH: 'C:\\x' })).toEqual({})
  expect(bashParaOCliJs({ CLAUDE_CODE_GIT_BASH_PATH: ' ', PATH: 'C:\\x' })).toMatchObject({
    CLAUDE_CODE_GIT_BASH_PATH: 'C:\\Windows\\System32\\cmd.exe',
    PATH: expect.stringMatching(/bin;C:\\x$/),
  })
})

test('o balde guarda o fim da saída de erro e não espera o que já fechou', async () => {
  const balde = baldeDeStderr()
  for (const letra of 'abc') balde.guardar(letra.repeat(3_000))
  balde.fechou()
  const inicio = performance.now()
  expect(await balde.lerQuandoFechar()).toBe('b'.repeat(1_000) + 'c'.repeat(3_000))
  expect(performance.now() - inicio).toBeLessThan(200)
  expect(await baldeDeStderr().lerQuandoFechar()).toBe('')
})

test('no aplicativo instalado, o motivo da queda chega ao balde sem espera', async () => {
  const balde = baldeDeStderr()
  const { spawnClaudeCodeProcess } = opcoesDeProcesso(agente(balde), true)
  spawnClaudeCodeProcess?.({
    command: process.execPath,
    args: ['-e', 'console.error("sem " + process.env.PEDIDO); process.exit(3)'],
    env: { PEDIDO: 'permissão' },
    signal: new AbortController().signal,
  })
  await vi.waitFor(async () => expect(await balde.lerQuandoFechar()).toBe('sem permissão\n'), 5_000)
})

const conversoes: [argumentos: string[], esperado: string][] = [
  [['-w', '/c/Dados/Meus', 'Documentos'], 'C:\\Dados\\Meus Documentos'],
  [["'C:\\a\\b'"], '/c/a/b'],
  [['-u', 'dir\\sub'], 'dir/sub'],
  [['-w', '/c'], '\\c'],
]
test('o cygpath converte nos dois sentidos', () => {
  const pasta = mkdtempSync(join(tmpdir(), 'cygpath-'))
  gravarCygpath(pasta)
  const converter = (argumentos: string[]) =>
    execFileSync(process.execPath, [join(pasta, 'cygpath.mjs'), ...argumentos], { encoding: 'utf8' })
  for (const [argumentos, esperado] of conversoes) expect(converter(argumentos)).toBe(`${esperado}\n`)
  expect(readFileSync(join(pasta, 'cygpath.cmd'), 'utf8')).toMatch(/^@echo off\r\n(?:.+\r\n)+$/)
  rmSync(pasta, { recursive: true })
})
