import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import iconv from 'iconv-lite'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import { montarKit } from '#apoio/kit'
import { doContato, NA_TELA } from '#apoio/servidos'
import { oQuePrende } from '#main/agents/origens/ferrolho'
import { lerSeparadoPorTexto } from '#main/conexoes/planilhas/csv'

/** O que o Excel tem aberto: os outros leem e copiam, e ninguém grava nem troca. */
const noExcel = vi.hoisted(() => new Set<unknown>())
/** O que um programa não divide com ninguém: nem se lê. */
const soDele = vi.hoisted(() => new Set<unknown>())
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  const seLivre = async <T>(arquivo: unknown, fazer: () => Promise<T>, presos = noExcel) => {
    if (presos.has(arquivo)) throw Object.assign(new Error('EBUSY'), { code: 'EBUSY' })
    return fazer()
  }
  return {
    ...fs,
    open: (...com: Parameters<typeof fs.open>) => seLivre(com[0], () => fs.open(...com)),
    rename: (...com: Parameters<typeof fs.rename>) => seLivre(com[1], () => fs.rename(...com)),
    readFile: (...com: Parameters<typeof fs.readFile>) => seLivre(com[0], () => fs.readFile(...com), soDele),
  }
})

const RITA = doContato('5541999990000@c.us')
const DAVI = doContato('5541988880000@c.us')

let empresa: string
let caderno: string

beforeEach(() => {
  const raiz = realpathSync(mkdtempSync(join(tmpdir(), 'caderno-')))
  vi.stubEnv('XDG_CONFIG_HOME', join(raiz, 'dados'))
  empresa = join(raiz, 'empresa')
  caderno = join(empresa, 'pedidos.csv')
  mkdirSync(empresa)
  comEntregas(() => [join(raiz, 'entregas')])
})

afterEach(() => {
  rmSync(join(empresa, '..'), { recursive: true, force: true })
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

const atendendo = (servido = RITA) =>
  montarKit({ servido, acesso: { pastas: [{ caminho: empresa, modo: 'ler-escrever' }] } })

const anotar = (texto: string, mais: { servido?: typeof RITA; no_lugar_de?: string } = {}) =>
  atendendo(mais.servido).usar('anotar_no_arquivo', {
    arquivo: caderno,
    texto,
    no_lugar_de: mais.no_lugar_de,
  })

const TABELA = 'Cliente;Pedido\r\nZé;pão\r\n'
const formatos: [formato: string, antes: Buffer, depois: (texto: string) => Buffer][] = [
  [
    'CSV comum do Excel',
    iconv.encode(TABELA, 'windows-1252'),
    (texto) => iconv.encode(texto, 'windows-1252'),
  ],
  ['CSV UTF-8 do Excel', Buffer.from(`\uFEFF${TABELA}`), (texto) => Buffer.from(`\uFEFF${texto}`)],
  ['UTF-8 de outro programa', Buffer.from(TABELA), (texto) => Buffer.from(texto)],
  [
    'UTF-16 ao contrário',
    iconv.encode(TABELA, 'utf-16be', { addBOM: true }),
    (texto) => iconv.encode(texto, 'utf-16be', { addBOM: true }),
  ],
]

test.each(formatos)('%s continua como estava', async (_formato, antes, depois) => {
  writeFileSync(caderno, antes)
  expect(await anotar('João;2 maçãs')).toContain('Anotado')
  expect(readFileSync(caderno)).toEqual(depois(`${TABELA}João;2 maçãs\r\n`))
  expect(await anotar('João;3 maçãs\nAna;café', { no_lugar_de: 'João;2 maçãs' })).toContain('Anotado')
  expect(readFileSync(caderno)).toEqual(depois(`${TABELA}João;3 maçãs\r\nAna;café\r\n`))
})

test('os primeiros acentos de um CSV abrem no Excel, seja ele novo ou ainda sem nenhum', async () => {
  await anotar('João;2 maçãs')
  expect(readFileSync(caderno, 'utf8')).toBe('\uFEFFJoão;2 maçãs\n')
  writeFileSync(caderno, 'Cliente;Pedido')
  await anotar('João;2 maçãs')
  expect(readFileSync(caderno, 'utf8')).toBe('\uFEFFCliente;Pedido\nJoão;2 maçãs\n')
})

test('quem acabou de ser contratada anota o primeiro pedido', async () => {
  const arquivo = join(empresa, '..', 'entregas', 'pedidos.csv')
  expect(await atendendo().usar('anotar_no_arquivo', { arquivo, texto: 'Rita;bolo' })).toBe(
    `Anotado em ${arquivo}.`,
  )
  expect(readFileSync(arquivo, 'utf8')).toBe('Rita;bolo\n')
})

const comAspas: [caso: string, antes: string, texto: string, linhas: string[][]][] = [
  ['a aspa que ninguém fechou', 'Pedido\n', '"Parabéns Lucas', [['Pedido'], ['"Parabéns Lucas']]],
  [
    'na primeira coluna, com o resto da linha',
    'Pedido,Cliente\n',
    '"Parabéns Lucas,Ana',
    [
      ['Pedido', 'Cliente'],
      ['"Parabéns Lucas', 'Ana'],
    ],
  ],
  [
    'em um caderno novo, em duas linhas que se fechariam uma à outra',
    '',
    'Ana;"Parabéns Lucas\nBia;"Feliz "dia"',
    [
      ['Ana', '"Parabéns Lucas'],
      ['Bia', '"Feliz "dia"'],
    ],
  ],
  [
    'a fechada continua a guardar o que é dela',
    'a;b',
    'Ana;"2 bolos; um ""azul""\ne velas"',
    [
      ['a', 'b'],
      ['Ana', '2 bolos; um "azul"\ne velas'],
    ],
  ],
  [
    'a que já estava aberta devolve as linhas que engoliu',
    '\uFEFFCliente;Pedido\r\nEva;"Parabéns Lucas\r\nAna;tubo 2""\r\n',
    'Bia;pão',
    [
      ['Cliente', 'Pedido'],
      ['Eva', '"Parabéns Lucas'],
      ['Ana', 'tubo 2""'],
      ['Bia', 'pão'],
    ],
  ],
]

test.each(comAspas)('%s: o pedido seguinte fica na linha dele', async (_caso, antes, texto, linhas) => {
  writeFileSync(caderno, antes)
  expect(await anotar(texto)).toContain('Anotado')
  const ultima = linhas[0]?.map((_, coluna) => `último ${coluna}`) ?? []
  expect(await anotar(ultima.join(antes.includes(',') ? ',' : ';'))).toContain('Anotado')
  expect(await lerSeparadoPorTexto(readFileSync(caderno), false)).toMatchObject({
    linhas: [...linhas, ultima],
  })
})

test('a aspa que entra no lugar de um trecho não leva as linhas de baixo', async () => {
  writeFileSync(caderno, 'Zé;pão\nAna;"bolo; velas"\n')
  await anotar('"pão', { no_lugar_de: 'pão' })
  await anotar('torta; velas', { no_lugar_de: 'bolo; velas' })
  expect(readFileSync(caderno, 'utf8')).toBe('Zé;"""pão"\nAna;"torta; velas"\n')
})

test('um NUL não impede a anotação seguinte', async () => {
  await anotar('Rita;bo\0lo')
  await anotar('Davi;torta')
  expect(readFileSync(caderno, 'utf8')).toBe('Rita;bolo\nDavi;torta\n')
})

const recusas: [caso: string, antes: Buffer, texto: string, porque: string][] = [
  ['a letra que o formato não tem', iconv.encode(TABELA, 'windows-1252'), 'Zé;bolo 🎂', 'que não tem 🎂'],
  [
    'a linha com colunas a menos',
    Buffer.from(TABELA),
    'Zé',
    'tem 2 coluna(s), separadas por ponto e vírgula',
  ],
  ['o separador de outro país', Buffer.from('Cliente,Pedido\n'), 'Zé;pão', 'separadas por vírgula'],
  [
    'o que não é texto',
    Buffer.from([0x50, 0x4b, 3, 4, 0, 0xff, 0x81]),
    'Zé;pão',
    'não é um arquivo de texto',
  ],
  [
    'um UTF-8 cortado no meio',
    Buffer.from(`${TABELA}é`).subarray(0, -1),
    'Zé;pão',
    'não é um arquivo de texto',
  ],
]

test.each(recusas)(
  '%s: ela sabe que não anotou, e o arquivo fica inteiro',
  async (_caso, antes, texto, porque) => {
    writeFileSync(caderno, antes)
    expect(await anotar(texto)).toMatch(new RegExp(`^NÃO anotei.*${porque.replace(/[()]/g, '\\$&')}`))
    expect(readFileSync(caderno)).toEqual(antes)
  },
)

test('quem só anota ainda responde a quem escreveu; quem troca um trecho já leu os pedidos dos outros', async () => {
  writeFileSync(caderno, TABELA)
  const { kit, usar } = atendendo()
  await usar('anotar_no_arquivo', { arquivo: caderno, texto: 'Rita;bolo' })
  expect(oQuePrende(kit.ferrolho)).toBe('')
  await usar('anotar_no_arquivo', { arquivo: caderno, texto: 'Rita;torta', no_lugar_de: 'Davi;pão' })
  expect(oQuePrende(kit.ferrolho)).toBe('um arquivo da empresa')
})

test('o "=" de um cliente entra no caderno como texto, também quando ela troca um trecho', async () => {
  writeFileSync(caderno, TABELA)
  await anotar('x=A1;-3')
  await anotar('=', { no_lugar_de: 'x=' })
  expect(readFileSync(caderno, 'utf8')).toBe(`${TABELA}'=A1;-3\r\n`)
})

test('três Obrelas e dois clientes no mesmo caderno, e nenhuma linha se perde nem vira cópia', async () => {
  const linhas = Array.from({ length: 30 }, (_, n) => `cliente ${n};pão`)
  await Promise.all(
    linhas.map((linha, n) => anotar(linha, { servido: [RITA, DAVI, NA_TELA][n % 3] as typeof RITA })),
  )
  expect(readFileSync(caderno, 'utf8').trim().split('\n').sort()).toEqual(linhas.sort())
  expect(readdirSync(empresa)).toEqual(['pedidos.csv'])
})

test('com o caderno aberto no Excel nada se perde nem sobra, e ela sabe onde anotar enquanto isso', async () => {
  writeFileSync(caderno, TABELA)
  noExcel.add(caderno)
  const aoLado = join(empresa, 'pedidos-2.csv')
  const respostas = await Promise.all([
    anotar('Rita;bolo'),
    anotar('Zé;bolo', { no_lugar_de: 'Zé;pão', servido: NA_TELA }),
  ])
  for (const resposta of respostas) expect(resposta).toContain(`Grave em ${aoLado} e diga ao gestor`)
  expect([readFileSync(caderno, 'utf8'), readdirSync(empresa)]).toEqual([TABELA, ['pedidos.csv']])

  // Um antivírus o solta logo, e aí ninguém precisa saber.
  setTimeout(() => noExcel.clear(), 200)
  expect(await anotar('Rita;bolo')).toContain('Anotado')
  expect(readFileSync(caderno, 'utf8')).toBe(`${TABELA}Rita;bolo\r\n`)
})

test('o caderno que nem se lê não perde o pedido', async () => {
  writeFileSync(caderno, TABELA)
  soDele.add(caderno)
  setTimeout(() => soDele.clear(), 200)
  expect(await anotar('Rita;bolo')).toContain('Anotado')
  soDele.add(caderno)
  expect(await anotar('Davi;bolo')).toContain(`Grave em ${join(empresa, 'pedidos-2.csv')} e diga ao gestor`)
})
