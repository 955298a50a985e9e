import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { format } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { iniciarServicoLocal, type ServicoLocal } from '../../../servico-local/servico'
import type { Contato } from '../../../servico-local/whatsapp/contato'
import type { Relay } from '../../../servico-local/whatsapp/relay'
import type { AoReceberEvento } from './eventos-do-whatsapp'

const visto = vi.hoisted(() => ({ chave: '', avisos: [] as string[] }))
vi.mock('#main/conta/conta', () => ({ chaveAtiva: () => visto.chave }))
vi.mock('#main/store/store', () => ({ store: { numerosDeWhatsApp: () => [] } }))
vi.mock('#main/tela/janela-principal', () => ({ avisarTela: () => {} }))
vi.mock('#main/tela/notificacoes', () => ({
  notify: (titulo: string) => {
    visto.avisos.push(titulo)
    return () => visto.avisos.push(`retirado: ${titulo}`)
  },
}))

let pasta: string
let servico: ServicoLocal
let relay: Relay
let ana: Contato
let cliente: typeof import('./relay')
let recebidas: string[]
let terminal: string[]

beforeEach(async () => {
  pasta = mkdtempSync(join(tmpdir(), 'relay-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  Object.assign(visto, { chave: servico.criarConta(), avisos: [] })
  servico.whatsapp.vincular()
  relay = servico.whatsapp.relay
  ana = servico.whatsapp.contato('5511900000001', 'Ana')
  recebidas = []
  terminal = []
  for (const nivel of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, nivel).mockImplementation((...partes) => void terminal.push(format(...partes)))
  vi.resetModules()
  cliente = await import('./relay')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] })
})

afterEach(async () => {
  await servico.fechar()
  // A próxima tentativa fica marcada no relógio falso, e some com ele.
  await ate(() => !cliente.estadoRelay().aoVivo)
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(pasta, { recursive: true, force: true })
  expect(terminal.join('\n')).not.toContain(visto.chave)
})

test('o que chega durante uma queda vem depois, em ordem e uma vez; depois de uma limpeza, não vem', async () => {
  await ligar()
  ana.escrever('um')
  await ate(() => recebidas.length === 1)
  await cair(() => relay.derrubar())
  ana.escrever('dois')
  ana.escrever('três')
  await religar()
  await ate(() => recebidas.length === 3)

  await cair(() => relay.derrubar())
  ana.escrever('do número antigo')
  cliente.descartarBacklog()
  expect(cliente.estadoRelay().ultimaMensagem).toBeNull()
  await religar()
  ana.escrever('quatro')
  await ate(() => recebidas.length === 4)
  expect(recebidas).toEqual(['um', 'dois', 'três', 'quatro'])
})

test('um quadro ilegível ou uma mensagem que falha no caminho não derrubam a ligação, nem voltam', async () => {
  await ligar(({ body }) => {
    recebidas.push(body)
    if (body === 'veneno') throw new Error('quebrou')
  })
  for (const quadro of ['meu CPF', 'null', '[]', Buffer.from([0xff, 0])]) relay.mandarCru(quadro)
  ana.escrever('veneno')
  await ate(() => recebidas.length === 1)
  expect(cliente.estadoRelay()).toMatchObject({ aoVivo: true, tentativas: 0 })

  await cair(() => relay.derrubar())
  await religar()
  ana.escrever('oi')
  await ate(() => recebidas.length === 2)
  expect(recebidas).toEqual(['veneno', 'oi'])
  expect(terminal.filter((linha) => linha.startsWith('[relay] payload inválido:'))).toHaveLength(2)
  expect(terminal.join()).not.toContain('CPF')
})

test('recusada, a chave alterna de lugar com esperas que dobram; 30 s de pé fixam o lugar e zeram a conta', async () => {
  relay.recusarChave()
  await cair(() => iniciar())
  for (const segundos of [2, 4, 8, 16]) await cair(() => passar(segundos))
  relay.recusarChave('cabecalho')
  await religar()
  passar(29)
  expect(cliente.estadoRelay().tentativas).toBe(5)
  passar(1)
  await cair(() => relay.derrubar())
  await religar()

  expect(esperas()).toEqual([2, 4, 8, 16, 30, 2])
  expect(transportes()).toEqual(['cabecalho', 'query', 'cabecalho', 'query', 'cabecalho', 'query', 'query'])
  expect(terminal).toContain('[relay] o serviço recusou a chave da conta')
})

test('sem alcançar o serviço a chave não vai para a query; com um aperto de mão recusado, vai', async () => {
  const pedidos: [url: unknown, chave: unknown][] = []
  const porteiro = createServer((pedido, resposta) => {
    pedidos.push([pedido.url, pedido.headers.authorization])
    if (pedidos.length === 1) pedido.socket.destroy()
    else resposta.writeHead(401).end()
  }).listen(0, '127.0.0.1')
  await once(porteiro, 'listening')
  await cair(() => iniciar(`ws://127.0.0.1:${(porteiro.address() as AddressInfo).port}/ws?v=1`))
  for (const segundos of [2, 4]) await cair(() => passar(segundos))
  porteiro.close()
  expect(pedidos).toEqual([
    ['/ws?v=1', `Bearer ${visto.chave}`],
    ['/ws?v=1', `Bearer ${visto.chave}`],
    [`/ws?v=1&token=${visto.chave}`, undefined],
  ])
})

test('um endereço inválido conta como queda, sem levar a chave ao terminal', async () => {
  await cair(() => iniciar(`ws://[torto/?token=${visto.chave}`))
  await cair(() => passar(2))
  expect(terminal[0]).toMatch(/^\[relay\] erro: .*token=\*\*\*/)
})

test('quem responde ao ping fica; quem se cala é derrubado 20 s depois dele', async () => {
  const emitidos = vi.spyOn(WebSocket.prototype, 'emit')
  await ligar()
  passar(25)
  await ate(() => emitidos.mock.calls.some(([evento]) => evento === 'pong'))
  relay.silenciar()
  ana.escrever('perdida no silêncio')
  passar(44)
  expect(terminal).not.toContain('[relay] sem resposta ao ping — derrubando socket')
  await cair(() => passar(1))
  await religar()
  await ate(() => recebidas.length === 1)
})

test('o gestor só sabe de uma queda de dois minutos, e da volta só depois de ela se firmar', async () => {
  const { lembrarVinculado } = await import('#main/store/empresa/vinculados')
  lembrarVinculado(0, '5511984000000')
  await ligar()
  await cair(() => relay.derrubar())
  passar(80)
  await ate(() => cliente.estadoRelay().aoVivo)
  passar(30)
  await cair(() => relay.sairDoAr())
  await cair(() => passar(119))
  expect(visto.avisos).toEqual([])
  await cair(() => passar(121))
  expect(visto.avisos).toEqual(['Monitoramento do WhatsApp caiu'])

  relay.voltar()
  await religar()
  passar(29)
  expect(visto.avisos).toHaveLength(1)
  passar(1)
  expect(visto.avisos).toEqual([
    'Monitoramento do WhatsApp caiu',
    'retirado: Monitoramento do WhatsApp caiu',
    'WhatsApp ao vivo de novo',
  ])
})

test('sem nenhum número no WhatsApp, a queda não é notícia', async () => {
  await ligar()
  await cair(() => relay.sairDoAr())
  await cair(() => passar(121))
  expect(visto.avisos).toEqual([])
})

async function iniciar(endereco = servico.enderecoDoRelay, aoReceber?: AoReceberEvento): Promise<void> {
  const { onEstadoRelay } = await import('./avisos-do-relay')
  cliente.connectRelay(endereco, aoReceber ?? (({ body }) => recebidas.push(body)), onEstadoRelay)
}

async function ligar(aoReceber?: AoReceberEvento): Promise<void> {
  await iniciar(undefined, aoReceber)
  // A segunda chamada não pode abrir outra ligação: tudo chegaria em dobro.
  await iniciar(undefined, aoReceber)
  await ate(() => cliente.estadoRelay().ultimaMensagem !== null)
}

async function cair(gesto: () => unknown): Promise<void> {
  const antes = esperas().length
  await gesto()
  await ate(() => esperas().length > antes)
}

async function religar(): Promise<void> {
  passar(esperas().at(-1) ?? 0)
  await ate(() => cliente.estadoRelay().aoVivo)
}

const passar = (segundos: number) => vi.advanceTimersByTime(segundos * 1000)
const transportes = () => relay.ligacoes.map(({ transporte }) => transporte)
const esperas = () =>
  terminal.flatMap((linha) => /nova tentativa em (\d+)s/.exec(linha)?.[1] ?? []).map(Number)

/** As esperas do vitest adiantariam o relógio falso. */
async function ate(aconteceu: () => boolean): Promise<void> {
  const limite = Date.now() + 20_000
  while (!aconteceu()) {
    if (Date.now() > limite) throw new Error(`Não aconteceu: ${aconteceu}\n${terminal.join('\n')}`)
    await esperar(5)
  }
}
