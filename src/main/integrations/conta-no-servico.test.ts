import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { iniciarServicoLocal, type ServicoLocal } from '../../../servico-local/servico'

const pastaDoServico = mkdtempSync(join(tmpdir(), 'servico-'))
let servico: ServicoLocal
let ana: string
let bruno: string
let casa: string
let raiz: string

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta: pastaDoServico })
  ana = servico.criarConta('Ana')
  bruno = servico.criarConta('Bruno')
})

afterAll(async () => {
  await servico.fechar()
  rmSync(pastaDoServico, { recursive: true, force: true })
})

beforeEach(() => {
  casa = mkdtempSync(join(tmpdir(), 'talvim-'))
  raiz = join(casa, 'Talvim')
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.stubEnv('TALVIM_API_URL', `${servico.endereco}//`)
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(casa, { recursive: true, force: true })
})

test('cada conta tem a sua pasta, e quem volta acha tudo como deixou', async () => {
  const fora = await abrirAplicativo()
  expect(fora.pastaDoCliente()).toBe(join(raiz, 'clientes', '_sem-conta'))
  expect(fora.cabecalhosApi()).toEqual({})
  expect(await fora.entrarComChave(`  ${ana.toLowerCase()} `)).toEqual({
    ok: true,
    dados: { cliente: 'Ana' },
  })
  expect(fora.gravacaoDoClienteTravada()).toBe(true)

  const daAna = await abrirAplicativo()
  expect(daAna.cabecalhosApi()).toEqual({ Authorization: `Bearer ${ana}` })
  expect(daAna.acessoAoModelo()).toEqual({
    ANTHROPIC_BASE_URL: `${servico.endereco}/anthropic`,
    ANTHROPIC_AUTH_TOKEN: ana,
  })
  expect(Object.values(process.env)).not.toContain(ana)
  const arquivo = daAna.arquivoDoCliente('tarefas.json')
  writeFileSync(arquivo, 'da Ana')
  daAna.entrarComContaLembrada(bruno)

  const doBruno = await abrirAplicativo()
  expect(existsSync(doBruno.arquivoDoCliente('tarefas.json'))).toBe(false)
  expect(doBruno.getClienteSalvo()).toBe('')
  expect(doBruno.sairDaConta()).toBe(true)
  expect(doBruno.acessoAoModelo()).not.toHaveProperty('ANTHROPIC_AUTH_TOKEN')
  expect(existsSync(join(raiz, 'conta-ativa.json'))).toBe(false)

  const deNovo = await abrirAplicativo()
  expect([deNovo.chaveAtiva(), deNovo.getClienteSalvo()]).toEqual([null, 'Sua colônia'])
  await deNovo.entrarComChave(ana)
  expect(readFileSync(arquivo, 'utf8')).toBe('da Ana')
  expect(statSync(join(raiz, 'conta-ativa.json')).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(raiz, 'clientes')).join()).not.toMatch(/TALVIM/i)
})

test('uma entrada que não dá certo não muda nada', async () => {
  const aplicativo = await abrirAplicativo()
  for (const chave of ['', '   ', 'TALVIM-ERRADA', 'com\nquebra', 'emoji 🐜']) {
    expect(await aplicativo.entrarComChave(chave), chave).toEqual({ ok: false, motivo: 'recusada' })
  }
  vi.stubEnv('TALVIM_API_URL', 'http://127.0.0.1:9')
  const semRede = await abrirAplicativo()
  expect(await semRede.entrarComChave(ana)).toEqual({ ok: false, motivo: 'offline' })
  expect([semRede.chaveAtiva(), semRede.gravacaoDoClienteTravada()]).toEqual([null, false])
  expect(existsSync(join(raiz, 'conta-ativa.json'))).toBe(false)
})

test('sem conseguir gravar a troca, a conta aberta continua aberta e gravando', async () => {
  const aplicativo = await abrirAplicativo()
  // Uma pasta no lugar do arquivo: nem trocar nem apagar dá certo.
  mkdirSync(join(raiz, 'conta-ativa.json', 'dentro'), { recursive: true })
  await expect(aplicativo.entrarComChave(ana)).rejects.toThrow('Não troquei de conta')
  const encerrarTrabalhos = vi.fn()
  expect(aplicativo.sairDaConta(encerrarTrabalhos)).toBe(false)
  expect(encerrarTrabalhos).not.toHaveBeenCalled()
  expect([aplicativo.chaveAtiva(), aplicativo.gravacaoDoClienteTravada()]).toEqual([null, false])
})

test('a primeira conta leva uma cópia dos dados antigos da raiz; a segunda, nada', async () => {
  mkdirSync(join(raiz, 'anexos', 'março'), { recursive: true })
  writeFileSync(join(raiz, 'anexos', 'março', 'orçamento.txt'), 'R$ 10')
  writeFileSync(join(raiz, 'talvim-state.json'), '\uFEFF{"velho":1}')
  writeFileSync(join(raiz, 'versoes.json'), '{}')
  await (await abrirAplicativo()).entrarComChave(ana)

  const daAna = await abrirAplicativo()
  const pasta = daAna.pastaDoCliente()
  expect(readdirSync(pasta).sort()).toEqual(['anexos', 'talvim-state.json'])
  expect(readFileSync(join(pasta, 'anexos', 'março', 'orçamento.txt'), 'utf8')).toBe('R$ 10')
  expect(readFileSync(join(pasta, 'talvim-state.json'), 'utf8')).toBe('\uFEFF{"velho":1}')
  expect(existsSync(join(raiz, 'talvim-state.json'))).toBe(true)

  writeFileSync(join(pasta, 'talvim-state.json'), 'novo')
  await abrirAplicativo()
  expect(readFileSync(join(pasta, 'talvim-state.json'), 'utf8')).toBe('novo')

  // Sumido o arquivo, vale a cópia de segurança da conta, e não o estado antigo da raiz.
  renameSync(join(pasta, 'talvim-state.json'), join(pasta, 'talvim-state.json.bak'))
  await abrirAplicativo()
  expect(readdirSync(pasta).sort()).toEqual(['anexos', 'talvim-state.json.bak'])

  daAna.entrarComContaLembrada(bruno)
  expect(readdirSync((await abrirAplicativo()).pastaDoCliente())).toEqual([])
})

test('uma cópia cortada no meio é refeita na abertura seguinte', async () => {
  mkdirSync(join(raiz, 'recebidos'), { recursive: true })
  writeFileSync(join(raiz, 'recebidos', 'inteiro.txt'), 'inteiro')
  const aplicativo = await abrirAplicativo()
  const sobra = join(aplicativo.pastaDaConta(aplicativo.idDaChave(ana)), 'recebidos.copiando')
  mkdirSync(sobra, { recursive: true })
  writeFileSync(join(sobra, 'pela-metade.txt'), '')
  await aplicativo.entrarComChave(ana)
  expect(readdirSync(aplicativo.pastaRecebidos())).toEqual(['inteiro.txt'])
  expect(existsSync(sobra)).toBe(false)
})

test('com o dono da raiz ilegível ninguém leva os dados antigos', async () => {
  mkdirSync(join(raiz, 'clientes'), { recursive: true })
  writeFileSync(join(raiz, 'clientes', 'dono-da-raiz.json'), '{"id":')
  writeFileSync(join(raiz, 'agenda.json'), '{}')
  const aplicativo = await abrirAplicativo()
  await aplicativo.entrarComChave(ana)
  expect(readdirSync(aplicativo.pastaDoCliente())).toEqual([])
})

/** Cada abertura é um processo novo: a conta e a trava só valem até o fim do anterior. */
async function abrirAplicativo() {
  vi.resetModules()
  const configuracao = await import('#main/conta/configuracao')
  configuracao.carregarConfiguracao()
  return {
    ...configuracao,
    ...(await import('#main/conta/conta')),
    ...(await import('./conta-no-servico')),
    ...(await import('./servico')),
    ...(await import('#main/base/trava')),
  }
}
