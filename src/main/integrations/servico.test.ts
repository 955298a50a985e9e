/*
 * Runs the service client against a real loopback HTTP server that answers badly on purpose. A
 * test puts its reply into the shared `jeito`, which the server's handler reads on each request,
 * so it has to be set before the call. The tests then compare the returned result, what reached
 * the console and, for downloads, whether the connection was let go.
 */
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { baixarDoServico, consultarServico, mandarAoServico } from './servico'
import { getWhatsAppInfo, numeroTemWhatsApp } from './whatsapp'

// Um serviço que se comporta mal de jeitos que o serviço local não sabe.
type Jeito = (resposta: ServerResponse) => unknown

const computador = computadorDeTeste()
const erros = vi.spyOn(console, 'error').mockReturnValue()
let jeito: Jeito
const servico = createServer((_, resposta) => jeito(resposta))

beforeAll(async () => {
  await once(servico.listen(0, '127.0.0.1'), 'listening')
  usarConta(`http://127.0.0.1:${(servico.address() as AddressInfo).port}`, 'TALVIM-SEGREDO')
})
beforeEach(() => void erros.mockClear())
afterAll(() => {
  servico.close().closeAllConnections()
  computador.apagar()
})

/**
 * The 50 and 200 ms deadlines go with servers that never finish, so the client's own clock has to
 * end the call. Where the server ends or drops the connection itself, 20 s keeps the clock out of
 * the result. In the last row the HTML fails to parse, which leaves `frase` and `codigo` empty.
 */
const falhas: [caso: string, jeito: Jeito, prazo: number, falha: object][] = [
  ['não responde', () => {}, 50, { motivo: 'sem-resposta' }],
  ['para no meio do corpo', (resposta) => resposta.write('{"a":'), 200, { motivo: 'sem-resposta' }],
  ['desliga depois de ouvir', (resposta) => resposta.destroy(), 20_000, { motivo: 'sem-resposta' }],
  ['é um portal de Wi-Fi', (resposta) => resposta.end('<html>'), 20_000, { motivo: 'ilegivel' }],
  [
    'recusa com uma página',
    (resposta) => resposta.writeHead(502).end('<html>'),
    20_000,
    { motivo: 'recusa', status: 502, frase: '', codigo: '' },
  ],
]
test.each(falhas)(
  'o serviço %s: a chamada termina, e a causa vai ao console',
  async (_caso, mau, prazo, falha) => {
    jeito = mau
    expect(await consultarServico({ caminho: '/x?numero=5511999990000', prazo })).toEqual({
      ok: false,
      ...falha,
    })
    // The query carries a phone number, so it is cut before logging; the pattern only asks for a
    // cause that is not blank.
    expect(erros.mock.calls).toEqual([['[servico] /x falhou:', expect.stringMatching(/\w/)]])
  },
)

test('a chave que não cabe em um cabeçalho não aparece no console', async () => {
  // The line break makes the `Authorization` header invalid, so `fetch` fails before connecting,
  // with an error that repeats the key.
  expect(await consultarServico({ caminho: '/me', chave: 'TALVIM\nSEGREDO' })).toEqual({
    ok: false,
    motivo: 'sem-conexao',
  })
  expect(erros).toHaveBeenCalledOnce()
  expect(erros.mock.calls.join()).not.toContain('SEGREDO')
})

test('o que o serviço aceitou está aceito, mesmo que o resto da resposta não venha', async () => {
  jeito = (resposta) => resposta.write('{')
  expect(await mandarAoServico({ caminho: '/x', corpo: {} })).toMatchObject({ ok: true })
})

/**
 * With a limit of 1000, the first reply is refused by its `content-length` before the body is
 * read, the second by counting the bytes that arrived.
 */
const semFim: [caso: string, jeito: Jeito][] = [
  ['anuncia o tamanho', (resposta) => resposta.writeHead(200, { 'content-length': 1001 }).write('a')],
  ['não anuncia', (resposta) => resposta.write('a'.repeat(1001))],
]
test.each(semFim)('um arquivo sem fim que %s é largado no teto, com a ligação', async (_caso, mandar) => {
  const largou = new Promise((avisar) => {
    jeito = (resposta) => mandar(resposta.on('close', avisar))
  })
  expect(await baixarDoServico({ caminho: '/x' }, 1000)).toEqual({
    ok: true,
    valor: { coube: false, tamanho: 1001 },
  })
  // The server never ends these replies, so `close` has to come from the client dropping the
  // connection; if it did not, the test would time out here.
  await largou
})

/**
 * Each reply does carry an account. Asking for slot 2 and getting slot 0, or no slot at all, must
 * not show it as the account of slot 2.
 */
const vinculos: [caso: string, slot: number, corpo: object, status: string][] = [
  ['resolveu o principal', 2, { status: 'WORKING', slot: 0 }, 'SEM_MULTINUMERO'],
  ['não diz o número', 2, { status: 'WORKING' }, 'SEM_MULTINUMERO'],
  ['não diz o estado', 0, {}, 'OFFLINE'],
]
test.each(vinculos)('a conta não é mostrada quando o serviço %s', async (_caso, slot, corpo, status) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  jeito = (resposta) => resposta.end(JSON.stringify({ conta: { id: '1@c.us', nome: 'Loja' }, ...corpo }))
  expect(await getWhatsAppInfo(slot)).toMatchObject({ status, conta: null })
})

test('um "existe" que não é sim nem não fica sem resposta', async () => {
  // The string "false" is truthy, so a loose check would take it for a yes.
  jeito = (resposta) => resposta.end('{"existe":"false"}')
  expect(await numeroTemWhatsApp('5511999990000', 0)).toBeNull()
})
