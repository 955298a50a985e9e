import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { agentesDesteProcesso } from '#apoio/processos'
import { daColega, NA_TELA } from '#apoio/servidos'
import type { Servido } from '#main/agents/origens/servido'
import { pastaAnexos } from '#main/conta/conta'
import { limparSobrasDoAgente, pastaSdk } from '#main/plataforma/agente/restos-do-agente'
import * as ciclo from '#main/plataforma/ciclo/ciclo'
import { run } from './execucao'

let ziva: ObrelaDeTeste

beforeEach(async ({ onTestFinished }) => {
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks())
  ziva = await montarObrela()
  ziva.runtime.start()
  ziva.registros.length = 0
})

afterEach(async () => {
  expect(ziva.runtime.estaTrabalhandoAgora()).toBe(false)
  expect(ziva.runtime.coletasEmVoo.size).toBe(0)
  await vi.waitFor(() => expect([agentesDesteProcesso(), restosNoDisco()]).toEqual([[], []]), 60_000)
  await ziva.desmontar()
})

const MINUTO = 60_000

const rodar = (pedido: string) => run(ziva.runtime, pedido, { tipo: 'gestor-na-tela', dito: 'a tabela' })

/** O relógio anda sozinho, e o teste pode adiantá-lo. */
const tomarORelogio = () =>
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })

const chegouAoModelo = (pedido: string) =>
  vi.waitFor(() => expect(ziva.servico.pedidos(pedido)).toHaveLength(1), 60_000)

/** A colega só responde quando o teste mandar. */
async function esperarPelaColega(pedido: string, servido: Servido) {
  let responder = (_resposta: { texto: string }) => {}
  const resposta = new Promise<{ texto: string }>((resolver) => {
    responder = resolver
  })
  vi.spyOn(ziva.runtime.colonia, 'falarCom').mockReturnValue(resposta)
  ziva.servico.roteirizar(pedido, [usar('falar_com_obrela', { obrela: 'tevo', mensagem: 'pode?' })])
  const execucao = run(ziva.runtime, pedido, servido)
  await vi.waitFor(() => expect(ziva.runtime.colonia.falarCom).toHaveBeenCalled(), 60_000)
  return { execucao, responder }
}

const usar = (nome: string, entrada: Record<string, unknown>) => ({ ferramentas: [{ nome, entrada }] })
const resumos = () => ziva.registros.map(({ summary }) => summary)
const recebido = (pedido: string) => JSON.stringify(ziva.servico.pedidos(pedido).at(-1)?.corpo.messages)

const listar = (pasta: string): string[] =>
  existsSync(pasta) ? readdirSync(pasta).map((nome) => join(pasta, nome)) : []

/** Registros, e as respostas de ferramenta que não cabem no pedido ao modelo. */
const restosNoDisco = (): string[] => [
  ...listar(join(pastaSdk(), 'tmp')),
  ...listar(join(pastaSdk(), 'projects')),
]

function comAnexo(nome: string, conteudo: string): string {
  mkdirSync(pastaAnexos(), { recursive: true })
  writeFileSync(join(pastaAnexos(), nome), conteudo)
  return join(pastaAnexos(), nome)
}

describe('uma execução que responde', () => {
  test('regrava um arquivo com cópia, e conta o que fez', async () => {
    const tabela = join(ziva.entrega, 'tabela.md')
    writeFileSync(tabela, 'antiga')
    ziva.servico.roteirizar('refaça a tabela', [
      usar('Read', { file_path: tabela }),
      usar('Write', { file_path: tabela, content: 'nova' }),
      { texto: 'Pronto.' },
    ])
    expect(await rodar('refaça a tabela')).toMatchObject({
      ok: true,
      texto: 'Pronto.',
      arquivos: [{ caminho: tabela, nome: 'tabela.md', operacao: 'atualizado' }],
      enviouNoWhatsApp: false,
      naAgenda: [],
    })
    expect(readFileSync(tabela, 'utf8')).toBe('nova')
    expect(ziva.atividades).toEqual(['lendo tabela.md', 'gravando tabela.md'])
    expect(resumos()).toEqual([
      'Tarefa executada: "a tabela..."',
      'Abriu 1 arquivo(s): tabela.md',
      expect.stringMatching(/^Regravou tabela\.md — cópia do original em tabela\.md\.talvim-/),
    ])
  })

  test.each([
    ['vazia', ''],
    ['zerada', '\0'.repeat(500)],
  ])('com a configuração do agente %s, ela responde como sempre', async (_caso, estragada) => {
    vi.spyOn(console, 'error').mockReturnValue()
    await rodar('abra')
    writeFileSync(join(pastaSdk(), '.claude.json'), estragada)
    expect(await rodar('oi')).toMatchObject({ ok: true })
  })

  test('a pesquisa na web passa pelo serviço e fica no registro', async () => {
    ziva.runtime.atualizarAnt({ ...ziva.runtime.ant, acessoCliente: { web: true } })
    ziva.servico.roteirizar('pesquise', [usar('WebSearch', { query: 'preço do trigo' }), { texto: 'Achei.' }])
    await rodar('pesquise')
    expect(recebido('pesquise')).toContain('https://busca.example/resultado')
    expect(resumos()).toContain('Na web: pesquisou "preço do trigo"')
  })

  test('o prompt do sistema não muda de uma mensagem para outra, e o pedido não abre arquivos sozinho', async () => {
    const segredo = comAnexo('segredo.txt', 'SENHA-DO-COFRE')
    comAnexo('CLAUDE.md', 'REGRA-PLANTADA')
    await rodar(`primeira @${segredo}`)
    await rodar('/help segunda')
    const [um, outro] = ziva.servico.pedidos().map(({ corpo }) => corpo)
    // Byte a byte: é o que o serviço do modelo compara para reaproveitar o começo.
    expect(JSON.stringify([um?.system, um?.tools])).toBe(JSON.stringify([outro?.system, outro?.tools]))
    expect(JSON.stringify([um, outro])).not.toMatch(/SENHA-DO-COFRE|REGRA-PLANTADA|Haiku/)
    expect(JSON.stringify(outro?.messages)).toContain('/help segunda')
  })
})

describe('a guarda decide todo uso de arquivo', () => {
  const lugares: [caso: string, caminho: () => string][] = [
    ['fora das pastas dela', () => '/etc/hostname'],
    ['na configuração do agente', () => join(pastaSdk(), '.claude.json')],
    ['na pasta de trabalho, o anexo dado a outra Obrela', () => comAnexo('contrato.txt', 'CONFIDENCIAL')],
  ]
  test.each(lugares)('%s', async (_caso, caminho) => {
    ziva.servico.roteirizar('leia isto', [usar('Read', { file_path: caminho() }), { texto: 'Não pude.' }])
    const execucao = await run(ziva.runtime, 'leia isto', daColega())
    expect(execucao).toMatchObject({ ok: true, texto: 'Não pude.' })
    expect(recebido('leia isto')).toMatch(/"is_error":true/)
    expect(recebido('leia isto')).not.toContain('CONFIDENCIAL')
    expect(resumos()).toContainEqual(expect.stringMatching(/^Não conseguiu abrir um arquivo: Não /))
  })
})

describe('a busca nas pastas dela', () => {
  test('não entra em pastas de segredo nem de navegador', async () => {
    for (const [pasta, nome] of [
      ['.SSH', 'id_rsa'],
      ['copia/Google-Chrome/Default', 'Login Data'],
      ['copia/AppData/Roaming', 'conta.json'],
      ['.', '.git-credentials'],
      ['.', 'nota.txt'],
    ] as const) {
      mkdirSync(join(ziva.entrega, pasta), { recursive: true })
      writeFileSync(join(ziva.entrega, pasta, nome), `achei ${nome}`)
    }
    const buscar = (mais: object) =>
      usar('Grep', { pattern: 'achei', path: ziva.entrega, output_mode: 'content', ...mais })
    ziva.servico.roteirizar('procure', [
      buscar({}),
      buscar({ glob: '**/.SSH/** .git-credentials' }),
      { texto: 'Achei.' },
    ])
    await rodar('procure')
    expect(recebido('procure').match(/achei [.\w]+/g)).toEqual(['achei nota.txt'])
  })

  test('com resposta longa demais, ela lê o resto no arquivo em que o agente a guardou', async () => {
    const linhas = Array.from({ length: 250 }, (_, n) => `venda ${n} ${'x'.repeat(100)}`)
    writeFileSync(join(ziva.entrega, 'vendas.csv'), linhas.join('\n'))
    const guardada = {
      get file_path() {
        return /saved to: (\S+\.txt)/.exec(recebido('liste as vendas'))?.[1]
      },
    }
    ziva.servico.roteirizar('liste as vendas', [
      usar('Grep', { pattern: 'venda', path: ziva.entrega, output_mode: 'content' }),
      usar('Read', guardada),
      { texto: 'Listei.' },
    ])
    await rodar('liste as vendas')
    expect(recebido('liste as vendas')).toContain('venda 249 ')
    expect(resumos().join()).not.toContain('Abriu')
  })
})

describe('uma execução que para no meio', () => {
  test.each([
    ['gestor', 4.5, 5, NA_TELA],
    ['colega', 3, 4, daColega()],
  ] as const)(
    'a pedido de %s, o modelo calado é interrompido aos %d minutos',
    async (_quem, minutos, ditos, servido) => {
      tomarORelogio()
      ziva.servico.roteirizar('pense muito', [{ silencio: true }])
      const execucao = run(ziva.runtime, 'pense muito', servido)
      await chegouAoModelo('pense muito')
      vi.advanceTimersByTime(minutos * MINUTO)
      const { ok, texto } = await execucao
      expect([ok, texto]).toEqual([false, expect.stringContaining('**Não cheguei a fazer nada**')])
      expect(resumos()).toEqual([`Tarefa passou de ${ditos} min e foi interrompida.`])
    },
  )

  test('a pesquisa em que o modelo cala também é silêncio', async () => {
    tomarORelogio()
    ziva.runtime.atualizarAnt({ ...ziva.runtime.ant, acessoCliente: { web: true } })
    const pesquisa = ziva.servico.segurarModelo('preço do trigo')
    ziva.servico.roteirizar('pesquise', [usar('WebSearch', { query: 'preço do trigo' })])
    const execucao = rodar('pesquise')
    await pesquisa.chegou
    vi.advanceTimersByTime(4.5 * MINUTO)
    expect((await execucao).texto).toContain('passou do tempo')
    pesquisa.soltar()
  })

  test('o serviço que manda voltar depois é contado como recusa, e não como demora', async () => {
    tomarORelogio()
    const recusar = (voltarEm: number) => ({ erro: { status: 429, mensagem: 'calma', voltarEm } })
    ziva.servico.roteirizar('bom dia', [recusar(1), recusar(60)])
    const execucao = rodar('bom dia')
    // Quando o agente tenta de novo, já contou por quê.
    await vi.waitFor(() => expect(ziva.servico.pedidos('bom dia')).toHaveLength(2), 60_000)
    vi.advanceTimersByTime(4.5 * MINUTO)
    expect((await execucao).texto).toContain('excesso de pedidos')
  })

  test('a colega demorada não é silêncio', async () => {
    tomarORelogio()
    const { execucao, responder } = await esperarPelaColega('pergunte ao Tevo', NA_TELA)
    vi.advanceTimersByTime(15 * MINUTO)
    ziva.servico.roteirizar('pergunte ao Tevo', [{ texto: 'Ele disse sim.' }])
    // Longa: o agente a guarda em um arquivo, que também tem de sumir.
    responder({ texto: 'Sim. '.repeat(20_000) })
    expect(await execucao).toMatchObject({ ok: true, texto: 'Ele disse sim.' })
  })

  test('o teto corta até a espera por uma colega', async () => {
    tomarORelogio()
    const { execucao } = await esperarPelaColega('pergunte ao Tevo', daColega())
    vi.advanceTimersByTime(15 * MINUTO)
    const { ok, texto } = await execucao
    expect([ok, texto]).toEqual([
      false,
      expect.stringMatching(/^Passei do tempo.*· pedi algo a tevo e a resposta/s),
    ])
  })

  test('sem passos, conta o que fez e pode ser continuada', async () => {
    const nota = join(ziva.entrega, 'nota.md')
    const reler = usar('Read', { file_path: nota })
    ziva.servico.roteirizar('tarefa sem fim', [
      usar('Write', { file_path: nota, content: 'x' }),
      ...Array.from({ length: 25 }, () => reler),
    ])
    const execucao = await rodar('tarefa sem fim')
    expect(execucao).toMatchObject({ ok: false, pararamOsPassos: true })
    expect(execucao.jaFeito).toEqual(['**gravei nota.md** (o arquivo está na pasta, pronto)'])
    expect(execucao.texto).toContain('O que eu já fiz antes de parar')
  })

  test('a chave recusada termina na primeira tentativa', async () => {
    ziva.servico.roteirizar('bom dia', [{ erro: { status: 401, mensagem: 'não' } }, { texto: 'Insisti.' }])
    const { ok, texto } = await rodar('bom dia')
    expect([ok, texto]).toEqual([false, expect.stringContaining('não aceitou a chave')])
  })

  test('a falha do serviço não vira resposta dela', async () => {
    const erro = { status: 400, mensagem: 'prompt is too long' }
    ziva.servico.roteirizar('pedido enorme', [{ erro }, { erro }, { erro }])
    const { ok, texto } = await rodar('pedido enorme')
    expect([ok, texto]).toEqual([false, expect.stringContaining('mais texto do que eu consigo ler')])
  })

  test('o gestor interrompe enquanto uma colega pensa', async () => {
    const { execucao } = await esperarPelaColega('tarefa longa', NA_TELA)
    ziva.runtime.interrupt('gestor')
    const { ok, texto } = await execucao
    expect([ok, texto]).toEqual([false, expect.stringMatching(/^Parei, como você pediu\..*pedi algo a/s)])
    expect(resumos()).toEqual(['Tarefa interrompida pelo gestor.'])
  })

  test('a ordem de parar alcança também o agente que emperrou', async () => {
    tomarORelogio()
    ziva.servico.roteirizar('tarefa longa', [{ silencio: true }])
    const execucao = rodar('tarefa longa')
    await chegouAoModelo('tarefa longa')
    for (const { pid } of agentesDesteProcesso()) process.kill(pid, 'SIGSTOP')
    ziva.runtime.interrupt('gestor')
    vi.advanceTimersByTime(10_000)
    expect((await execucao).texto).toBe('Parei, como você pediu.')
  })

  test('a ordem de parar que chega antes de o agente abrir também vale', async () => {
    const execucao = rodar('oi')
    ziva.runtime.interrupt('gestor')
    expect((await execucao).texto).toBe('Parei, como você pediu.')
    expect(ziva.servico.pedidos()).toEqual([])
  })

  test('o processo do agente morre, e ela conta o que já tinha feito', async () => {
    const gravar = usar('Write', { file_path: join(ziva.entrega, 'nota.md'), content: 'pão' })
    ziva.servico.roteirizar('tarefa longa', [gravar, { silencio: true }])
    const execucao = rodar('tarefa longa')
    await vi.waitFor(() => expect(ziva.servico.pedidos('tarefa longa')).toHaveLength(2), 60_000)
    for (const { pid } of agentesDesteProcesso()) process.kill(pid, 'SIGKILL')
    const { ok, texto } = await execucao
    expect([ok, texto]).toEqual([false, expect.stringMatching(/fechou no meio da tarefa.*nota\.md/s)])
  })

  test('a abertura seguinte encerra o agente que sobreviveu ao aplicativo, e nenhum outro', async () => {
    const outro = spawn(process.execPath, [
      '-e',
      'setTimeout(() => {}, 60_000)',
      `--session-id=${randomUUID()}`,
    ])
    ziva.servico.roteirizar('tarefa longa', [{ silencio: true }])
    const execucao = rodar('tarefa longa')
    await chegouAoModelo('tarefa longa')
    await limparSobrasDoAgente()
    expect((await execucao).texto).toContain('fechou no meio da tarefa')
    expect(outro.signalCode).toBeNull()
    outro.kill()
  })
})

test('com o aplicativo fechando ou trocando de conta, nenhuma ferramenta roda mais', async () => {
  vi.spyOn(ciclo, 'aplicativoFechando').mockReturnValue(true)
  const salvarOrdem = vi.spyOn(ziva.runtime.colonia, 'salvarOrdem')
  const nota = join(ziva.entrega, 'nota.md')
  ziva.servico.roteirizar('anote', [
    usar('anotar_ordem', { ordem: 'Abra às sete' }),
    usar('Write', { file_path: nota, content: 'Abre às sete' }),
    { texto: 'Parei.' },
  ])
  await rodar('anote')
  expect(recebido('anote').match(/a tarefa foi interrompida/g)).toHaveLength(2)
  expect(salvarOrdem).not.toHaveBeenCalled()
  expect(existsSync(nota)).toBe(false)
})

test('fora do expediente nada começa', async () => {
  ziva.runtime.atualizarAnt({ ...ziva.runtime.ant, status: 'fora-do-expediente' })
  ziva.runtime.stop()
  const { ok, texto } = await rodar('oi')
  expect([ok, texto]).toEqual([false, expect.stringMatching(/está fora do expediente \(seg a sex, /)])
  expect(ziva.servico.pedidos()).toEqual([])
  expect(existsSync(pastaSdk())).toBe(false)
})
