/*
 * Sends real HTTP requests to one webhook server, started once on a port the system picks, and
 * compares the status, the reply body and the messages delivered. `chamar` builds a request that
 * would be accepted, and a case overrides only the part it is about. The server's refusal counter
 * and the `avisos` spy carry over from test to test, so the refusals in the table count towards
 * the limit checked later.
 */
import { once } from 'node:events'
import { type OutgoingHttpHeaders, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startWebhookServer } from './webhook'

type Pedido = { metodo?: string; caminho?: string; cabecalhos?: OutgoingHttpHeaders; corpo?: string }

const TOKEN = 'segredo'
const MENSAGEM = JSON.stringify({ event: 'message', payload: { from: '5511900000001@c.us', body: 'olá' } })
/**
 * Same limit as the server's. `padEnd` adds spaces after the JSON, which stays valid, so 262,144
 * characters pass and 262,145 get a 413.
 */
const TETO = 256 * 1024

const avisos = vi.spyOn(console, 'warn').mockImplementation(() => {})
let servidor: Server | null
let porta: number
let recebidas: string[]

beforeAll(async () => {
  // The spaces around the token check that it is trimmed before being compared.
  vi.stubEnv('WEBHOOK_TOKEN', ` ${TOKEN} `)
  // Port 0 is kept as given, so `WEBHOOK_PORT` is not consulted. The callback reads `recebidas` at
  // call time, which lets `beforeEach` replace the array.
  servidor = startWebhookServer(({ body }) => recebidas.push(body), 0)
  if (!servidor) throw new Error('O webhook não subiu.')
  await once(servidor, 'listening')
  porta = (servidor.address() as AddressInfo).port
})
beforeEach(() => {
  recebidas = []
})
afterAll(() => void servidor?.close())

/**
 * Without a fourth item, nothing may be delivered. The 200 rows without one are accepted but hold
 * no message. `segred%C3%B3` decodes to seven characters like the token, but to eight bytes in
 * UTF-8. In the last row the default path still has the right token, and the wrong header must
 * win.
 */
const casos: [caso: string, pedido: Pedido, status: number, entregues?: string[]][] = [
  ['o token na query', {}, 200, ['olá']],
  [
    'o token no cabeçalho',
    { caminho: '/webhooks/waha', cabecalhos: { 'x-webhook-token': TOKEN } },
    200,
    ['olá'],
  ],
  ['de um contêiner', { cabecalhos: { host: 'Host.Docker.Internal:3001' } }, 200, ['olá']],
  ['pelo IPv6 local', { cabecalhos: { host: '::1' } }, 200, ['olá']],
  ['um corpo no teto', { corpo: MENSAGEM.padEnd(TETO) }, 200, ['olá']],
  ['um corpo acima do teto', { corpo: MENSAGEM.padEnd(TETO + 1) }, 413],
  ['um evento que não é mensagem', { corpo: '{"event":"session.status"}' }, 200],
  ['um corpo que não é JSON', { corpo: '{' }, 200],
  ['outro método', { metodo: 'PUT' }, 404],
  ['outro caminho', { caminho: `/webhooks?token=${TOKEN}` }, 404],
  ['um alvo ilegível', { caminho: '//[' }, 404],
  ['um nome de fora apontado para cá', { cabecalhos: { host: 'localhost.mau.example' } }, 403],
  ['de uma página, com o token certo', { cabecalhos: { origin: 'null' } }, 403],
  ['como texto, com o token certo', { cabecalhos: { 'content-type': 'text/plain' } }, 415],
  ['um token errado do mesmo tamanho', { caminho: '/webhooks/waha?token=segred%C3%B3' }, 401],
  ['um cabeçalho errado não cede à query', { cabecalhos: { 'x-webhook-token': 'outro' } }, 401],
]
for (const [caso, pedido, status, entregues = []] of casos) {
  test(caso, async () => {
    expect(await chamar(pedido)).toEqual([status, status === 200 ? '{"received":true}' : ''])
    expect(recebidas).toEqual(entregues)
  })
}

test('as recusas param de encher o terminal na décima', async () => {
  // The table already caused five logged refusals when the whole file runs, so these twelve cross
  // the limit of ten; run alone, they cross it too.
  for (let vez = 0; vez < 12; vez++) await chamar({ caminho: '/webhooks/waha' })
  const linhas = avisos.mock.calls.map(([linha]) => String(linha))
  expect(linhas.filter((linha) => linha.includes('pedido recusado'))).toHaveLength(10)
  expect(linhas.at(-1)).toBe('[webhook] muitas recusas — parando de registrar')
})

test('uma porta ocupada só o desliga, e sem token ele nem sobe', async () => {
  vi.stubEnv('WEBHOOK_PORT', String(porta))
  startWebhookServer(() => {})
  // The busy port is reported by an event after `startWebhookServer` has returned, hence the
  // polling.
  await expect.poll(() => avisos.mock.lastCall?.[0]).toContain(`porta ${porta} já está ocupada`)
  vi.stubEnv('WEBHOOK_TOKEN', ' ')
  expect(startWebhookServer(() => {})).toBeNull()
})

/**
 * `agent: false` gives each request its own connection, so one the server destroyed after a 413 is
 * not reused. The mixed-case content type with a charset must be accepted as JSON.
 */
async function chamar({ metodo, caminho, cabecalhos, corpo }: Pedido): Promise<[number, string]> {
  const pedido = request({
    host: '127.0.0.1',
    port: porta,
    agent: false,
    method: metodo ?? 'POST',
    path: caminho ?? `/webhooks/waha?token=${TOKEN}`,
    headers: { 'content-type': 'Application/JSON; charset=utf-8', ...cabecalhos },
  })
  const [resposta] = await once(pedido.end(corpo ?? MENSAGEM), 'response')
  return [resposta.statusCode, await text(resposta)]
}
