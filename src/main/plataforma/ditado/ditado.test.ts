/*
 * Drives the dictation channels with a small Node program in place of PowerShell, so processes,
 * pipes and exits are real. That program appends the lines it receives to a file, which the tests
 * poll because they land there after the toggle has resolved. Each `abrir` loads the module anew,
 * since the helper process, the on/off count and the one-time notice are module state. Moving the
 * clock forward triggers the idle shutdown.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import type { Sistema } from '#main/plataforma/aplicativo'
import { ALTERNAR, type Lancador, PREPARO } from './ajudante-do-ditado'

const DEZ_MINUTOS = 10 * 60_000

/** No lugar do PowerShell: anota cada linha que lê e, se tem uma queixa, responde com ela. */
const AJUDANTE = `
  const [, arquivo, queixa] = process.argv
  require('readline').createInterface({ input: process.stdin }).on('line', (linha) => {
    require('fs').appendFileSync(arquivo, linha + '\\n')
    process.stderr.write((linha.startsWith('[') ? queixa : '') + '\\r\\n')
  })
  setInterval(() => {}, 1000)`

const naPasta = pastaDeTeste()
afterEach(() => void vi.unstubAllEnvs())

/** Um aplicativo recém-aberto: o aviso único é por processo. */
async function abrir({ sistema = 'windows' as Sistema, queixa = '' } = {}) {
  vi.resetModules()
  const { canaisDoDitado, configurarDitado, encerrarDitado } = await import('./ditado')
  const processos: ChildProcess[] = []
  // Only the program and its arguments are swapped; the options pass through, so the child really
  // gets the filtered environment and the stdio chosen by the module.
  const lancar = vi.fn<Lancador>((_programa, _argumentos, opcoes) => {
    const processo = spawn(process.execPath, ['-e', AJUDANTE, naPasta('linhas'), queixa], opcoes)
    processos.push(processo)
    return processo
  })
  const notificar = vi.fn()
  configurarDitado(notificar, { sistema, lancar })
  onTestFinished(() => {
    for (const processo of processos) processo.kill()
  })
  const { 'ditado:alternar': alternar, 'ditado:estado': estado } = canaisDoDitado
  const ultimo = () => processos.at(-1) as ChildProcess
  return { canaisDoDitado, alternar, estado, encerrarDitado, lancar, notificar, ultimo }
}

/**
 * An absent file means nothing was received yet, and gives an empty list.
 */
const linhas = (): string[] =>
  existsSync(naPasta('linhas')) ? readFileSync(naPasta('linhas'), 'utf8').trimEnd().split('\n') : []

test('fora do Windows não há microfone, e nada é aberto', async () => {
  const { canaisDoDitado, alternar, lancar } = await abrir({ sistema: 'linux' })
  expect(canaisDoDitado['ditado:disponivel']()).toBe(false)
  expect(await alternar()).toEqual({ ditando: false, erro: 'O ditado por voz só existe no Windows.' })
  expect(lancar).not.toHaveBeenCalled()
})

test('o PowerShell é o do sistema, escondido e sem credenciais, e recebe Win, H, solta H, solta Win', async () => {
  vi.stubEnv('SystemRoot', 'D:\\Win')
  // The casing of the second name checks that the filter ignores case, as Windows does with
  // variable names.
  for (const nome of ['ANTHROPIC_AUTH_TOKEN', 'PSMODULEPATH']) vi.stubEnv(nome, 'NÃO-PASSA')
  const { alternar, lancar } = await abrir()
  await alternar()

  const [programa, argumentos, opcoes] = lancar.mock.calls[0] ?? []
  expect(programa).toBe('D:\\Win\\System32\\WindowsPowerShell\\v1.0\\powershell.exe')
  expect(argumentos?.join(' ')).toBe('-NoProfile -NonInteractive -ExecutionPolicy Bypass -Command -')
  expect(opcoes).toMatchObject({ windowsHide: true, env: { SystemRoot: 'D:\\Win' } })
  expect(Object.values(opcoes?.env ?? {})).not.toContain('NÃO-PASSA')

  await expect.poll(linhas).toHaveLength(2)
  const [preparo = '', toque = ''] = linhas()
  expect(preparo).toMatch(/^\$ProgressPreference = 'SilentlyContinue'; .*Add-Type/)
  expect(preparo + toque).toMatch(/^[ -~]+$/)
  // Turns `keybd_event(0x5B, 0, 0, ...)` into `0x5B 0`, key and flags, so the order of presses and
  // releases can be compared.
  const teclas = [...toque.matchAll(/\((\w+), 0, (\w+),/g)].map(([, tecla, marcas]) => `${tecla} ${marcas}`)
  expect(teclas).toEqual(['0x5B 0', '0x48 0', '0x48 0x0002', '0x5B 0x0002'])
})

test('o mesmo processo serve a todos os toques, e só termina depois de 10 minutos sem ditar', async () => {
  const { alternar, lancar, notificar, ultimo } = await abrir()
  expect([await alternar(), await alternar()]).toEqual([{ ditando: true }, { ditando: false }])
  // One millisecond short of the limit the helper still lives; the next toggle turns dictation on
  // and cancels the timer, so the long wait after it closes nothing.
  vi.advanceTimersByTime(DEZ_MINUTOS - 1)
  expect(await alternar()).toEqual({ ditando: true })
  vi.advanceTimersByTime(10 * DEZ_MINUTOS)
  await alternar()
  await expect.poll(linhas).toEqual([PREPARO, ALTERNAR, ALTERNAR, ALTERNAR, ALTERNAR])
  expect(lancar).toHaveBeenCalledOnce()

  vi.advanceTimersByTime(DEZ_MINUTOS)
  await once(ultimo(), 'close')
  expect(await alternar()).toEqual({ ditando: true })
  await expect.poll(() => linhas().slice(5)).toEqual([PREPARO, ALTERNAR])
  expect(notificar).not.toHaveBeenCalled()
})

test('a saída encerra o processo no meio do ditado, e o fim dele não leva o que veio depois', async () => {
  const { alternar, estado, encerrarDitado, lancar, ultimo } = await abrir()
  await alternar()
  // Listens before closing, so the event cannot be missed. The next toggle opens another helper
  // before the old one's end arrives, and that late end must not clear the new one.
  const fim = once(ultimo(), 'close')
  encerrarDitado()
  expect(estado()).toEqual({ ditando: false })
  await alternar()
  await fim
  await alternar()
  expect(lancar).toHaveBeenCalledTimes(2)
})

test('o processo que morre sozinho é trocado, e a conta dos toques continua', async () => {
  const { alternar, estado, lancar, ultimo } = await abrir()
  await alternar()
  await expect.poll(linhas).toHaveLength(2)
  ultimo().kill('SIGKILL')
  await once(ultimo(), 'close')
  // A dead helper is forgotten but the count stays on, so the next toggle counts as off even
  // though a new process receives it.
  expect(estado()).toEqual({ ditando: true })
  expect(await alternar()).toEqual({ ditando: false })
  expect(lancar).toHaveBeenCalledTimes(2)
})

test('o Windows que bloqueia dá um aviso só; cada toque conta a queixa do anterior, e o processo não fica', async () => {
  // 9 characters plus 500 make 509, which the module cuts to 400.
  const queixa = `Não pode ${'x'.repeat(500)}`
  const { alternar, estado, notificar, ultimo } = await abrir({ queixa })
  const queixas = () => vi.mocked(console.warn).mock.calls.length
  // The first toggle resolves before the complaint arrives on stderr. The complaint then turns the
  // count off, and its text waits for the next toggle to report it.
  expect(await alternar()).toEqual({ ditando: true })
  await expect.poll(queixas).toBe(1)
  expect(estado()).toEqual({ ditando: false })

  expect(await alternar()).toEqual({
    ditando: false,
    erro: `O Windows não deixou acionar o ditado (${queixa.slice(0, 400)}). Aperte Win+H direto no teclado.`,
  })
  await expect.poll(queixas).toBe(2)
  expect(notificar.mock.calls).toEqual([['Ditado por voz indisponível', expect.stringContaining('Win+H')]])
  vi.advanceTimersByTime(DEZ_MINUTOS)
  await once(ultimo(), 'close')
})

/**
 * Three ways to fail: an `error` event after `spawn` returns, an exception thrown by `spawn`
 * itself, and a process whose stdin is null.
 */
const semAbrir: [caso: string, lancar: Lancador, motivo: string][] = [
  ['não existe', spawn, 'ENOENT'],
  ['é recusado na hora', () => spawn(''), 'cannot be empty'],
  ['nasce sem entrada', () => spawn(process.execPath, ['-e', ''], { stdio: 'ignore' }), 'canal fechado'],
]
test.each(semAbrir)('o PowerShell que %s não acende o microfone', async (_caso, falhar, motivo) => {
  const { alternar, lancar } = await abrir()
  // Fails once only: the following toggle must find no broken helper left behind and start a new
  // one.
  lancar.mockImplementationOnce(falhar)
  expect(await alternar()).toEqual({
    ditando: false,
    erro: expect.stringMatching(`^Não consegui acionar o ditado do Windows .*${motivo}.*Win\\+H`),
  })
  expect(await alternar()).toEqual({ ditando: true })
})
