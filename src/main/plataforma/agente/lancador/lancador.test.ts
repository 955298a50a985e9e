import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { text } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { listarProcessos } from '#apoio/processos'
import { lancar } from './lancador'

const DIZ_QUEM_E_E_FICA = 'console.log(process.pid, process.ppid); setInterval(() => {}, 1000)'

const node = (codigo: string) => lancar({ programa: process.execPath, argumentos: ['-e', codigo], env: {} })
const numerosDe = async (saida: NodeJS.ReadableStream) =>
  String(await once(saida, 'data'))
    .trim()
    .split(' ')
    .map(Number)
const vivos = (pids: number[]) => listarProcessos().filter(({ pid }) => pids.includes(pid))

test('cada processo recebe e devolve o que é dele, inteiro, e diz como saiu', async () => {
  const falas = ['pão'.repeat(1_000_000), 'maçã']
  const ecos = falas.map(async (fala, codigo) => {
    const processo = node(`process.stdin.pipe(process.stdout); process.exitCode = ${codigo}`)
    processo.stdin.end(fala)
    const [eco, saida] = await Promise.all([text(processo.stdout), once(processo, 'exit')])
    return [eco === fala, ...saida]
  })
  expect(await Promise.all(ecos)).toEqual([
    [true, 0, null],
    [true, 1, null],
  ])
})

test.each([
  ['não existe', '/nao/existe', 'ENOENT'],
  ['o sistema nem tenta abrir', 'com\0zero', 'ERR_INVALID_ARG_VALUE'],
])('o programa que %s vira um erro, e as saídas se fecham', async (_caso, programa, code) => {
  const processo = lancar({ programa, argumentos: [], env: {} })
  expect(await once(processo, 'error')).toMatchObject([{ code }])
  expect(await text(processo.stderr)).toBe('')
})

const paradas: [caso: string, parar: (lancador: number) => unknown][] = [
  ['morre', (lancador) => process.kill(lancador, 'SIGKILL')],
  [
    'emperra',
    (lancador) => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
      process.kill(lancador, 'SIGSTOP')
      node('')
      vi.advanceTimersByTime(120_000)
      vi.useRealTimers()
    },
  ],
]
test.each(paradas)(
  'se o lançador %s, o que ele abriu termina, e o seguinte abre outro',
  async (_caso, parar) => {
    const processo = node(DIZ_QUEM_E_E_FICA)
    const [pid = 0, lancador = 0] = await numerosDe(processo.stdout)
    const saida = once(processo, 'exit')
    parar(lancador)
    expect(await saida).toEqual([null, 'SIGKILL'])
    await expect.poll(() => vivos([pid])).toEqual([])

    const seguinte = node(DIZ_QUEM_E_E_FICA)
    await numerosDe(seguinte.stdout)
    seguinte.kill()
    expect(await once(seguinte, 'exit')).toEqual([null, 'SIGTERM'])
  },
)

test('o sinal que manda o aplicativo sair não derruba o lançador antes dele', async () => {
  const primeiro = node(DIZ_QUEM_E_E_FICA)
  const [, lancador = 0] = await numerosDe(primeiro.stdout)
  for (const sinal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.kill(lancador, sinal)
  const seguinte = node(DIZ_QUEM_E_E_FICA)
  expect(await numerosDe(seguinte.stdout)).toEqual([expect.any(Number), lancador])
  for (const processo of [primeiro, seguinte]) {
    processo.kill()
    await once(processo, 'exit')
  }
})

test('o aplicativo morto leva junto o lançador e o que ele abriu', async () => {
  const comando = JSON.stringify({ programa: process.execPath, argumentos: ['-e', DIZ_QUEM_E_E_FICA] })
  const codigo = `import('#main/plataforma/agente/lancador/lancador').then((m) => m.lancar(${comando}).stdout.pipe(process.stdout))`
  const aplicativo = spawn(process.execPath, ['--import', 'tsx', '-e', codigo])
  const pids = await numerosDe(aplicativo.stdout)
  expect(vivos(pids)).toHaveLength(2)
  aplicativo.kill('SIGKILL')
  await expect.poll(() => vivos(pids)).toEqual([])
})
