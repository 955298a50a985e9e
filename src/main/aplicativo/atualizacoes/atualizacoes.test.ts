import { once } from 'node:events'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { canaisDasAtualizacoes, registrarAtualizacoes } from './atualizacoes'
import { compararVersoes } from './versoes'

const visto = vi.hoisted(() => ({
  empacotado: false,
  naJanela: [] as unknown[],
  noSistema: [] as string[],
  abertos: [] as string[],
}))
// Sem janela não há central de avisos, e nada se abre no sistema.
vi.mock('#main/plataforma/janela/avisos', () => ({
  avisosDisponiveis: () => true,
  criarAviso: ({ corpo }: { corpo: string }) => ({ mostrar: () => visto.noSistema.push(corpo) }),
}))
vi.mock('#main/tela/janela-principal', () => ({
  avisarTela: (_evento: string, { disponivel }: { disponivel: string }) => visto.naJanela.push(disponivel),
}))
vi.mock('#main/plataforma/abrir', () => ({
  abrirEndereco: async (endereco: string) => visto.abertos.push(endereco) > 0,
}))
vi.mock('#main/plataforma/aplicativo', async (original) => ({
  ...(await original<object>()),
  versao: '1.2.9',
  get appEmpacotado() {
    return visto.empacotado
  },
}))

const {
  'atualizacoes:estado': estado,
  'atualizacoes:verificar': verificar,
  'atualizacoes:baixar': baixar,
  'atualizacoes:dispensar': dispensar,
} = canaisDasAtualizacoes

const computador = computadorDeTeste()
const CACHE = join(pastaDeDados(), 'versoes.json')
const pedidos: IncomingMessage[] = []
let responder: (resposta: ServerResponse) => unknown
let endereco: string
const site = createServer((pedido, resposta) => {
  pedidos.push(pedido)
  responder(resposta.setHeader('connection', 'close'))
})

function publicar(arquivo: unknown): void {
  responder = (resposta) => resposta.end(JSON.stringify(arquivo))
}

beforeAll(async () => {
  await once(site.listen(0, '127.0.0.1'), 'listening')
  endereco = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  vi.stubEnv('TALVIM_SITE_URL', `${endereco}//`)
  usarConta(endereco, 'TALVIM-SEGREDO')
})
beforeEach(() => {
  for (const nivel of ['warn', 'error'] as const) vi.spyOn(console, nivel).mockReturnValue()
  Object.assign(visto, { empacotado: false, naJanela: [], noSistema: [], abertos: [] })
  for (const sobra of [CACHE, `${CACHE}.tmp`]) rmSync(sobra, { recursive: true, force: true })
})
afterEach(() => void vi.useRealTimers())
afterAll(() => {
  site.close().closeAllConnections()
  computador.apagar()
})

const ordens: [a: string, b: string, esperado: number][] = [
  ['1.2.10', '1.2.9', 1],
  ['1.2', '1.2.0', 0],
  ['1.2', '1.2.1', -1],
  ['2.0-beta', '2.0', 0],
  ['1.x.3', '1.0.2', 1],
]
test.each(ordens)('%s contra %s dá %i', (a, b, esperado) => expect(compararVersoes(a, b)).toBe(esperado))

test('o arquivo é pedido sem a chave da conta, lido com folga e guardado em ordem', async () => {
  const nada = { disponivel: null, temNova: false, verificadoEm: null, url: null, historico: [] }
  expect(estado()).toEqual({ instalada: '1.2.9', ...nada, offline: false })

  const versoes = [{ versao: '1.1.9' }, { versao: ' 1.2.0', bugs: ['a', 7] }, null, {}, { versao: '1.1.10' }]
  publicar({ versao: ' 1.2.10 ', url: 3, versoes })
  expect(await verificar()).toMatchObject({
    disponivel: '1.2.10',
    temNova: true,
    url: `${endereco}/downloads/talvim-setup.exe`,
    historico: [
      { versao: '1.2.0', data: '', bugs: ['a'], melhorias: [], novidades: [] },
      { versao: '1.1.10' },
      { versao: '1.1.9' },
    ],
  })
  expect(visto).toMatchObject({ naJanela: ['1.2.10'], noSistema: [] })
  const { url, headers } = pedidos.at(-1) as IncomingMessage
  expect([url, headers['cache-control']]).toEqual(['/downloads/versao.json', 'no-cache'])
  expect(JSON.stringify(headers)).not.toContain('SEGREDO')
})

const falhas: [caso: string, responder: typeof responder][] = [
  ['recusa', (resposta) => resposta.writeHead(503).end('{"versao":"9.0"}')],
  ['responde uma página', (resposta) => resposta.end('<html>')],
  ['publica uma versão em branco', (resposta) => resposta.end('{"versao":"  "}')],
  ['derruba a ligação', (resposta) => resposta.destroy()],
  ['para no meio da resposta', (resposta) => resposta.write('{"versao"')],
]
test.each(falhas)('quando o site %s, fica o que já se sabia, sem aviso', async (_caso, falhar) => {
  publicar({ versao: '1.3.0' })
  const antes = await verificar()
  expect(antes.offline).toBe(false)
  responder = falhar
  expect(await verificar()).toEqual({ ...antes, offline: true })
  expect(estado().offline).toBe(true)
  expect(visto.naJanela).toHaveLength(1)
})

test('as buscas automáticas calam a versão dispensada e as de antes, e avisam da seguinte', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  registrarAtualizacoes()
  const publicarEEsperar = async (versao: string, ms: number) => {
    publicar({ versao })
    vi.advanceTimersByTime(ms)
    await expect.poll(() => estado().disponivel).toBe(versao)
  }
  const SEIS_HORAS = 6 * 60 * 60_000
  await publicarEEsperar('1.2.9', 20_000)
  expect(estado().temNova).toBe(false)

  dispensar(' 1.3.0 ')
  expect(JSON.parse(readFileSync(CACHE, 'utf8')).dispensada).toBe('1.3.0')
  await publicarEEsperar('1.3.0', SEIS_HORAS - 20_000)
  expect(estado().temNova).toBe(true)
  await publicarEEsperar('1.2.11', SEIS_HORAS)
  await publicarEEsperar('1.3.1', SEIS_HORAS)
  expect(visto).toMatchObject({ naJanela: ['1.3.1'], noSistema: ['1.3.1 — veja o que mudou em Sobre'] })
})

test('um cache estragado vale como nenhum', async () => {
  for (const estragado of ['{"remoto":', '{"remoto":{"versao":2},"verificadoEm":5,"dispensada":[]}']) {
    writeFileSync(CACHE, estragado)
    expect(estado()).toMatchObject({ disponivel: null, verificadoEm: null })
  }
})

test('o disco que recusa não esconde a versão nova nem perde a dispensa', async () => {
  mkdirSync(`${CACHE}.tmp`, { recursive: true })
  publicar({ versao: '1.3.0', url: 'https://talvim.example/1.3.0.exe' })
  expect(await verificar()).toMatchObject({ temNova: true, offline: false })
  expect(console.error).toHaveBeenCalledWith('[atualizacoes] não consegui gravar o cache:', expect.any(Error))
  await baixar()
  dispensar('1.3.0')
  await verificar()
  expect(visto).toMatchObject({ naJanela: ['1.3.0'], abertos: ['https://talvim.example/1.3.0.exe'] })

  rmSync(`${CACHE}.tmp`, { recursive: true })
  await verificar()
  expect(JSON.parse(readFileSync(CACHE, 'utf8')).dispensada).toBe('1.3.0')
})

const instaladores: [url: string, empacotado: boolean, abre: boolean][] = [
  ['HTTPS://talvim.example/a.exe', true, true],
  ['http://talvim.example/a.exe', true, false],
  ['http://talvim.example/a.exe', false, true],
  ['ftp://talvim.example/a.exe', false, false],
  ['https:a.exe', false, false],
]
test.each(instaladores)('%s, no aplicativo instalado (%s), abre: %s', async (url, empacotado, abre) => {
  writeFileSync(CACHE, JSON.stringify({ remoto: { versao: '1.3.0', url } }))
  visto.empacotado = empacotado
  expect(await baixar()).toBe(abre)
  expect(visto.abertos).toEqual(abre ? [url] : [])
})
