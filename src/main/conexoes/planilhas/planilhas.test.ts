/*
 * Runs `buscarNaPlanilha` end to end on files written to disk and checks the table, the log record
 * and the wording of each refusal. Each test writes its file under `computador.raiz`, passes a
 * registration through `interpretarPlanilha` and searches with a partial filter; `ler`, `csv` and
 * `recusada` carry those three steps. State is shared: files written under the same name replace
 * each other, and the spied `readFile` keeps its call count and any lasting mock from one test to
 * the next. The last tests use that spy to fake slow, missing and locked files.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { linhaDePlanilha } from '#apoio/conexoes'
import { montarXlsx, planilhaDeExemplo } from '#apoio/planilhas'
import type { Linha } from '#main/conexoes/registro/campos'
import { interpretarPlanilha } from '#main/conexoes/registro/planilha'
import { buscarNaPlanilha } from './busca'
import type { Filtro } from './filtro'
import { TETO_LINHAS_LIDAS } from './grade'

// With `spy: true` the real functions still run, but each can be counted or replaced for one call.
// The fixtures are written through `node:fs`, which stays outside this mock.
vi.mock('node:fs/promises', { spy: true })

const computador = computadorDeTeste()
afterAll(computador.apagar)

const LOJA = planilhaDeExemplo('loja')
/**
 * "sumida" is not in the file and "nome" comes twice, so one list covers a missing column, a
 * repeated one and a difference in case; what must remain is Cidade and Nome.
 */
const SEM_CPF = { colunasVisiveis: ['CIDADE', 'sumida', 'nome', 'Nome'] }

/**
 * An invalid registration throws instead of returning, so a mistake in a test is never taken for a
 * refusal by the search. An empty filter field means no filter, and 40 rows are asked for unless
 * the test says otherwise.
 */
function ler(arquivo: string, cadastro: Linha, filtro: Partial<Filtro> = {}) {
  const lida = interpretarPlanilha(linhaDePlanilha(cadastro))
  if (!lida.ok) throw new Error(lida.problema)
  return buscarNaPlanilha(lida.valor.publico, arquivo, {
    procurar: '',
    coluna: '',
    igualA: '',
    linhas: 40,
    ...filtro,
  })
}

/**
 * Calls without a `nome` write over the same file, so a test that needs two files at once must
 * name one of them.
 */
function csv(conteudo: string, nome = 'lista.CSV'): string {
  const arquivo = join(computador.raiz, nome)
  writeFileSync(arquivo, conteudo)
  return arquivo
}

/**
 * `trecho` is only a piece of the sentence, so the rest of the wording may change. "recusado" is
 * for a question that cannot be answered as asked, and "falhou" for a file that could not be read
 * well enough.
 */
const recusada = (motivo: string, trecho: string, desfecho = 'recusado') => ({
  ok: false,
  registro: { tipo: 'planilha', motivo, desfecho },
  recusa: expect.stringContaining(trecho),
})

test('as colunas visíveis saem com o nome do arquivo, na ordem do cadastro, e o filtro ignora acentos', async () => {
  expect(await ler(LOJA, SEM_CPF, { coluna: 'cidade', igualA: ' sao  paulo' })).toMatchObject({
    tabela: {
      colunas: ['Cidade', 'Nome'],
      linhas: [
        ['São Paulo', 'Ana & Filhos'],
        ['SAO PAULO', 'Carla'],
      ],
      truncado: false,
    },
    registro: { conexao: 'precos', destino: '/srv/empresa/precos.csv', linhas: 2, bytes: 45, desfecho: 'ok' },
  })
  // Both filters must hold: São Paulo alone gives two rows, and "ÁRL", without its accent and
  // case, is found only in "Carla".
  expect(await ler(LOJA, SEM_CPF, { coluna: 'cidade', igualA: 'sao paulo', procurar: 'ÁRL' })).toMatchObject({
    tabela: { linhas: [['SAO PAULO', 'Carla']] },
  })
})

test('quem é o "000123" diz "123", se só um código é esse', async () => {
  const arquivo = csv('Contrato;Nome\n000123;Ana\n000123;Ana\n0789;Bia\n00789;Caio\n0.5;Duda')
  const achar = (igualA: string) => ler(arquivo, {}, { coluna: 'contrato', igualA })
  expect(await achar('123')).toMatchObject({ tabela: { linhas: { length: 2, 0: ['000123', 'Ana'] } } })
  // "789" fits both "0789" and "00789", which are different codes, so neither may be picked. "5"
  // and "0" must not be found inside "0.5", where the zero is not padding.
  for (const igualA of ['789', '5', '0']) expect(await achar(igualA)).toMatchObject({ ok: false })
})

test('em uma coluna com o mês na frente, 4 de março não é 3 de abril', async () => {
  // The 28 can only be a day, so the whole column has the month first: "04/03/2026" is 3 April and
  // "03/04/2026" is 4 March. The filter is still read day first, so "04/03/2026" must find Caio
  // and not Bia, whose cell has the very same text.
  const arquivo = csv('Dia;Nome\n12/28/2026;Ana\n04/03/2026;Bia\n03/04/2026 10:00;Caio')
  for (const filtro of [{ coluna: 'dia', igualA: '04/03/2026' }, { procurar: '04/03' }])
    expect(await ler(arquivo, {}, filtro)).toMatchObject({
      tabela: { linhas: [['2026-03-04 10:00', 'Caio']] },
    })
})

test('o que está escrito acima da tabela é só do gestor', async () => {
  const arquivo = csv('Ana deve 3 meses: cobrar;;\nCliente;Pedido;Valor\nAna;10;100\nBia;11;200')
  // A refused search gives `false` here, not `undefined`, so the second check cannot pass just
  // because the search failed.
  const tituloPara = async (doGestor: boolean) => {
    const uso = await ler(arquivo, {}, { procurar: 'bia', doGestor })
    return uso.ok && uso.tabela.titulo
  }
  expect(await tituloPara(true)).toBe('Ana deve 3 meses: cobrar')
  expect(await tituloPara(false)).toBeUndefined()
})

test('uma coluna escondida não aparece por filtro nenhum, nem pela diferença entre acertar e errar', async () => {
  // Each entry tries the value by another road: free search, alone or beside a valid filter, a
  // value with no column, and the hidden column called by its name, its letter or a position.
  const porValor = [
    (valor: string) => ({ procurar: valor }),
    (valor: string) => ({ procurar: valor, coluna: 'nome', igualA: 'Bruno' }),
    (valor: string) => ({ igualA: valor }),
    ...['CPF', 'B', '1', '-1', '^'].map((coluna) => (valor: string) => ({ coluna, igualA: valor })),
  ]
  for (const filtro of porValor) {
    const resposta = async (valor: string) => {
      const uso = await ler(LOJA, SEM_CPF, filtro(valor))
      // A refusal may quote the value asked for, which would make the two answers differ for no
      // reason that matters.
      return JSON.stringify(uso.ok ? uso.tabela : uso.recusa.replace(valor, ''))
    }
    // The first value is in the hidden column and the second is not. The answers must be
    // identical, since any difference would tell the asker that the guess was right.
    const acertando = await resposta('555.666.777-88')
    expect(acertando).toBe(await resposta('000.000.000-00'))
    expect(acertando).not.toMatch(/555|111|vip|Situação|em dia/)
  }
})

// Each of these rows can push cells under the wrong heading. "Silva; Ana;555;Lapa" has four cells
// for three columns, so 555, a cpf, would land under "cidade", which is visible. With nothing
// hidden there is nothing to expose, and the same file is read.
test.each([
  ['a aspa que nunca fecha', 'Ana;1;"Lapa\nBia;555'],
  ['a que fecha na aspa de outra linha', '"Ana;555;Lapa\n"Bia";2;Penha'],
  ['duas que fazem um par na mesma linha', '"Ana;555;Lapa"'],
  ['duas que fazem um par na mesma coluna', '"Ana;555;Lapa\nBia 2";2;Penha'],
  ['o separador que empurra as células', 'Silva; Ana;555;Lapa'],
])('com colunas escondidas, %s recusa o CSV', async (_caso, linhas) => {
  const arquivo = csv(`nome;cpf;cidade\n${linhas}`)
  expect(await ler(arquivo, SEM_CPF)).toMatchObject(recusada('formato', 'perto da linha 2', 'falhou'))
  expect(await ler(arquivo, {})).toMatchObject({ ok: true })
})

test('a coluna sem nome, ou sem cabeçalho, tem o da letra, e a trigésima não é a última', async () => {
  expect(await ler(LOJA, {})).toMatchObject({
    tabela: { colunas: ['Nome', 'CPF', 'C', 'Cidade', 'Situação'] },
  })

  // The cells run from v0 to v30, so the letters can be checked by number: Z is 25, AA is 26 and
  // AE is 30.
  const larga = csv(Array.from({ length: 31 }, (_, coluna) => `v${coluna}`).join(';'))
  expect(await ler(larga, { temCabecalho: false, colunasVisiveis: ['ae', 'Z', 'aa'] })).toMatchObject({
    tabela: { colunas: ['AE', 'Z', 'AA'], linhas: [['v30', 'v25', 'v26']] },
  })
  expect(await ler(larga, { temCabecalho: false }, { coluna: 'AE', igualA: 'v30' })).toMatchObject({
    tabela: { colunas: { length: 31 }, linhas: [{ length: 31 }], truncado: false },
  })
  // The separators at the end, and the empty column in the middle, make columns with neither name
  // nor content, and these are dropped. The second "valor" keeps its place in the file, D, to be
  // told from the first.
  const comBordas = csv('nome;valor;;valor;;;;\nAna;1;;2;;;;')
  expect(await ler(comBordas, {}, { coluna: 'Valor (D)', igualA: '2' })).toMatchObject({
    tabela: { colunas: ['nome', 'valor', 'valor (D)'] },
  })
})

/**
 * A request above 40 is cut to 40, and 1.5 is rounded up to 2. `truncado` is false only when every
 * row came, but the notice gives the total in all four cases.
 */
const tetos: [noArquivo: number, pedidas: number, vieram: number, truncado: boolean][] = [
  [40, 40, 40, false],
  [41, 100, 40, true],
  [41, 20, 20, true],
  [41, 1.5, 2, true],
]
for (const [noArquivo, linhas, length, truncado] of tetos)
  test(`de ${noArquivo} linhas, com teto de 40, quem pede ${linhas} recebe ${length}`, async () =>
    expect(await ler(csv(`n\n${'1\n'.repeat(noArquivo)}`), {}, { linhas })).toMatchObject({
      tabela: { linhas: { length }, truncado, aviso: expect.stringContaining(`São ${noArquivo} ao todo`) },
    }))

test('a coluna que não coube é contada, e o gestor ainda a lê', async () => {
  const celulas = (ler: (coluna: number) => string) => Array.from({ length: 120 }, (_, i) => ler(i)).join(';')
  const arquivo = csv(`${celulas((i) => `dia ${i}`)}\n${celulas((i) => `v${i}`)}`)
  const aviso = expect.stringContaining('Faltam aqui 20 coluna(s) do fim')
  expect(await ler(arquivo, {})).toMatchObject({ tabela: { truncado: true, aviso } })
  // The summary groups by the last column, which is beyond the 100 that fit, so it must work on
  // the whole row and not on what is shown.
  expect(await ler(arquivo, {}, { desde: 1, resumo: { por: 'dia 119', somar: '' } })).toMatchObject({
    tabela: { linhas: [['v119', '1']], truncado: false },
  })
})

test('o gestor lê uma planilha inteira, página a página', async () => {
  const arquivo = csv(`n\n${Array.from({ length: 500 }, (_, linha) => `linha ${linha + 1}`).join('\n')}`)
  const folhear = (desde: number) => ler(arquivo, {}, { desde, linhas: 200 })
  // Only 100 rows remain from 401 on. It is still truncated, because the 400 before them are not
  // in this page.
  expect(await folhear(401)).toMatchObject({
    tabela: { linhas: { length: 100, 0: ['linha 401'] }, truncado: true },
  })
  expect(await folhear(501)).toMatchObject(recusada('parametro', 'só há 500 linha(s)'))

  // Each line has 100 cells of 200 letters, 20,000 in all, so a page can be full after a single
  // row, well before the row limit.
  const larga = csv(['a', 'b', 'c'].map((letra) => Array(100).fill(letra.repeat(200)).join(';')).join('\n'))
  expect(await ler(larga, {}, { desde: 1 })).toMatchObject({ tabela: { linhas: { length: 1 } } })
})

test('com uma aba por mês, a linha que falta em uma pode estar na outra', async () => {
  const aba = (nome: string) =>
    `<w><sheetData><row><c t="inlineStr"><is><t>Nome</t></is></c></row>
      <row><c t="inlineStr"><is><t>${nome}</t></is></c></row></sheetData></w>`
  // The ids tie each sheet name to its part, and the targets are relative to the `xl` folder:
  // "1.xml" is `xl/1.xml`.
  const arquivo = join(computador.raiz, 'meses.xlsx')
  writeFileSync(
    arquivo,
    await montarXlsx('', {
      'xl/workbook.xml': '<w><sheet name="Janeiro" id="1"/><sheet name="Fevereiro" id="2"/></w>',
      'xl/_rels/workbook.xml.rels':
        '<r><Relationship Id="1" Target="1.xml"/><Relationship Id="2" Target="2.xml"/></r>',
      'xl/1.xml': aba('Ana'),
      'xl/2.xml': aba('Bia'),
    }),
  )
  expect(await ler(arquivo, {}, { procurar: 'bia' })).toMatchObject(
    recusada(
      'vazia',
      'Só li a aba "Janeiro", e o arquivo tem outras, que eu não alcanço. O que falta pode estar em outra',
    ),
  )
  // Once the registration names a sheet, the others are no longer mentioned: the answer is about
  // that sheet alone.
  expect(await ler(arquivo, { aba: 'janeiro' }, { procurar: 'bia' })).toMatchObject(
    recusada('vazia', 'é o que está no arquivo'),
  )
  expect(await ler(arquivo, { aba: 'fevereiro' }, { procurar: 'bia' })).toMatchObject({ ok: true })
})

test('quem só leu um pedaço do arquivo diz isso, ache a linha ou não', async () => {
  // The header counts towards the 300,000 lines read, which leaves 299,999 to search; Zélia comes
  // after them.
  const longa = csv(`nome\nAna\n${'outra\n'.repeat(TETO_LINHAS_LIDAS)}Zélia`)
  expect(await ler(longa, {}, { procurar: 'ana' })).toMatchObject({
    tabela: { linhas: [['Ana']], aviso: expect.stringContaining('só procurei nas primeiras 299999') },
  })

  const semAchar = await ler(longa, {}, { procurar: 'zelia' })
  expect(semAchar).toMatchObject(recusada('formato', 'só procurei nas primeiras 299999', 'falhou'))
  expect(JSON.stringify(semAchar)).not.toContain('é o que está no arquivo')

  // The 40,000 letters pass the 32,767 kept of a cell, so the name after them is lost, and not
  // finding it proves nothing.
  const celulaEnorme = csv(`nome\n"${'a'.repeat(40_000)} Zélia`)
  expect(await ler(celulaEnorme, {}, { procurar: 'zelia' })).toMatchObject(
    recusada('formato', 'só procurei', 'falhou'),
  )
})

// A number with no area code takes that of the one before it in the cell: "(11) 3333-4444 /
// 99000-0001" matches, but "99000-0001" alone does not. "119.900.000-01" has the right digits in
// the shape of a CPF, so it is not a phone.
test.for<[celula: string, acha: boolean]>([
  ['5511990000001', true],
  ['+55 (011) 99000-0001', true],
  ['(11) 99000-0001', true],
  ['011 9.9000.0001', true],
  ['11990000001', true],
  ['11 9000-0001', true],
  ['(11) 99000-0001 / 3333-4444', true],
  ['(11) 3333-4444 ou 11 99000-0001', true],
  ['', false],
  ['99000-0001', false],
  ['(21) 99000-0001', false],
  ['(11) 3333-4444 / 99000-0001', true],
  ['(11) 3333-4444 / (21) 99000-0001', false],
  ['(11) 99000-0001 ramal 2', true],
  ['119.900.000-01', false],
  ['sem telefone', false],
])('o telefone de quem escreveu, com "%s" na célula: %s', async ([celula, acha]) => {
  const arquivo = csv(`nome;fone\nAna;"${celula}"`)
  // The second form lacks the ninth digit, and both must reach the same person.
  for (const igualA of ['5511990000001', '551190000001'])
    expect(await ler(arquivo, {}, { coluna: 'Fone', igualA, comoTelefone: true })).toMatchObject({ ok: acha })
})

// Comparing bare digits would mix these people up: "(55) 3333-4444 12" and 55 33 3344-4412 both
// give 553333444412. Only the second row may come back.
test.for([
  ['do DDD 55', '5555990000001', '+55 99000-0001', '(55) 99000-0001'],
  ['do DDD 33', '553333444412', '(55) 3333-4444 12', '(33) 3344-4412'],
  ['de outro país', '14155552671', '(14) 15555-2672', '+1 (415) 555-2671'],
  ['do Peru, que tem os dígitos de um de Porto Alegre', '51987654321', '51987654321', '+51 987 654 321'],
] as const)('o telefone %s não se confunde com o de outra pessoa', async ([, igualA, alheio, dele]) => {
  const arquivo = csv(`fone\n${alheio}\n${dele}`)
  expect(await ler(arquivo, {}, { coluna: 'fone', igualA, comoTelefone: true })).toMatchObject({
    tabela: { linhas: [[dele]] },
  })
})

const filtrosRecusados: [filtro: Partial<Filtro>, motivo: string, trecho: string][] = [
  [
    { coluna: 'CPF', igualA: '1' },
    'parametro',
    '"CPF" não existe nesta planilha (as que você pode usar são: Cidade, Nome)',
  ],
  [{ coluna: 'nome', igualA: ' ' }, 'parametro', 'você informou a coluna "nome" e não o valor'],
  [{ coluna: 'nome', igualA: '´^' }, 'parametro', 'você informou a coluna "nome" e não o valor'],
  [
    { coluna: 'nome', igualA: 'Ana', procurar: 'paulo' },
    'vazia',
    'nenhuma linha com nome = "Ana" e nenhuma linha contendo "paulo" (a planilha tem 3 linha(s) e as colunas: Cidade, Nome)',
  ],
]
for (const [filtro, motivo, trecho] of filtrosRecusados)
  test(`o filtro ${JSON.stringify(filtro)} é recusado`, async () =>
    expect(await ler(LOJA, SEM_CPF, filtro)).toMatchObject(recusada(motivo, trecho)))

test('o arquivo que não serve é uma falha, com a frase dela', async () => {
  const pasta = join(computador.raiz, 'pasta.csv')
  mkdirSync(pasta)
  // Two bytes repeated 4 Mi times make exactly 8 MiB, which is accepted; one more byte is refused,
  // although the message rounds both to 8 MB.
  const noTeto = 'a\n'.repeat(4 * 1024 * 1024)
  expect(await ler(csv(noTeto), {})).toMatchObject({ ok: true })

  // All these files are written before the first one is read, hence the separate names.
  const casos: [arquivo: string, motivo: string, trecho: string][] = [
    [join(computador.raiz, 'sumiu.csv'), 'arquivo', 'ele pode ter sido movido ou renomeado'],
    [pasta, 'arquivo', 'é uma pasta, não um arquivo'],
    [csv(`${noTeto}a`), 'arquivo', 'o arquivo tem 8 MB e eu só abro planilha até 8 MB'],
    [csv('cidade;nome', 'texto.XLSX'), 'formato', 'não abriu como .xlsx'],
    [
      csv('cpf\n1', 'outra.txt'),
      'formato',
      'nenhuma das colunas cadastradas (CIDADE, sumida, nome, Nome) existe',
    ],
  ]
  for (const [arquivo, motivo, trecho] of casos)
    expect(await ler(arquivo, SEM_CPF)).toMatchObject(recusada(motivo, trecho, 'falhou'))
})

test('a planilha que só está no OneDrive é baixada uma vez para todos, e o gestor sabe quando ela não vem', async () => {
  const arquivo = csv('produto;preço\npão;1,00')
  // Earlier tests also read files, and their calls would spoil the count below.
  vi.mocked(readFile).mockClear()
  vi.mocked(readFile).mockImplementationOnce(async () => {
    // The delay keeps the first read pending while the other four ask. If they read for themselves
    // they would reach the real file and succeed too, so only the call count shows that the read
    // is shared.
    await new Promise((baixar) => setTimeout(baixar, 2_500))
    return Buffer.from('produto;preço\npão;1,00')
  })
  const respostas = await Promise.all(Array.from({ length: 5 }, () => ler(arquivo, {})))
  expect(respostas.map(({ ok }) => ok)).toEqual(Array(5).fill(true))
  expect(readFile).toHaveBeenCalledTimes(1)

  // Only one call fails, so a second attempt would have found the real file: this error is
  // reported without one.
  vi.mocked(readFile).mockRejectedValueOnce(Object.assign(new Error('unknown error'), { code: 'UNKNOWN' }))
  expect(await ler(arquivo, {})).toMatchObject(recusada('arquivo', 'se ele está só no OneDrive', 'falhou'))
})

test('a planilha que outro programa não divide é lida assim que ele a solta, e até lá o gestor sabe o que fechar', async () => {
  const arquivo = csv('produto;preço\npão;1,00')
  // No Windows, a que está aberta só para um é EBUSY; um EPERM pode ser muita coisa.
  const recusar = (code: string) => Object.assign(new Error(`${code}: in English`), { code })
  // The lock lasts for one call, and the next attempt reaches the real file.
  vi.mocked(readFile).mockRejectedValueOnce(recusar('EBUSY'))
  expect(await ler(arquivo, {})).toMatchObject({ ok: true })
  for (const [codigo, trecho] of [
    ['EBUSY', '(ele está aberto em outro programa, como o Excel; é preciso fechá-lo lá)'],
    ['EPERM', '(o computador não me deixou abri-lo; pode faltar permissão'],
  ] as const) {
    // This rejection stays for every call, so trying again does not help, and it must be reset
    // before it reaches other reads.
    const preso = vi.mocked(readFile).mockRejectedValue(recusar(codigo))
    expect(await ler(arquivo, {})).toMatchObject(recusada('arquivo', trecho, 'falhou'))
    preso.mockReset()
  }
})
