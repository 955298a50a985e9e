import { expect, test } from 'vitest'
import { vezDeAbrir } from './vez-de-abrir'

const VOLTA_PESADA_MS = 15

/** Prende o processo em cada uma das próximas voltas do laço de eventos. */
function ocupar(voltas: number): { faltam: number } {
  const trabalho = { faltam: voltas }
  const pesar = () => {
    if (trabalho.faltam === 0) return
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, VOLTA_PESADA_MS)
    trabalho.faltam--
    setImmediate(pesar)
  }
  setImmediate(pesar)
  return trabalho
}

test('o agente espera passar o trabalho pesado', async () => {
  const trabalho = ocupar(3)
  await vezDeAbrir()
  expect(trabalho.faltam).toBe(0)
})

test('em um aplicativo que nunca folga, ele abre assim mesmo', async () => {
  const trabalho = ocupar(100)
  await vezDeAbrir()
  expect(trabalho.faltam).toBeGreaterThan(0)
  trabalho.faltam = 0
})
