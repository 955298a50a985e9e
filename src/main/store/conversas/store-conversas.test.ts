import { readFileSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { MASCARA_SIGILO, mensagemDoDisco } from './mensagens'

const em = pastaDeTeste(Date.parse('2026-03-10T15:00:00Z'))
let store: Store
beforeEach(() => {
  store = new Store(em)
  store.gravarAgora()
})

function dizer(id: string, mais: Partial<HillMessage> = {}): HillMessage {
  const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const
  return store.appendMessage({ id, channelId: 'ziva', from, text: id, createdAt: horario(0), ...mais })
}
const horario = (minutos: number) =>
  new Date(Date.parse('2026-03-10T12:00:00Z') + minutos * 60_000).toISOString()
const doGestor = { kind: 'gestor', id: 'gestor', name: 'Você' } as const

test('o que o gestor digita com um segredo pedido no canal nunca é guardado', () => {
  store.armarSigilo(' ziva ', 'senha de vendas')
  expect(dizer('1', { from: doGestor }).text).toBe(MASCARA_SIGILO)
  expect(dizer('2').text).toBe('2')
  expect([store.desarmarSigilo('ziva'), store.desarmarSigilo('ziva')]).toEqual([true, false])
  expect(dizer('3', { from: doGestor }).text).toBe('3')
})

test('o que os dois disseram ao cadastrar uma conexão fica marcado depois de reabrir, e o resto da semana, não', () => {
  dizer('a senha do wifi é pao2026', { from: doGestor, createdAt: horario(-300) })
  dizer('recado de um cliente', { createdAt: horario(-150) })
  dizer('o banco é no 10.0.0.7', { from: doGestor, createdAt: horario(-100) })
  dizer('com que usuário?', { createdAt: horario(-99) })
  dizer('dona', { from: doGestor, createdAt: horario(0) })
  dizer('em outra conversa', { from: doGestor, channelId: 'tevo', createdAt: horario(0) })
  store.setResumo('ziva', 'DECIDIDO: usuário dona', horario(-50))
  store.comecarPedido('dona')
  store.marcarConversaDeConexao('dona')
  dizer('cadastrei, com o usuário dona', { createdAt: horario(1) })
  store.terminarPedido('dona')
  dizer('amanhã não abrimos', { from: doGestor, createdAt: horario(2) })
  store.gravarAgora()

  store = new Store(em)
  expect(store.listMessages().flatMap(({ text, deConexao }) => (deConexao ? text : []))).toEqual([
    'o banco é no 10.0.0.7',
    'com que usuário?',
    'dona',
    'cadastrei, com o usuário dona',
  ])
  expect(store.getResumo('ziva')).toBeNull()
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

test('esvaziar um feed apaga na hora; outro canal espera o lote', async () => {
  const noDisco = () => readFileSync(store.file, 'utf8')
  dizer('cliente falou', { channelId: 'whatsapp' })
  dizer('obrela falou')
  store.gravarAgora()
  expect([store.limparCanal('whatsapp'), store.limparCanal('ziva'), store.limparCanal('ziva')]).toEqual([
    1, 1, 0,
  ])
  expect(noDisco()).not.toContain('cliente falou')
  expect(noDisco()).toContain('obrela falou')
  await deixarGravar(store)
  expect(noDisco()).not.toContain('obrela falou')
})

test('o relatório é do dia e da Obrela, com as cinco primeiras tarefas', () => {
  expect(store.buildDailyReport('ziva', '2026-03-10')).toMatchObject({
    headline: 'Sem atividades registradas hoje.',
    highlights: [],
  })
  expect(store.buildDailyReport('ziva', '2026-03-09').headline).toBe('Sem atividades registradas neste dia.')
  const registrar = (summary: string, mais = {}) =>
    store.appendLog({
      id: summary,
      antId: 'ziva',
      at: horario(0),
      kind: 'tarefa-concluida',
      sobre: 'ninguem',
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

test('favorita e fixada ligam e desligam, cada uma por si', () => {
  dizer('1')
  store.toggleMessageFlag('1', 'pinned')
  store.toggleMessageFlag('1', 'favorite')
  expect(store.toggleMessageFlag('1', 'pinned')).toMatchObject({ pinned: false, favorite: true })
  expect(store.toggleMessageFlag('outra', 'pinned')).toBeUndefined()
})

test('um resumo estragado some do disco, e a conversa dele é resumida de novo', () => {
  const resumos = {
    ziva: { texto: ['?'], ateEm: horario(0) },
    tevo: { texto: 'DECIDIDO: sim', ateEm: horario(0) },
  }
  writeFileSync(store.file, JSON.stringify({ resumos }))
  store = new Store(em)
  expect(['ziva', 'tevo'].map((id) => store.getResumo(id))).toEqual([null, resumos.tevo])
})

test.each([
  ['digitada', { digitada: true }, true],
  [
    'com o primeiro documento e um campo que ninguém conhece',
    { documento: 1, digitada: false, cor: 'azul' },
    true,
  ],
  ['sem dizer se foi digitada', { documento: 3 }, false],
  ['com o áudio zero', { audio: 0, digitada: false }, false],
  ['com um documento fracionário', { documento: 1.5, digitada: false }, false],
  ['que não é um registro', 'áudio', false],
])('do disco, a marca de chegada só volta quando se lê inteira: %s', (_caso, chegada, volta) => {
  const mensagem = mensagemDoDisco({ text: 'Oi', chegada: structuredClone(chegada) })
  expect(mensagem.text).toBe('Oi')
  expect(mensagem.chegada).toEqual(volta ? chegada : undefined)
})
