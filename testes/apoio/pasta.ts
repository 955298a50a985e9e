import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, vi } from 'vitest'
import type { OndeFica } from '#main/store/estado/gravacao'

/** Uma pasta nova a cada teste. O relógio para: uma gravação em lote pendente a refaria depois de apagada. */
export function pastaDeTeste(agora = Date.now()): OndeFica {
  let pasta = ''
  beforeEach(() => {
    pasta = mkdtempSync(join(tmpdir(), 'talvim-store-'))
    vi.useFakeTimers({ now: agora, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
    for (const nivel of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, nivel).mockImplementation(() => {})
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
    rmSync(pasta, { recursive: true, force: true })
  })
  return (nome) => join(pasta, nome)
}
