import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { comPrazo } from './prazo'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const daqui = (ms: number, valor: unknown) =>
  new Promise((resolver, rejeitar) => setTimeout(valor instanceof Error ? rejeitar : resolver, ms, valor))

test.each([
  ['o valor a tempo', 10, 'texto', { valor: 'texto', aos: 10, atrasados: [] }],
  ['um null a tempo não é o prazo vencido', 10, null, { valor: null, aos: 10, atrasados: [] }],
  ['a falha a tempo não espera o prazo', 10, new Error('caiu'), { valor: 'outro', aos: 10, atrasados: [] }],
  ['o valor atrasado ainda é aproveitado', 50, 'texto', { valor: 'outro', aos: 30, atrasados: ['texto'] }],
  ['a falha atrasada não chama ninguém', 50, new Error('caiu'), { valor: 'outro', aos: 30, atrasados: [] }],
])('%s', async (_caso, demora, desfecho, esperado) => {
  const atrasados: unknown[] = []
  const guardar = (atrasado: unknown) => void atrasados.push(atrasado)
  const inicio = Date.now()
  const resposta = comPrazo(daqui(demora, desfecho), 30, 'outro', guardar, guardar).then((valor) => ({
    valor,
    aos: Date.now() - inicio,
  }))
  await vi.runAllTimersAsync()
  expect({ ...(await resposta), atrasados }).toEqual(esperado)
})

test('o erro de quem trata o valor atrasado vai para quem o pediu, ou para ninguém', async () => {
  const falhas: unknown[] = []
  const quebrar = () => {
    throw 'quebrou'
  }
  const respostas = [
    comPrazo(daqui(50, 'texto'), 30, null, quebrar, (erro) => void falhas.push(erro)),
    comPrazo(daqui(50, 'texto'), 30, null, quebrar),
  ]
  await vi.runAllTimersAsync()
  expect([await Promise.all(respostas), falhas]).toEqual([[null, null], ['quebrou']])
})
