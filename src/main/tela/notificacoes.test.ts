import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta } from '#apoio/conexoes'
import { QUEM_CHAMA } from '#apoio/servidos'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { marcarPronto } from '#main/plataforma/ciclo/ciclo'
import { abrirStore, store } from '#main/store/store'
import { notify, revogarNotificacoes } from './notificacoes'
import { registrarFalha } from './registro-de-falhas'

const central = vi.hoisted(() => ({
  avisos: [] as string[],
  fechados: [] as string[],
  largados: [] as string[],
  fechar: () => {},
}))
// A central do sistema operacional não existe em um teste sem janela.
vi.mock('#main/plataforma/janela/avisos', () => ({
  avisosDisponiveis: () => true,
  criarAviso: ({ corpo }: { corpo: string }) => ({
    mostrar: () => central.avisos.push(corpo),
    fechar: () => central.fechados.push(corpo),
    largar: () => central.largados.push(corpo),
    aoFechar: (fn: () => void) => (central.fechar = fn),
  }),
}))

const computador = computadorDeTeste()
beforeEach(() => {
  revogarNotificacoes()
  Object.assign(central, { avisos: [], fechados: [], largados: [] })
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  store.setHired('tevo', true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  comConexoes({})
  vi.restoreAllMocks()
  vi.useRealTimers()
})
afterAll(computador.apagar)

test('o que uma Obrela escreve nunca vai para a central de avisos do sistema', async () => {
  const escrito = 'Rita, 41 99999-0000'
  const consultas = [linhaDeConsulta({ nome: 'divida_da_rita' })]
  comConexoes({ conexoes: [linhaDeBanco({ obrelas: ['tevo'], consultas })] })
  colonia.avisarGestor('ziva', escrito, escrito, {})
  colonia.salvarOrdem('ziva', escrito)
  colonia.passarParaHumano('ziva', '5541999990000@c.us', escrito, 0)
  await colonia.guardarHistoricoDoGrupo('ziva', '120363000000000001@g.us', escrito, true)
  await colonia.falarCom('ziva', 'tevo', 'Quanto a Rita deve?', QUEM_CHAMA)
  getRuntime('ziva').events.onNeedsApproval(escrito, {})
  expect(central.avisos).toHaveLength(6)
  expect(central.avisos.filter((aviso) => /rita/i.test(aviso))).toEqual([])
})

test('a revogação fecha os últimos 50 avisos, menos o que o gestor já fechou', () => {
  for (let n = 1; n <= 51; n++) notify('', `aviso ${n}`)
  expect(central.largados).toEqual(['aviso 1'])
  central.fechar()
  expect(revogarNotificacoes()).toBe(49)
  expect([central.fechados[0], central.fechados.at(-1)]).toEqual(['aviso 2', 'aviso 50'])
  expect(revogarNotificacoes()).toBe(0)
})

test('toda falha vai para o disco na hora; o gestor só ouve de uma a cada 10 minutos', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.useFakeTimers({ toFake: ['Date'] })
  abrirStore((nome) => join(computador.raiz, nome))
  const falhar = (minutosDepois: number, erro: unknown): number => {
    vi.setSystemTime(Date.now() + minutosDepois * 60_000)
    registrarFalha('promessa', erro)
    return central.avisos.length
  }
  expect(falhar(0, 'antes da janela')).toBe(0)
  marcarPronto()
  expect(falhar(0, new Error('x'.repeat(5_000)))).toBe(1)
  expect(falhar(9, Object.create(null))).toBe(1)
  expect(falhar(2, undefined)).toBe(2)

  const { logs } = JSON.parse(readFileSync(join(computador.raiz, 'talvim-state.json'), 'utf8'))
  expect(logs).toMatchObject(
    ['antes da janela', 'x'.repeat(2_000), expect.any(String), 'undefined'].map((detail) => ({
      antId: 'sistema',
      kind: 'erro',
      detail,
    })),
  )
})
