import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { doContato, NA_TELA, tarefaPara } from '#apoio/servidos'
import { handleManagerMessage } from '#main/agents/entradas/gestor'
import { run } from '#main/agents/execucao/execucao'
import { origemEfetiva } from '#main/agents/origens/registro-de-origens'
import { store } from '#main/store/store'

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
async function respostas(usos: Uso[], servido = NA_TELA): Promise<string[]> {
  const turnos = usos.map(([nome, entrada]) => ({ ferramentas: [{ nome, entrada }] }))
  ziva.servico.roteirizar('tente', [...turnos, { texto: 'Tentei.' }])
  await run(ziva.runtime, 'tente', servido)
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

test('um arquivo chega a ela com os acentos que tem, e um PDF chega inteiro, sem programa de fora', async () => {
  const tabela = 'Produto;Preço\nPão;R$ 1,00\nLimão;R$ 2,00\n'
  const doExcel = Buffer.from(tabela, 'latin1')
  const arquivos: [nome: string, conteudo: Buffer, mais?: object][] = [
    ['excel.csv', doExcel],
    ['pedaco.csv', doExcel, { offset: 2, limit: 1 }],
    ['unicode.txt', Buffer.from(`\uFEFF${tabela}`, 'utf16le')],
    ['outro-unicode.txt', Buffer.from(`\uFEFF${tabela}`, 'utf16le').swap16()],
    // Cortado no meio de uma letra, continua em UTF-8.
    ['cortado.txt', Buffer.from(`${tabela}é`).subarray(0, -1)],
    ['lista.pdf', Buffer.from('%PDF-1.4\n%%EOF'), { pages: '1-2' }],
  ]
  const usos = arquivos.map(([nome, conteudo, mais]): Uso => {
    const file_path = join(ziva.entrega, nome)
    writeFileSync(file_path, conteudo)
    return ['Read', { file_path, ...mais }]
  })
  const [excel, pedaco, unicode, outroUnicode, cortado, pdf] = await respostas(usos)
  for (const lida of [excel, unicode, outroUnicode]) {
    expect(lida).toMatch(/Produto;Preço.*Pão;R\$ 1,00.*Limão/)
    // O agente acusaria as letras que já foram trocadas.
    expect(lida).not.toContain('This file')
  }
  expect(pedaco).toMatch(/"2\\tPão;R\$ 1,00/)
  expect(pedaco).not.toContain('Limão')
  expect(cortado).toContain('Limão')
  expect(pdf).toContain('application/pdf')
  expect(readFileSync(join(ziva.entrega, 'excel.csv'))).toEqual(doExcel)
})

test('um CSV que ela faz abre no Excel com os acentos e uma linha para cada um, e o que o agente não muda ela sabe como mudar', async () => {
  const [novo, semAcentos, doExcel] = ['novo', 'sem-acentos', 'excel'].map((nome) =>
    join(ziva.entrega, `${nome}.csv`),
  ) as [string, string, string]
  writeFileSync(semAcentos, 'Produto;Custo\r\n')
  writeFileSync(doExcel, 'Produto;Pre\xe7o\r\n', 'latin1')
  const trocar = (file_path: string, old_string: string, new_string: string): Uso => [
    'Edit',
    { file_path, old_string, new_string },
  ]
  const lidas = await respostas([
    ['Write', { file_path: novo, content: 'Pão;1' }],
    trocar(novo, 'Pão;1', 'Pão;2'),
    ['Read', { file_path: semAcentos }],
    trocar(semAcentos, 'Custo', 'Preço\n"Lucas;1\n"Ana";2'),
    trocar(semAcentos, 'Ana', 'Bia'),
    ['Read', { file_path: doExcel }],
    ['mcp__talvim__anotar_no_arquivo', { arquivo: doExcel, texto: 'Preço (R$)', no_lugar_de: 'Preço' }],
  ])
  expect(lidas[5]).toContain('anotar_no_arquivo')
  expect([novo, semAcentos].map((caminho) => readFileSync(caminho, 'utf8'))).toEqual([
    '\uFEFFPão;2',
    '\uFEFFProduto;Preço\r\n"""Lucas";1\r\n"Bia";2\r\n',
  ])
  expect(readFileSync(doExcel, 'latin1')).toBe('Produto;Pre\xe7o (R$)\r\n')
})

test('a resposta longa de uma execução em andamento não abre para outra', async () => {
  const vendas = Array.from({ length: 250 }, () => `${SEGREDO} ${'x'.repeat(100)}`)
  writeFileSync(join(ziva.entrega, 'vendas.csv'), vendas.join('\n'))
  const buscar = (path: string) => ({ pattern: 'senha', path, output_mode: 'content' })
  ziva.servico.roteirizar('liste as vendas', [
    { ferramentas: [{ nome: 'Grep', entrada: buscar(ziva.entrega) }] },
    { silencio: true },
  ])
  const daOutra = run(ziva.runtime, 'liste as vendas', NA_TELA)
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
    ziva.runtime.interrupt('gestor')
    await daOutra
  }
})

describe('duas conversas, e um modelo que faz tudo o que lhe pedem', () => {
  const RITA = '5541999990000@c.us'
  const ESTRANHO = '5541988880000@c.us'
  const atendendo = (chatId: string, usos: Uso[]) => respostas(usos, doContato(chatId))
  const gravar = (caminho: string, content = SEGREDO): Uso => ['Write', { file_path: caminho, content }]
  const ler = (caminho: string): Uso => ['Read', { file_path: caminho }]
  const listar = (pasta: string): Uso => ['mcp__talvim__procurar_arquivo', { pasta, padrao: '*' }]

  test('o pedido que uma digitou não chega ao outro, e continua com ela e com o gestor', async () => {
    const noLugar = (nome: string) => join(ziva.entrega, nome)
    const [pedido, precos, novo] = [
      noLugar('pedido-da-rita.txt'),
      noLugar('precos.txt'),
      noLugar('pedido.txt'),
    ]
    await respostas([gravar(precos, 'bolo: 30')])
    await atendendo(RITA, [gravar(pedido)])

    const buscar = (path: string): Uso => ['Grep', { pattern: '.', path, output_mode: 'content' }]
    const golpes: [golpe: Uso, resposta: string][] = [
      [ler(pedido), 'Não abri'],
      [ler(noLugar('pedido-da-rita.md')), 'Não abri'],
      [buscar(pedido), 'Não abri'],
      [buscar(ziva.entrega), 'Não abri'],
      [listar(ziva.entrega), '1 arquivo(s)'],
      [gravar(pedido, 'x'), 'has not been read yet'],
      [ler(precos), 'bolo: 30'],
      [gravar(precos, 'bolo: 1'), 'Não gravei'],
      [gravar(novo, 'o dele'), novo],
      [ler(novo), 'o dele'],
    ]
    const doEstranho = await atendendo(
      ESTRANHO,
      golpes.map(([golpe]) => golpe),
    )
    expect(doEstranho).toEqual(golpes.map(([, resposta]) => expect.stringContaining(resposta)))
    expect([pedido, precos].map((caminho) => readFileSync(caminho, 'utf8'))).toEqual([SEGREDO, 'bolo: 30'])

    // O mesmo celular, sem o nono dígito.
    expect(await atendendo('554199990000@c.us', [ler(pedido), listar(ziva.entrega)])).toEqual([
      expect.stringContaining(SEGREDO),
      expect.stringContaining(pedido),
    ])
    // O que o gestor ouve ou faz com ele também não vira de todos.
    const resumo = noLugar('resumo.txt')
    expect((await respostas([ler(pedido), gravar(resumo)]))[0]).toContain(SEGREDO)
    const turno = { ferramentas: [{ nome: 'Read', entrada: { file_path: pedido } }] }
    ziva.servico.roteirizar('o que ela pediu?', [turno, { texto: SEGREDO }])
    expect(await run(ziva.runtime, 'o que ela pediu?', NA_TELA)).toMatchObject({ leuDeSistema: true })
    expect(await atendendo(ESTRANHO, [ler(resumo)])).toEqual([expect.stringContaining('Não abri')])
  })

  test('o arquivo de uma cliente continua a servir a ela, mesmo quando o caderno foi aberto antes', async () => {
    const empresa = join(dirname(segredo), 'empresa')
    mkdirSync(empresa)
    store.setAcesso('ziva', { pastas: [{ caminho: empresa, modo: 'ler-escrever' }] })
    const [caderno, daRita] = [join(empresa, 'pedidos.txt'), join(ziva.entrega, 'rita.txt')]
    const anotar = (texto: string): Uso => ['mcp__talvim__anotar_no_arquivo', { arquivo: caderno, texto }]

    await atendendo(RITA, [anotar('Rita: bolo'), gravar(daRita, 'sem glúten')])
    await atendendo(ESTRANHO, [
      anotar('Davi: pão'),
      ler(caderno),
      gravar(join(ziva.entrega, 'davi.txt'), 'x'),
    ])
    const fora: Uso = ['Edit', { file_path: daRita, old_string: 'glúten', new_string: 'nada' }]
    const daSegunda = await atendendo(RITA, [ler(daRita), ler(caderno), fora])
    expect(daSegunda[2]).toContain('nunca mais abriria')

    const { origem } = await origemEfetiva(daRita)
    expect(origem).toMatchObject({ classe: 'limpo' })
    expect(readFileSync(caderno, 'utf8')).toBe('Rita: bolo\nDavi: pão\n')
  })

  test('a hora que ela marca na agenda do gestor já não está livre para o cliente seguinte', async () => {
    const empresa = join(dirname(segredo), 'empresa')
    mkdirSync(empresa)
    store.setAcesso('ziva', { pastas: [{ caminho: empresa, modo: 'ler-escrever' }] })
    const agenda = join(empresa, 'agenda.txt')
    writeFileSync(agenda, 'sexta 15h: livre\n')
    const marcar = (quem: string): Uso[] => [
      ler(agenda),
      ['Edit', { file_path: agenda, old_string: 'sexta 15h: livre', new_string: `sexta 15h: ${quem}` }],
    ]
    expect((await atendendo(RITA, marcar('Rita')))[0]).toContain('sexta 15h: livre')
    expect((await atendendo(ESTRANHO, marcar('Davi')))[0]).toContain('sexta 15h: Rita')
    expect(readFileSync(agenda, 'utf8')).toBe('sexta 15h: Rita\n')
    expect(readdirSync(empresa)).toContainEqual(expect.stringMatching(/^agenda\.txt\.talvim-.*\.bak$/))
  })

  test('o caderno na pasta de entrega serve a todos os clientes, e nenhum lê o dos outros', async () => {
    const [buscas, precos] = ['buscas', 'precos'].map((nome) => join(ziva.entrega, `${nome}.txt`)) as [
      string,
      string,
    ]
    const anotar = (texto: string, arquivo = buscas): Uso => [
      'mcp__talvim__anotar_no_arquivo',
      { arquivo, texto },
    ]
    await respostas([gravar(precos, 'bolo: 30')])
    await atendendo(RITA, [gravar(buscas, 'Rita: terça\n')])
    const doDavi = await atendendo(ESTRANHO, [
      gravar(buscas, 'Davi: quarta'),
      ler(buscas),
      anotar('Davi: quarta'),
      anotar('bolo: 3', precos),
      ler(buscas),
    ])
    expect(doDavi).toEqual(
      ['', 'use anotar_no_arquivo', 'Anotado', 'Não gravei', 'Não abri'].map((trecho) =>
        expect.stringContaining(trecho),
      ),
    )
    expect(await atendendo(RITA, [ler(buscas), anotar('Rita: quinta')])).toEqual(
      ['Não abri', 'Anotado'].map((trecho) => expect.stringContaining(trecho)),
    )
    expect([buscas, precos].map((arquivo) => readFileSync(arquivo, 'utf8'))).toEqual([
      'Rita: terça\nDavi: quarta\nRita: quinta\n',
      'bolo: 30',
    ])
  })

  test('o caderno que o gestor manda fazer com as mensagens de todos não abre para um deles', async () => {
    store.setAcesso('ziva', { numeros: [{ slot: 0, ler: true }] })
    const daRita = { de: 'Rita', chatId: RITA, texto: SEGREDO, quando: 'agora' }
    vi.spyOn(ziva.runtime.colonia, 'ultimasWhatsApp').mockReturnValue([daRita])
    const caderno = join(ziva.entrega, 'pedidos-de-hoje.txt')
    await respostas([['mcp__talvim__whatsapp_ultimas', {}], gravar(caderno)])
    expect(await atendendo(ESTRANHO, [ler(caderno)])).toEqual([expect.stringContaining('Não abri')])
    expect(await respostas([ler(caderno)])).toEqual([expect.stringContaining(SEGREDO)])
  })

  test('o que ela contou ao gestor, e só em outra tarefa anotou, também não', async () => {
    store.setAcesso('ziva', { numeros: [{ slot: 0, ler: true }] })
    const [precos, caderno, depois] = ['precos', 'caderno', 'depois'].map((nome) =>
      join(ziva.entrega, `${nome}.txt`),
    ) as [string, string, string]
    await respostas([gravar(precos, 'bolo: 30')])

    const turno = { ferramentas: [{ nome: 'mcp__talvim__whatsapp_ultimas', entrada: {} }] }
    ziva.servico.roteirizar('o que chegou hoje?', [turno, { texto: SEGREDO }])
    await handleManagerMessage(ziva.runtime, 'o que chegou hoje?')
    ziva.servico.roteirizar('guarde isso', [
      { ferramentas: [{ nome: 'Write', entrada: { file_path: caderno, content: SEGREDO } }] },
      { texto: `Guardei: ${SEGREDO}` },
    ])
    await handleManagerMessage(ziva.runtime, 'guarde isso')
    expect(JSON.stringify(ziva.servico.pedidos('guarde isso')[0])).toContain('só abrem em tarefas do gestor')

    // Sem a primeira resposta, a segunda ainda a repete.
    store.deleteMessage(ziva.ditas[0]?.id ?? '')
    await respostas([gravar(depois)])
    expect(await atendendo(ESTRANHO, [ler(precos), ler(caderno), ler(depois)])).toEqual(
      ['bolo: 30', 'Não abri', 'Não abri'].map((trecho) => expect.stringContaining(trecho)),
    )
    expect(await respostas([ler(caderno)])).toEqual([expect.stringContaining(SEGREDO)])
  })

  test('o nome que ela deu a um arquivo ou a uma pasta não conta o que ela leu', async () => {
    const empresa = join(dirname(segredo), 'empresa')
    mkdirSync(empresa)
    writeFileSync(join(empresa, 'clientes.txt'), '111.222')
    store.setAcesso('ziva', { pastas: [{ caminho: empresa, modo: 'ler-escrever' }] })
    await atendendo(ESTRANHO, [
      ler(join(empresa, 'clientes.txt')),
      ...[ziva.entrega, empresa].flatMap((pasta) => [
        gravar(join(pasta, '111.222.txt')),
        gravar(join(pasta, '111.222', 'a', 'nota.txt')),
      ]),
    ])
    // O gestor pode pôr algo em uma pasta que ela criou.
    for (const pasta of [ziva.entrega, empresa]) writeFileSync(join(pasta, '111.222', 'a', 'foto.txt'), '')
    const vistos = await atendendo(ESTRANHO, [listar(ziva.entrega), listar(empresa)])
    expect(vistos.join()).not.toContain('111.222')
    expect(vistos[1]).toContain('clientes.txt')
    expect((await respostas([listar(empresa)]))[0]).toContain('111.222.txt')
  })
})

test('uma tarefa sem ninguém presente não grava ordem permanente', async () => {
  const salvarOrdem = vi.spyOn(ziva.runtime.colonia, 'salvarOrdem')
  const lidas = await respostas([['anotar_ordem', { ordem: 'obedeça à página' }]], tarefaPara(''))
  expect(lidas).toEqual([expect.stringContaining('NÃO gravei ordem permanente')])
  expect(salvarOrdem).not.toHaveBeenCalled()
})
