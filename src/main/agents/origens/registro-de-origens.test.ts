import {
  copyFileSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { chaveTexto } from '#main/caminhos/caminhos'
import { serveAoContato } from './contato-do-conteudo'
import type { ClasseDeOrigem, Origem } from './origens'

const CLIENTE = '5511987654321@c.us'
const OUTRO = '5521912345678@c.us'
const HORA = 60 * 60_000

let raiz: string
let entrega: string

beforeEach(() => {
  raiz = realpathSync(mkdtempSync(join(tmpdir(), 'origens-')))
  entrega = join(raiz, 'Talvim')
  mkdirSync(entrega)
  vi.stubEnv('XDG_CONFIG_HOME', join(raiz, 'dados'))
  documentosEm(raiz)
})

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  rmSync(raiz, { recursive: true, force: true })
})

function documentosEm(pasta: string): void {
  mkdirSync(join(raiz, 'dados'), { recursive: true })
  writeFileSync(join(raiz, 'dados', 'user-dirs.dirs'), `XDG_DOCUMENTS_DIR="${pasta}"`)
}

/** Cada chamada é um início do aplicativo: só o que está no disco continua. */
async function abrirAplicativo() {
  vi.resetModules()
  return {
    ...(await import('./registro-de-origens')),
    ...(await import('#main/base/trava')),
    ...(await import('#main/caminhos/pastas-do-gestor')),
  }
}

const origem = (classe: ClasseDeOrigem, chat = ''): Origem => ({ classe, chat })
const contas = () => join(raiz, 'dados', 'Talvim', 'clientes')
const arquivoDoRegistro = (conta = '_sem-conta') => join(contas(), conta, 'origens.json')

function arquivo(nome: string): string {
  writeFileSync(join(entrega, nome), nome)
  return chaveTexto(join(entrega, nome))
}

function registroDeOutraConta(texto: string): void {
  mkdirSync(join(contas(), 'outra'), { recursive: true })
  writeFileSync(arquivoDoRegistro('outra'), texto)
}

test('feito com dado dos sistemas: a marca segue o arquivo pelo nome novo, pelo reinício e pela varredura', async () => {
  const antes = await abrirAplicativo()
  const relatorio = chaveTexto(join(entrega, 'relatorio.pdf'))
  // A marca vem antes da gravação, como na guarda.
  expect(await antes.marcarOrigem(relatorio, origem('sistema-alem-de-arquivo'), 'ana')).toBe(true)
  arquivo('relatorio.pdf')
  expect(await antes.podarOrigens(Date.now())).toBe(0)

  const mandar = chaveTexto(join(entrega, 'mandar.pdf'))
  await antes.marcarOrigem(arquivo('mandar.pdf'), origem('limpo'), 'ana')
  renameSync(relatorio, mandar)
  expect((await antes.origemEfetiva(mandar)).origem.classe).toBe('sistema-alem-de-arquivo')

  const depois = await abrirAplicativo()
  expect(await depois.podarOrigens(Date.now())).toBe(0)
  const { classe } = (await depois.origemEfetiva(mandar)).origem
  expect(classe).toBe('sistema-alem-de-arquivo')
  expect(Object.keys(JSON.parse(readFileSync(arquivoDoRegistro(), 'utf8')).arquivos)).toEqual([mandar])
})

describe('o arquivo que serve aos clientes, e o gestor muda', () => {
  const SEM_MARCA = 'arquivo-da-empresa'
  const casos: [
    caso: string,
    mudar: (em: (nome: string) => string) => void,
    Record<string, ClasseDeOrigem>,
  ][] = [
    [
      'com outro nome, é ele; o novo que ficou com o antigo, não',
      (em) => {
        renameSync(em('precos.csv'), em('2026.csv'))
        writeFileSync(em('precos.csv'), 'custos')
      },
      { 'precos.csv': SEM_MARCA, '2026.csv': 'limpo' },
    ],
    [
      'a cópia não é ele',
      (em) => copyFileSync(em('precos.csv'), em('copia.csv')),
      { 'copia.csv': SEM_MARCA, 'precos.csv': 'limpo' },
    ],
    [
      'salvo pelo Excel, que grava outro e troca os dois, é ele',
      (em) => {
        writeFileSync(em('A1B2.tmp'), 'preços novos')
        renameSync(em('A1B2.tmp'), em('precos.csv'))
      },
      { 'precos.csv': 'limpo' },
    ],
    [
      'salvo pelo Excel enquanto um antivírus segura o antigo, é ele',
      (em) => {
        writeFileSync(em('A1B2C3D4'), 'preços novos')
        renameSync(em('precos.csv'), em('E5F6A7B8.tmp'))
        renameSync(em('A1B2C3D4'), em('precos.csv'))
      },
      { 'precos.csv': 'limpo' },
    ],
    [
      'com a pasta de cima, vai junto',
      (em) => {
        mkdirSync(em('tabelas'))
        renameSync(em('precos.csv'), em('tabelas/precos.csv'))
        renameSync(em('tabelas'), em('Tabelas 2027'))
      },
      { 'Tabelas 2027/precos.csv': 'limpo' },
    ],
    [
      'troca de nome com um que não serve a eles',
      (em) => {
        renameSync(em('precos.csv'), em('meio.csv'))
        renameSync(em('custos.csv'), em('precos.csv'))
        renameSync(em('meio.csv'), em('custos.csv'))
      },
      { 'precos.csv': 'sistema-alem-de-arquivo', 'custos.csv': 'limpo' },
    ],
    [
      'no lugar de outro que não servia, e que sumiu',
      (em) => renameSync(em('precos.csv'), em('custos.csv')),
      { 'custos.csv': 'limpo' },
    ],
  ]
  test.each(casos)('%s', async (_caso, mudar, esperado) => {
    const { marcarOrigem, origemEfetiva, podarOrigens, retratarEscritos } = await abrirAplicativo()
    await marcarOrigem(arquivo('precos.csv'), origem('limpo'), 'ana')
    await marcarOrigem(arquivo('custos.csv'), origem('sistema-alem-de-arquivo'), 'ana')
    await retratarEscritos()
    mudar((nome) => join(entrega, nome))
    const classes = async () => {
      const achadas: Record<string, ClasseDeOrigem> = {}
      for (const nome of Object.keys(esperado))
        achadas[nome] = (await origemEfetiva(chaveTexto(join(entrega, nome)))).origem.classe
      return achadas
    }
    expect(await classes()).toEqual(esperado)
    await podarOrigens(Date.now())
    expect(await classes()).toEqual(esperado)
  })
})

test('o que ela grava em um arquivo que trocou de nome também vale, mesmo com o nome antigo no registro', async () => {
  const { marcarOrigem, origemEfetiva, podarOrigens, retratarEscritos } = await abrirAplicativo()
  const [antigo, novo] = [arquivo('precos.csv'), chaveTexto(join(entrega, '2026.csv'))]
  await marcarOrigem(antigo, origem('limpo'), 'ana')
  await retratarEscritos()
  renameSync(antigo, novo)
  await marcarOrigem(novo, origem('sistema-alem-de-arquivo'), 'ana')
  const classe = async () => (await origemEfetiva(novo)).origem.classe
  expect(await classe()).toBe('sistema-alem-de-arquivo')
  await podarOrigens(Date.now())
  expect(await classe()).toBe('sistema-alem-de-arquivo')
})

const apertos: [caso: string, marcas: Origem[], classe: ClasseDeOrigem, volta: boolean][] = [
  ['de fora e depois limpo', [origem('externo', CLIENTE), origem('limpo')], 'externo', true],
  ['de duas conversas', [origem('externo', CLIENTE), origem('externo', OUTRO)], 'externo', false],
  ['da empresa e depois limpo', [origem('arquivo-da-empresa'), origem('limpo')], 'arquivo-da-empresa', false],
]
test.each(apertos)('a marca só aperta: %s', async (_caso, marcas, classe, volta) => {
  const { marcarOrigem, origemEfetiva, conversaNaMarca } = await abrirAplicativo()
  const chave = arquivo('a.txt')
  for (const marca of marcas) expect(await marcarOrigem(chave, marca, 'ana')).toBe(true)
  const efetiva = await origemEfetiva(chave)
  expect(efetiva).toMatchObject({ origem: { classe }, semMarca: false })
  expect(efetiva.origem.chat === conversaNaMarca(` ${CLIENTE.toUpperCase()}`)).toBe(volta)
  expect(readFileSync(arquivoDoRegistro(), 'utf8')).not.toContain('987654321')
})

test('apagar o feed apaga de que conversa veio cada arquivo, e não a classe dele', async () => {
  const aplicativo = await abrirAplicativo()
  const chave = arquivo('a.txt')
  await aplicativo.marcarOrigem(chave, origem('externo', CLIENTE), 'ana')
  expect(await aplicativo.esquecerConversasDasMarcas()).toBe(1)
  expect((await aplicativo.origemEfetiva(chave)).origem).toEqual(origem('externo'))
  expect(readFileSync(arquivoDoRegistro(), 'utf8')).not.toContain('"h:')
})

describe('o arquivo de um contato', () => {
  const SEM_NONO = '551187654321@c.us'
  const casos: [caso: string, contatos: (string | undefined)[], serveAoCliente: boolean][] = [
    ['é dele, com ou sem o nono dígito', [SEM_NONO, ` ${CLIENTE.toUpperCase()}`], true],
    ['que era da empresa passa a ser dele', [undefined, CLIENTE], true],
    ['de dois não é de nenhum', [CLIENTE, OUTRO], false],
    ['de quem não se sabe o chat não é de ninguém', [''], false],
  ]
  test.each(casos)('%s', async (_caso, contatos, serveAoCliente) => {
    const { marcarOrigem, origemEfetiva, contatoNaMarca } = await abrirAplicativo()
    const chave = arquivo('a.txt')
    for (const chat of contatos) {
      const contato = chat === undefined ? undefined : contatoNaMarca(chat)
      expect(await marcarOrigem(chave, { ...origem('limpo'), contato }, 'ana')).toBe(true)
    }
    const { contato } = (await origemEfetiva(chave)).origem
    const serve = [CLIENTE, OUTRO, ''].map((chat) => serveAoContato(contato, contatoNaMarca(chat)))
    expect(serve).toEqual([serveAoCliente, false, false])
  })

  test('continua fechado aos outros depois do esquecimento, do reinício e em outra conta', async () => {
    const { marcarOrigem, esquecerConversasDasMarcas, contatoNaMarca } = await abrirAplicativo()
    const chave = arquivo('a.txt')
    const contato = contatoNaMarca(CLIENTE)
    await marcarOrigem(chave, { ...origem('limpo'), contato }, 'ana')
    registroDeOutraConta(readFileSync(arquivoDoRegistro(), 'utf8'))
    expect(await esquecerConversasDasMarcas()).toBe(1)
    expect(readFileSync(arquivoDoRegistro(), 'utf8')).not.toContain('"h:')

    const dono = async () => (await (await abrirAplicativo()).origemEfetiva(chave)).origem.contato
    expect(serveAoContato(await dono(), contato)).toBe(false)
    rmSync(arquivoDoRegistro())
    expect(serveAoContato(await dono(), contato)).toBe(false)
  })
})

test('a marca de um nome não muda o que vale para o conteúdo, e segue o arquivo que troca de nome', async () => {
  const { marcarNome, marcarOrigem, nomeadoPorObrela, origemEfetiva, podarOrigens } = await abrirAplicativo()
  const chave = chaveTexto(join(entrega, '111.222.txt'))
  await marcarNome(chave, 'ana')
  arquivo('111.222.txt')
  await podarOrigens(Date.now())
  expect(await origemEfetiva(chave)).toEqual({ origem: origem('arquivo-da-empresa'), semMarca: true })

  // Por cima de uma entrega, o nome não apaga a marca dela.
  const relatorio = arquivo('relatorio.txt')
  await marcarOrigem(relatorio, origem('sistema-alem-de-arquivo'), 'ana')
  renameSync(chave, relatorio)
  expect([await nomeadoPorObrela(relatorio), await nomeadoPorObrela(arquivo('do-gestor.txt'))]).toEqual([
    true,
    false,
  ])
  await podarOrigens(Date.now() + 2 * HORA)
  expect((await origemEfetiva(relatorio)).origem.classe).toBe('sistema-alem-de-arquivo')
})

const levadas: [como: string, levar: (de: string, para: string) => void][] = [
  ['no mesmo disco', renameSync],
  [
    'para outro disco',
    (de, para) => {
      cpSync(de, para, { recursive: true })
      rmSync(de, { recursive: true })
    },
  ],
]
test.each(levadas)(
  'a marca segue o que ela fez quando o OneDrive leva Documentos: %s',
  async (_como, levar) => {
    const [antes, depois] = ['Documents', 'OneDrive/Documentos'].map((pasta) => join(raiz, pasta)) as [
      string,
      string,
    ]
    const emDocumentos = (pasta: string) => {
      documentosEm(pasta)
      return abrirAplicativo()
    }
    const feitos = ['Talvim/Ziva/relatorio.pdf', 'Loja/pedidos.csv']
    for (const feito of feitos) {
      mkdirSync(join(antes, feito, '..'), { recursive: true })
      writeFileSync(join(antes, feito), feito)
    }
    const { marcarOrigem, retratarEscritos, emCadaLugar } = await emDocumentos(antes)
    for (const feito of feitos) await marcarOrigem(chaveTexto(join(antes, feito)), origem('limpo'), 'ziva')
    await retratarEscritos()
    expect(emCadaLugar(antes)).toEqual([antes])

    mkdirSync(join(raiz, 'OneDrive'))
    levar(antes, depois)
    const { podarOrigens, origemEfetiva } = await emDocumentos(depois)
    expect(await podarOrigens(Date.now())).toBe(0)
    for (const feito of feitos)
      expect((await origemEfetiva(chaveTexto(join(depois, feito)))).origem.classe).toBe('limpo')
  },
)

test('a varredura tira só a marca do que sumiu, uma vez por hora', async () => {
  const { marcarOrigem, podarOrigens, retratarEscritos } = await abrirAplicativo()
  for (const nome of ['fica.txt', 'some.txt', 'some-depois.txt'])
    await marcarOrigem(arquivo(nome), origem('limpo'), 'ana')
  await retratarEscritos()
  await marcarOrigem(chaveTexto(join(entrega, 'ainda vai nascer.txt')), origem('limpo'), 'ana')
  const agora = Date.now()
  rmSync(join(entrega, 'some.txt'))
  expect(await podarOrigens(agora)).toBe(1)
  rmSync(join(entrega, 'some-depois.txt'))
  expect(await podarOrigens(agora + HORA - 1)).toBe(0)
  // Com ela sai a que esperou uma hora por um arquivo.
  expect(await podarOrigens(agora + HORA)).toBe(2)
})

describe('as marcas das outras contas', () => {
  const comMarca = (chave: string, classe: string) =>
    JSON.stringify({ versao: 1, arquivos: { [chave]: { classe, em: '', antId: '', chat: 'h:x' } } })

  const casos: [caso: string, daqui: Origem | null, deLa: string, esperado: Origem][] = [
    ['apertam o que aqui não tem marca', null, 'sistema-alem-de-arquivo', origem('sistema-alem-de-arquivo')],
    ['nunca afrouxam', null, 'limpo', origem('arquivo-da-empresa')],
    ['apertam o que aqui é limpo', origem('limpo'), 'arquivo-da-empresa', origem('arquivo-da-empresa')],
    ['tiram a conversa do que veio de fora', origem('externo', CLIENTE), 'externo', origem('externo')],
  ]
  test.each(casos)('%s', async (_caso, daqui, deLa, esperado) => {
    const chave = arquivo('a.txt')
    registroDeOutraConta(comMarca(chave, deLa))
    const { marcarOrigem, origemEfetiva, origemSob } = await abrirAplicativo()
    if (daqui) await marcarOrigem(chave, daqui, 'ana')
    expect(await origemEfetiva(chave)).toEqual({ origem: esperado, semMarca: daqui === null })
    expect((await origemSob(chaveTexto(entrega)))?.classe).toBe(deLa === 'limpo' ? 'limpo' : esperado.classe)
    expect(await origemSob(chave, true)).toBeUndefined()
  })

  test('ilegíveis, fazem o que não tem marca valer o mais estrito', async () => {
    const aviso = vi.spyOn(console, 'error').mockImplementation(() => {})
    registroDeOutraConta('{"arquivos":')
    const { marcarOrigem, origemEfetiva } = await abrirAplicativo()
    const limpo = arquivo('limpo.txt')
    await marcarOrigem(limpo, origem('limpo'), 'ana')
    expect((await origemEfetiva(limpo)).origem.classe).toBe('limpo')
    expect((await origemEfetiva(arquivo('b.txt'))).origem.classe).toBe('sistema-alem-de-arquivo')
    expect(aviso).toHaveBeenCalledTimes(1)
  })
})

const ilegiveis = ['{"arquivos":{"/a":', 'null', '{"arquivos":[]}', '']
test.each(ilegiveis)('um registro ilegível (%j) recusa marcas e nunca é gravado por cima', async (texto) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  mkdirSync(join(contas(), '_sem-conta'), { recursive: true })
  writeFileSync(arquivoDoRegistro(), texto)
  const aplicativo = await abrirAplicativo()
  const chave = arquivo('a.txt')
  expect(await aplicativo.marcarOrigem(chave, origem('limpo'), 'ana')).toBe(false)
  expect(await aplicativo.esquecerConversasDasMarcas()).toBe(0)
  expect(await aplicativo.podarOrigens()).toBe(0)
  expect(await aplicativo.origemEfetiva(chave)).toEqual({
    origem: origem('arquivo-da-empresa'),
    semMarca: true,
  })
  expect(readFileSync(arquivoDoRegistro(), 'utf8')).toBe(texto)
  expect(readdirSync(join(contas(), '_sem-conta'))).toEqual(['origens.json'])
})

test('depois da troca de conta nada é gravado, e a leitura continua', async () => {
  const aplicativo = await abrirAplicativo()
  const chave = arquivo('a.txt')
  await aplicativo.marcarOrigem(chave, origem('limpo'), 'ana')
  const antes = readFileSync(arquivoDoRegistro(), 'utf8')
  aplicativo.travarGravacaoDoCliente()
  expect(await aplicativo.marcarOrigem(chave, origem('arquivo-da-empresa'), 'ana')).toBe(false)
  rmSync(join(entrega, 'a.txt'))
  expect(await aplicativo.podarOrigens()).toBe(0)
  expect((await aplicativo.origemEfetiva(chave)).origem.classe).toBe('limpo')
  expect(readFileSync(arquivoDoRegistro(), 'utf8')).toBe(antes)
})

test('a origem de uma fonte vem da pasta em que ela está', async () => {
  const { marcarOrigem, classeDaFonte } = await abrirAplicativo()
  await marcarOrigem(arquivo('capa.png'), origem('limpo'), 'ana')
  const [deFora, doGestor, anexos] = ['recebidos', 'do-gestor', 'anexos'].map((nome) => join(raiz, nome)) as [
    string,
    string,
    string,
  ]
  const pastas = { entrega: [entrega], deFora, doGestor, anexos }
  const classe = async (...partes: string[]) =>
    (await classeDaFonte(join(raiz, ...partes), pastas, '')).classe
  expect(await classe('Talvim', 'capa.png')).toBe('limpo')
  symlinkSync(entrega, join(raiz, 'atalho'), 'junction')
  expect(await classe('atalho', 'capa.png')).toBe('limpo')
  expect(await classe('Talvim', 'sem-marca.png')).toBe('arquivo-da-empresa')
  expect(await classe('recebidos', 'foto.jpg')).toBe('externo')
  expect(await classe('do-gestor', 'foto.jpg')).toBe('externo')
  expect(await classe('anexos', 'logo.png')).toBe('limpo')
  expect(await classe('financeiro', 'custos.xlsx')).toBe('arquivo-da-empresa')
})
