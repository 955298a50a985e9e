import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as umaVolta } from 'node:timers/promises'
import { afterEach, beforeEach, type MockInstance, vi } from 'vitest'
import { Gravacao, type OndeFica } from '#main/store/estado/gravacao'
import type { StoreBase } from '#main/store/estado/store-base'

/** Uma pasta nova a cada teste. O relógio para: uma gravação em lote pendente a refaria depois de apagada. */
export function pastaDeTeste(agora = Date.now()): OndeFica {
  let pasta = ''
  let pedidos: MockInstance<(this: Gravacao) => void>
  beforeEach(() => {
    pasta = mkdtempSync(join(tmpdir(), 'talvim-store-'))
    pedidos = vi.spyOn(Gravacao.prototype, 'pedir')
    vi.useFakeTimers({ now: agora, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
    for (const nivel of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, nivel).mockImplementation(() => {})
  })
  afterEach(async () => {
    // O lote que estivesse no meio terminaria na pasta do teste seguinte.
    for (const gravacao of new Set(pedidos.mock.contexts)) gravacao.gravar()
    vi.useRealTimers()
    vi.restoreAllMocks()
    // A versão síncrona não vê o arquivo que uma gravação ainda cria enquanto ela apaga.
    await rm(pasta, { recursive: true, force: true, maxRetries: 5 })
  })
  return (nome) => join(pasta, nome)
}

/** O relógio anda, e o disco termina a gravação em lote que ele começou. */
export async function deixarGravar(store: StoreBase, ms = 400): Promise<void> {
  const antes = store.estadoDaGravacao()
  vi.advanceTimersByTime(ms)
  while (store.estadoDaGravacao() === antes) await umaVolta()
}
