import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { quemLeu } from '#apoio/servidos'
import { memoriaDaObrela } from '#main/agents/memoria/contexto'
import { marcasDeFora } from '#main/agents/origens/ferrolho'
import * as trava from '#main/base/trava'
import * as contas from '#main/conta/conta'
import { MARCA_CONTATO_REMOVIDO } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { iniciarConsolidacao, rodadaDaTrilha } from './consolidacao'
import { resumirConversa } from './resumo'
import { candidatasDaTrilha, TRILHA_DO_WHATSAPP, TRILHA_GERAL } from './trilhas'

const conta = contaComWhatsApp()

const HORA = 3_600_000
const PEDIDO = 'Escreva agora o resumo consolidado.'
const via = { canal: 'whatsapp', slot: 0 } as const
const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const

let ditas = 0
function dizer(text: string, mais: Partial<HillMessage> = {}, haDias = 10): HillMessage {
  const createdAt = new Date(Date.now() - haDias * 24 * HORA + ++ditas).toISOString()
  const gestor = { kind: 'gestor', id: 'gestor', name: 'Você' } as const
  return store.appendMessage({ id: randomUUID(), channelId: 'ziva', from: gestor, text, createdAt, ...mais })
}

/** Cada oito enchem um lote. */
const conversar = (quantas: number, mais: Partial<HillMessage> = {}, haDias = 10) =>
  Array.from({ length: quantas }, (_, n) => dizer(`Combinado ${n}.`.padEnd(3594, 'a'), mais, haDias))

const pedidos = () => conta.servico.pedidos(PEDIDO).map(({ corpo }) => JSON.stringify(corpo))
const avisos = () =>
  [console.warn, console.error].flatMap((nivel) =>
    vi.mocked(nivel).mock.calls.map((partes) => partes.join(' ')),
  )

beforeEach(() => void store.setHired('ziva', true))
afterEach(() => vi.useRealTimers())

test('cada trilha leva só o que é dela, e do que não pode ser relido, só o rastro', async () => {
  dizer('no aplicativo')
  dizer('no grupo', { from, channelId: 'grupo:tevo+ziva' })
  dizer('de outra', { channelId: 'tevo' })
  dizer('🔔 recado', { from })
  dizer('saldo do banco', { from, semMemoria: true })
  dizer('pelo celular', { via })
  dizer('saldo do banco', { from, via, semMemoria: true })
  dizer('o que o áudio dizia', { from, via, conteudoDeAudio: [3] })
  dizer('ainda na memória', {}, 1)
  const falas = async (trilha: typeof TRILHA_GERAL) =>
    (await candidatasDaTrilha('ziva', 7, trilha)).map(({ quem, texto }) => `${quem}: ${texto.slice(0, 22)}`)
  expect(await falas(TRILHA_GERAL)).toEqual(['Você: no aplicativo', 'Ziva: no grupo'])
  expect(await falas(TRILHA_DO_WHATSAPP)).toEqual([
    'Gestor (WhatsApp): pelo celular',
    'Ziva (WhatsApp): [respondi]',
    'Ziva (WhatsApp): [respondi]',
  ])
})

test('o que ela disse de um contato, ou de um papel só do gestor, não entra no resumo; do resto, sim', async () => {
  dizer('A Rita quer um bolo.', { from, deFora: true, deContato: true })
  dizer('A multa do contrato é de 20%.', {
    from,
    ...marcasDeFora(quemLeu({ especie: 'anexo-so-dele' }), false),
  })
  dizer('O aluguel vence dia 5.', { from, deFora: true })
  conversar(8)
  await rodadaDaTrilha(TRILHA_GERAL)()
  expect(pedidos().join()).toContain('Ziva: [respondi]')
  expect(pedidos().join()).not.toMatch(/Rita|multa/)
  expect(pedidos().join()).toContain('O aluguel vence dia 5.')
})

test('as recentes que não couberam na memória também entram', async () => {
  const recentes = conversar(20, {}, 1)
  const deFora = recentes.slice(0, -memoriaDaObrela('ziva', true).mensagens)
  expect(deFora).toHaveLength(4)
  expect(await candidatasDaTrilha('ziva', 7, TRILHA_GERAL)).toMatchObject(deFora.map(({ id }) => ({ id })))
})

test('um pedido por rodada; quem falhou volta em 3 horas, e quem foi resumida, em 24, de onde parou', async () => {
  const daZiva = conversar(16)
  conversar(8, { channelId: 'sula' })
  store.setHired('tevo', true)
  conversar(8, { channelId: 'tevo' })
  conta.servico.roteirizar('trabalho da Ziva', [{ erro: { status: 429, mensagem: 'Devagar.' } }])
  const rodar = rodadaDaTrilha(TRILHA_GERAL)
  const inicio = Date.now()
  const atendidas: string[] = []
  for (const depois of [0, HORA, 3 * HORA - 1, 3 * HORA, 27 * HORA - 1, 27 * HORA]) {
    vi.setSystemTime(inicio + depois)
    const antes = pedidos().length
    await Promise.all([rodar(), rodar()])
    atendidas.push(
      pedidos()
        .slice(antes)
        .map((pedido) => /trabalho da (\w+)/.exec(pedido)?.[1])
        .join(),
    )
  }
  expect(atendidas).toEqual(['Ziva', 'Tevo', '', 'Ziva', '', 'Ziva'])
  expect(avisos()).toEqual(['[consolidar] Ziva: recusado (429) — Devagar.'])
  expect(pedidos().at(-1)).toMatch(/RESUMO ATUAL.*- Combinado 7\..*LITERAL:\\n\[.{16}\] Você: Combinado 8\./)
  expect(store.getResumo('ziva')?.ateEm).toBe(daZiva.at(-1)?.createdAt)
})

test.each<[string, (primeira: HillMessage) => unknown]>([
  ['ele apaga uma das mensagens', ({ id }) => store.deleteMessage(id)],
  ['a limpeza tira um contato de uma delas', () => store.esquecerConteudoDeTerceiros('pedido-do-gestor')],
  ['a limpeza tira uma pessoa do resumo anterior', () => store.esquecerConteudoDeTerceiros('desconexao')],
  ['ela é demitida', () => store.dispensar('ziva', true)],
  ['ela sai de vez', () => store.dispensar('ziva', false)],
  ['ele sai da conta', () => vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)],
])('o resumo a caminho é descartado quando %s', async (caso, acontecer) => {
  const ateEm = '2020-01-01T00:00:00.000Z'
  const pessoas = caso.includes('pessoa') ? '\nPESSOAS:\n- Marina: deve três meses' : ''
  store.setResumo('ziva', `DECIDIDO:\n- a loja abre às oito${pessoas}`, ateEm)
  const primeira = dizer('Ligue para 41 98888-7777.')
  conversar(8)
  const modelo = conta.servico.segurarModelo(PEDIDO)
  const rodada = rodadaDaTrilha(TRILHA_GERAL)()
  await modelo.chegou
  acontecer(primeira)
  modelo.soltar()
  await rodada
  expect(store.getResumo('ziva')?.texto ?? '').not.toMatch(/Combinado|Marina/)
})

test.each<[string, Partial<HillMessage>, haDias: number, saem: string[]]>([
  ['do aplicativo', {}, 10, ['da Ziva']],
  ['do WhatsApp dele', { via }, 10, ['do WhatsApp']],
  ['de um grupo', { channelId: 'grupo:tevo+ziva' }, 10, ['da Ziva', 'do Tevo']],
  ['mais nova que os resumos', {}, 1, []],
  ['do WhatsApp dele, mais nova que os resumos', { via }, 1, []],
  ['que nunca foi memória', { from, semMemoria: true }, 10, []],
  ['que era um recado', { from, text: '🔔 recado' }, 10, []],
])('apagar uma fala %s leva só os resumos em que ela entrou', (_caso, mais, haDias, saem) => {
  const ateEm = new Date(Date.now() - 5 * 24 * HORA).toISOString()
  store.setResumo('ziva', 'da Ziva', ateEm)
  store.setResumo('tevo', 'do Tevo', ateEm)
  store.setResumoDoWhatsApp('ziva', 'do WhatsApp', ateEm)
  const resumos = () => store.mapasDeResumo().flatMap((mapa) => Object.values(mapa).map(({ texto }) => texto))
  const antes = resumos()
  store.deleteMessage(dizer('a senha do cofre', mais, haDias).id)
  expect(antes.filter((texto) => !resumos().includes(texto))).toEqual(saem)
})

test.each([
  ['sem conta', () => vi.spyOn(contas, 'chaveAtiva').mockReturnValue(null)],
  ['com a conta trocada', () => vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)],
])('%s no meio da escolha, nada sai do computador', async (_caso, sair) => {
  conversar(8)
  const rodada = rodadaDaTrilha(TRILHA_GERAL)()
  sair()
  await rodada
  expect([pedidos(), avisos()]).toEqual([[], []])
})

const linhas = (quantas: number, linha: string) => Array(quantas).fill(linha).join('\n')
const CEM = 'a'.repeat(99)

test.each([
  ['o que passa de 600 tokens perde as últimas linhas', linhas(25, CEM), linhas(21, CEM)],
  ['uma linha só nunca é cortada', 'a'.repeat(3000), 'a'.repeat(3000)],
  ['os contatos saem antes de medir', linhas(100, '41 98888-7777'), linhas(56, MARCA_CONTATO_REMOVIDO)],
  [
    'um título em negrito ou no meio da linha ainda abre o bloco dele',
    '**DECIDIDO:** abrir às 8h. PESSOAS: Marta: deve\n## PENDENTE:\n- nozes',
    'DECIDIDO: abrir às 8h.\nPESSOAS: Marta: deve\n\nPENDENTE:\n- nozes',
  ],
  ['19 caracteres não são um resumo', ` ${'a'.repeat(19)} `, null],
  ['a resposta sem texto também não', undefined, null],
])('%s', async (_caso, texto, esperado) => {
  conta.servico.roteirizar(PEDIDO, [texto === undefined ? {} : { texto }])
  expect(await resumirConversa({ nomeObrela: 'Ziva', resumoAtual: null, falas: ['oi'] })).toBe(esperado)
})

test('ligada duas vezes, a trilha tem um relógio só: aos 5 minutos, e depois de hora em hora', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  const rodadas = vi.spyOn(contas, 'chaveAtiva').mockReturnValue(null).mock.calls
  iniciarConsolidacao(TRILHA_GERAL)
  iniciarConsolidacao(TRILHA_GERAL)
  const depoisDe = (minutos: number) => vi.advanceTimersByTime(minutos * 60_000) && rodadas.length
  expect([4, 1, 59, 1, 60].map(depoisDe)).toEqual([0, 1, 1, 2, 3])
})
