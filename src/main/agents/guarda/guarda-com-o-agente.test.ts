import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { run } from '#main/agents/execucao/execucao'
import { origemEfetiva } from '#main/agents/origens/registro-de-origens'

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
async function respostas(usos: Uso[]): Promise<string[]> {
  const turnos = usos.map(([nome, entrada]) => ({ ferramentas: [{ nome, entrada }] }))
  ziva.servico.roteirizar('tente', [...turnos, { texto: 'Tentei.' }])
  await run(ziva.runtime, 'tente', 'gestor')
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
  30_000,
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
}, 30_000)
