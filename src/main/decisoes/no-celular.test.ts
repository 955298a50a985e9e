import { beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { mandarSemLembrar } from '#main/agents/entradas/whatsapp/envio'
import { quantoEsperaDe } from '#main/agents/memoria/recados'
import { ferrolhoAberto } from '#main/agents/origens/ferrolho'
import { onWahaMessage } from '#main/chegada/chegada'
import { largarOQueEsperaAVez } from '#main/chegada/limpezas'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { pedirDecisoes } from './pedir'
import { SEGUNDOS_PARA_CORRIGIR } from './por-escrito'

const GESTOR = '5541999998888@c.us'
const [ANA, BETO, CIDA] = ['5541988880001@c.us', '5541988880002@c.us', '5541988880003@c.us'] as const
const conta = contaComWhatsApp()

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  largarOQueEsperaAVez()
  conta.servico.whatsapp.vincular()
  store.setContatoDoGestor({ ativo: true, chatId: GESTOR })
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, true)
    store.setAcesso(id, { numeros: [{ slot: 0, ler: true, responder: true }] })
  }
})

const passar = (segundos: number) => vi.setSystemTime(Date.now() + segundos * 1000)
const enviadas = (para: string) => conta.servico.whatsapp.enviadas(para).map(({ texto }) => texto)
const chega = (trecho: string | RegExp) =>
  expect.poll(() => enviadas(GESTOR).at(-1), { timeout: 20_000 }).toMatch(trecho)

function espera(chatId: string, texto: string, quem = 'ziva'): void {
  const pedido = { oQue: { tipo: 'texto', texto }, para: { chatId, slot: 0 } } as const
  pedirDecisoes(getRuntime(quem), [pedido], { trava: undefined, longe: true })
}

async function eleLe(trecho: string): Promise<void> {
  await chega(trecho)
  await vi.waitUntil(() => store.celularDoGestor().perguntados.every(({ em }) => em), 20_000)
}

function escrever(body: string, atrasoEmSegundos = 0): void {
  const timestamp = Math.floor(Date.now() / 1000) - atrasoEmSegundos
  const semMidia = { temMidia: false, midia: '', midiaNome: '', midiaTipo: '' }
  onWahaMessage({ from: GESTOR, body, slot: 0, fromMe: false, timestamp, ...semMidia })
}

test('"sim todas" só solta as que já tinham chegado a ele: a que estava a caminho, ele lê antes', async () => {
  espera(ANA, 'Ana, sai hoje.')
  espera(BETO, 'Beto, sai hoje.', 'tevo')
  await eleLe('Beto, sai hoje.')
  passar(6)
  const presa = conta.servico.whatsapp.segurar('enviar', GESTOR)
  espera(CIDA, 'Cida, sai hoje.')
  await presa.chegou
  escrever('sim todas')
  await expect.poll(() => [ANA, BETO].flatMap(enviadas)).toEqual(['Ana, sai hoje.', 'Beto, sai hoje.'])
  presa.soltar()
  await chega(/^🔢 Isto acabou de chegar.*> Cida, sai hoje\./s)
  expect(enviadas(CIDA)).toEqual([])
})

test('vale a hora em que ele escreveu, e não a em que a mensagem chegou ao aplicativo', async () => {
  escrever('Ziva, bom dia')
  espera(ANA, 'Ana, sai hoje.')
  await eleLe('Ana, sai hoje.')
  passar(20)
  escrever('sim 1', 18)
  await chega('Isto acabou de chegar')
  escrever('sim 1')
  await chega('1: Saiu às')
})

test('a palavra sozinha espera uns segundos, e um "obrigado" não a desfaz', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  espera(ANA, 'Ana, sai hoje.')
  await eleLe('Ana, sai hoje.')
  passar(6)
  for (const dito of ['Pode mandar 👍🏽', 'obrigado!']) escrever(dito)
  expect(enviadas(ANA)).toEqual([])
  await vi.advanceTimersByTimeAsync(SEGUNDOS_PARA_CORRIGIR * 1000)
  await chega('1: Saiu às')
})

test('o "sim" ao que uma lhe perguntou não solta o que outra acabou de escrever', async () => {
  await mandarSemLembrar(getRuntime('tevo'), { chatId: GESTOR, slot: 0 }, 'Separo 20 rosas?')
  espera(ANA, 'Ana, sai hoje.')
  await eleLe('Ana, sai hoje.')
  passar(6)
  escrever('sim')
  await chega(/> Ana, sai hoje\..*Responda "sim 1" ou "não 1"\..*\("Ziva" ou "Tevo"\)/s)
  expect(enviadas(ANA)).toEqual([])
})

test('depois do que ela só contou, a palavra sozinha ainda responde à pergunta que voltou', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  espera(ANA, 'Ana, sai hoje.')
  await eleLe('Ana, sai hoje.')
  await mandarSemLembrar(getRuntime('tevo'), { chatId: GESTOR, slot: 0 }, 'Vendemos R$ 900.')
  await vi.advanceTimersByTimeAsync(3_000)
  await eleLe('Responda "sim" ou "não".')
  passar(6)
  escrever('pode')
  await vi.advanceTimersByTimeAsync(SEGUNDOS_PARA_CORRIGIR * 1000)
  await chega('1: Saiu às')
})

test('o que um cliente a faz perguntar chega em uma mensagem só', async () => {
  const { events } = getRuntime('ziva')
  const resposta = {
    oQue: { tipo: 'texto', texto: 'Sai por R$ 80.' },
    para: { chatId: ANA, slot: 0 },
  } as const
  const longe = { trava: ferrolhoAberto(ANA) }
  events.onNeedsApproval('Desconto — Ana quer 10%.', { sobre: ANA }, longe, resposta)
  for (const duvida of ['Prazo', 'Cor'])
    events.onNeedsApproval(`${duvida} — Ana pergunta.`, { sobre: ANA }, longe)
  events.onNeedsApproval('Frete — Ana pergunta.', { sobre: ANA }, longe)
  expect([ANA, BETO].map(quantoEsperaDe)).toEqual([4, 0])
  await chega(
    /> Prazo.*> Cor.*> Frete.*1\. Ziva quer mandar.*> Sai por R\$ 80\.\nZiva conta: «Desconto.*"sim 1"/s,
  )
  expect(enviadas(GESTOR)).toHaveLength(1)
  // Há mais a responder do que o cartão: a palavra sozinha é para ela.
  passar(6)
  escrever('sim')
  await expect.poll(() => store.listMessages('ziva').filter(({ via }) => via)).toHaveLength(1)
  expect(enviadas(ANA)).toEqual([])
})
