import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { store } from '#main/store/store'
import * as janela from '#main/tela/janela-principal'
import type { StatusDaObrela } from '#shared/obrelas'
import { canaisDaEquipe } from './equipe'
import { aoSincronizar, Scheduler } from './expediente'
import { getRuntime } from './runtimes'

const computador = computadorDeTeste()
const SEXTA = 5
const noite = { days: [SEXTA], start: '22:00', end: '06:00', timezone: 'Europe/Lisbon' }

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  store.setStatus('ziva', 'fora-do-expediente')
  store.setSchedule('ziva', noite)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(computador.apagar)

/** O dia é o de março de 2026: 13 é sexta-feira. */
function passarPelaHora(dia: number, hora: number, minuto = 0): [StatusDaObrela | undefined, boolean] {
  vi.setSystemTime(new Date(2026, 2, dia, hora, minuto))
  new Scheduler(store, { aoSincronizar }).sincronizar()
  return [store.getAnt('ziva')?.status, getRuntime('ziva').isRunning()]
}

test('o turno da noite é do dia em que começa, pelo relógio do computador', () => {
  expect(passarPelaHora(13, 5, 59)).toEqual(['fora-do-expediente', false])
  expect(passarPelaHora(13, 22)).toEqual(['trabalhando', true])
  expect(passarPelaHora(14, 5, 59)).toEqual(['trabalhando', true])
  expect(passarPelaHora(14, 6)).toEqual(['fora-do-expediente', false])
  expect(passarPelaHora(14, 22)).toEqual(['fora-do-expediente', false])
})

test('posta à mão, ela fica até o próximo expediente terminar; pausada, o relógio não a chama', () => {
  vi.setSystemTime(new Date(2026, 2, 13, 10))
  canaisDaEquipe['ants:start']('ziva')
  expect(passarPelaHora(13, 21)).toEqual(['trabalhando', true])
  expect(passarPelaHora(13, 23)).toEqual(['trabalhando', true])
  expect(passarPelaHora(14, 7)).toEqual(['fora-do-expediente', false])

  canaisDaEquipe['ants:stop']('ziva')
  expect(passarPelaHora(20, 23)).toEqual(['pausada', false])
})

test.each([
  ['18:00', '22:00', [14, 22]],
  ['18:00', '00:00', [15, 0]],
  ['20:00', '02:00', [15, 2]],
] as const)(
  'das %s às %s, o relatório que fecha o turno é o do dia em que ele começou',
  (start, end, fim) => {
    const tela = vi.spyOn(janela, 'avisarTela')
    store.setSchedule('ziva', { ...noite, days: [6], start, end })
    passarPelaHora(14, 21, 50)
    store.relatar('ziva', 'tarefa-concluida', 'contato', 'Atendeu a Rita.')
    passarPelaHora(fim[0], fim[1])
    expect(tela).toHaveBeenCalledWith(
      'talvim:dailyReport',
      expect.objectContaining({
        date: '2026-03-14',
        highlights: expect.arrayContaining(['Atendeu a Rita.']),
      }),
    )
  },
)

test('o defeito de uma não deixa as outras sem expediente, nem para os minutos seguintes', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  store.setHired('tevo', true)
  store.setSchedule('tevo', noite)
  vi.setSystemTime(new Date(2026, 2, 13, 21, 59, 30))
  const conferidas: [string, boolean][] = []
  const scheduler = new Scheduler(store, {
    aoSincronizar(ant, deveriaTrabalhar) {
      if (ant.id === 'ziva') throw new Error('defeito')
      conferidas.push([ant.id, deveriaTrabalhar])
    },
  })
  scheduler.run()
  vi.advanceTimersByTime(60_000)
  expect(conferidas).toEqual([
    ['tevo', false],
    ['tevo', true],
  ])
})
