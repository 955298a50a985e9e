import { mkdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { setImmediate } from 'node:timers/promises'
import { Entry } from '@napi-rs/keyring'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { chaveiroDeTeste } from '#apoio/chaveiro'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeEndpoint } from '#apoio/conexoes'
import { travarGravacaoDoCliente } from '#main/base/trava'
import * as cofre from '#main/plataforma/cofre'
import { caminhoDoRegistro } from './arquivo'
import type { Linha } from './campos'
import { catalogo } from './catalogo'
import { mudarPelaObrela } from './gravacao'

const computador = computadorDeTeste()
chaveiroDeTeste()

beforeEach(() => {
  for (const nivel of ['warn', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  const aMao = linhaDeBanco({ credencial: { usuario: 'ana', segredo: ' sigilo antigo ' }, cor: 'azul' })
  comConexoes({ versao: 3, nota: 'minha', conexoes: ['solta', aMao] })
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(`${caminhoDoRegistro()}.tmp`, { recursive: true, force: true })
})
afterAll(computador.apagar)

const noDisco = () => readFileSync(caminhoDoRegistro(), 'utf8')

const incluir = (muda: Linha = { credencial: { segredo: 'sigilo novo' } }) =>
  mudarPelaObrela<string>(
    ({ endpoints }) => {
      endpoints.push(linhaDeEndpoint(muda))
      return null
    },
    (falha) => falha,
  )

test('gravar sela as senhas, também as escritas à mão, e não perde nada do que havia', () => {
  expect(catalogo().bancos.get('loja')?.credencial?.segredo).toBe(' sigilo antigo ')
  expect(incluir()).toBeNull()
  expect(noDisco()).not.toContain('sigilo')
  expect(statSync(caminhoDoRegistro()).mode & 0o777).toBe(0o600)
  expect(JSON.parse(noDisco())).toMatchObject({
    versao: 3,
    nota: 'minha',
    conexoes: ['solta', { cor: 'azul' }],
  })
  expect(catalogo().bancos.get('loja')?.credencial?.segredo).toBe(' sigilo antigo ')
  expect(catalogo().endpoints.get('estoque')?.credencial?.segredo).toBe('sigilo novo')
})

test('a senha selada em outro computador tira só a conexão dela, e continua no arquivo', () => {
  const credencial = { segredo: { selado: Buffer.alloc(40, 1).toString('base64') } }
  incluir({ credencial })
  expect(catalogo().problemas[0]).toContain('Endpoint "estoque": a senha guardada não abre no cofre')
  expect([...catalogo().bancos.keys(), ...catalogo().endpoints.keys()]).toEqual(['loja'])
  expect(JSON.parse(noDisco()).endpoints).toMatchObject([{ credencial }])
})

test('sem o chaveiro, só a mudança que traz uma senha nova é recusada', () => {
  vi.spyOn(cofre, 'selar').mockReturnValue(null)
  expect(incluir()).toContain('cofre de senhas')
  expect(noDisco()).not.toContain('sigilo novo')
  expect(incluir({})).toBeNull()
})

test('o chaveiro trancado é perguntado uma vez só, o gestor é avisado, e as conexões voltam quando ele abre', async () => {
  incluir()
  vi.resetModules()
  const [{ catalogo }, { cofreDisponivel }, notificacoes] = await Promise.all([
    import('./catalogo'),
    import('#main/plataforma/cofre'),
    import('#main/tela/notificacoes'),
  ])
  const avisar = vi.spyOn(notificacoes, 'notify').mockReturnValue(() => {})
  const perguntar = vi.spyOn(Entry.prototype, 'getPassword').mockImplementation(() => {
    throw new Error('unlock prompt was dismissed')
  })
  const valendo = () => [...catalogo().bancos.keys(), ...catalogo().endpoints.keys()]
  expect(valendo()).toEqual([])
  await setImmediate()
  expect([valendo(), perguntar.mock.calls.length]).toEqual([[], 1])
  expect(avisar).toHaveBeenCalledExactlyOnceWith(expect.any(String), expect.stringContaining('Destrave'))

  perguntar.mockRestore()
  expect([cofreDisponivel(), valendo()]).toEqual([true, ['loja', 'estoque']])
})

// A trava fica por último: ela não se desfaz.
test.each<[string, () => unknown]>([
  ['não é um JSON válido', () => comConexoes('{"segredo": sigilo}')],
  ['a lista "conexoes"', () => comConexoes({ conexoes: {} })],
  ['ficaria maior', () => comConexoes({ nota: 'x'.repeat(262_100) })],
  ['não consegui gravar no computador', () => mkdirSync(`${caminhoDoRegistro()}.tmp`)],
  ['trocando de conta', travarGravacaoDoCliente],
])('com "%s", o arquivo fica como estava', (trecho, preparar) => {
  preparar()
  const antes = noDisco()
  const falha = incluir()
  expect(falha).toContain(trecho)
  expect(falha).not.toContain('sigilo')
  expect(noDisco()).toBe(antes)
})
