import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { limparSobrasDoAgente, pastaSdk } from './restos-do-agente'

test('os dados de clientes que uma execução deixou saem do disco mesmo sem a lista de processos', async ({
  onTestFinished,
}) => {
  const raiz = mkdtempSync(join(tmpdir(), 'restos-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
    rmSync(raiz, { recursive: true, force: true })
  })
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubEnv('XDG_CONFIG_HOME', raiz)
  vi.stubEnv('PATH', raiz)
  writeFileSync(join(raiz, 'ps'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  const deixadas = ['tmp/1a2b3c4d', 'projects/1a2b3c4d', 'projects/5e6f7a8b'].map((nome) =>
    join(pastaSdk(), nome),
  )
  for (const pasta of deixadas) {
    mkdirSync(pasta, { recursive: true })
    writeFileSync(join(pasta, 'registro.txt'), 'dados de um cliente')
  }
  await limparSobrasDoAgente()
  await expect.poll(() => deixadas.filter((pasta) => existsSync(pasta))).toEqual([])
})
