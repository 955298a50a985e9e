/*
 * Puts a false browser and a false process list on the PATH, and checks that a launch that never
 * answers commands fails with a clear message and leaves no process behind.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { listarProcessos } from '#apoio/processos'
import { acharPrograma } from '#main/plataforma/programas'
import { tomarPrimeiraPagina } from './navegador'

test('o navegador que abre e não obedece é encerrado, mesmo com um acento no nome do gestor', async ({
  onTestFinished,
}) => {
  const pasta = mkdtempSync(join(tmpdir(), 'talvim-navegador-'))
  // The accent ends up in the profile path, and the false `ps` turns its bytes into '?'. A search
  // by that path would find nothing; the hashed mark is plain ASCII.
  const casa = join(pasta, 'João')
  const programas = join(pasta, 'programas')
  const numero = join(pasta, 'pid')
  const programa = (nome: string, linha: string) =>
    writeFileSync(join(programas, nome), `#!/bin/sh\n${linha}\n`, { mode: 0o755 })
  const aberto = () => listarProcessos().find(({ pid }) => pid === Number(readFileSync(numero, 'utf8')))
  mkdirSync(programas)
  // Ele entrega a janela a outro processo, que não atende ninguém.
  programa(
    'chromium',
    `${acharPrograma('setsid')} /bin/sh -c 'while :; do ${acharPrograma('sleep')} 1; done' "$@" >/dev/null 2>&1 3>&- 4>&- &
    echo $! > ${numero}`,
  )
  // Como a lista de processos do Windows, que não sabe escrever os acentos.
  programa('ps', `${acharPrograma('ps')} "$@" | LC_ALL=C ${acharPrograma('tr')} '\\200-\\377' '?'`)
  const deVerdade = process.env.PATH
  onTestFinished(() => {
    vi.unstubAllEnvs()
    // The number is missing if the browser never started. Any survivor is killed before its folder
    // goes.
    const resto = existsSync(numero) && aberto()
    if (resto) process.kill(resto.pid, 'SIGKILL')
    rmSync(pasta, { recursive: true })
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.stubEnv('PATH', programas)

  await expect(tomarPrimeiraPagina()).rejects.toThrow('Nenhum navegador deste computador conseguiu')
  // The real PATH returns before the check on the process.
  vi.stubEnv('PATH', deVerdade)
  await expect.poll(aberto).toBeUndefined()
})
