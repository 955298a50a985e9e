/*
 * Runs a real Node process that floods its console while the output goes unread, and checks that
 * it neither stalls nor fails to exit. The process reports through a file, since its console is
 * what is blocked. The last test then reads the output to see which lines survived and how the
 * losses are told.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const PARADO_POR = 2_000

let pasta: string
let relato: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'console-'))
  relato = join(pasta, 'relato.json')
})
afterEach(() => rmSync(pasta, { recursive: true, force: true }))

/** Escreve 40 MB sem que ninguém leia, e conta por um arquivo quanto tempo ficou preso. */
const PROGRAMA = `
  import { writeFileSync } from 'node:fs'
  import { soltarOConsole } from './src/main/plataforma/console-solto.js'
  soltarOConsole()
  let preso = 0
  let antes = performance.now()
  const volta = setInterval(() => {
    for (const dizer of [console.log, console.error]) dizer('começo ' + 'x'.repeat(50_000) + ' fim')
    preso = Math.max(preso, performance.now() - antes)
    antes = performance.now()
  }, 5)
  setTimeout(() => {
    clearInterval(volta)
    const { pid } = process
    writeFileSync(process.env.RELATO, JSON.stringify({ pid, preso, memoria: process.memoryUsage.rss() / 2 ** 20 }))
    if (process.env.VOLTA) setTimeout(() => console.log('de volta'), 1_000)
    else process.exit(0)
  }, ${PARADO_POR})`

/**
 * `$PROGRAMA` stays unexpanded here. The shell that finally runs the command fills it in, also
 * when `script` starts a second one from `$NODE`.
 */
const NODE = [process.execPath, '--import=tsx', '--input-type=module', '-e', '"$PROGRAMA"'].join(' ')

const abrir = (comando: string, mais = {}) =>
  spawn('sh', ['-c', comando], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, PROGRAMA, NODE, RELATO: relato, ...mais },
  })

/**
 * Retries while the file is missing or half written, as both make the callback throw.
 */
const relatado = () =>
  vi.waitFor(
    () => JSON.parse(readFileSync(relato, 'utf8')) as { pid: number; preso: number; memoria: number },
    20_000,
  )

/** O que já terminou, e que o pai parado ainda não recolheu, não tem mais linha de comando. */
const vivo = (pid: number): boolean =>
  existsSync(`/proc/${pid}`) && readFileSync(`/proc/${pid}/cmdline`, 'utf8') !== ''

const parados: [caso: string, comando: string][] = [
  ['um pipe que ninguém lê', NODE],
  ['um terminal parado', 'script -qc "$NODE" /dev/null'],
]

test.each(parados)(
  '%s não segura o aplicativo, nem na saída',
  { timeout: 40_000 },
  async (_caso, comando) => {
    const processo = abrir(comando)
    const { pid, preso, memoria } = await relatado()
    expect(preso).toBeLessThan(PARADO_POR / 2)
    expect(memoria).toBeLessThan(200)
    // The exit has to happen with the output still blocked: the process waits up to 500 ms for the
    // last lines, then kills itself.
    await vi.waitFor(() => expect(vivo(pid)).toBe(false), 5_000)
    processo.kill('SIGKILL')
  },
)

test('quando alguém volta a ler, as linhas chegam inteiras e dizem quantas se perderam', async () => {
  const processo = abrir(NODE, { VOLTA: 'sim' })
  await relatado()
  // Both outputs go through one writer and one queue count, so an unread stderr could hold back
  // stdout.
  processo.stderr.resume()
  let lido = ''
  for await (const pedaco of processo.stdout) lido += pedaco
  const linhas = lido.trim().split('\n')
  expect(linhas.pop()).toBe('de volta')
  // The loss notice is sent just before the first line that fits again, here `de volta`; earlier
  // notices may sit among the other lines.
  expect(linhas.pop()).toMatch(/^\[console\] parado, ele perdeu \d+ linha/)
  for (const linha of linhas) expect(linha).toMatch(/^começo x+ fim$|^\[console\]/)
})
