import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SegundoPlano } from './segundo-plano'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('espera quem tem pressa, mas não para sempre; junta o que é da mesma conversa e faz pouco de cada vez', async () => {
  const lotes: string[][] = []
  const terminar = new Map<string, () => void>()
  let haPressa = true
  const plano = new SegundoPlano<string>({
    agora: () => Date.now(),
    haPressa: () => haPressa,
    executar(lote) {
      lotes.push(lote)
      return new Promise<void>((resolver) => terminar.set(lote[0], resolver))
    },
  })
  for (const texto of ['oi', 'tudo bem?']) plano.entrar('a', texto)
  await vi.advanceTimersByTimeAsync(59_500)
  plano.entrar('b', 'tem pão?')
  expect(lotes).toEqual([])
  await vi.advanceTimersByTimeAsync(1_000)
  expect(lotes).toEqual([['oi', 'tudo bem?']])

  haPressa = false
  plano.entrar('a', 'e bolo?')
  plano.entrar('c', 'abre amanhã?')
  await vi.advanceTimersByTimeAsync(1_000)
  expect(lotes.slice(1)).toEqual([['tem pão?']])
  terminar.get('oi')?.()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(lotes.slice(2)).toEqual([['e bolo?']])
  terminar.get('tem pão?')?.()
  await vi.advanceTimersByTimeAsync(1_000)
  expect(lotes.slice(3)).toEqual([['abre amanhã?']])
  expect(vi.getTimerCount()).toBe(0)
})
