import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { gravarCygpath } from '#main/plataforma/agente/cygpath'
import { bashParaOCliJs, resolveCliPath } from '#main/plataforma/agente/programa-do-agente'
import { apagarRegistrosNoMac } from '#main/plataforma/agente/restos-do-agente'
import { ambienteDoModelo, type BaldeDeStderr, baldeDeStderr, opcoesDeProcesso } from './processo'

afterEach(() => vi.useRealTimers().unstubAllEnvs())

const agente = (balde: BaldeDeStderr, temporaria = '') => ({
  modelo: 'claude-haiku-4-5',
  balde,
  temporaria,
  abortada: new AbortController().signal,
})

test('o programa do agente deste computador vem com o pacote', () => {
  expect(existsSync(resolveCliPath() ?? '')).toBe(true)
})

test('o agente só recebe do ambiente o que é do aplicativo', () => {
  vi.stubEnv('ANTHROPIC_API_KEY', 'de outra pessoa')
  vi.stubEnv('ANTHROPIC_MODEL', 'outro')
  vi.stubEnv('CLAUDECODE', '1')
  vi.stubEnv('CLAUDE_CODE_USE_BEDROCK', '1')
  vi.stubEnv('CLAUDE_CONFIG_DIR', '/de/outro')
  vi.stubEnv('ANTHROPIC_AUTH_TOKEN', 'de outra conta')
  onTestFinished(computadorDeTeste().apagar)
  usarConta('http://127.0.0.1:9', 'DA-CONTA')
  const { env } = opcoesDeProcesso(agente(baldeDeStderr()))
  expect(env).not.toHaveProperty('ANTHROPIC_API_KEY')
  expect(env).not.toHaveProperty('ANTHROPIC_MODEL')
  expect(env).not.toHaveProperty('CLAUDECODE')
  expect(env).not.toHaveProperty('CLAUDE_CODE_USE_BEDROCK')
  expect(env).toMatchObject({ ANTHROPIC_AUTH_TOKEN: 'DA-CONTA', PATH: process.env.PATH })
})

test('os registros do agente ficam na pasta da execução, que some com ela', () => {
  vi.stubEnv('LOCALAPPDATA', 'C:\\Users\\gestor\\AppData\\Local')
  const { env } = opcoesDeProcesso(agente(baldeDeStderr(), '/execucao'))
  expect(env).toMatchObject({ LOCALAPPDATA: '/execucao', XDG_CACHE_HOME: '/execucao' })
})

test('no Mac somem os registros das nossas execuções, e não os de quem usa o mesmo agente', async () => {
  const casa = mkdtempSync(join(tmpdir(), 'casa-'))
  const registros = join(casa, 'Library/Caches/claude-cli-nodejs')
  const alheios = ['-Users-jo-o-Projetos-site']
  for (const nome of [...alheios, '-Users-jo-o-Library-Application-Support-Talvim-clientes-1-anexos'])
    mkdirSync(join(registros, nome, 'mcp-logs-talvim'), { recursive: true })
  await apagarRegistrosNoMac(casa, '/Users/joão/Library/Application Support/Talvim')
  expect(readdirSync(registros)).toEqual(alheios)
  rmSync(casa, { recursive: true })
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
  vi.useFakeTimers()
  const balde = baldeDeStderr()
  for (const letra of 'abc') balde.guardar(letra.repeat(3_000))
  balde.fechou()
  expect(await balde.lerQuandoFechar()).toBe('b'.repeat(1_000) + 'c'.repeat(3_000))

  const doQueNaoFecha = baldeDeStderr().lerQuandoFechar()
  vi.advanceTimersByTime(300)
  expect(await doQueNaoFecha).toBe('')
})

test('o motivo da queda chega ao balde, e o que o processo gravou ao sair some', async () => {
  const balde = baldeDeStderr()
  const temporaria = mkdtempSync(join(tmpdir(), 'agente-'))
  const gravar = 'fs.mkdirSync(process.env.TMPDIR + "/registros", { recursive: true })'
  opcoesDeProcesso(agente(balde, temporaria)).spawnClaudeCodeProcess({
    command: process.execPath,
    args: ['-e', `${gravar}; console.error("sem " + process.env.PEDIDO); process.exit(3)`],
    env: { PEDIDO: 'permissão' },
    signal: new AbortController().signal,
  })
  await vi.waitFor(async () => expect(await balde.lerQuandoFechar()).toBe('sem permissão\n'), 60_000)
  await vi.waitFor(() => expect(existsSync(temporaria)).toBe(false), 60_000)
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
