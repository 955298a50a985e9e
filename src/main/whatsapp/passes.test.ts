import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { pastaDeTeste } from '#apoio/pasta'
import { contarRespostaNoFeed } from '#main/colonia/envios'
import { abrirStore, store } from '#main/store/store'
import * as janela from '#main/tela/janela-principal'
import type { Eventos } from '#shared/canais'
import type { Ant } from '#shared/obrelas'
import {
  canaisDosPasses,
  conversasComHumano,
  passarConversaParaHumano,
  podeEntregarAsObrelas,
} from './passes'
import { conferirPassesVencidos } from './passes-vencidos'
import * as piloto from './piloto'
import { quemEspera } from './quem-espera'

const RITA = '5541999990000@c.us'
const CAIO = '5541988880000@c.us'
const LEDA = '5541977770000@c.us'
const DEZ_MINUTOS = 10 * 60_000

const ondeFica = pastaDeTeste()
let avisos: Eventos['talvim:notification'][]
let listas: Eventos['talvim:passes'][]

beforeEach(() => {
  abrirStore(ondeFica)
  vi.spyOn(janela, 'avisarTela').mockImplementation((evento, carga) => {
    if (evento === 'talvim:notification') avisos.push(carga as Eventos[typeof evento])
    if (evento === 'talvim:passes') listas.push(carga as Eventos['talvim:passes'])
  })
  avisos = []
  listas = []
})
// Fecha a janela do aviso do piloto e recolhe os passes: os dois duram mais que um teste.
afterEach(() => {
  vencerOsPrazos()
  conferirPassesVencidos()
})

const titulos = () => avisos.map(({ title }) => title)
const vencerOsPrazos = () => vi.advanceTimersByTime(store.prazoDoPasseMs())
const assumir = canaisDosPasses['whatsapp:assumirConversa']
const devolver = canaisDosPasses['whatsapp:devolverConversa']
const passar = (obrelaId: string, chatId: string) =>
  passarConversaParaHumano({ chatId, obrelaId, por: 'obrela', slot: 0, motivo: ' ' })
const pilotoBloqueia = (chatId: string, slot?: number) =>
  piloto.pilotoBloqueia(conversaCom(chatId, slot)) !== undefined
const quebrar = (membro: 'donoDaConversa' | 'portaoDoPiloto' | 'passarParaHumano' | 'devolverParaObrela') =>
  vi.spyOn(store, membro).mockImplementation(() => {
    throw new Error('estado ilegível')
  })

test('o gestor assume a conversa no número por onde ela chega, e a devolve', () => {
  expect(assumir(` ${RITA.toUpperCase()}`, 2)).toEqual({
    ok: true,
    sabemos: true,
    passes: [expect.objectContaining({ chatId: RITA, por: 'gestor', slot: 2, obrelaNome: null })],
  })
  expect([podeEntregarAsObrelas(conversaCom(RITA)), podeEntregarAsObrelas(conversaCom(CAIO))]).toEqual([
    false,
    true,
  ])
  expect(devolver(RITA)).toEqual({ ok: true, sabemos: true, passes: [] })
  expect(podeEntregarAsObrelas(conversaCom(RITA))).toBe(true)
  expect(listas.map(({ passes }) => passes.length)).toEqual([1, 0])

  vencerOsPrazos()
  conferirPassesVencidos()
  expect(avisos).toEqual([])
})

test.each([
  ['o número com o nono dígito, e o chat sem ele', { numero: '41 99999-0000' }, '554199990000@c.us'],
  ['o número sem o nono dígito, e o chat com ele', { numero: '41 9999-0000' }, RITA],
  ['o chat sem telefone', { chatId: '201234567890123@lid' }, '201234567890123@lid'],
])('a conversa reservada antes do "Sou eu" deixa de estar, também depois de reabrir: %s', (_, quem, chat) => {
  store.setConfigPiloto({ ligadoEm: [0], contatos: [] })
  expect(pilotoBloqueia(chat)).toBe(true)
  expect(passar('ziva', CAIO)).toMatchObject({ ok: true })
  store.setContatoDoGestor({ ativo: true, ...quem })
  for (const _vez of ['na hora', 'reaberto']) {
    expect([podeEntregarAsObrelas(conversaCom(chat)), pilotoBloqueia(chat)]).toEqual([true, false])
    expect(conversasComHumano(0)).toEqual([CAIO])
    expect(assumir(chat, 0)).toMatchObject({ ok: false, erro: expect.stringContaining('é a sua') })
    store.gravarAgora()
    abrirStore(ondeFica)
  }
})

test('o piloto segura um contato só no número em teste; quem o gestor assume é dele em todos', () => {
  store.setConfigPiloto({ ligadoEm: [1], contatos: [] })
  const livre = () => [0, 1].map((slot) => podeEntregarAsObrelas(conversaCom(RITA, slot)))
  expect([pilotoBloqueia(RITA, 1), pilotoBloqueia(RITA, 0)]).toEqual([true, false])
  expect(livre()).toEqual([true, false])
  expect([conversasComHumano(0), conversasComHumano(1)]).toEqual([[], [RITA]])

  store.gravarAgora()
  abrirStore(ondeFica)
  expect(livre()).toEqual([true, false])
  assumir(RITA, 0)
  expect(livre()).toEqual([false, false])
})

test('o que não foi feito é dito, com a lista como ficou', () => {
  expect(assumir('Rita', 0)).toMatchObject({
    ok: false,
    erro: expect.stringMatching(/Não reconheci/),
    passes: [],
  })
  assumir(RITA, 0)
  quebrar('passarParaHumano')
  quebrar('devolverParaObrela')
  const ficou = { ok: false, passes: [{ chatId: RITA }] }
  expect(assumir(CAIO, 0)).toMatchObject({ ...ficou, erro: expect.stringMatching(/continuam atendendo/) })
  expect(devolver(RITA)).toMatchObject({ ...ficou, erro: expect.stringMatching(/continua com a pessoa/) })
})

test.each([
  [
    'donoDaConversa',
    () => !podeEntregarAsObrelas(conversaCom(RITA)),
    'Não sei quais conversas estão com você',
  ],
  ['portaoDoPiloto', () => pilotoBloqueia(RITA), 'Não consegui ler a lista do modo piloto'],
] as const)('sem %s nada é entregue, e o gestor ouve a cada dez minutos', (membro, barra, titulo) => {
  quebrar(membro)
  expect([barra(), barra()]).toEqual([true, true])
  expect(titulos()).toEqual([titulo])
  vi.advanceTimersByTime(DEZ_MINUTOS)
  barra()
  expect(titulos()).toEqual([titulo, titulo])
})

test('a conversa que uma demitida tinha passado não se devolve a ela', () => {
  store.setHired('ziva', true)
  passar('ziva', RITA)
  expect(canaisDosPasses['whatsapp:passes']().passes).toMatchObject([{ obrelaNome: 'Ziva' }])
  store.dispensar('ziva', true)
  expect(canaisDosPasses['whatsapp:passes']().passes).toMatchObject([{ obrelaNome: null }])
})

test.each([
  ['uma só Obrela é chamada pelo nome', 'ziva', ['ziva'], 'a Ziva voltou'],
  ['duas são "as Obrelas"', 'tevo', ['ziva'], 'as Obrelas voltaram'],
  ['a que os passou está de folga', 'ziva', ['tevo'], 'as Obrelas voltaram'],
  ['ninguém está trabalhando', 'ziva', [], 'nenhuma Obrela está trabalhando agora'],
])('dois passes vencem juntos: %s', (_caso, segunda, trabalhando, quem) => {
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, true)
    store.setStatus(id, trabalhando.includes(id) ? 'trabalhando' : 'pausada')
  }
  passar('ziva', RITA)
  passar(segunda, CAIO)
  expect(avisos[0]).toMatchObject({
    title: 'Ziva passou uma conversa para você',
    body: 'Ela não disse o motivo.',
  })
  avisos = []
  vencerOsPrazos()
  // A tela que relê a lista antes da conferência não pode engolir o aviso.
  canaisDosPasses['whatsapp:passes']()
  conferirPassesVencidos()
  conferirPassesVencidos()
  expect(avisos).toEqual([
    {
      title: '2 conversas devolvidas às Obrelas',
      body: expect.stringMatching(new RegExp(`^\\+55 41 \\d+-\\d+, \\+55 41 \\d+-\\d+ — .*${quem}`)),
      citado: true,
      vai: { tela: 'equipe' },
    },
  ])
})

test('quem volta à lista de quem espera escreveu quando escreveu, e não quando o gestor a assumiu', () => {
  const escreveuEm = new Date().toISOString()
  const from = { kind: 'sistema', id: LEDA, name: 'Leda' } as const
  store.appendMessage({ id: 'oi', channelId: 'whatsapp', from, text: 'Oi', createdAt: escreveuEm })
  vi.advanceTimersByTime(4 * 60_000)
  assumir(LEDA, 0)
  vencerOsPrazos()
  expect(store.donoDaConversa({ chatId: LEDA, slot: 0 })).toBe('obrela')
  expect(quemEspera()).toMatchObject([{ chatId: LEDA, chegouEm: escreveuEm }])
})

test('quem está com uma pessoa continua na lista de quem espera, também devolvido ou com o prazo no fim, e só o gestor o tira dela', () => {
  const esperam = () =>
    quemEspera().map(({ chatId, assunto, comVoceAte }) => [chatId, assunto, Boolean(comVoceAte)])
  const passarCom = (chatId: string, motivo: string) =>
    passarConversaParaHumano({ chatId, obrelaId: 'ziva', por: 'obrela', slot: 0, motivo })
  const rita = { chatId: RITA, slot: 0 }
  const perguntar = (chatId: string, assunto: string) =>
    store.deixarPrometido({ chatId, slot: 0 }, { promessa: 'gestor', porque: 'Perguntou', assunto })
  perguntar(RITA, 'Lava seda?')
  perguntar(LEDA, 'Tira mancha?')
  vi.advanceTimersByTime(1)
  passarCom(RITA, 'Camisa rasgada')
  passarCom(CAIO, 'Quer o dono')
  // Um ele devolveu sem responder; a outra, assumiu e esqueceu.
  devolver(CAIO)
  assumir(LEDA, 0)
  const daRita = [RITA, 'Lava seda?\nCamisa rasgada']
  const doCaio = [CAIO, 'Quer o dono', false]
  expect(esperam()).toEqual([[...daRita, true], [LEDA, 'Tira mancha?', true], doCaio])
  // Quem não esperava nada só está ali enquanto ele a atende.
  const outra = '5541966660000@c.us'
  assumir(outra, 0)
  expect(esperam()).toHaveLength(4)
  devolver(outra)

  store.gravarAgora()
  vencerOsPrazos()
  // Também com o aplicativo fechado na hora em que o prazo acabou.
  abrirStore(ondeFica)
  // Ficar com uma pessoa não respondeu ao que ela já queria saber.
  const daLeda = [LEDA, 'Tira mancha?', false]
  const todos = [[...daRita, false], daLeda, doCaio]
  expect(esperam()).toEqual(todos)

  const responder = (de: 'obrela' | 'gestor', leuAte: string) =>
    contarRespostaNoFeed(rita, store.listAnts()[0] as Ant, { de, leuAte })
  const aPrimeira = new Date().toISOString()
  responder('obrela', aPrimeira)
  expect(esperam()).toEqual(todos)

  // O que ele solta agora foi escrito antes da segunda pergunta.
  vi.advanceTimersByTime(1)
  perguntar(RITA, 'E tapete?')
  responder('gestor', aPrimeira)
  expect(esperam()).toEqual([daLeda, doCaio, [RITA, 'E tapete?', false]])
  responder('gestor', new Date().toISOString())
  expect(esperam()).toEqual([daLeda, doCaio])
})

test('o aviso do prazo só diz que elas voltaram onde o piloto deixa', () => {
  store.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '41999990000' }] })
  assumir(RITA, 0)
  assumir(CAIO, 0)
  assumir(LEDA, 1)
  vencerOsPrazos()
  conferirPassesVencidos()
  expect(titulos()).toEqual([
    '2 conversas devolvidas às Obrelas',
    'Modo piloto: uma conversa continua com você',
  ])
})

test('o piloto avisa da primeira conversa na hora e soma as outras, cada uma contada uma vez', () => {
  store.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '41966660000' }] })
  expect([pilotoBloqueia('5541966660000@c.us'), pilotoBloqueia(RITA, 1)]).toEqual([false, false])
  expect([RITA, CAIO, LEDA, RITA, CAIO].every((chat) => pilotoBloqueia(chat))).toBe(true)
  expect(listas.map(({ passes }) => passes.length)).toEqual([1, 2, 3])
  expect(titulos()).toEqual(['Modo piloto: uma conversa está esperando você'])

  vi.advanceTimersByTime(2 * DEZ_MINUTOS)
  expect(titulos().slice(1)).toEqual(['Modo piloto: 2 conversas esperando você'])
  // A janela vazia não abriu outra, e a conversa que não cabe em um passe também conta.
  expect(pilotoBloqueia('status@broadcast')).toBe(true)
  expect(titulos().slice(2)).toEqual(['Modo piloto: uma conversa está esperando você'])
})
