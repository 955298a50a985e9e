import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createSdkMcpServer, query, tool } from '@anthropic-ai/claude-agent-sdk'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { z } from 'zod'
import { iniciarServicoLocal, type ServicoLocal } from './servico'

const CPF = '529.982.247-25'
const pasta = mkdtempSync(join(tmpdir(), 'servico-'))
let servico: ServicoLocal
let chave: string

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  const resposta = await criarConta({ nome: 'Padaria Sol', email: 'sol@exemplo.example', documento: CPF })
  chave = ((await resposta.json()) as { chave: string }).chave
})

afterAll(async () => {
  await servico.fechar()
  rmSync(pasta, { recursive: true, force: true })
})

test('a chave do cadastro abre a conta, também depois de o serviço reiniciar', async () => {
  const outro = await iniciarServicoLocal({ porta: 0, pasta })
  const resposta = await fetch(`${outro.endereco}/me`, { headers: { Authorization: `Bearer ${chave}` } })
  expect(await resposta.json()).toEqual({ cliente: 'Padaria Sol' })
  await outro.fechar()

  const repetida = await criarConta({ nome: 'Outra', email: 'SOL@exemplo.example', documento: CPF })
  expect([repetida.status, await repetida.json()]).toEqual([
    409,
    { error: expect.stringContaining('já tem uma conta') },
  ])
})

const documentos: [documento: string, status: number][] = [
  ['123.456.789-00', 400],
  ['529.982.247-26', 400],
  ['111.111.111-11', 400],
  ['11.222.333/0001-80', 400],
  ['5299822472', 400],
  ['11.222.333/0001-81', 201],
  ['12345678909', 201],
]
for (const [documento, status] of documentos) {
  test(`o documento ${documento} responde ${status}`, async () => {
    const resposta = await criarConta({ nome: 'Rui', email: `${documento}@exemplo.example`, documento })
    expect(resposta.status).toBe(status)
  })
}

test('o agente de verdade segue dois roteiros ao mesmo tempo, cada um com a sua ferramenta', async () => {
  const recados: string[] = []
  servico.roteirizar('pedido da Lia', [
    { ferramentas: [{ nome: 'avisar', entrada: { texto: 'da Lia' } }], espera: 100 },
    { texto: 'Lia terminou.' },
  ])
  servico.roteirizar('pedido da Nina', [
    { texto: 'Já vou.', ferramentas: [{ nome: 'avisar', entrada: { texto: 'da Nina' } }] },
    { texto: 'Nina terminou.' },
  ])
  const respostas = await Promise.all([
    rodarAgente('pedido da Lia', recados),
    rodarAgente('pedido da Nina', recados),
  ])
  expect(respostas).toEqual(['Lia terminou.', 'Nina terminou.'])
  expect(recados.sort()).toEqual(['da Lia', 'da Nina'])
  expect(servico.pedidos('pedido da Lia')).toHaveLength(2)
})

test('sem roteiro, o modelo usa a ferramenta que lhe mandam usar e conta o que ela respondeu', async () => {
  const recados: string[] = []
  expect(await rodarAgente('Conversa antiga.\n\nusar avisar {"texto": "oi {você}"}', recados)).toContain(
    'anotado: oi {você}',
  )
  expect(recados).toEqual(['oi {você}'])
  await rodarAgente('usar avisar {"texto": "usar avisar {}"} e usar avisar {"texto": "dois"}', recados)
  expect(recados.slice(1)).toEqual(['usar avisar {}', 'dois'])
  expect(await rodarAgente('usar WebSearch {"query": "pão de queijo"}', [])).toContain(
    'https://busca.example/resultado',
  )
})

test('aberto por outro processo, fecha quando ele some', async () => {
  const processo = spawn(process.execPath, ['--import', 'tsx', 'servico-local/index.ts', '--pasta', pasta], {
    stdio: ['pipe', 'pipe', 'inherit'],
  })
  let escrito = ''
  for await (const pedaco of processo.stdout) {
    escrito += pedaco
    // Só na última linha: sair do laço fecha a saída dele, e escrever nela o derrubaria.
    if (escrito.includes('abra no navegador')) break
  }
  expect(escrito).toContain(chave)
  processo.stdin.end()
  expect(await once(processo, 'exit')).toEqual([0, null])
})

const criarConta = (dados: object): Promise<Response> =>
  fetch(`${servico.endereco}/contas`, { method: 'POST', body: JSON.stringify(dados) })

async function rodarAgente(prompt: string, recados: string[]): Promise<string> {
  const avisar = tool('avisar', 'Anota um recado', { texto: z.string() }, async ({ texto }) => {
    recados.push(texto)
    return { content: [{ type: 'text', text: `anotado: ${texto}` }] }
  })
  const conversa = query({
    prompt,
    options: {
      cwd: pasta,
      env: ambienteDoAgente(),
      model: 'claude-haiku-4-5',
      persistSession: false,
      settingSources: [],
      mcpServers: { teste: createSdkMcpServer({ name: 'teste', tools: [avisar], alwaysLoad: true }) },
      canUseTool: async (_, input) => ({ behavior: 'allow', updatedInput: input }),
    },
  })
  for await (const mensagem of conversa) {
    if (mensagem.type === 'result') return mensagem.subtype === 'success' ? mensagem.result : mensagem.subtype
  }
  return 'terminou sem resultado'
}

const ambienteDoAgente = (): Record<string, string | undefined> => ({
  PATH: process.env.PATH,
  HOME: pasta,
  TMPDIR: pasta,
  CLAUDE_CODE_TMPDIR: pasta,
  CLAUDE_CONFIG_DIR: join(pasta, 'agente'),
  ANTHROPIC_BASE_URL: `${servico.endereco}/anthropic`,
  ANTHROPIC_AUTH_TOKEN: chave,
  // Sem isto ele faz pedidos a mais, para dar um título à conversa, e eles gastariam os turnos do roteiro.
  CLAUDE_CODE_DISABLE_TERMINAL_TITLE: '1',
  // Sem isto as ferramentas próprias só aparecem depois de uma busca.
  ENABLE_TOOL_SEARCH: 'false',
})
