import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Ant } from '#shared/obrelas'
import { iniciarServicoLocal, type ServicoLocal } from '../../../servico-local/servico'

const pastaDoServico = mkdtempSync(join(tmpdir(), 'servico-'))
let servico: ServicoLocal
let casa: string

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta: pastaDoServico })
})
afterAll(async () => {
  await servico.fechar()
  rmSync(pastaDoServico, { recursive: true, force: true })
})

beforeEach(() => {
  casa = mkdtempSync(join(tmpdir(), 'talvim-'))
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.stubEnv('TALVIM_API_URL', servico.endereco)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(casa, { recursive: true, force: true })
})

test('do cadastro à chave recusada: o que a tela fica sabendo', async () => {
  const { canais } = await abrirAplicativo()
  const dados = { nome: 'Ana', email: 'ana@exemplo.example', documento: '52998224725' }
  expect(await canais['contas:estado']()).toEqual({ ativa: false })
  const criada = await canais['contas:criarConta'](dados)
  const chave = criada.ok ? criada.chave : ''
  expect(await canais['contas:criarConta'](dados)).toEqual({
    ok: false,
    erro: 'Este e-mail já tem uma conta. Entre com a chave dela, que aparece no terminal.',
  })
  expect(await canais['contas:entrarComChave']('TALVIM-ERRADA')).toEqual({ ok: false, motivo: 'recusada' })
  expect(await canais['contas:entrar']('0123456789abcdef')).toBe(false)

  await entrar(chave)
  const dentro = await abrirAplicativo()
  expect(await dentro.canais['contas:estado']()).toEqual({ ativa: true, cliente: 'Ana' })
  rmSync(join(pastaDoServico, 'contas.json'))
  expect(await dentro.canais['contas:estado']()).toEqual({ ativa: false, erro: 'recusada' })

  vi.stubEnv('TALVIM_API_URL', 'http://127.0.0.1:9')
  const semRede = await abrirAplicativo()
  expect(await semRede.canais['contas:estado']()).toEqual({ ativa: true, cliente: 'Ana' })
  expect(await semRede.canais['contas:criarConta'](dados)).toEqual({
    ok: false,
    erro: 'Sem conexão com o Talvim. Confira a internet e tente de novo.',
  })
  expect(await semRede.canais['contas:entrarComChave'](chave)).toEqual({ ok: false, motivo: 'offline' })
})

test('apagar uma conta apaga tudo dela, e nada volta quando ela é aberta de novo', async () => {
  const raiz = join(casa, 'Talvim')
  mkdirSync(join(raiz, 'anexos'), { recursive: true })
  writeFileSync(join(raiz, 'agenda.json'), '{}')
  writeFileSync(join(raiz, 'versoes.json'), '{}')
  const { canais } = await abrirAplicativo()
  const criada = await canais['contas:criarConta']({
    nome: 'Bia',
    email: 'bia@exemplo.example',
    documento: '52998224725',
  })
  const chave = criada.ok ? criada.chave : ''
  await entrar(chave)

  const { apagarDados, configuracao } = await abrirAplicativo()
  const id = configuracao.idDaChave(chave)
  const pasta = configuracao.pastaDaConta(id)
  expect(readdirSync(pasta).sort()).toEqual(['agenda.json', 'anexos'])
  expect(apagarDados(id, id)).toEqual({ ok: false, erro: 'Saia desta conta antes de apagar os dados dela.' })
  for (const estranho of ['', '.', '..', `../clientes/${id}`, id.toUpperCase()]) {
    expect(apagarDados(estranho, null).ok, estranho).toBe(false)
  }
  expect(existsSync(pasta)).toBe(true)

  expect(apagarDados(id, null)).toEqual({ ok: true })
  expect(apagarDados(id, null)).toEqual({ ok: true })
  expect(existsSync(pasta)).toBe(false)
  expect(readdirSync(raiz).sort()).toEqual(['clientes', 'conta-ativa.json', 'versoes.json'])
  const deNovo = await abrirAplicativo()
  expect(readdirSync(deNovo.configuracao.pastaDoCliente())).toEqual([])
})

async function entrar(chave: string): Promise<void> {
  const { configuracao } = await abrirAplicativo()
  await configuracao.entrarComChave(chave)
}

/** Cada abertura é um processo novo: a conta e a trava só valem até o fim do anterior. */
async function abrirAplicativo() {
  vi.resetModules()
  const configuracao = {
    ...(await import('#main/conta/configuracao')),
    ...(await import('#main/conta/conta')),
    ...(await import('#main/base/trava')),
    ...(await import('#main/integrations/conta-no-servico')),
  }
  const { apagarDados, canaisDasContas } = await import('./contas')
  configuracao.carregarConfiguracao()
  return { configuracao, apagarDados, canais: canaisDasContas }
}

test.each<[caso: string, equipe: Partial<Ant>[], diz: string]>([
  ['ninguém contratada', [{ hired: false, status: 'pausada' }], 'contrate a sua primeira'],
  ['todas pausadas', [{ hired: true, status: 'pausada' }], 'A sua equipe está pausada'],
  [
    'uma fora do horário dela',
    [
      { hired: true, status: 'pausada' },
      { hired: true, status: 'fora-do-expediente' },
    ],
    'começa sozinha no horário',
  ],
  [
    'uma trabalhando',
    [
      { hired: true, status: 'fora-do-expediente' },
      { hired: true, status: 'trabalhando' },
    ],
    'já está trabalhando',
  ],
])('as boas-vindas, com %s', async (_caso, equipe, diz) => {
  const { comoEstaAEquipe } = await import('./contas')
  expect(comoEstaAEquipe(equipe as Ant[])).toContain(diz)
})
