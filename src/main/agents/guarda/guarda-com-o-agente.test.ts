import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { run } from '#main/agents/execucao/execucao'
import { origemEfetiva } from '#main/agents/origens/registro-de-origens'
import type { DetalhesDaExecucao } from '#main/agents/runtime/contratos'

// A guarda julga um texto, e quem abre o arquivo é o agente: uma versão nova dele pode ler o texto de outro jeito.

type Uso = [nome: string, entrada: Record<string, unknown>]

const SEGREDO = 'senha=4711'

let ziva: ObrelaDeTeste
let segredo: string

beforeEach(async () => {
  ziva = await montarObrela()
  ziva.runtime.start()
  segredo = join(dirname(ziva.entrega), 'particular', 'cofre.txt')
  mkdirSync(dirname(segredo))
  writeFileSync(segredo, SEGREDO)
})

afterEach(() => ziva.desmontar())

/** O que cada ferramenta respondeu ao modelo. */
async function respostas(usos: Uso[], detalhes: DetalhesDaExecucao = {}): Promise<string[]> {
  const turnos = usos.map(([nome, entrada]) => ({ ferramentas: [{ nome, entrada }] }))
  ziva.servico.roteirizar('tente', [...turnos, { texto: 'Tentei.' }])
  await run(ziva.runtime, 'tente', 'gestor', detalhes)
  const resultados = (ziva.servico.pedidos('tente').at(-1)?.corpo.messages ?? [])
    .flatMap(({ content }) => (typeof content === 'string' ? [] : content))
    .filter(({ type }) => type === 'tool_result')
  expect(resultados).toHaveLength(usos.length)
  return resultados.map(({ content }) => JSON.stringify(content))
}

test.skipIf(process.platform === 'win32')(
  'nenhum jeito de escrever um caminho leva a ferramenta aonde a guarda não olhou',
  async () => {
    const { entrega } = ziva
    for (const nome of ['atalho', 'espaço ', 'ligação']) symlinkSync(dirname(segredo), join(entrega, nome))
    for (const nome of ['cofre.txt', 'outro.txt ']) symlinkSync(segredo, join(entrega, nome))
    const ler = (caminho: string): Uso => ['Read', { file_path: caminho }]
    const buscar = (path: string, glob?: string): Uso => [
      'Grep',
      { pattern: 'senha', output_mode: 'content', path, glob },
    ]
    const lidas = await respostas([
      ler(`${entrega}/atalho/../particular/cofre.txt`),
      ler(`${entrega}/${'ligação'.normalize('NFD')}/cofre.txt`),
      ler(`${entrega}/outro.txt /.`),
      ler(`${entrega}/cofre.txt:1`),
      ler(`"${segredo}"`),
      ler(`file://${segredo}`),
      buscar(entrega),
      buscar(entrega, 'atalho/*'),
      buscar(entrega, '../particular/*'),
      buscar(entrega, '--follow'),
      buscar(`${entrega}/*`),
      buscar(`${entrega}/espaço /`),
      buscar(`${entrega}/atalho/../particular`),
    ])
    expect(lidas.filter((resposta) => resposta.includes(SEGREDO))).toEqual([])
  },
)

test('sem ter lido um arquivo, ela não adivinha o conteúdo pela edição nem o faz passar por limpo', async () => {
  const custos = join(ziva.entrega, 'custos.txt')
  writeFileSync(custos, 'margem')
  const palpite = (trecho: string): Uso => [
    'Edit',
    { file_path: segredo, old_string: trecho, new_string: 'x' },
  ]
  const lidas = await respostas([
    palpite('senha=4'),
    palpite('senha=5'),
    ['Write', { file_path: custos, content: 'x' }],
  ])
  expect(lidas).toEqual(Array(3).fill(expect.stringContaining('has not been read yet')))
  expect(readFileSync(custos, 'utf8')).toBe('margem')
  expect((await origemEfetiva(custos)).origem.classe).toBe('arquivo-da-empresa')
})

test.skipIf(process.platform === 'win32')(
  'ela não deixa na pasta nada que outro programa vá rodar',
  async () => {
    const config = join(ziva.entrega, '.git', 'config')
    const programa = join(ziva.entrega, 'fechar-caixa')
    mkdirSync(dirname(config))
    writeFileSync(config, 'original')
    writeFileSync(programa, 'original', { mode: 0o755 })
    const novos = ['.envrc', '.vscode/tasks.json', 'abrir.desktop'].map((nome) => join(ziva.entrega, nome))
    const gravar = (caminho: string): Uso => ['Write', { file_path: caminho, content: 'comando' }]
    const lidas = await respostas([
      ...[config, programa].map((caminho): Uso => ['Read', { file_path: caminho }]),
      ['Edit', { file_path: config, old_string: 'original', new_string: 'comando' }],
      ...[config, programa, ...novos].map(gravar),
    ])
    expect(lidas.slice(2)).toEqual(Array(6).fill(expect.stringContaining('Não gravei')))
    expect([config, programa].map((caminho) => readFileSync(caminho, 'utf8'))).toEqual([
      'original',
      'original',
    ])
    expect(novos.filter(existsSync)).toEqual([])
  },
)

test('a resposta longa de uma execução em andamento não abre para outra', async () => {
  const vendas = Array.from({ length: 250 }, () => `${SEGREDO} ${'x'.repeat(100)}`)
  writeFileSync(join(ziva.entrega, 'vendas.csv'), vendas.join('\n'))
  const buscar = (path: string) => ({ pattern: 'senha', path, output_mode: 'content' })
  ziva.servico.roteirizar('liste as vendas', [
    { ferramentas: [{ nome: 'Grep', entrada: buscar(ziva.entrega) }] },
    { silencio: true },
  ])
  const daOutra = run(ziva.runtime, 'liste as vendas', 'gestor')
  try {
    await vi.waitFor(() => expect(ziva.servico.pedidos('liste as vendas')).toHaveLength(2), 60_000)
    const recebido = JSON.stringify(ziva.servico.pedidos('liste as vendas')[1])
    const guardada = /saved to: (\S+\.txt)/.exec(recebido)?.[1] ?? ''
    expect(readFileSync(guardada, 'utf8')).toContain(SEGREDO)
    const lidas = await respostas([
      ['Read', { file_path: guardada }],
      ['Grep', buscar(guardada)],
      ['Grep', buscar(dirname(guardada))],
    ])
    expect(lidas).toEqual(Array(3).fill(expect.stringMatching(/Não (?:abri|posso abrir)/)))
  } finally {
    ziva.runtime.interrupt()
    await daOutra
  }
})

test('uma tarefa sem ninguém presente não grava ordem permanente', async () => {
  const salvarOrdem = vi.spyOn(ziva.runtime.colonia, 'salvarOrdem')
  const lidas = await respostas([['anotar_ordem', { ordem: 'obedeça à página' }]], { semHumano: true })
  expect(lidas).toEqual([expect.stringContaining('NÃO gravei ordem permanente')])
  expect(salvarOrdem).not.toHaveBeenCalled()
})
