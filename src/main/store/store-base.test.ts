import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HillMessage } from '#shared/mensagens'
import { MASCARA_SIGILO } from './mensagens'
import { Store } from './store'

let pasta: string
let store: Store
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-10T15:00:00Z') })
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  pasta = mkdtempSync(join(tmpdir(), 'talvim-equipe-'))
  store = new Store(em)
  store.gravarAgora()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(pasta, { recursive: true, force: true })
})

const em = (nome: string) => join(pasta, nome)

function dizer(id: string, mais: Partial<HillMessage> = {}): HillMessage {
  const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const
  return store.appendMessage({ id, channelId: 'ziva', from, text: id, createdAt: horario(0), ...mais })
}
const horario = (minutos: number) =>
  new Date(Date.parse('2026-03-10T12:00:00Z') + minutos * 60_000).toISOString()
const doGestor = { kind: 'gestor', id: 'gestor', name: 'Você' } as const

test('o apelido é uma linha de 24 letras, e some quando é o próprio nome', () => {
  expect(store.setApelido('ziva', ' Dona \n  Zi ')?.apelido).toBe('Dona Zi')
  expect(store.setApelido('ziva', 'x'.repeat(30))?.apelido).toBe('x'.repeat(24))
  expect(store.setApelido('ziva', 'Ziva')?.apelido).toBeUndefined()
  expect(store.setApelido('ninguem', 'Zi')).toBeNull()
})

const DIAS: [dado: unknown, dias: number][] = [
  [0, 1],
  [1, 1],
  [2.5, 3],
  [30, 30],
  [45, 30],
  ['10', 7],
  [Number.NaN, 7],
]
test('a memória vai de 1 a 30 dias, e o que não é número vale 7', () => {
  for (const [dado, dias] of DIAS) expect(store.setMemoriaDias('ziva', dado)?.memoriaDias).toBe(dias)
})

test('a mesma pasta escrita de dois jeitos é uma só, com o modo da última', () => {
  const acesso = store.setAcesso('ziva', {
    web: true,
    pastas: [
      { caminho: 'C:\\Notas', modo: 'ler' },
      { caminho: '/srv', modo: 'ler' },
      { caminho: '  ', modo: 'ler' },
      { caminho: ' c:\\notas\\ ', modo: 'ler-escrever' },
    ],
  })
  expect(acesso?.acessoCliente).toEqual({
    web: true,
    pastas: [
      { caminho: 'c:\\notas\\', modo: 'ler-escrever' },
      { caminho: '/srv', modo: 'ler' },
    ],
  })
})

test('o que o gestor digita com um segredo pedido no canal nunca é guardado', () => {
  store.armarSigilo(' ziva ', 'senha de vendas')
  expect(dizer('1', { from: doGestor }).text).toBe(MASCARA_SIGILO)
  expect(dizer('2').text).toBe('2')
  expect([store.desarmarSigilo('ziva'), store.desarmarSigilo('ziva')]).toEqual([true, false])
  expect(dizer('3', { from: doGestor }).text).toBe('3')
})

test('visto é até a última guardada, mesmo que uma anterior tenha hora mais nova', () => {
  dizer('adiantada', { createdAt: horario(60) })
  dizer('última', { createdAt: horario(10) })
  dizer('do gestor', { from: doGestor, channelId: 'tevo' })
  dizer('do celular', { via: { canal: 'whatsapp', slot: 0 } })
  dizer('sem hora', { createdAt: 'ontem', channelId: 'tevo' })
  expect(store.naoLidas()).toEqual({ ziva: 2, tevo: 1 })
  store.deleteMessage('do celular')
  expect(store.marcarVisto('ziva')).toEqual({ ziva: 1, tevo: 1 })
  expect(store.marcarVisto('tevo')).toEqual({ ziva: 1 })
  expect(store.marcarVisto('vazio')).toEqual({ ziva: 1 })
})

test('na primeira abertura com marcas de leitura, o histórico todo conta como visto', () => {
  dizer('antiga')
  writeFileSync(
    store.file,
    JSON.stringify({ ...store.state, leituraIniciada: undefined, vistoEm: undefined }),
  )
  store = new Store(em)
  expect(store.naoLidas()).toEqual({})
  dizer('nova', { createdAt: horario(1) })
  store.gravarAgora()
  expect(new Store(em).naoLidas()).toEqual({ ziva: 1 })
})

test('o id vazio é um canal, e não "todos"', () => {
  dizer('1')
  expect(store.listMessages('')).toEqual([])
  expect(store.listMessages()).toHaveLength(1)
})

test('só uma linha do feed pode ser reescrita', () => {
  dizer('do canal')
  dizer('do feed', { channelId: 'whatsapp:3' })
  expect(store.substituirTextoDoFeed('do canal', 'outro')).toBe(false)
  expect(store.substituirTextoDoFeed('do feed', '  ')).toBe(false)
  expect(store.substituirTextoDoFeed('do feed', ' 🎤 transcrito ')).toBe(true)
  expect(store.anexarArquivoNoFeed('do canal', '/x')).toBe(false)
  expect(store.listMessages().map((mensagem) => mensagem.text)).toEqual(['do canal', '🎤 transcrito'])
})

test('esvaziar um feed apaga na hora; outro canal espera o lote', () => {
  const noDisco = () => readFileSync(store.file, 'utf8')
  dizer('cliente falou', { channelId: 'whatsapp' })
  dizer('obrela falou')
  store.gravarAgora()
  expect([store.limparCanal('whatsapp'), store.limparCanal('ziva'), store.limparCanal('ziva')]).toEqual([
    1, 1, 0,
  ])
  expect(noDisco()).not.toContain('cliente falou')
  expect(noDisco()).toContain('obrela falou')
  vi.advanceTimersByTime(400)
  expect(noDisco()).not.toContain('obrela falou')
})

test('o relatório é do dia e da Obrela, com as cinco primeiras tarefas', () => {
  expect(store.buildDailyReport('ziva', '2026-03-10')).toMatchObject({
    headline: 'Sem atividades registradas hoje.',
    highlights: [],
  })
  const registrar = (summary: string, mais = {}) =>
    store.appendLog({
      id: summary,
      antId: 'ziva',
      at: horario(0),
      kind: 'tarefa-concluida',
      summary,
      ...mais,
    })
  for (const n of ['1', '2', '3', '4', '5', '6', '7']) registrar(n)
  registrar('erro', { kind: 'erro' })
  registrar('de ontem', { at: '2026-03-09T23:59:59.999Z' })
  registrar('do app', { antId: 'sistema' })
  expect(store.buildDailyReport('ziva', '2026-03-10')).toMatchObject({
    headline: '8 ações registradas, 7 tarefas concluídas.',
    highlights: ['1', '2', '3', '4', '5'],
  })
})

test('as pastas que o catálogo sugeria viram liberação uma vez, sem as proibidas', () => {
  const [ziva, tevo] = store.listAnts()
  const permissoes = { pastas: ['/srv/notas', ' ', '/'], escrever: true }
  const ants = [
    { ...ziva, hired: true, permissoes },
    { ...tevo, permissoes },
  ]
  writeFileSync(em('talvim-state.json'), JSON.stringify({ ants, leituraIniciada: true }))
  const reaberto = new Store(em)
  expect(reaberto.getAnt('ziva')?.acessoCliente).toEqual({
    pastas: [{ caminho: '/srv/notas', modo: 'ler-escrever' }],
  })
  expect(reaberto.getAnt('tevo')?.acessoCliente).toBeUndefined()
  reaberto.setHired('tevo', true)
  reaberto.gravarAgora()
  expect(new Store(em).getAnt('tevo')?.acessoCliente).toBeUndefined()
})

test('um acesso ilegível não libera o que o gestor talvez tivesse negado', () => {
  const [ziva] = store.listAnts()
  const acessoCliente = { web: 'não', numeros: 'nenhum' }
  writeFileSync(em('talvim-state.json'), JSON.stringify({ ants: [{ ...ziva, acessoCliente, futuro: 1 }] }))
  expect(new Store(em).getAnt('ziva')).toMatchObject({
    acessoCliente: { web: false, numeros: [] },
    futuro: 1,
  })
  expect(existsSync(em('talvim-state.json.corrompido'))).toBe(false)
})
