import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { carregarConfiguracao, entrarComContaLembrada } from '#main/conta/configuracao'
import { buscarCatalogo } from './catalogo'
import { conferirChaveDaConta } from './conta-no-servico'

const LIA = { id: 'lia', nome: 'Lia', papel: ' Financeiro ', caracteristicas: ['Confere'] }

const casa = mkdtempSync(join(tmpdir(), 'talvim-'))
let proxima = { status: 200, corpo: '' }
const servico = createServer((_, resposta) => resposta.writeHead(proxima.status).end(proxima.corpo))
const responder = (status: number, corpo: unknown): void => {
  proxima = { status, corpo: typeof corpo === 'string' ? corpo : JSON.stringify(corpo) }
}

beforeAll(async () => {
  await once(servico.listen(0, '127.0.0.1'), 'listening')
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.stubEnv('TALVIM_API_URL', `http://127.0.0.1:${(servico.address() as AddressInfo).port}`)
  carregarConfiguracao()
  entrarComContaLembrada('chave')
})
afterAll(() => {
  servico.close()
  rmSync(casa, { recursive: true, force: true })
})

test('a Obrela publicada chega sem contrato e com o papel como foi escrito', async () => {
  responder(200, { obrelas: [LIA] })
  expect(await buscarCatalogo()).toMatchObject([
    { id: 'lia', name: 'Lia', role: 'financeiro', papel: ' Financeiro ', skills: ['Confere'], hired: false },
  ])
})

test('o que o catálogo publica errado não libera nada nem quebra a tela', async () => {
  const permissoes = { escrever: 'false', pastas: null, web: true }
  responder(200, { obrelas: [{ ...LIA, tagline: {}, caracteristicas: null, modelo: 7, permissoes }] })
  const [lia] = (await buscarCatalogo()) ?? []
  expect(lia).toMatchObject({ tagline: '', skills: [] })
  expect(lia?.modelo).toBeUndefined()
  expect(lia?.permissoes).toEqual({ pastas: [], web: true })
})

const semCatalogo: [caso: string, status: number, corpo: unknown][] = [
  ['o serviço recusou', 401, { obrelas: [LIA] }],
  ['a página de um portal de Wi-Fi', 200, '<html>'],
  ['sem a lista', 200, {}],
  ['uma sem papel', 200, { obrelas: [LIA, { id: 'bia', nome: 'Bia' }] }],
  ['uma que não é registro', 200, { obrelas: [LIA, null] }],
  ['uma sem nome', 200, { obrelas: [LIA, { id: 'bia', papel: 'sdr' }] }],
]
test.each(semCatalogo)('não sabemos o que está publicado: %s', async (_caso, status, corpo) => {
  responder(status, corpo)
  expect(await buscarCatalogo()).toBeNull()
})

const semConferencia: [status: number, corpo: unknown, motivo: string][] = [
  [403, {}, 'recusada'],
  [500, { cliente: 'Ana' }, 'offline'],
  [200, '<html>', 'offline'],
  [200, [], 'offline'],
]
test.each(semConferencia)('%i com %j não confirma a chave: %s', async (status, corpo, motivo) => {
  responder(status, corpo)
  expect(await conferirChaveDaConta('chave')).toEqual({ ok: false, motivo })
})
