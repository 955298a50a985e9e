import { createHash } from 'node:crypto'
import { once } from 'node:events'
import type { IncomingMessage, RequestListener } from 'node:http'
import { text } from 'node:stream/consumers'
import tls from 'node:tls'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeEndpoint } from '#apoio/conexoes'
import { abrirInternet, type Internet, IP_PUBLICO } from '#apoio/internet'
import type { Linha } from '#main/conexoes/registro/campos'
import { chamarEndpoint } from './chamada'
import type { EntradaDaChamada } from './pedido'

const SEGREDO = 'chave-muito-secreta'
const computador = computadorDeTeste()
let internet: Internet
let host = ''
let sites = 0
let recebidos: { pedido: IncomingMessage; corpo: string }[]

beforeAll(async () => {
  internet = await abrirInternet()
})
afterAll(async () => {
  await internet.fechar()
  computador.apagar()
})
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  host = `api${++sites}.loja.example`
  recebidos = []
  responder((_, resposta) => resposta.end('{}'))
  cadastrar()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  vi.useRealTimers()
  expect(internet.redeInterna.toques).toEqual([])
})

function responder(atender: RequestListener): void {
  internet.site(host, async (pedido, resposta) => {
    recebidos.push({ pedido, corpo: await text(pedido) })
    atender(pedido, resposta)
  })
}

function cadastrar(muda: Linha = {}): void {
  const linha = { url: `https://${host}/estoque`, credencial: { segredo: SEGREDO }, ...muda }
  comConexoes({ endpoints: [linhaDeEndpoint(linha)] })
}

function comCampos(): void {
  cadastrar({
    metodo: 'POST',
    escrita: true,
    url: `https://${host}:8443/clientes/{CPF}/{aba}?v=a%20b`,
    parametros: [
      { nome: 'cpf', onde: 'caminho' },
      { nome: 'aba', onde: 'caminho', obrigatorio: false },
      { nome: 'busca', grafia: 'Busca', obrigatorio: false },
      { nome: 'constructor', obrigatorio: false },
      { nome: 'Nota', onde: 'corpo', obrigatorio: false },
    ],
  })
}

const chamar = (muda: Partial<EntradaDaChamada> = {}) =>
  chamarEndpoint({ obrelaId: 'ziva', endpoint: 'ESTOQUE', valores: {}, comoGestor: true, ...muda })

const recusada = (motivo: string, trecho: string, desfecho = 'recusado') => ({
  ok: false,
  recusa: expect.stringContaining(trecho),
  registro: { motivo, desfecho },
})

test('cada valor vai ao seu lugar, e nenhum muda o resto do endereço', async () => {
  vi.useFakeTimers({ now: Date.parse('2025-03-10T23:59:00Z'), toFake: ['Date'] })
  comCampos()
  const valores = { nota: 'pão "doce"', cpf: ' @10.0.0.1:80?x#y ', busca: 'a&v=2', aba: '%2e%2e' }
  const resultado = await chamar({ valores })

  const [{ pedido, corpo }] = recebidos as [(typeof recebidos)[0]]
  expect(pedido.url).toBe('/clientes/%4010.0.0.1%3A80%3Fx%23y/%252e%252e?v=a%20b&Busca=a%26v%3D2')
  expect(JSON.parse(corpo)).toEqual({ Nota: 'pão "doce"' })
  const partes = 'ziva|estoque|aba=%2e%2e|busca=a&v=2|cpf=@10.0.0.1:80?x#y|nota=pão "doce"|2025-03-10'
  const chave = createHash('sha256').update(partes.replaceAll('|', '\0')).digest('hex').slice(0, 32)
  expect(resultado.registro).toMatchObject({ desfecho: 'ok', metodo: 'POST', status: 200, bytes: 2 })
  expect(resultado.registro.idempotencia?.replaceAll('-', '')).toBe(chave)
  expect(pedido.headers).toMatchObject({
    host: `${host}:8443`,
    authorization: `Bearer ${SEGREDO}`,
    'accept-encoding': 'identity',
    'idempotency-key': resultado.registro.idempotencia,
  })
})

test.each<[Record<string, string>, string]>([
  [{ cpf: '1', url: 'https://10.0.0.1' }, '"url" não existe neste endpoint (aceito: cpf, aba, busca'],
  [{ cpf: ' ' }, 'falta "cpf".'],
  [{ cpf: '1' }, 'falta "aba" (é parte do endereço'],
  [{ cpf: '..', aba: 'a' }, 'não pode conter barra'],
  [{ cpf: '//10.0.0.1', aba: 'a' }, 'não pode conter barra'],
  [{ cpf: 'a\\b', aba: 'a' }, 'não pode conter barra'],
  [{ cpf: '1', aba: 'a', nota: 'a\r\nHost: 10.0.0.1' }, 'caractere invisível ou quebra de linha'],
  [{ cpf: '\uD83D', aba: 'a' }, 'caractere invisível ou quebra de linha'],
  [{ cpf: '1', aba: 'a', busca: 'x'.repeat(257) }, 'passa de 256 caracteres'],
  [{ cpf: '1', aba: 'a', nota: 'x'.repeat(2_001) }, 'passa de 2000 caracteres'],
])('um valor que não serve não envia nada (%#)', async (valores, trecho) => {
  comCampos()
  expect(await chamar({ valores })).toMatchObject(recusada('parametro', trecho))
  expect(recebidos).toEqual([])
})

test('só chama quem pode', async () => {
  cadastrar({ somenteGestor: true })
  expect(await chamar({ obrelaId: 'tevo' })).toMatchObject(recusada('endpoint-desconhecido', '"estoque"'))
  expect(await chamar({ comoGestor: false })).toMatchObject(recusada('so-gestor', 'só quando ele pedir'))
  comConexoes({})
  expect(await chamar()).toMatchObject(recusada('sem-integracao', 'nenhuma integração'))
  expect(recebidos).toEqual([])
})

test.each<[string[], string, string]>([
  [[IP_PUBLICO, '10.0.0.7'], 'endereco', 'aponta para 10.0.0.7 — faixa privada'],
  [['::ffff:169.254.169.254'], 'endereco', 'metadata da nuvem'],
  [[], 'dns', 'não tem IP'],
])('um nome que responde %j não é chamado', async (enderecos, motivo, trecho) => {
  internet.apontar(host, enderecos)
  expect(await chamar()).toMatchObject(recusada(motivo, trecho))
  expect(recebidos).toEqual([])
})

test('o nome que muda de resposta depois de conferido não leva à rede interna', async () => {
  internet.apontar(host, [IP_PUBLICO], ['192.168.0.1'])
  expect(await chamar()).toMatchObject({ ok: true })
  expect(recebidos[0]?.pedido.headers).not.toHaveProperty('idempotency-key')
  expect(await chamar()).toMatchObject(recusada('endereco', '192.168.0.1'))
})

test('um redirecionamento nunca é seguido', async () => {
  const location = `http://127.0.0.1:${internet.redeInterna.porta}/admin`
  responder((_, resposta) => resposta.writeHead(302, { location: `${location}?sessao=1` }).end('corpo'))
  expect(await chamar()).toMatchObject(recusada('redirecionado', `302 redirecionando para ${location}, e eu`))
})

test('o redirecionamento relativo diz o endereço inteiro', async () => {
  responder((_, resposta) => resposta.writeHead(301, { location: '/v2/estoque?x=1' }).end())
  expect(await chamar()).toMatchObject(recusada('redirecionado', `para https://${host}/v2/estoque, e eu`))
})

const CHAVE = 'Kv7+9/zQ aB&cD12=='
const NO_ENDERECO = encodeURIComponent(CHAVE)
test.each<[caso: string, repetido: string]>([
  ['decifrada', CHAVE],
  ['no link da próxima página', JSON.stringify(`https://x.example/?chave=${NO_ENDERECO}&p=2`)],
  ['com as barras do PHP', JSON.stringify(CHAVE).replaceAll('/', '\\/')],
  ['com os sinais em código', JSON.stringify(CHAVE).replace('&', '\\u0026').replace('+', '\\u002B')],
  ['no endereço dentro de outro', `/entrar?volta=${encodeURIComponent(`/estoque?chave=${NO_ENDERECO}`)}`],
  ['com espaço em "+" e em minúsculas', NO_ENDERECO.replaceAll('%20', '+').toLowerCase()],
  ['em uma página', CHAVE.replace('&', '&amp;').replace('/', '&#x2F;')],
  ['cortada pelo teto', `${'.'.repeat(500)}${CHAVE}`],
])('a chave que está no endereço não volta na resposta: %s', async (_, repetido) => {
  const url = `https://${host}/estoque?formato=json&chave=${NO_ENDERECO}`
  cadastrar({ url, credencial: undefined, tetoRespostaBytes: 512 })
  responder((_, resposta) => resposta.end(repetido))
  const resultado = await chamar()
  expect(recebidos[0]?.pedido.url).toContain(NO_ENDERECO)
  expect(resultado).toMatchObject({ ok: true, corpo: expect.stringContaining('[segredo]') })
  expect(JSON.stringify(resultado)).not.toMatch(/Kv7|cD12/i)

  responder((_, resposta) => resposta.writeHead(302, { location: `/${NO_ENDERECO}` }).end())
  expect(JSON.stringify(await chamar())).not.toMatch(/Kv7|cD12/i)
})

test('um certificado em que ninguém confia não recebe a senha, diga o ambiente o que disser', async () => {
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
  vi.spyOn(process, 'emitWarning').mockImplementation(() => {})
  const criar = tls.createSecureContext
  vi.spyOn(tls, 'createSecureContext').mockImplementationOnce((opcoes) => {
    const { INTERNET_DOS_TESTES } = process.env
    process.env.INTERNET_DOS_TESTES = ''
    const semAAutoridadeDoTeste = criar(opcoes)
    Object.assign(process.env, { INTERNET_DOS_TESTES })
    return semAAutoridadeDoTeste
  })
  expect(await chamar()).toMatchObject(recusada('rede', 'certificate', 'falhou'))
  expect(recebidos).toEqual([])
})

test.each<[string, Linha]>([
  ['a senha sai', { credencial: { segredo: '' } }],
  ['a conexão passa a ser de outro sistema', { url: 'https://outro.example/estoque' }],
  ['a senha ganha uma quebra de linha', { credencial: { segredo: 'a\nb' } }],
])('se %s enquanto o nome é resolvido, nada é enviado', async (_, muda) => {
  const chamada = chamar()
  cadastrar(muda)
  expect(await chamada).toMatchObject(recusada('sem-credencial', 'NADA foi enviado', 'falhou'))
  expect(recebidos).toEqual([])
})

test.each<[Linha, string, string]>([
  [{ tipo: 'basic', usuario: 'ana' }, 'authorization', `Basic ${btoa(`ana:${SEGREDO}`)}`],
  [{ tipo: 'cabecalho', nome: 'X-Api-Key' }, 'x-api-key', SEGREDO],
])('a credencial %j vai ao sistema, e não volta na resposta dele', async (credencial, nome, valor) => {
  cadastrar({ credencial: { ...credencial, segredo: SEGREDO } })
  responder(({ headers }, resposta) => resposta.writeHead(401).end(`inválida: ${headers[nome]}`))
  expect(await chamar()).toMatchObject({
    ok: true,
    status: 401,
    corpo: expect.stringMatching(/\[segredo\]$/),
  })
  expect(recebidos[0]?.pedido.headers[nome]).toBe(valor)
})

test.each<[caso: string, tipoOuCompressao: string, corpo: Buffer, esperado: object]>([
  ['no teto exato', 'text/plain', Buffer.alloc(512, 'a'), { truncado: false }],
  [
    'o teto parte uma letra',
    'text/plain',
    Buffer.from(`${'a'.repeat(511)}é`),
    { truncado: true, corpo: 'a'.repeat(511) },
  ],
  [
    'de um sistema antigo',
    'Text/XML; charset=Windows-1252',
    Buffer.from('pão', 'latin1'),
    { corpo: 'pão', tipo: 'text/xml' },
  ],
  [
    'que só diz a codificação dentro dela',
    'text/xml',
    Buffer.from('<?xml version="1.0" encoding="ISO-8859-1"?><a>pão</a>', 'latin1'),
    { corpo: expect.stringContaining('<a>pão</a>') },
  ],
  [
    'que diz uma codificação e vem em outra',
    'text/xml; charset=iso-8859-1',
    Buffer.from('pão'),
    { corpo: 'pão' },
  ],
  ['sem tipo', '', Buffer.from('oi'), { corpo: 'oi', tipo: 'sem tipo' }],
  ['comprimida sem ter sido pedida', 'gzip', gzipSync('pão'), { corpo: 'pão', truncado: false }],
  [
    'comprimida e enorme',
    'br',
    brotliCompressSync(Buffer.alloc(9 << 20, 'a')),
    { corpo: 'a'.repeat(512), truncado: true },
  ],
  ['comprimida de outro jeito', 'zstd', Buffer.from('?'), recusada('tipo-de-resposta', '(zstd)', 'falhou')],
  ['uma imagem', 'image/png', Buffer.from('png'), recusada('tipo-de-resposta', '(image/png)', 'falhou')],
])('a resposta: %s', async (_, tipo, corpo, esperado) => {
  cadastrar({ tetoRespostaBytes: 512 })
  const cabecalho = tipo.includes('/') || !tipo ? 'content-type' : 'content-encoding'
  responder((_, resposta) => resposta.writeHead(200, { [cabecalho]: tipo }).end(corpo))
  expect(await chamar()).toMatchObject(esperado)
})

test.each<[string, Linha, RequestListener, object]>([
  ['sem fim', {}, (_, resposta) => resposta.write(Buffer.alloc(20_000, 'a')), { ok: true, truncado: true }],
  [
    'que não chega',
    { prazoMs: 1_000 },
    () => {},
    recusada('prazo', 'não sei se o pedido foi processado', 'falhou'),
  ],
  [
    'cortada no meio',
    {},
    (_, resposta) => resposta.write('{"saldo": 1', () => resposta.destroy()),
    recusada('rede', 'não repita', 'falhou'),
  ],
])('uma resposta %s termina, e a conexão fecha', async (_, muda, atender, esperado) => {
  cadastrar(muda)
  responder(atender)
  expect(await chamar()).toMatchObject(esperado)
  for (const { pedido } of recebidos) if (!pedido.socket.closed) await once(pedido.socket, 'close')
})
