import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { mkdir, readFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { linhaDeBanco, linhaDePlanilha } from '#apoio/conexoes'
import { caminhosDoWindows } from '#main/plataforma/caminhos/caminhos-do-windows'
import { abrirStore, store } from '#main/store/store'
import { deveRodar } from '#main/tarefas/horario'
import { listarTarefas } from '#main/tarefas/tarefas'
import { diaLocal } from '#shared/dias'
import { destinoDoItem, lugaresDaqui, tamanhoDaMudanca } from './bagagem'
import { apagarTemporarios } from './chegadas'
import { exportar } from './exportar'
import { importar } from './importar'
import { abrirPacote, escreverPacote } from './pacote'
import { estaPelaMetade } from './pela-metade'

// A trava de verdade não se solta mais; aqui cada teste é um processo novo, e sem chaveiro.
const trava = vi.hoisted(() => ({ travada: false }))
vi.mock('#main/base/trava', () => ({
  gravacaoDoClienteTravada: () => trava.travada,
  travarGravacaoDoCliente: () => Object.assign(trava, { travada: true }),
}))
vi.mock('#main/plataforma/cofre', async (original) => ({
  ...(await original<object>()),
  selar: () => null,
  abrirSelo: () => null,
}))
// Quem roda os testes pode ser o dono do sistema, a quem nenhum arquivo é negado.
vi.mock('node:fs/promises', { spy: true })

const computador = computadorDeTeste()
afterAll(computador.apagar)
const { conta, dados, registros, anexos, entregas } = lugaresDaqui()
const PACOTE = join(computador.raiz, 'pendrive', 'mudanca.talvim')
const SENHA = '12345678'
const ESTADO = 'talvim-state.json'

beforeEach(() => {
  store?.travarGravacao()
  for (const pasta of [dados, entregas, dirname(PACOTE)]) rmSync(pasta, { recursive: true, force: true })
  for (const nivel of ['warn', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  trava.travada = false
  abrirStore().gravarAgora()
})

function por(caminho: string, conteudo: unknown = 'daqui'): string {
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, typeof conteudo === 'string' ? conteudo : JSON.stringify(conteudo))
  return caminho
}

const lerDaConta = (nome: string) => JSON.parse(readFileSync(join(conta, nome), 'utf8'))

const tudoNoDisco = () =>
  readdirSync(computador.raiz, { recursive: true, withFileTypes: true })
    .filter((achado) => achado.isFile() && achado.parentPath !== dirname(PACOTE))
    .map(({ parentPath, name }) => relative(computador.raiz, join(parentPath, name)))
    .sort()

async function restaurar(arquivos: Record<string, unknown>, senha = SENHA) {
  const itens = Object.entries(arquivos).map(([caminho, valor]) => ({
    caminho,
    conteudo: Buffer.from(typeof valor === 'string' ? valor : JSON.stringify(valor)),
  }))
  mkdirSync(dirname(PACOTE), { recursive: true })
  await escreverPacote(PACOTE, SENHA, { arquivos: itens.length, itens })
  return importar(PACOTE, senha)
}

async function noPacote(): Promise<Record<string, string>> {
  const pacote = await abrirPacote(PACOTE, SENHA)
  if (!pacote.ok) throw new Error(pacote.motivo)
  return Object.fromEntries(pacote.itens.map(({ caminho, conteudo }) => [caminho, conteudo.toString()]))
}

const marcas = (arquivos: Record<string, string>) => ({
  arquivos: Object.fromEntries(Object.entries(arquivos).map(([chave, classe]) => [chave, { classe }])),
})

const recusa = (trecho: string) => ({ ok: false, mensagem: expect.stringContaining(trecho) })

test('leva o que o gestor montou, com a última mudança, e deixa o que é deste computador', async () => {
  for (const nome of ['receitas.json', 'tarefas.json', 'cofre.json', 'agenda.json', 'navegacao/p/Cookies'])
    por(join(conta, nome))
  por(join(dados, 'versoes.json'))
  por(join(anexos, '1-foto.png'))
  por(join(entregas, 'Lia', 'março', 'preços.csv'))
  symlinkSync(conta, join(entregas, 'atalho'))
  symlinkSync(join(conta, 'cofre.json'), join(entregas, 'atalho.json'))
  store.setInstrucoes('ziva', 'Acabei de escrever')

  const salva = await exportar(PACOTE, SENHA)
  const levados = await noPacote()
  expect(Object.keys(levados)).toEqual([
    ESTADO,
    'receitas.json',
    'versoes.json',
    'tarefas.json',
    'anexos/1-foto.png',
    'entregas/Lia/março/preços.csv',
  ])
  expect(levados[ESTADO]).toContain('Acabei de escrever')
  expect(salva).toMatchObject({
    ...(await tamanhoDaMudanca()),
    mensagem: 'Mudança salva: 6 arquivos (0,1 MB).',
  })
})

test('a recusa diz o motivo, e o pacote de ontem continua inteiro', async () => {
  por(PACOTE, 'o de ontem')
  const video = por(join(entregas, 'Lia', 'video.mp4'))
  expect(await exportar(PACOTE, '1234567')).toEqual(recusa('pelo menos 8 caracteres'))
  expect(await exportar(join(PACOTE, 'dentro.talvim'), SENHA)).toEqual(recusa('Confira o espaço em disco'))

  vi.mocked(readFile).mockResolvedValueOnce('{}').mockRejectedValueOnce(new Error('EBUSY'))
  expect(await exportar(PACOTE, SENHA)).toEqual(recusa(`não consegui ler ${video}.`))

  truncateSync(video, 151 * 2 ** 20)
  vi.mocked(readFile).mockClear()
  expect(await exportar(PACOTE, SENHA)).toEqual(recusa('tem 151 MB em arquivos e o limite é 150 MB'))
  expect(readFile).not.toHaveBeenCalled()

  mkdirSync(join(conta, `${ESTADO}.tmp`))
  expect(await exportar(PACOTE, SENHA)).toEqual(recusa('as últimas conversas ainda não estão no disco'))
  // Senão a nova tentativa desta gravação cairia no meio de outro teste.
  rmSync(join(conta, `${ESTADO}.tmp`), { recursive: true })
  store.gravarAgora()
  expect([readdirSync(dirname(PACOTE)), readFileSync(PACOTE, 'utf8')]).toEqual([
    ['mudanca.talvim'],
    'o de ontem',
  ])
})

test('os anos de relatórios não disputam o limite com os arquivos, e a recusa culpa quem não coube', async () => {
  const mes = por(join(registros, '2023-01.jsonl.gz'))
  const foto = por(join(anexos, '1-foto.png'))
  const video = por(join(entregas, 'Lia', 'video.mp4'))
  const comMegas = (doMes: number, daFoto: number, doVideo: number) => {
    for (const [arquivo, megas] of [
      [mes, doMes],
      [foto, daFoto],
      [video, doVideo],
    ] as const)
      truncateSync(arquivo, megas * 2 ** 20)
    return exportar(PACOTE, SENHA)
  }
  expect(await comMegas(251, 0, 0)).toEqual(recusa('os relatórios da sua equipe têm 251 MB'))
  expect(await comMegas(100, 100, 60)).toEqual(recusa('apague mensagens antigas com anexos'))
  expect(await comMegas(100, 0, 60)).toMatchObject({ ok: true })

  for (const pasta of [registros, entregas]) rmSync(pasta, { recursive: true })
  expect(await importar(PACOTE, SENHA)).toMatchObject({ ok: true, incompleta: false })
  expect([mes, video].map((arquivo) => statSync(arquivo).size / 2 ** 20)).toEqual([100, 60])
})

test('sem chaveiro, o gestor fica sabendo das senhas que não foram e das que não ficaram', async () => {
  const comSegredo = (segredo: unknown) => ({ conexoes: [linhaDeBanco({ credencial: { segredo } })] })
  por(join(conta, 'integracoes.json'), comSegredo({ selado: 'c2Vsbw==' }))
  expect(await exportar(PACOTE, SENHA)).toMatchObject({
    incompleta: true,
    mensagem: expect.stringContaining('Nem todas as senhas'),
  })

  const restaurada = await restaurar({ 'integracoes.json': comSegredo('jabuticaba') })
  expect(restaurada).toMatchObject({ incompleta: true, mensagem: expect.stringContaining('sem as senhas') })
  expect(lerDaConta('integracoes.json')).toEqual(comSegredo(''))
})

test('nem a memória deste processo nem uma cópia antiga voltam por cima do que chegou', async () => {
  const deLa = { ants: [{ id: 'lia', name: 'Lia', instrucoes: 'de lá' }] }
  por(join(conta, `${ESTADO}.tmp`), store.state)
  por(join(conta, `${ESTADO}.bak`), store.state)
  chmodSync(por(join(entregas, 'particular.txt')), 0o600)
  store.setInstrucoes('ziva', 'daqui')

  const arquivos = {
    [ESTADO]: deLa,
    'gestor-token.json': '',
    'versoes.json': '',
    'entregas/particular.txt': '',
  }
  expect(await restaurar(arquivos)).toEqual({
    ok: true,
    arquivos: 4,
    reiniciar: true,
    incompleta: false,
    mensagem: '4 arquivos restaurados. O Talvim precisa reiniciar para carregar tudo.',
  })
  store.gravarAgora()
  expect(lerDaConta(ESTADO)).toEqual(deLa)
  expect(readdirSync(conta)).toEqual(['gestor-token.json', ESTADO])
  expect(existsSync(join(dados, 'versoes.json'))).toBe(true)
  for (const particular of [join(conta, 'gestor-token.json'), join(entregas, 'particular.txt')])
    expect(statSync(particular).mode & 0o777).toBe(0o600)
})

test('o que apontava para as pastas do outro computador passa a apontar para as daqui', async () => {
  const [casa, deFora] = ['C:\\Users\\Talvim', 'D:\\Empresa\\anexos\\logo.png']
  const entrega = `${casa}\\Documents\\Talvim\\Lia\\Preços.csv`
  const mensagem = (caminho: string, anexo: string) => ({
    text: `Salvei em "${entrega}"`,
    arquivos: [{ caminho }],
    anexos: [anexo, deFora],
  })
  await restaurar({
    [ESTADO]: mensagem(entrega, `${casa}\\AppData\\Roaming\\Talvim\\clientes\\0a\\anexos\\1-foto.png`),
    'integracoes.json': { conexoes: [linhaDePlanilha({ arquivo: '/home/rosa/Talvim/Lia/Preços.csv' })] },
    'anexos/1-foto.png': '',
    'entregas/Lia/Preços.csv': '',
  })
  const daqui = join(entregas, 'Lia', 'Preços.csv')
  expect(lerDaConta(ESTADO)).toEqual(mensagem(daqui, join(anexos, '1-foto.png')))
  expect(lerDaConta('integracoes.json').conexoes[0].arquivo).toBe(daqui)
})

test('uma entrega nunca chega mais livre do que era, nem herda a marca branda da que ela cobriu', async () => {
  const [caixa, cardapio, outra] = ['Caixa.pdf', 'Cardápio.pdf', 'Outra.pdf'].map((nome) =>
    join(entregas, nome),
  )
  por(join(conta, 'origens.json'), marcas({ [`${caixa}`]: 'limpo', [`${outra}`]: 'limpo' }))
  await restaurar({
    'origens.json': marcas({
      'c:\\rosa\\talvim\\caixa.pdf': 'sistema-alem-de-arquivo',
      'c:\\rosa\\talvim\\cardápio.pdf': 'limpo',
    }),
    'entregas/Caixa.pdf': '',
    'entregas/Cardápio.pdf': '',
  })
  await restaurar({ 'entregas/Outra.pdf': '' })
  expect(lerDaConta('origens.json')).toMatchObject(
    marcas({
      [`${caixa}`]: 'sistema-alem-de-arquivo',
      [`${cardapio}`]: 'limpo',
      [`${outra}`]: 'arquivo-da-empresa',
    }),
  )
})

test('o que um contato contou continua só dele no outro computador', async () => {
  const marca = { classe: 'limpo', contato: 'h:rita' }
  await restaurar({
    'origens.json': { arquivos: { '/rosa/Talvim/Pedido.txt': marca } },
    'entregas/Pedido.txt': '',
  })
  expect(lerDaConta('origens.json').arquivos).toMatchObject({ [join(entregas, 'Pedido.txt')]: marca })
})

test('a marca branda que chega não solta o que é de outro arquivo', async () => {
  const [custos, copiado, caixa] = ['Custos.txt', 'Copiado.txt', 'Caixa.txt']
  por(join(entregas, custos), 'daqui')
  por(join(entregas, copiado), 'de la')
  await restaurar({
    'origens.json': marcas({
      [`/rosa/Talvim/${custos}`]: 'limpo',
      [`/rosa/Talvim/${copiado}`]: 'limpo',
      [`/rosa/Talvim/${caixa}`]: 'sistema-alem-de-arquivo',
      [`/pasta-antiga/Talvim/${caixa}`]: 'limpo',
    }),
    ...Object.fromEntries([custos, copiado, caixa].map((nome) => [`entregas/${nome}`, 'de la'])),
  })
  expect(lerDaConta('origens.json')).toMatchObject(
    marcas({
      // Uma queda antes da troca deixaria o daqui com a marca do outro.
      [join(entregas, custos)]: 'arquivo-da-empresa',
      [join(entregas, copiado)]: 'limpo',
      [join(entregas, caixa)]: 'sistema-alem-de-arquivo',
    }),
  )
})

test('se o disco recusa as marcas, as entregas esperam a próxima tentativa', async () => {
  por(join(conta, 'origens.json', 'ocupado'))
  const restaurada = await restaurar({
    'origens.json': marcas({ '/rosa/Talvim/Caixa.pdf': 'sistema-alem-de-arquivo' }),
    'anexos/a': '',
    'entregas/Caixa.pdf': '',
  })
  expect(restaurada.mensagem).toMatch(/^1 arquivo restaurado.*\(origens\.json, entregas\/Caixa\.pdf\)/s)
  expect(existsSync(join(entregas, 'Caixa.pdf'))).toBe(false)
})

test('a tarefa cuja hora já passou espera o dia seguinte, e a que ainda vem roda hoje', async () => {
  const agora = new Date()
  const amanha = new Date(agora.getTime() + 24 * 3_600_000)
  const tarefa = { pedido: 'Lembre a Ana.', dias: [0, 1, 2, 3, 4, 5, 6], ativa: true, criadaEm: 'lá' }
  await restaurar({
    'tarefas.json': {
      tarefas: [
        { ...tarefa, id: 'ja-passou', hora: '00:00' },
        { ...tarefa, id: 'ainda-vem', hora: '23:59' },
      ],
    },
  })
  const rodariam = (dia: Date) =>
    listarTarefas().filter((uma) => deveRodar(uma, new Date(dia.setHours(23, 59))) !== 'nao')
  expect(rodariam(agora).map(({ id }) => id)).toEqual(['ainda-vem'])
  expect(rodariam(amanha).map(({ id }) => id)).toEqual(['ja-passou', 'ainda-vem'])
})

test('um pacote hostil só grava o que é de uma mudança, e nunca por um atalho', async () => {
  const alheio = por(join(computador.raiz, 'alheia', 'contrato.txt'))
  mkdirSync(entregas)
  symlinkSync(dirname(alheio), join(entregas, 'atalho'))
  symlinkSync(alheio, join(entregas, 'contrato.txt'))
  const antes = tudoNoDisco()

  const hostis = ['../a', 'entregas/../a', 'anexos/../../a', '/a', 'entregas', `${ESTADO}.tmp`, 'navegacao/a']
  const nomes = [...hostis, 'entregas/atalho/nova/a', 'entregas/a\0', 'entregas/contrato.txt']
  const { mensagem } = await restaurar(Object.fromEntries(nomes.map((nome) => [nome, 'de lá'])))
  expect(mensagem).toMatch(/^1 arquivo restaurado.*gravar 2 arquivos.*de fora 7 arquivos/s)
  expect(tudoNoDisco().filter((arquivo) => !antes.includes(arquivo))).toEqual([
    expect.stringContaining('pela-metade'),
    'documentos/Talvim/contrato.txt',
  ])
  expect([readdirSync(dirname(alheio)), readFileSync(alheio, 'utf8')]).toEqual([['contrato.txt'], 'daqui'])
})

test('o registro que sai do estado durante a mudança vai no pacote', async () => {
  const at = '2026-02-10T12:00:00.000Z'
  store.appendLog({ id: '1', antId: 'ziva', at, kind: 'erro', sobre: 'ninguem', summary: 'Não abriu.' })
  const { mkdir: criar } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  vi.mocked(mkdir).mockImplementation(async (pasta, opcoes) => {
    // Já se sabe o que vai, e ainda não se leu nada.
    if (pasta === dirname(PACOTE)) {
      await store.arquivarRegistros()
      store.gravarAgora()
    }
    return criar(pasta, opcoes)
  })
  expect(await exportar(PACOTE, SENHA)).toMatchObject({ ok: true })
  vi.mocked(mkdir).mockReset()
  await importar(PACOTE, SENHA)
  trava.travada = false
  expect((await abrirStore().lerRelatorio('ziva', diaLocal(new Date(at)))).logs).toHaveLength(1)
})

test('os registros antigos vão, e na chegada os da equipe substituída saem', async () => {
  const noDisco = () => readdirSync(registros).sort()
  for (const nome of [
    '2026-01.jsonl.gz',
    '2026-02.jsonl',
    '2026-01.jsonl.gz.9.ilegivel',
    '2026-02.jsonl.tmp',
  ])
    por(join(registros, nome), 'daqui\n')
  await exportar(PACOTE, SENHA)
  const levados = Object.keys(await noPacote()).filter((nome) => nome.startsWith('registros/'))
  expect(levados.sort()).toEqual(['registros/2026-01.jsonl.gz', 'registros/2026-02.jsonl.gz'])

  // Sem o estado, a equipe ainda é a daqui.
  await restaurar({ 'anexos/a': '' })
  expect(noDisco()).toHaveLength(3)
  const fevereiro = {
    'registros/2026-02.jsonl': 'de lá',
    'registros/../a': '',
    'registros/a/2026-02.jsonl': '',
  }
  await restaurar({ [ESTADO]: {}, ...fevereiro })
  expect([noDisco(), readFileSync(join(registros, '2026-02.jsonl'), 'utf8')]).toEqual([
    ['2026-02.jsonl'],
    'de lá',
  ])
  // O pacote de uma versão sem estes arquivos traz tudo no estado.
  await restaurar({ [ESTADO]: {} })
  expect(noDisco()).toEqual([])
})

test('o estado que não se deixa gravar é dito primeiro, e não entra na conta', async () => {
  rmSync(join(conta, ESTADO))
  por(join(conta, ESTADO, 'ocupado'))
  const mes = por(join(registros, '2026-01.jsonl'))
  const vindos = { [ESTADO]: {}, 'receitas.json': {}, 'anexos/a': '', 'registros/2026-01.jsonl': 'de lá' }
  expect(await restaurar(vindos)).toMatchObject({
    arquivos: 2,
    incompleta: true,
    mensagem: expect.stringMatching(/^A equipe.*NÃO foram restauradas.*\(talvim-state\.json/s),
  })
  expect([estaPelaMetade(conta), readFileSync(mes, 'utf8')]).toEqual([true, 'daqui'])
})

test('a abertura tira o que uma restauração interrompida deixou pela metade', async () => {
  const antes = [por(join(entregas, 'Lia', 'a.pdf')), por(join(anexos, 'b.pdf'))]
  for (const arquivo of [...antes, join(conta, ESTADO)]) por(join(dirname(arquivo), '.talvim-restaurando-7'))
  await apagarTemporarios(lugaresDaqui())
  expect(tudoNoDisco().filter((arquivo) => arquivo.includes('restaurando'))).toEqual([])
  expect(antes.every((arquivo) => existsSync(arquivo))).toBe(true)
})

test('quando nada é gravado, nada muda e o aplicativo continua salvando', async () => {
  por(join(entregas, 'Lia'))
  const antes = tudoNoDisco()
  expect(await restaurar({ [ESTADO]: {} }, 'outra senha')).toEqual(recusa('Senha incorreta'))
  expect(await restaurar({ 'entregas/Lia/a': '', '../a': '' })).toEqual(recusa('nenhum arquivo'))
  expect([tudoNoDisco(), store.gravacaoTravada()]).toEqual([antes, false])
})

test.each([
  ['entregas/Lia/Março (1).pdf', 'C:\\Talvim\\Lia\\Março (1).pdf'],
  ...['..\\a', 'D:/a', 'a.pdf:oculto', 'Lia/NUL.txt', '.. /a', 'a.exe.', 'quanto?'].map((nome) => [
    `entregas/${nome}`,
    undefined,
  ]),
  ['INTEGRACOES.JSON', undefined],
])('no Windows, %s vai para %s', (caminho = '', noDisco) => {
  const lugares = {
    conta: 'C:\\conta',
    dados: 'C:\\',
    registros: 'C:\\registros',
    anexos: 'C:\\anexos',
    entregas: 'C:\\Talvim',
  }
  expect(destinoDoItem(caminho, lugares, caminhosDoWindows)?.noDisco).toBe(noDisco)
})
