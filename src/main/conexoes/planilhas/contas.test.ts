/*
 * Writes small CSV and xlsx tables to a test directory, asks for rows or sums the way a shop owner
 * would, and compares the returned lines and the closing notice with hand-worked answers. Nearly
 * all of it goes through one path: a request is merged over defaults, the search reads the file
 * from disk, and the result is flattened to strings. The last two tables skip the file and run the
 * number and date readers on a bare column. Tests that depend on today's date fix the clock first
 * and restore the real one at the end, because it is shared with the tests that follow.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { montarXlsx, PARTE_DA_ABA } from '#apoio/planilhas'
import type { Conferir } from '#main/conexoes/pessoas'
import { buscarNaPlanilha } from './busca'
import { dataDa, diaDa, tirarADuvidaDoMes } from './datas'
import type { Filtro } from './filtro'
import { leitorDeNumeros } from './numeros'

/**
 * One directory serves the whole run. File names such as fiado.csv recur between tests, which
 * works because every request rewrites its file completely before reading it.
 */
const computador = computadorDeTeste()
afterAll(computador.apagar)

/**
 * The first line is a title, so the header is on the second. The sales add up to 1234,50 + 10,10 +
 * 0,20 - 5,00 = 1239,80: parentheses mean a negative, and "a ver" counts as a sale but adds
 * nothing. Both closing rows repeat 1239,80, so counting either one would double the sum.
 */
const VENDAS = `Loja X
Data;Cliente;Produto;Valor;Entrega
30/11/2026;Ana;Bolo;R$ 1.234,50;01/12/2026
01/12/2026;Bia;Torta;10,10;05/12/2026
02/12/2026;Ana;Bolo;0,20;a combinar
31/12/2026;Caio;Bolo;(5,00);02/01/2027
01/01/2027;Ana;Torta;a ver;02/01/2027
Total;;;1.239,80;
Qtde de vendas: 5;;;1.239,80;`

/**
 * Writes the content, then runs the real search on it. The filter needs just the fields a case is
 * about; conferir is handed on untouched, so a test can pass a mock and look at what the search
 * gave it.
 */
async function pedir(
  arquivo: string,
  conteudo: string | Buffer,
  filtro: Partial<Filtro>,
  conferir?: Conferir,
) {
  const caminho = join(computador.raiz, arquivo)
  writeFileSync(caminho, conteudo)
  const cadastro = { nome: 'vendas', descricao: '', arquivo: caminho, aba: '', colunasVisiveis: [] }
  const linhasDe = { de: 'todos' } as const
  // The ceiling of 40 rows is above the default page of 20 requested below, so the page size, and
  // not the ceiling, limits a default request.
  const planilha = { ...cadastro, linhasDe, temCabecalho: true, tetoLinhas: 40, somenteGestor: false }
  const doGestor = { doGestor: true, desde: 1 }
  // The filter is spread last so that it wins over the defaults. An explicit undefined wins too:
  // passing desde: undefined removes the starting row 1, which is how a case asks without paging.
  const pedido = { procurar: '', coluna: '', igualA: '', linhas: 20, ...doGestor, ...filtro }
  return buscarNaPlanilha(planilha, caminho, pedido, conferir)
}

/**
 * A successful answer becomes an array, one string per row with the notice as its last element; a
 * refusal becomes a plain string. Assertions rely on the difference: toContain looks for a whole
 * element in the first case and for a substring in the second, and expect.stringContaining alone
 * matches just a refusal. Empty cells survive the join, which explains the doubled and trailing
 * spaces in expected rows.
 */
async function perguntar(...pedido: Parameters<typeof pedir>) {
  const uso = await pedir(...pedido)
  return uso.ok ? [...uso.tabela.linhas.map((linha) => linha.join(' ')), uso.tabela.aviso] : uso.recusa
}

/**
 * The two ends are written in different formats on purpose of coverage: both must be understood
 * within one range.
 */
const DEZEMBRO = { de: '2026-12-01', ate: '31/12/2026' }
/**
 * An empty "por" asks for one total without groups. The lower-case name must still find the header
 * "Valor".
 */
const valor = { somar: 'valor', por: '' }

/**
 * Expected sums read as count, then total. December gives "3 5,30" from 10,10 + 0,20 - 5,00, and
 * January gives "1 (nenhum número)", since a sale without a readable price is counted but not
 * treated as zero. Total rows stay out of sums unless the search text asks for them, while a plain
 * listing by value still shows them, with a notice that 2 of its 3 rows may not belong to the
 * list.
 */
const perguntas: [pergunta: string, filtro: Partial<Filtro>, linhas: string[], aviso: string][] = [
  [
    'quanto vendemos?',
    { resumo: valor },
    ['5 1239,80'],
    'conta de 5 linha(s) da planilha. Antes da conta estão as linhas que a explicam',
  ],
  ['quanto em dezembro?', { coluna: 'data', faixa: DEZEMBRO, resumo: valor }, ['3 5,30'], 'conta de 3'],
  [
    'quanto a Ana gastou em dezembro?',
    { procurar: 'ana', coluna: 'Data', faixa: DEZEMBRO, resumo: valor },
    ['Ana 1 0,20'],
    'conta de 1',
  ],
  [
    'quanto por mês?',
    { resumo: { somar: 'Valor', por: 'Data' } },
    ['2026-11 1 1234,50', '2026-12 3 5,30', '2027-01 1 (nenhum número)', 'todas estas juntas 5 1239,80'],
    'conta de 5',
  ],
  [
    'e por dia de dezembro?',
    { coluna: 'Data', faixa: DEZEMBRO, resumo: { somar: '', por: 'Data' } },
    ['2026-12-01 1', '2026-12-02 1', '2026-12-31 1', 'todas estas juntas 3'],
    'conta de 3',
  ],
  [
    'quais foram as de janeiro?',
    { coluna: 'Data', igualA: '2027-01' },
    ['01/01/2027 Ana Torta a ver 02/01/2027'],
    'Só há esta',
  ],
  [
    'e as que ainda não têm dia?',
    { coluna: 'Entrega', igualA: 'A combinar', resumo: valor },
    ['1 0,20'],
    'conta de 1',
  ],
  ['quanto deu o total?', { procurar: 'total', resumo: valor }, ['Total 1 1239,80'], 'conta de 1'],
  [
    'o que sai mais?',
    { resumo: { somar: '', por: 'produto' } },
    ['Bolo 3', 'Torta 2', 'todas estas juntas 5'],
    'conta de 5',
  ],
  [
    'as vendas de mais de mil?',
    { coluna: 'Valor', faixa: { de: '1000', ate: '' } },
    ['30/11/2026 Ana Bolo R$ 1.234,50 01/12/2026', 'Total   1.239,80 ', 'Qtde de vendas: 5   1.239,80 '],
    'Das 3, 2 linha(s) podem não ser da lista, mas um título, um total ou outra anotação: não as conte nem as some sem as ler. Em 1 linha(s)',
  ],
]
for (const [pergunta, filtro, linhas, aviso] of perguntas)
  test(pergunta, async () =>
    expect(await perguntar('vendas.csv', VENDAS, filtro)).toEqual([
      ...linhas,
      expect.stringContaining(aviso),
    ]),
  )

/**
 * The values are powers of two, so a sum identifies exactly which rows were taken: 6 can only be 2
 * + 4, the rows at 18:00 and at 21h.
 */
const CAIXA =
  'Quando;Valor\n28/12/2026 17:59;1\n28/12/2026 18:00;2\n28/12 21h;4\n29/12/2026 18:30;8\n28/12/2025;16'
// An end without an hour covers its whole day, so the 21h row is in; an end at 18h includes 18:00
// itself, giving 1 + 2 = 3. An hour without a day applies to every day, giving 2 + 4 + 8 = 14, and
// the row of 2025, which has no hour, stays out.
test.for<[de: string, ate: string, soma: string]>([
  ['2026-12-28 18:00', '2026-12-28', '2 6'],
  ['28/12/2026', '28/12/2026 18h', '2 3'],
  ['18:00', '', '3 14'],
  ['28/12/2026', '', '4 15'],
])('o caixa de %s até "%s"', async ([de, ate, soma]) => {
  const filtro = { coluna: 'quando', faixa: { de, ate }, resumo: valor }
  expect(await perguntar('caixa.csv', CAIXA, filtro)).toContain(soma)
})

/**
 * Rows are numbered from the first one under the header: TOTAL is 4, Saldo Anterior 5, the hotel's
 * heading 7 and its entry 8. The two rows with an empty client belong to the one above them, and
 * HM does not repeat the name in its heading.
 */
const EXTRATO = `Cliente;Documento;Data;Valor
Mercado Sol;88;01/12/2026;100,00
;89;02/12/2026;250,00
;90;05/12/2026;50,00
Mercado Sol;TOTAL;;400,00
Saldo Anterior;;01/12/2026;1.000,00
Bar do Zé;91;06/12/2026;80,00
Cliente: 12 - HOTEL MAR
HM;92;07/12/2026;70,00`

// Mercado Sol owes 100 + 250 + 50 = 400, blank-name rows included and its TOTAL left out. For the
// hotel just the heading matches, so the notice must send the reader on to row 8. Leaving out row
// 5 by hand gives 100 + 250 + 50 + 80 + 70 = 550; row 4 needs no mention.
test.for<[pergunta: string, filtro: Partial<Filtro>, linhas: string[], aviso: string]>([
  [
    'quanto o Mercado Sol deve?',
    { coluna: 'Cliente', igualA: 'mercado sol', resumo: valor },
    ['3 400'],
    'o começo está em branco na planilha: ele pode ser o da linha de cima',
  ],
  ['e o bar?', { procurar: 'bar do' }, ['Bar do Zé 91 06/12/2026 80,00'], 'Só há esta.'],
  [
    'e o hotel?',
    { procurar: 'hotel' },
    ['Cliente: 12 - HOTEL MAR   '],
    'leia-as: sem filtro, com a_partir_de: 8',
  ],
  ['e todos?', { resumo: { ...valor, fora: '5' } }, ['5 550'], 'conta de 5'],
])('em um relatório, %s', async ([, filtro, linhas, aviso]) => {
  expect(await perguntar('extrato.csv', EXTRATO, filtro)).toEqual([...linhas, expect.stringContaining(aviso)])
})

test('quem nasceu em 1991 faz aniversário nesta semana, e uma soma continua a ser do ano', async () => {
  // Just Date is replaced. Real timers keep running, so the asynchronous search can still finish.
  vi.useFakeTimers({ now: new Date('2026-12-29T12:00'), toFake: ['Date'] })
  const clientes =
    'Nome;Nascimento;Valor\nAna;30/12/1991;1\nBia;1985-01-02;2\nCaio;05/01/1991;4\nDuda;31/12;8'
  // The range has no years and crosses New Year, so its end falls before its start unless the turn
  // of the year is understood. The spread lets one case below replace it with full dates.
  const semana = (filtro: Partial<Filtro>) =>
    perguntar('clientes.csv', clientes, {
      coluna: 'nascimento',
      faixa: { de: '28/12', ate: '03/01' },
      ...filtro,
    })
  // In a listing the day and month are enough, so births of 1991 and 1985 match; 05/01 lies
  // outside the week. The notice must admit that other years are included.
  expect(await semana({})).toEqual([
    'Ana 30/12/1991 1',
    'Bia 1985-01-02 2',
    'Duda 31/12 8',
    expect.stringContaining('de outros anos'),
  ])
  // A sum over the same range keeps to the year: just Duda's 31/12, which has no year of its own,
  // falls in it, hence one row worth 8.
  expect(await semana({ resumo: valor })).toContain('1 8')
  expect(await semana({ faixa: { de: '2026-12-28', ate: '2027-01-03' } })).toContain('Duda 31/12 8')
  vi.useRealTimers()
})

test('o nome que só está acima das linhas vem com elas', async () => {
  // The client's name is in a heading above the entries, written once in a single cell and once
  // split over two. Neither entry says whose it is.
  const titulos = `Documento;Vencimento;Valor;Obs
Cliente: 1001 - MERCADO SOL;;;
Fone: 3322-1100;;;
88;01/12/2026;100;
89;02/12/2026;250;
Total;;350;
Cliente:;1002 - Bar do Zé;;
91;02/12/2026;80;`
  const acha = async (filtro: Partial<Filtro>) => perguntar('titulos.csv', titulos, filtro)
  // Two entries match the day, and each brings the headings of its own block, in file order. The
  // entry of the day before and the Total row are left behind.
  expect(await acha({ coluna: 'Vencimento', igualA: '02/12/2026' })).toEqual([
    'Cliente: 1001 - MERCADO SOL   ',
    'Fone: 3322-1100   ',
    '89 02/12/2026 250 ',
    'Cliente: 1002 - Bar do Zé  ',
    '91 02/12/2026 80 ',
    expect.stringContaining('Das 5, 2 linha(s) podem não ser da lista, mas um título'),
  ])
  // Someone who is not the manager gets the entry and the notice, hence length 2, without the
  // headings above it.
  expect(await acha({ procurar: '89', doGestor: false })).toHaveLength(2)
})

/** O dia só está na primeira linha de cada um, e o fecho do mês é tão cheio quanto as outras. */
const LIVRO = `Data;Histórico;Entrada;Saída;Saldo
30/11/2026;vale do Renan;;60;940
;frete;;20;920
;NOVEMBRO;;80;920
01/12/2026;venda;50;;970
;vale do Renan;;85;885
02/12/2026;vale do Renan;;18;867
;troco;;2;865`
/**
 * In December this must take 85 + 18 = 103. The 85 has no date of its own and inherits 01/12/2026
 * from the row above, while the 60 of 30/11 stays out.
 */
const doRenan = { procurar: 'renan', coluna: 'Data', faixa: DEZEMBRO }
// Row 3 closes November: 60 + 20 = 80. With it left out, November is 2 rows worth 80 and December
// 4 rows worth 85 + 18 + 2 = 105, where the row with income alone is counted but adds nothing.
// When the request does not say what to leave out, row 3 is shown as a doubt, with the day it
// inherited.
test.for<[pergunta: string, filtro: Partial<Filtro>, linhas: string[]]>([
  [
    'quanto o Renan pegou em dezembro?',
    { ...doRenan, resumo: { somar: 'Saída', por: '' } },
    ['vale do Renan 2 103'],
  ],
  ['e quando?', doRenan, ['01/12/2026 vale do Renan  85 885', '02/12/2026 vale do Renan  18 867']],
  [
    'quanto saiu em cada mês?',
    { resumo: { somar: 'Saída', por: 'Data', fora: '3' } },
    ['2026-12 4 105', '2026-11 2 80'],
  ],
  [
    'e sem dizer o que é o fecho?',
    { resumo: { somar: 'Saída', por: '' } },
    ['linha 3, que é a soma das de cima: 30/11/2026 · NOVEMBRO · 80'],
  ],
])('no livro em que cada dia só é escrito uma vez, %s', async ([, filtro, linhas]) => {
  const resposta = await perguntar('livro.csv', LIVRO, filtro)
  // arrayContaining ignores order and extra lines, so a case names just the lines it is about.
  expect(resposta).toEqual(expect.arrayContaining(linhas))
})

// Here a blank is a fact and must not be filled from above: an unticked mark, a product without a
// code, or a date column that is not the first one. In the last case Ana gets 10 + 40 = 50; her 20
// without a date stays out and the notice has to mention that one row.
test.for<[caso: string, planilha: string, filtro: Partial<Filtro>, linhas: string[], aviso: string]>([
  [
    'uma marca',
    'Pago;Cliente;Valor\nx;Ana;10\n;Bia;20\nx;Caio;35\n;Duda;40',
    { coluna: 'Pago', igualA: 'x', resumo: { somar: 'Valor', por: '' } },
    ['2 45'],
    'não dizem de quem são',
  ],
  [
    'um código',
    'Cód.;Produto;Preço\n101;Areia;10\n;Brita;20\n103;Cal;30',
    { coluna: 'Cód.', igualA: '101' },
    ['101 Areia 10'],
    'não dizem de quem são',
  ],
  [
    'o dia que não é o começo da linha',
    'Nº;Data;Quem;Valor\n1;01/12/2026;Ana;10\n2;;Ana;20\n3;;Bia;5\n4;02/12/2026;Ana;40',
    { procurar: 'ana', coluna: 'Data', faixa: DEZEMBRO, resumo: { somar: 'Valor', por: '' } },
    ['Ana 2 50'],
    'Em 1 linha(s) essa coluna está em branco',
  ],
])(
  'o que falta não vem da linha de cima se é %s, e a resposta diz isso',
  async ([, planilha, filtro, linhas, aviso]) => {
    expect(await perguntar('falta.csv', planilha, filtro)).toEqual([
      ...linhas,
      expect.stringContaining(aviso),
    ])
  },
)

test('a um cliente, a linha sem nome não vai como se fosse dele', async () => {
  // The mock exists for its argument: it shows which rows the search classed as the client's and
  // which it merely found beneath them. The answer itself is not checked here.
  const conferir = vi.fn()
  const fiado = 'Cliente;Dia;O quê;Valor\nAna;1/12;Bolo;10\n;2/12;Pão;20\nBia;3/12;Bolo;30'
  await perguntar('fiado.csv', fiado, { procurar: 'ana', doGestor: false }, conferir)
  // Ana's own row is in linhas, and the nameless row under it goes separately to abaixo, so the
  // check can tell a certain match from a possible one.
  expect(conferir.mock.lastCall?.[0]).toMatchObject({ linhas: { length: 1 }, abaixo: { length: 1 } })
})

test('"quantas vendas?" não conta os totais que não couberam na página', async () => {
  // The remainder keeps days between 1 and 28. The values 1 to 30 add up to 465, the figure in the
  // TOTAL row, which is row 31 and so lies beyond the default page of 20.
  const vendas = Array.from({ length: 30 }, (_, i) => `${(i % 28) + 1}/12/2026;Ana;Bolo;${i + 1}`)
  const aviso = (await perguntar('ano.csv', `Dia;Quem;Quê;Valor\n${vendas.join('\n')}\nTOTAL;;;465`, {})).at(
    -1,
  )
  expect(aviso).toMatch(/^São 31 ao todo, .*Das 31, 1 linha\(s\) podem não ser da lista/)
})

/**
 * Nine orders are done and one is cancelled, all with the same payment method, so the status
 * column is the one whose division could change an answer.
 */
const ORDENS = [
  'Nº;Quem;Como;Valor;Situação',
  ...Array(9).fill('1;Ana;Pix;10;Feita'),
  '2;Bia;Pix;10;Cancelada',
]
const DIVISAO = 'Situação: Feita (9), Cancelada (1)'
// The division appears when a sum mixed both statuses, and also when the request filters by
// status, where it still describes all ten orders and not just the one found. Without a sum or a
// column the last line of the title is empty.
test.for<[caso: string, filtro: Partial<Filtro>, dito: string]>([
  ['a cancelada que uma soma juntou', { resumo: valor }, DIVISAO],
  ['o que mais diz a coluna pedida', { coluna: 'Situação', igualA: 'cancelada' }, DIVISAO],
  ['sem soma nem coluna, nada', { procurar: 'ana' }, ''],
])('o que só ele sabe se muda a resposta: %s', async ([, filtro, dito]) => {
  const uso = await pedir('ordens.csv', ORDENS.join('\n'), filtro)
  // If the search refuses, the expression is false, which matches none of the expected strings, so
  // a refusal fails the test.
  expect(uso.ok && uso.tabela.titulo?.split('\n').at(-1)).toBe(dito)
})

test('uma situação escrita antes do valor também se vê, e a forma de pagamento não atrapalha', async () => {
  // i % 9 is zero at 0, 9 and 18, giving 3 returned orders against 17 paid, while the payment
  // methods split evenly, 10 and 10.
  const pedidos = Array.from(
    { length: 20 },
    (_, i) => `${i % 9 ? 'Pago' : 'Devolvido'};${['Pix', 'Cartão'][i % 2]};7`,
  )
  const uso = await pedir('pedidos.csv', ['Status;Forma;Valor', ...pedidos].join('\n'), { resumo: valor })
  // The pattern is anchored at the end, so a division by Forma after the one by Status would fail
  // it.
  expect(uso.ok && uso.tabela.titulo).toMatch(/Status: Devolvido \(3\), Pago \(17\)$/)
})

test('de um mês que acaba depois do limite, não se sabe se está antes dele', async () => {
  const obras = 'Obra;Prazo\nMuro;10/12/2026\nPiso;dez/2026\nTeto;nov/2026\nPorta;jan/2027'
  const ate = (dia: string) =>
    perguntar('obras.csv', obras, { coluna: 'Prazo', faixa: { de: '2026-12-01', ate: dia } })
  // dez/2026 names a whole month. With the limit on the 11th it may fall on either side, so Piso
  // is not listed but is counted in the notice.
  expect(await ate('2026-12-11')).toEqual(['Muro 10/12/2026', expect.stringContaining('Em 1 linha(s)')])
  // Once the limit reaches the last day, the whole month fits and Piso is certain. November and
  // January are outside in both cases.
  expect(await ate('2026-12-31')).toEqual(['Muro 10/12/2026', 'Piso dez/2026', expect.any(String)])
})

/**
 * The sales add up to 220, the base for the cases below that append totals, commissions or further
 * sales as row 4 onwards.
 */
const VENDIDOS = `Data;Cliente;Produto;Valor;Entrega
01/12/2026;Ana;Bolo;100;05/12/2026
02/12/2026;Bia;Torta;50;06/12/2026
03/12/2026;Caio;Bolo;70;07/12/2026`
/**
 * Rows 3 and 6 close each seller: 100 + 200 = 300 and 50 + 150 = 200. The real sales come to 500;
 * counting the closings would double that.
 */
const VENDEDORES = `Vendedor;Data;Cliente;Valor
Rui;01/12/2026;Ana;100
;02/12/2026;Bia;200
2 vendas;;;300
Leo;01/12/2026;Caio;50
;03/12/2026;Eva;150
2 vendas;;;200`
/** O mês que acabou tem uma linha quase tão cheia quanto as vendas dele; o de agora, não. */
const POR_MES = `Data;Cliente;Serviço;Valor;Comissão
05/01/2026;Ana;Corte;50;5
JANEIRO;1;50;50;5
03/02/2026;Bia;Corte;50;5
09/02/2026;Ana;Barba;30;3
;2;;80;8
02/03/2026;Caio;Corte;50;5
07/03/2026;Bia;;30;3`
/**
 * Two tables share the same rows. "Total" belongs to the one on the right, so Bia's 50 beside it
 * must stay in 100 + 50 + 30 = 180, and the last row has nothing for the left table.
 */
const AO_LADO = `Data;Cliente;Valor;;Forma;Recebido
01/12/2026;Ana;100;;Pix;150
02/12/2026;Bia;50;;Total;150
03/12/2026;Caio;30;;;
;;;;Cartão;9`

// Each case gives the row numbers expected to be questioned, the reader's reply about what to
// leave out, and the resulting count and sum. The reply is loosely written: "5 e 6", "3, 6",
// "todas" or "Nenhuma". In the first case row 6 is questioned (220 - 22 = 198), the reply removes
// 5 and 6, and TOTAL goes without being named, leaving 3 rows worth 220. An empty second column
// means the sum must come at once.
test.for<[caso: string, planilha: string, emDuvida: string, fora: string, soma: string]>([
  [
    'a comissão e o líquido',
    `${VENDIDOS}\nTOTAL;;;220\n10% DO RUI;;10%;22\nLÍQUIDO;;;198`,
    '6',
    '5 e 6',
    '3 220',
  ],
  ['só o número', `${VENDIDOS}\n;;;220`, '4', 'todas', '3 220'],
  [
    'as vendas digitadas depois',
    `${VENDIDOS}\nTOTAL;;;220\nComissão;;;22\n04/12/2026;Eva;Pão;5;`,
    '5',
    '5',
    '4 225',
  ],
  ['o frete, que o total soma', `${VENDIDOS}\nFrete;;;10\nTOTAL;;;230`, '4', 'Nenhuma', '4 230'],
  ['cada vendedor com o dele', VENDEDORES, '3,6', '3, 6', '4 500'],
  ['e um total só de alguns', `${VENDEDORES}\nSó o Leo;;;200`, '3,6,7', 'todas', '4 500'],
  [
    'o que calha de somar as de cima',
    'Dia;Cliente;Valor\n1;Ana;100\n2;Bia;200\n3;Caio;300',
    '3',
    'nenhuma',
    '3 600',
  ],
  ['o cliente que se chama total', 'Cliente;Valor\nAna;100\nTotal Fitness;250', '2', 'nenhuma', '2 350'],
  ['o fecho de cada mês', POR_MES, '2,5', 'todas', '5 210'],
  ['sem dúvida, o total no alto', VENDIDOS.replace('\n', '\nTOTAL;;;220;\n'), '', '', '3 220'],
  ['e o que diz como alguém pagou', 'Nome;Valor;Pago;Dia\nAna;10;Total;1\nBia;25;Total;2', '', '', '2 35'],
  ['e a linha ainda por preencher', `${VENDIDOS}\n04/12/2026;Eva;Pão;a ver;`, '', '', '4 220'],
  ['e a tabela ao lado', AO_LADO, '', '', '3 180'],
])(
  'quem lê as linhas em dúvida diz quais não são da lista: %s',
  async ([, planilha, emDuvida, fora, soma]) => {
    // The first request does not say what to leave out, which is what makes the search stop and
    // ask when a row is doubtful.
    const antes = await pedir('lista.csv', planilha, { resumo: valor })
    const { pergunta = '', linhas = [] } = antes.ok ? antes.tabela : {}
    // The question must appear exactly when the case expects doubtful rows: asking needlessly
    // fails as much as summing silently.
    expect(pergunta.startsWith('A CONTA AINDA NÃO FOI FEITA')).toBe(emDuvida !== '')
    // The row numbers are taken from the start of the listed lines, so the test compares which
    // rows are in doubt and not how they are worded.
    if (pergunta) expect(linhas.map((linha) => /^linha (\d+)/.exec(linha.join())?.[1]).join()).toBe(emDuvida)
    // The second request repeats the first with the reply added. In the cases without doubt the
    // reply is empty and the sum must still be right.
    expect((await perguntar('lista.csv', planilha, { resumo: { ...valor, fora } }))[0]).toBe(soma)
  },
)

test('o que explica uma soma vai com ela, como está agora no arquivo', async () => {
  // Returns the explanation that goes with a sum, split into one line per row, each saying whether
  // the row was counted.
  const explicar = async (planilha: string, fora = '') => {
    const uso = await pedir('lista.csv', planilha, { resumo: { ...valor, fora } })
    return uso.ok && uso.tabela.titulo?.split('\n')
  }
  // Em duas colunas, nada distingue as formas de pagamento das despesas.
  expect(await explicar('Despesa;Valor\nLuz;80\nGás;120\nTOTAL;200\nPix;150\nDinheiro;50')).toEqual([
    'linha 1, na conta: Luz · 80',
    'linha 2, na conta: Gás · 120',
    'linha 3, FORA da conta: TOTAL · 200',
    'linha 4, na conta: Pix · 150',
    'linha 5, na conta: Dinheiro · 50',
  ])
  // The new sale goes in at the top because replace changes just the first line break. Every row
  // below moves down by one, so number 4, formerly the total, now names Caio's sale.
  const comOutra = VENDIDOS.replace('\n', '\n30/11/2026;Eva;Pão;5;01/12/2026\n')
  // The reply still says 4, and the explanation shows what is on row 4 now: a sale left out and
  // the 220 counted. The reader can notice that the numbers have shifted only because the current
  // contents are spelled out.
  expect(await explicar(`${comOutra}\n;;;220`, '4')).toEqual([
    'linha 1, na conta: 30/11/2026 · Eva · Pão · 5 · 01/12/2026',
    'linha 2, na conta: 01/12/2026 · Ana · Bolo · 100 · 05/12/2026',
    'linha 3, na conta: 02/12/2026 · Bia · Torta · 50 · 06/12/2026',
    'linha 4, FORA da conta: 03/12/2026 · Caio · Bolo · 70 · 07/12/2026',
    'linha 5, na conta: 220',
  ])
})

test('quem conta as vendas também não conta o fecho de um mês', async () => {
  const porCliente = { somar: '', por: 'Cliente', fora: '' }
  // Counting by client sums no column, yet the closings of January and February, rows 2 and 5,
  // must still be questioned, or they would be counted as visits. The slice drops the notice.
  expect((await perguntar('mes.csv', POR_MES, { resumo: porCliente })).slice(0, -1)).toEqual([
    'linha 2, que é a soma das de cima: JANEIRO · 1 · 50 · 50 · 5',
    'linha 5, que é a soma das de cima: 2 · 80 · 8',
  ])
})

// Totals are in hours and minutes and may pass 24: 9:00 + 8:30 + 36:30 = 54:00. A plain 8 among
// times counts as eight hours, so -0:30 + 8 + 1:10 = 08:40. A thousand times twenty minutes must
// be exactly 333:20, with no rounding drift. Times mixed with kilos give no sum.
test.for<[caso: string, horas: string, soma: string]>([
  ['como o Excel as mostra', '09:00|8:30:00|36:30', '3 54:00'],
  ['como se escrevem', '9h|7h30|8 horas|1h 15min', '4 25:45'],
  ['com um saldo e um número', '-0:30|8|1:10', '3 08:40'],
  ['vinte minutos, mil vezes', Array(1_000).fill('0:20').join('|'), '1000 333:20'],
  ['ao lado de outra unidade, nenhuma', '1:30|2 kg', '2 (nenhum número)'],
])('quantas horas a Neide fez? %s', async ([, horas, soma]) => {
  // Rui's row is there to be filtered out; his 5:00 would show in the sum if it slipped in.
  const ponto = ['Dia;Quem;Horas', ...horas.split('|').map((dela) => `01/12/2026;Neide;${dela}`), ';Rui;5:00']
  const dela = { procurar: 'neide', resumo: { somar: 'Horas', por: '' } }
  expect((await perguntar('ponto.csv', ponto.join('\n'), dela))[0]).toBe(`Neide ${soma}`)
})

test('"Ana" também acha a Mariana, e cada uma tem a sua conta', async () => {
  const fiado = 'Cliente;Data;Valor\nAna;01/12/2026;45\nMariana;02/12/2026;200\nANA;01/12/2026;30'
  // The search text also occurs inside "Mariana", so the answer is split by name, with an optional
  // second grouping after it.
  const daAna = (por = '') =>
    perguntar('fiado.csv', fiado, { procurar: 'ana', resumo: { somar: 'Valor', por } })
  const juntas = expect.stringMatching(/^todas estas juntas .*3 275$/)
  // "Ana" and "ANA" are one person, 45 + 30 = 75, and Mariana keeps her 200. The joint line of 275
  // comes last, so nobody takes it for Ana's debt.
  expect((await daAna()).slice(0, -1)).toEqual(['Mariana 1 200', 'Ana 2 75', juntas])
  expect((await daAna('Data')).slice(0, -1)).toEqual([
    'Ana 2026-12-01 2 75',
    'Mariana 2026-12-02 1 200',
    juntas,
  ])
})

test('o nome nas metas ao lado não soma a venda de outro, nem faz das dele um total', async () => {
  // The goals table beside the sales has the names crossed: Bia's name stands next to Ana's sale,
  // and Ana's next to Bia's.
  const vendas = 'Quem;Dia;Valor;;Metas;\nAna;1;10;;Bia;50\nBia;2;20;;Ana;50\nBia;3;31;;;'
  const daBia = (filtro: Partial<Filtro>) => perguntar('metas.csv', vendas, { procurar: 'bia', ...filtro })
  // Only sales with Bia in the sales table count: 20 + 31 = 51. Ana's 10 must not join them
  // because of the name at the side.
  expect(await daBia({ resumo: valor })).toContain('Bia 2 51')
  // A listing does include the row where Bia appears at the side, hence three. The exact
  // comparison also proves that no warning about totals is attached.
  expect((await daBia({})).at(-1)).toBe('São 3 ao todo, e aqui estão todas.')
})

test('um título e um total não são vendas que o dia pedido deixou de fora', async () => {
  const meses =
    'Data;Cliente;Valor\nNOVEMBRO;;\n30/11/2026;Ana;1\nTotal;;1\nDEZEMBRO;;\n01/12/2026;Bia;2\nTotal;;2'
  const filtro = { coluna: 'Data', faixa: DEZEMBRO, resumo: valor }
  // The month headings and Total rows have no date, but they are not sales with an unknown day.
  // Element 1 is the notice, since the sum takes one line.
  expect((await perguntar('meses.csv', meses, filtro))[1]).not.toContain('não se compara')
})

test('o total de todos não vai a um cliente, e o cliente que se chama assim é atendido', async () => {
  const conferir = vi.fn()
  const fiado = 'Cliente;Valor;Fone\nAna;10;31988112233\nTotal Fitness;25;31988112234\nTOTAL;35;'
  // Both requests find one row, but just the first is a real total: 10 + 25 = 35. The client
  // called Total Fitness must reach the check without being marked as one.
  for (const [igualA, totais] of [
    ['total', 1],
    ['total fitness', 0],
  ] as const) {
    await perguntar('fiado.csv', fiado, { coluna: 'cliente', igualA, doGestor: false }, conferir)
    expect(conferir.mock.lastCall?.[0]).toMatchObject({ linhas: { length: 1 }, totais: { size: totais } })
  }
})

test('o que está abaixo da lista não manda para uma pessoa o cliente da última linha', async () => {
  // Appends rows under the last sale and returns how many of them the search considers possibly
  // part of Caio's entry.
  const daUltima = async (abaixo: string) => {
    const conferir = vi.fn()
    await perguntar('ultima.csv', `${VENDIDOS}\n${abaixo}`, { coluna: 'Cliente', igualA: 'Caio' }, conferir)
    return conferir.mock.lastCall?.[0].abaixo.length
  }
  // An average (220 / 3 = 73,33) and a nameless 220 describe the whole list, so neither may be
  // attached to Caio just because his row is the last.
  for (const total of [';;Média;73,33', ';;;220']) expect(await daUltima(total)).toBe(0)
  // Two nameless items with other prices could really be his purchases, so both are handed over
  // for checking.
  expect(await daUltima(';;Torta;30\n;;Pão;5')).toBe(2)
  // The total of 30 in the middle closes Ana and Bia, not Caio below it. The exact notice shows
  // that he gets his row without any remark about it.
  const [resposta, aviso] = await perguntar('fiado.csv', 'Cliente;Valor\nAna;10\nBia;20\nTOTAL;30\nCaio;40', {
    procurar: 'caio',
    doGestor: false,
  })
  expect([resposta, aviso]).toEqual(['Caio 40', 'Só há esta.'])
})

/** Digitado em dezembro, "2/1" ganha o ano que acaba, e a célula só mostra o dia e o mês. */
test.for<[pergunta: string, filtro: Partial<Filtro>, resposta: string[], aviso: string]>([
  [
    'quem vem nesta semana?',
    { faixa: { de: '2026-12-28', ate: '2027-01-03' } },
    ['2026-12-30 (ano?) Ana 10', '2026-01-02 (ano?) Bia 20', '2027-01-03 Caio 40'],
    'só mostra o dia e o mês',
  ],
  ['e no dia 2?', { igualA: '02/01/2027' }, ['2026-01-02 (ano?) Bia 20'], 'só mostra o dia e o mês'],
  ['e em janeiro?', { igualA: '2027-01' }, ['2027-01-03 Caio 40'], 'cujo ano a planilha não mostra'],
  [
    'quanto entra nesta semana?',
    { faixa: { de: '2026-12-28', ate: '2027-01-03' }, resumo: valor },
    ['2 50'],
    'cujo ano a planilha não mostra',
  ],
])('sem o ano na planilha, %s', async ([, filtro, resposta, aviso]) => {
  // Excel stores a date as a count of days in which 1 January 1970 is 25569, so 2026-12-30 becomes
  // 46386. The style index decides whether the year is displayed.
  const linha = (dia: string, estilo: number, nome: string, preco: number) =>
    `<row><c s="${estilo}"><v>${Date.parse(dia) / 86_400_000 + 25_569}</v></c><c t="str"><v>${nome}</v></c><c t="str"><v>${preco}</v></c></row>`
  const nomes = ['Dia', 'Nome', 'Valor'].map((nome) => `<c t="str"><v>${nome}</v></c>`).join('')
  const agenda = [
    linha('2026-12-30', 1, 'Ana', 10),
    linha('2026-01-02', 1, 'Bia', 20),
    linha('2027-01-03', 0, 'Caio', 40),
  ]
  // Style 0 uses built-in format 14, which shows the year, and style 1 uses 16, day and month
  // only. Bia's cell therefore stores January 2026 without the sheet revealing it: she is listed,
  // marked "(ano?)", for the week that reaches January 2027, but the sum leaves her out and gives
  // 10 + 40 = 50.
  const bytes = await montarXlsx(`<row>${nomes}</row>${agenda.join('')}`, {
    'xl/styles.xml': '<s><cellXfs><xf numFmtId="14"/><xf numFmtId="16"/></cellXfs></s>',
  })
  expect(await perguntar('agenda.xlsx', bytes, { coluna: 'Dia', ...filtro })).toEqual([
    ...resposta,
    expect.stringContaining(aviso),
  ])
})

test('ao lado do total, um saldo não o faz passar por uma venda', async () => {
  // The balance runs 35, 81,80, 199,80, while the purchases make 46,80 + 118 = 164,80. On the
  // Total row the balance is not a sum of the column above it, and that must not hide that 164,80
  // is. The opening row is counted without a value.
  const caderneta =
    'Freguês;Compra;Valor;Saldo\nZefa;Saldo anterior;;35\n;Arroz;46,80;81,80\n;Gás;118;199,80\n;Total;164,80;199,80'
  expect((await perguntar('caderneta.csv', caderneta, { resumo: valor }))[0]).toBe('3 164,80')
})

test('o nome de uma linha não a esconde de um cliente', async () => {
  // "Corte e barba" costs exactly 50 + 30 and "Óleo Total" contains the word total, yet both are
  // services a client may ask about. Length 2 means the row and its notice.
  const precos = 'Serviço;Preço\nCorte;50\nBarba;30\nCorte e barba;80\nÓleo Total;;'
  for (const procurar of ['corte e barba', 'óleo total'])
    expect(
      await perguntar('lista.csv', precos, { procurar, doGestor: false, desde: undefined }),
    ).toHaveLength(2)
})

test('no Excel, um texto é brasileiro, a conta que soma a coluna é um total, e só o gestor vê a coluna escondida', async () => {
  const linhas = [
    ['Produto', 'Custo', 'Valor'],
    ['Sino', '7', '1.250'],
    ['Vela', '3', '36'],
  ]
  const emXml = linhas.map(
    (linha) => `<row>${linha.map((texto) => `<c t="str"><v>${texto}</v></c>`).join('')}</row>`,
  )
  // The empty cell in the middle keeps the formula in column C. Its label says "Dezembro", so the
  // formula is what reveals the row as a total.
  const soma = '<row><c t="str"><v>Dezembro</v></c><c/><c><f>SUM(C2:C3)</f><v>1286</v></c></row>'
  const bytes = await montarXlsx('', {
    [PARTE_DA_ABA]: `<w><cols><col min="2" max="2" hidden="1"/></cols><sheetData>${emXml.join('')}${soma}</sheetData></w>`,
  })
  // Stored as text, "1.250" is read the Brazilian way: 1250 + 36 = 1286, with the SUM row left out
  // and no question asked.
  expect(await perguntar('sinos.xlsx', bytes, { resumo: valor })).toContain('2 1286')
  // The cost is in a hidden column, so it is dropped for others and kept for the manager in the
  // next assertion.
  expect(await perguntar('sinos.xlsx', bytes, { procurar: 'sino', doGestor: false })).toContain('Sino 1.250')
  expect(await perguntar('sinos.xlsx', bytes, { procurar: 'sino' })).toContain('Sino 7 1.250')
})

/** As fórmulas de cada coluna, com o valor depois de um "=": "SUM(B2:B3)=30". */
const comFormulas = (linhas: string[]) =>
  montarXlsx(
    linhas
      .map((linha, i) => {
        const celulas = linha.split(';').map((celula, coluna) => {
          // Splits "formula=value" at the last equals sign. A bare integer has no formula, and
          // anything that does not end in an integer leaves numero undefined and becomes a text
          // cell.
          const [, formula = '', numero] = /^(?:(.+)=)?(-?\d+)$/.exec(celula) ?? []
          const conteudo = numero ? `><f>${formula}</f><v>${numero}</v>` : ` t="str"><v>${celula}</v>`
          // Cells carry real addresses because the formulas refer to them: the header is row 1 and
          // the data starts at B2. The letters allow four columns at most.
          return `<c r="${'ABCD'[coluna]}${i + 1}"${conteudo}</c>`
        })
        return `<row r="${i + 1}">${celulas.join('')}</row>`
      })
      .join('')
      .replaceAll('<f></f>', ''),
  )
// A formula that reads the rows above marks a total, and so do an average and a total minus
// something: 10 + 25 stays 35. A row fed from other sheets is new money, 10 + 25 + 7 = 42. A
// column in which each row builds on earlier ones is ordinary data, 1 + 3 + 5 + 8 = 17.
test.for<[caso: string, linhas: string[], soma: string]>([
  [
    'o total, a média e o que o total lê',
    [
      'Quem;Valor;Dia;Obs',
      'Ana;10;1;x',
      'Bia;20;2;x',
      ';30;;',
      'Dezembro;SUM(B2:B4)=60;;',
      'Por dia;AVERAGE(B2:B4)=20;;',
    ],
    '3 60',
  ],
  [
    'um total que desconta outro',
    ['Quem;Valor', 'Ana;10', 'Bia;25', 'Mês;SUM(B2:B3)=35', 'Resta;B4-B2=25'],
    '2 35',
  ],
  [
    'o que vem de outras abas',
    ['Quem;Valor', 'Ana;10', 'Bia;25', 'Filial;SUM(A!B2:B9)+SUM(B!B2:B9)=7'],
    '3 42',
  ],
  [
    'um saldo em que cada linha lê as de cima',
    ['Quem;Valor', 'Ana;1', 'Bia;B2+B2+1=3', 'Caio;B2+B3+1=5', 'Duda;B3+B4=8'],
    '4 17',
  ],
])('no Excel, a fórmula diz o que é um total: %s', async ([, linhas, soma]) => {
  expect((await perguntar('formulas.xlsx', await comFormulas(linhas), { resumo: valor }))[0]).toBe(soma)
})

test('uma letra que se perdeu não estraga as outras, e quem não é achado pode ser por isso', async () => {
  const fiado = Buffer.from('Nome;Valor\nJoão;10\nBia Conceição;5\nJo')
  // The byte 0xE3 is "ã" in Latin-1 but is invalid in this UTF-8 text, as in a file joined from
  // two programs. Reading everything as Latin-1 would save this letter and spoil the others.
  const comUmaPerdida = Buffer.concat([fiado, Buffer.of(0xe3), Buffer.from('o Luís;7')])
  const perdida = expect.stringContaining('Há letras que se perderam')
  expect(await perguntar('fiado.csv', comUmaPerdida, { procurar: 'joão' })).toEqual(['João 10', perdida])
  // The second João cannot be found because his "ã" is gone, so the refusal has to say that
  // letters were lost; otherwise it would read as proof that he is not there.
  expect(await perguntar('fiado.csv', comUmaPerdida, { procurar: 'joão luís' })).toEqual(perdida)
  expect(await perguntar('fiado.csv', fiado, { procurar: 'joão' })).toEqual(['João 10', 'Só há esta.'])
})

/**
 * The formula in the other sheet's first cell changes with the day, so a calculation that reads
 * Dia!A1 does too.
 */
const OUTRA_ABA = {
  'xl/worksheets/sheet2.xml': '<w><sheetData><row><c><f>TODAY()</f></c></row></sheetData></w>',
}
/**
 * Here the dependence on the day hides behind a defined name, which has to be resolved to be
 * noticed.
 */
const COM_NOME = {
  'xl/workbook.xml':
    '<w><sheets><sheet name="a"/></sheets><definedName name="Hoje">TODAY()</definedName></w>',
}
// A stored result such as VENCIDO is as old as the last calculation. The last column is the day
// the answer must admit to; without it no warning is expected, either because the file was saved
// today or because no calculation in the table uses the day.
test.for<[caso: string, titulo: string, formula: string, partes: Record<string, string>, dia?: string]>([
  ['pela própria conta', 'Contas', 'IF(TODAY()&gt;B2,1,0)', {}, '18/12/2026'],
  ['por uma célula acima da tabela', '=NOW()', 'IF($A$1&gt;B2,1,0)', {}, '18/12/2026'],
  ['por outra aba', 'Contas', 'IF(Dia!A1&gt;B2,1,0)', OUTRA_ABA, '18/12/2026'],
  ['por um nome', 'Contas', 'IF(Hoje&gt;B2,1,0)', COM_NOME, '18/12/2026'],
  [
    'sem nada que diga de quando é',
    'Contas',
    'TODAY()-B2',
    { 'docProps/core.xml': '<p/>' },
    'em que ela foi salva',
  ],
  [
    'mas foi salva hoje',
    'Contas',
    'TODAY()-B2',
    { 'docProps/core.xml': '<p><t:modified>2026-12-30T09:00:00Z</t:modified></p>' },
  ],
  ['só no título', '=TODAY()', '', {}],
  ['mas nenhuma conta usa o dia', 'Contas', 'B2*2', {}],
])('quem está vencido em uma planilha que muda com o dia, %s', async ([, titulo, formula, partes, dia]) => {
  // Twelve days after the file's default save date, so a result stored then may no longer hold.
  vi.useFakeTimers({ now: new Date('2026-12-30T12:00'), toFake: ['Date'] })
  // A leading equals sign makes a formula cell with the stored result 46374, which is 18/12/2026,
  // the same day as the save date below.
  const texto = (celula: string) =>
    celula.startsWith('=')
      ? `<c><f>${celula.slice(1)}</f><v>46374</v></c>`
      : `<c t="str"><v>${celula}</v></c>`
  const situacao = `<c t="str">${formula && `<f>${formula}</f>`}<v>VENCIDO</v></c>`
  const linhas = [
    texto(titulo),
    texto('Nome') + texto('Dia') + texto('Situação'),
    `${texto('Ana')}<c><v>46360</v></c>${situacao}`,
  ]
  // The case's own parts are spread last so that they can replace the save date, either with
  // today's or with none.
  const bytes = await montarXlsx(linhas.map((linha) => `<row>${linha}</row>`).join(''), {
    'docProps/core.xml': '<p><t:modified>2026-12-18T15:00:00Z</t:modified></p>',
    ...partes,
  })
  const esperado = dia ? expect.stringContaining(`é do dia ${dia}`) : expect.not.stringContaining('é do dia')
  for (const doGestor of [true, false]) {
    expect(await perguntar('contas.xlsx', bytes, { procurar: 'vencido', doGestor })).toEqual([
      'Ana 46360 VENCIDO',
      esperado,
    ])
    // Finding nobody "em dia" may also be due to stale results, so the refusal must carry the same
    // warning, for the manager and for others.
    expect(await perguntar('contas.xlsx', bytes, { procurar: 'em dia', doGestor })).toEqual(esperado)
  }
  vi.useRealTimers()
})

test('quem pinta de verde o que foi pago fica sabendo que ela não lê cores', async () => {
  const linha = (nome: string, estilo: number) =>
    `<row><c s="${estilo}" t="str"><v>${nome}</v></c><c><v>5</v></c></row>`
  // Style 2 is the only painted data row, one of Ana's two. The header has a fill as well, but
  // that is decoration and must not cause the warning for Bia.
  const bytes = await montarXlsx(linha('Nome', 3) + linha('Ana', 1) + linha('Ana', 2) + linha('Bia', 1), {
    'xl/styles.xml': '<s><cellXfs><xf/><xf fillId="0"/><xf fillId="2"/><xf fillId="12"/></cellXfs></s>',
  })
  const aviso = async (procurar: string) => (await perguntar('cores.xlsx', bytes, { procurar })).at(-1)
  expect(await aviso('ana')).toContain('não leio cores')
  expect(await aviso('bia')).not.toContain('cores')
})

test.for(['2026-12', '12/2026', 'dezembro', 'Dez/26'])('um mês se pede como "%s"', async (mes) => {
  // In January 2027, "dezembro" without a year has to mean the one just past, not the coming one
  // and not 2025.
  vi.useFakeTimers({ now: new Date('2027-01-10T12:00'), toFake: ['Date'] })
  const dias = 'Dia;Nome\n2026-12-30;Ana\n01/12/2026;Bia\n2025-12-30;Caio\n2027-01-02;Duda'
  const doMes = await perguntar('dias.csv', dias, { coluna: 'dia', igualA: mes })
  expect(doMes.slice(0, -1)).toEqual(['2026-12-30 Ana', '01/12/2026 Bia'])
  // Free text search must recognise the month as well and return the same rows, whichever way each
  // date is written. The notices are left out of the comparison.
  expect((await perguntar('dias.csv', dias, { procurar: mes })).slice(0, -1)).toEqual(doMes.slice(0, -1))
  vi.useRealTimers()
})

// The values are 4, 1, 2 and 8, so a sum shows which rows entered: 11 is 1 + 2 + 8, all of 2026.
// May goes back to 2026-05, and November to May crosses into 2027. When the year was assumed the
// notice names it; when it was given, or a single day was asked for, the notice stays silent.
test.for<[pedido: string, filtro: Partial<Filtro>, linhas: string[], ano?: string]>([
  [
    'maio',
    { coluna: 'dia', igualA: 'maio' },
    ['10/05/2026 Ana 1', '2026-05-31 Bia 2'],
    'há linhas: 2026-05. Diga o ano',
  ],
  [
    'maio, em qualquer coluna',
    { procurar: 'Maio' },
    ['10/05/2026 Ana 1', '2026-05-31 Bia 2', '01/12/2026 Maio 8'],
    '2026-05',
  ],
  [
    'maio, em uma soma',
    { coluna: 'dia', faixa: { de: 'maio', ate: 'maio' }, resumo: valor },
    ['2 3'],
    '2026-05',
  ],
  [
    'novembro a maio',
    { coluna: 'dia', faixa: { de: 'novembro', ate: 'maio' } },
    ['01/12/2026 Maio 8'],
    '2026-11 a 2027-05',
  ],
  [
    'janeiro a dezembro',
    { coluna: 'dia', faixa: { de: 'janeiro', ate: 'dezembro' }, resumo: valor },
    ['3 11'],
    '2026-01 a 2026-12',
  ],
  ['maio de 2025', { coluna: 'dia', igualA: 'maio de 2025' }, ['05/05/2025 Caio 4']],
  ['um dia de maio', { coluna: 'dia', igualA: '10/05' }, ['10/05/2026 Ana 1']],
])('em dezembro, quem pede %s lê o ano mais perto em que há linhas', async ([, filtro, linhas, ano]) => {
  vi.useFakeTimers({ now: new Date('2026-12-10T12:00'), toFake: ['Date'] })
  const dias = 'Dia;Nome;Valor\n05/05/2025;Caio;4\n10/05/2026;Ana;1\n2026-05-31;Bia;2\n01/12/2026;Maio;8'
  const resposta = await perguntar('dias.csv', dias, filtro)
  expect(resposta.slice(0, -1)).toEqual(linhas)
  expect(resposta.at(-1)).toEqual(ano ? expect.stringContaining(ano) : expect.not.stringContaining('o ano'))
  vi.useRealTimers()
})

test('o que o gestor riscou no Excel chega riscado, e tem uma conta à parte', async () => {
  const linha = (estilo: number, ...celulas: string[]) =>
    `<row>${celulas.map((texto) => `<c s="${estilo}" t="str"><v>${texto}</v></c>`).join('')}</row>`
  // The third font has the strike element switched off, so testing merely for its presence would
  // wrongly cross out Ana's second row.
  const fontes = ['', '<strike/>', '<strike val="false"/>'].map((risco) => `<font><b/>${risco}</font>`)
  const estilos = [0, 1, 2].map((fonte) => `<xf fontId="${fonte}"/>`)
  const bytes = await montarXlsx(
    linha(0, 'Nome', 'Valor') + linha(1, 'Ana', '10') + linha(2, 'Ana', '5') + linha(0, 'Bia', '7'),
    { 'xl/styles.xml': `<s><fonts>${fontes.join('')}</fonts><cellXfs>${estilos.join('')}</cellXfs></s>` },
  )
  const aviso = expect.stringContaining('riscado')
  expect(await perguntar('fiado.xlsx', bytes, { procurar: 'ana' })).toEqual([
    '~~Ana~~ ~~10~~',
    'Ana 5',
    aviso,
  ])
  // The valid sum is 5 + 7 = 12 in two rows; the crossed-out 10 gets a line of its own, marked
  // like the cells in a listing.
  expect(await perguntar('fiado.xlsx', bytes, { resumo: valor })).toEqual(['2 12', '~~1~~ ~~10~~', aviso])
})

test('quem não folheia recebe as mais novas, estejam no fim ou no alto', async () => {
  // Takes the header and the five sales, leaving out the title and the two closing rows.
  const [nomes = '', ...vendas] = VENDAS.split('\n').slice(1, 7)
  // With room for one row and no starting point, the search itself has to pick which of Ana's
  // three sales to return.
  const daAna = (linhas: string[]) =>
    perguntar('ana.csv', [nomes, ...linhas].join('\n'), {
      procurar: 'ana',
      linhas: 1,
      doGestor: false,
      desde: undefined,
    })
  const aUltima = '01/01/2027 Ana Torta a ver 02/01/2027'
  const estao = (qual: number) =>
    expect.stringContaining(`São 3 ao todo, e aqui só estão as de ${qual} a ${qual}`)
  // The newest sale is the third match when the file grows downwards and the first when it grows
  // upwards, so the choice must follow the dates and not the position.
  expect(await daAna(vendas)).toEqual([aUltima, estao(3)])
  expect(await daAna(vendas.toReversed())).toEqual([aUltima, estao(1)])
})

test('a conta que não dá para fazer é recusada, e não vale zero', async () => {
  // Expects a refusal, so the text checks below run on a plain string that quotes what was asked.
  const recusa = (filtro: Partial<Filtro>) => perguntar('vendas.csv', VENDAS, filtro)
  expect(await recusa({ resumo: { somar: 'Preço', por: '' } })).toContain('a coluna "Preço" não existe')
  expect(await recusa({ coluna: 'Data', faixa: { de: 'ontem', ate: '' } })).toContain(
    'precisam ser dois dias',
  )
  expect(await recusa({ coluna: 'Data', faixa: { de: '2028-01-01', ate: '' } })).toContain(
    'nenhuma linha com Data a partir de "2028-01-01"',
  )
})

test('o ponto do Excel separa os centavos, e ela fica sabendo quando dá para confundir', async () => {
  // These are numeric cells, where the file format uses the point for decimals whatever the user's
  // language: 4.599 + 1.001 = 5,60. A text cell with the same characters could mean thousands,
  // hence the hint on how to read it.
  const linhas = ['<c t="str"><v>litro</v></c>', '<c><v>4.599</v></c>', '<c><v>1.001</v></c>']
  const bytes = await montarXlsx(linhas.map((celula) => `<row>${celula}</row>`).join(''))
  expect(await perguntar('litro.xlsx', bytes, {})).toContainEqual(expect.stringContaining('quatro e pouco'))
  expect(await perguntar('litro.xlsx', bytes, { resumo: { somar: 'litro', por: '' } })).toContain('2 5,60')
})

const COMO_LI = expect.stringContaining('Li o ponto como o dos milhares')
// One column alone may not settle it, so the others are consulted: 7.20 elsewhere makes 12.350 a
// weight (12,35 + 9,75 = 22,10), while 7,20 makes 1.250 a thousand and more (1250 + 9 = 1259).
// Phone and item numbers are no evidence. If nothing decides, or the file contradicts itself,
// thousands are assumed and the notice says so.
test.for<[caso: string, planilha: string, soma: string, ate10: string, aviso?: unknown]>([
  ['um programa pesa em quilos', 'Farinha;12.350;7.20|Sal;9.750;3.10', '2 22,10', 'Sal 9.750 3.10'],
  ['outro, sem zeros a mais', 'Farinha;12.355;7.2|Sal;9.75;12.0', '2 22,105', 'Sal 9.75 12.0'],
  ['e um americano separa os milhares', 'Prego;1,250;7.20|Sal;9;3.10', '2 1259', 'Sal 9 3.10'],
  ['com um preço brasileiro, são milhares', 'Prego;1.250;7,20|Sal;9;3.10', '2 1259', 'Sal 9 3.10'],
  ['quem digitou misturou tudo', 'Mesa;1.250;7|Vela;9.90;3', '2 1259,90', 'Vela 9.90 3', COMO_LI],
  ['nada decide', 'Mesa;1.250;7|Vela;9;3', '2 1259', 'Vela 9 3', COMO_LI],
  ['o ponto de um telefone não decide', 'Mesa;1.250;3322.1100|Vela;9;1', '2 1259', 'Vela 9 1', COMO_LI],
  ['nem o do número de um item', 'Mesa;1.250;1.1|Vela;9;1.2', '2 1259', 'Vela 9 1.2', COMO_LI],
])('o arquivo inteiro diz o que o ponto separa: %s', async ([, linhas, soma, ate10, aviso]) => {
  const planilha = `Produto;Estoque;Outro\n${linhas.replaceAll('|', '\n')}`
  const [conta, ressalva] = await perguntar('ponto.csv', planilha, { resumo: { somar: 'estoque', por: '' } })
  expect([conta, ressalva]).toEqual([soma, aviso ?? expect.not.stringContaining('Li o ponto')])
  // The range has to use the same reading as the sum: 9.750 is under 10 only as a decimal.
  const poucos = { coluna: 'estoque', faixa: { de: '', ate: '10' } }
  expect((await perguntar('ponto.csv', planilha, poucos))[0]).toBe(ate10)
})

test('sem achar ninguém, ela também diz como leu o ponto', async () => {
  const filtro = { coluna: 'estoque', faixa: { de: '', ate: '10' } }
  // Read as thousands, nothing is under 10. The refusal must reveal that reading, since with
  // decimals both rows would have matched.
  expect(await perguntar('ponto.csv', 'Produto;Estoque\nMesa;1.250\nVela;3.500', filtro)).toEqual(COMO_LI)
})

test('três pessoas digitaram, e o cliente é um só', async () => {
  // Accents, case, doubled spaces and a final full stop do not make a new client, and neither does
  // a country code before a phone number. The last two rows contain the same digits in the same
  // order but differ in the hyphen, so stripping punctuation from everything would wrongly merge
  // them.
  const fiado = `Cliente;Valor
José Antônio;10
Bia;25
Jose  Antonio;10
JOSÉ ANTONIO.;10
Bar 3 Irmãos;9
BAR 3 IRMAOS.;9
(41) 98800-0203;4
5541988000203;4
1-12;1
11-2;1`
  const porCliente = await perguntar('fiado.csv', fiado, { resumo: { somar: 'valor', por: 'cliente' } })
  // The last two elements, the joint total and the notice, are dropped.
  expect(porCliente.slice(0, -2)).toEqual([
    'José Antônio 3 30',
    'Bia 1 25',
    'Bar 3 Irmãos 2 18',
    '(41) 98800-0203 2 8',
    '1-12 1 1',
    '11-2 1 1',
  ])
})

// A minus may stand before or after, and parentheses count as one. A single unit is ignored, but
// grams beside kilos leave both unread, since adding 500 and 2 would be meaningless. Text that is
// not one number gives undefined and not zero.
test.for<[coluna: string, lidos: (number | undefined)[]]>([
  ['1.234|R$ 1.234,56|-10|10,00-|(5)', [1234, 1234.56, -10, -10, -5]],
  ['1.250|12.800|36', [1250, 12_800, 36]],
  ['1.234|10,5|12.50|1,234.50', [1234, 10.5, 12.5, 1234.5]],
  ['4|8 pessoas|1 pessoa', [4, 8, 1]],
  ['10,00D|5,00D', [10, 5]],
  ['30,5 m²|12', [30.5, 12]],
  ['500 g|2 kg|3', [undefined, undefined, 3]],
  ['|x|12%|1,2,3|11 9000', [undefined, undefined, 12, undefined, 119000]],
])('os números de uma coluna com %s', ([coluna, lidos]) => {
  const celulas = coluna.split('|')
  // The reader is built from the whole column before any cell is read, because a cell such as
  // 1.250 depends on its neighbours.
  expect(celulas.map(leitorDeNumeros(celulas))).toEqual(lidos)
})

// 12/31 can only be month first, so 12/05 beside it becomes 5 December; a 31/12 in the same column
// cancels that evidence and it returns to 12 May. A month alone yields its last day, 28 February
// for fev/27, and impossible days such as 40/12 yield nothing.
test.for<[coluna: string, lidos: string[]]>([
  [
    '05/12/2026|2026-12-05 18:00|5.12.26|ontem|40/12/2026',
    ['2026-12-05 ', '2026-12-05 18:00', '2026-12-05 ', '', ''],
  ],
  ['12/05/2026|12/31/2026', ['2026-12-05 ', '2026-12-31 ']],
  ['12/05/2026|12/31/2026|31/12/2026', ['2026-05-12 ', '2026-12-31 ', '2026-12-31 ']],
  ['12 de dezembro de 2026 10:30 hs.|2 sacos de cimento', ['2026-12-12 10:30', '']],
  ['seg 28/12|2/1 às 9h|19h30', ['2026-12-28 ', '2027-01-02 09:00', ' 19:30']],
  ['11/2026|fev/27|2026-12', ['2026-11-30 ', '2027-02-28 ', '2026-12-31 ']],
  ['05/12|11/26', ['2026-12-05 ', '2026-11-30 ']],
])('os dias e as horas de uma coluna com %s', async ([coluna, lidos]) => {
  const linhas = coluna.split('|').map((celula) => [celula])
  // Has to finish before any cell is read, since the order of day and month is settled by the
  // column as a whole.
  await tirarADuvidaDoMes(linhas)
  const datas = linhas.flat().map(dataDa)
  // The reference day is passed in, so these cases do not depend on the clock: seen from 20
  // December 2026, 28/12 stays in 2026 and 2/1 goes to 2027. The space remains when there is no
  // hour, and a lone hour leaves the day empty.
  expect(
    datas.map((data) => (data ? `${diaDa(data, new Date('2026-12-20'))} ${data.hora ?? ''}` : '')),
  ).toEqual(lidos)
})
