/*
 * Exercises lerXlsx on sample workbooks from disk and on small ones assembled in memory, where a
 * test supplies the rows or replaces single parts of the zip, and null takes a part out. Tests
 * about content go through linhasDe, which turns the grid into plain text and throws if the
 * reading was refused. Those about refusals, hidden rows, other tabs and truncation call lerXlsx
 * directly, because they need the rest of its result. Number formats are checked apart, straight
 * on celulaDoNumero.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { comTextos, montarXlsx, PARTE_DA_ABA, PARTE_DOS_TEXTOS, planilhaDeExemplo } from '#apoio/planilhas'
import { celulaDoNumero, classificarFormato } from './formatos'
import { TETO_LINHAS_LIDAS, textoDa } from './grade'
import { TETO_ENTRADA_ZIP } from './pacote'
import { lerXlsx } from './xlsx'

const LOJA = readFileSync(planilhaDeExemplo('loja'))
const UMA_LINHA = '<row><c><v>1</v></c></row>'
/**
 * With t="s" the value is not the text but its position, from zero, in the shared strings part.
 */
const doTexto = (indice: number) => `<row><c t="s"><v>${indice}</v></c></row>`
const MEGA = 1024 * 1024

/**
 * Throwing the refusal makes a failed reading show its reason instead of a mismatch of rows.
 * Walking by length visits the gaps too, and each row keeps its own length: nothing is padded to
 * the widest one.
 */
async function linhasDe(bytes: Buffer, aba = '') {
  const grade = await lerXlsx(bytes, aba)
  if (!grade.ok) throw new Error(grade.recusa)
  return grade.linhas.map((linha) =>
    Array.from({ length: linha.length }, (_, coluna) => textoDa(linha, coluna)),
  )
}

test('a primeira aba de um arquivo de verdade, com texto em negrito, buracos e uma linha vazia', async () => {
  // A gap in the middle becomes '', but cells missing at the end are not filled in: Bruno has four
  // and Ana five. The empty row leaves no entry.
  expect(await linhasDe(LOJA)).toEqual([
    ['Nome', 'CPF', '', 'Cidade', 'Situação'],
    ['Ana & Filhos', '111.222.333-44', 'vip', 'São Paulo', 'em dia'],
    ['Bruno', '555.666.777-88', '', 'Belém'],
    ['Carla', '', '', 'SAO PAULO', 'a | b'],
  ])
})

for (const nome of ['loja', 'loja-1904'] as const)
  test(`cada tipo de célula de ${nome}.xlsx, na aba achada sem acento`, async () => {
    // The name asked for differs from "Números & Datas" in case, accent and number of spaces, and
    // must still find it.
    const linhas = await linhasDe(readFileSync(planilhaDeExemplo(nome)), 'NUMEROS  & datas')
    // Dropping the header leaves rows of two cells, which serve as name and value pairs. Both
    // workbooks must give exactly the same texts.
    expect(Object.fromEntries(linhas.slice(1))).toEqual({
      data: '2024-01-01',
      'data e hora': '2024-01-01 18:00',
      hora: '12:00',
      duração: '36:30',
      preço: '-1234.5',
      dias: '3',
      lógico: 'verdadeiro',
      erro: '#N/A',
      fórmula: 'a<b',
      conta: '42',
    })
  })

/**
 * Day 45292 is 2024-01-01 and 0.75 of a day is 18:00. Beside a date the minutes are cut (0.7506 is
 * 18:00:51, expected as 18:00), while a time alone is rounded (0.9999 is 23:59:51, expected as
 * 24:00). 46327 and 46356 are the first and last days of November 2026. A quoted [h] or an escaped
 * % is only text and must not turn the number into a duration or a percentage. The 19 digit number
 * must keep every digit, which a JavaScript number could not do.
 */
const formatos: [codigo: string, valor: string, texto: string][] = [
  ['[$R$-416] #,##0.00_);[Red]\\(0\\)', ' 10.50 ', '10.50'],
  ['0\\ \\h', '8', '8'],
  ['General', '0.57999999999999996', '0.58'],
  ['General', '-1.1000000000000001E-2', '-0.011'],
  ['General', '7891234567890123456', '7891234567890123456'],
  ['0" [h]"', '8', '8'],
  ['General', '1234.0', '1234'],
  ['General', '4.1988000002E10', '41988000002'],
  ['0.0%', '0.155', '15.5%'],
  ['0\\%', '15', '15'],
  ['[$-416]d" de "mmmm', '45292.99', '2024-01-01 (ano?)'],
  ['d/m h:mm', '45292.7506', '2024-01-01 18:00 (ano?)'],
  ['mmmm', '46327', '2026-11'],
  ['mmm/yy', '46356', '2026-11'],
  ['h:mm', '45292.25', '06:00'],
  ['h:mm', '0.9999', '24:00'],
  ['[h]:mm', '-1.0625', '-25:30'],
  ['dd/mm', '1e20', '1e20'],
  ['dd/mm', 'ontem', 'ontem'],
]
// The last argument is the date system, in which serial 45292 falls on 2024-01-01.
for (const [codigo, valor, texto] of formatos)
  test(`${valor} no formato ${codigo}`, () =>
    expect(String(celulaDoNumero(valor, classificarFormato(codigo), 1900))).toBe(texto))

test('o que outros programas gravam: prefixos, caminho absoluto, formatos embutidos e linhas fora de ordem', async () => {
  // A cell's s is a position in cellXfs, not in cellStyleXfs, so s="1" here is format 14, a date;
  // 22 is a date with time and 46 is elapsed hours, hence 2 days as 48:00. Cells without r take
  // the place after the previous one.
  const bytes = await montarXlsx('', {
    'xl/workbook.xml': '<x:workbook><x:sheets><x:sheet name="Única" r:id="r9"/></x:sheets></x:workbook>',
    'xl/_rels/workbook.xml.rels': '<Rs><Relationship Target="/xl/outra.xml" Id="r9"/></Rs>',
    'xl/styles.xml': `<s><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>
      <cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="22"/><xf numFmtId="46"/></cellXfs></s>`,
    'xl/outra.xml': `\uFEFF<x:worksheet><x:sheetData>
      <x:row r="7"><x:c><x:v>2</x:v></x:c><x:c s="1"><x:v>45292</x:v></x:c>
        <x:c s="2"><x:v>45292.75</x:v></x:c><x:c s="3"><x:v>2</x:v></x:c></x:row>
      <x:row r="2"><x:c r="B2" t="inlineStr"> <x:is><x:r><x:t>p&#227;o </x:t></x:r><x:t>doce</x:t></x:is></x:c>
        <x:c t="s"><x:v>99</x:v></x:c><x:c t="b"><x:v>0</x:v></x:c></x:row>
    </x:sheetData></x:worksheet>`,
  })
  // Row 2 comes first although it is written after row 7. Its first cell is B2, which leaves '' in
  // column A, and text 99, which does not exist, also becomes ''.
  expect(await linhasDe(bytes)).toEqual([
    ['', 'pão doce', '', 'falso'],
    ['2', '2024-01-01', '2024-01-01 18:00', '48:00'],
  ])
})

test('a aba que se vê é lida no lugar das escondidas, e as outras à vista são ditas', async () => {
  // Plan3 has just a styled cell with no value, and is still expected among the other visible
  // tabs.
  const abas = [
    ['Config', 'veryHidden', '<row><c><v>1</v></c></row>'],
    ['Aux', 'hidden', '<row><c><v>2</v></c></row>'],
    ['Janeiro', 'visible', '<row><c><v>3</v></c></row>'],
    ['Fevereiro', 'visible', '<row><c t="inlineStr"><is><t>4</t></is></c></row>'],
    ['Plan3', 'visible', '<row><c s="1"/></row>'],
  ] as const
  const bytes = await montarXlsx('', {
    'xl/workbook.xml': `<w><sheets>${abas.map(([nome, estado], i) => `<sheet name="${nome}" state="${estado}" r:id="r${i}"/>`).join('')}</sheets></w>`,
    'xl/_rels/workbook.xml.rels': `<Rs>${abas.map((_, i) => `<Relationship Id="r${i}" Target="aba${i}.xml"/>`).join('')}</Rs>`,
    ...Object.fromEntries(
      abas.map(([, , linhas], i) => [`xl/aba${i}.xml`, `<w><sheetData>${linhas}</sheetData></w>`]),
    ),
  })
  // With no name given, the first visible tab wins over the two hidden ones that precede it.
  expect(await linhasDe(bytes)).toEqual([['3']])
  expect(await lerXlsx(bytes, '')).toMatchObject({
    aba: 'Janeiro',
    outras: 'Fevereiro, Plan3',
  })
  // A hidden tab can still be read when asked for by name, and then the others are not listed.
  expect(await lerXlsx(bytes, 'aux')).toMatchObject({ ok: true, outras: '' })
})

test('a conta que o Excel ainda não fez não é zero nem vazia', async () => {
  // Four formulas: with no stored value, with a stored 0, with a stored empty text and with a
  // stored 7. Only the first counts as not calculated.
  const linha =
    '<row><c><f>A1</f></c><c><f>A1</f><v>0</v></c><c t="str"><f>A1</f><v></v></c><c><f>A1</f><v>7</v></c></row>'
  const semFazer = '[conta que o Excel ainda não fez]'
  expect(await linhasDe(await montarXlsx(linha))).toEqual([[semFazer, '0', '', '7']])
  // fullCalcOnLoad says the workbook is to be recalculated on opening, so a stored 0 can no longer
  // be told from a result still to come; the empty text and the 7 stay as they are.
  const porFazer = '<w><sheets><sheet name="a"/></sheets><calcPr fullCalcOnLoad="1"/></w>'
  expect(await linhasDe(await montarXlsx(linha, { 'xl/workbook.xml': porFazer }))).toEqual([
    [semFazer, semFazer, '', '7'],
  ])
})

test('a célula mesclada vale em todas as linhas dela, menos nos nomes das colunas e quando se soma', async () => {
  const linhas = [
    'Dia Ainda Nome Valor Fone',
    'x x x x x',
    'seg x Ana 300 31988112233',
    '- - Bia - -',
    'ter - Caio 5 -',
    '- - Total 305 -',
  ]
  // A "-" writes no cell at all, so each remaining cell needs its explicit reference to stay in
  // its column.
  const celulas = (linha: string, numero: number) =>
    linha
      .split(' ')
      .map((texto, coluna) =>
        texto === '-' ? '' : `<c r="${'ABCDE'[coluna]}${numero}" t="str"><v>${texto}</v></c>`,
      )
      .join('')
  const xml = linhas.map((linha, i) => `<row r="${i + 1}">${celulas(linha, i + 1)}</row>`).join('')
  // A3:A4 repeats "seg" on Bia's row and E3:E4 repeats the phone, but D3:D4 must not repeat 300:
  // Valor would then add up to 605 instead of the 305 in the Total row. B1:C1 lies in the header
  // and is not spread. The last range runs far past any real row and must do no harm to the
  // result.
  const mescladas = ['A3:A4', 'D3:D4', 'E3:E4', 'A5:A6', 'B1:C1', 'A1:A99999999999']
  const aba = `<w><sheetData>${xml}</sheetData><mergeCells>${mescladas.map((ref) => `<mergeCell ref="${ref}"/>`).join('')}</mergeCells></w>`
  expect((await linhasDe(await montarXlsx('', { [PARTE_DA_ABA]: aba }))).slice(2)).toEqual([
    ['seg', 'x', 'Ana', '300', '31988112233'],
    ['seg', '', 'Bia', '', '31988112233'],
    ['ter', '', 'Caio', '5'],
    ['ter', '', 'Total', '305'],
  ])
})

const UM_FILTRO = '<filterColumn colId="0"><filters><filter val="Ana"/></filters></filterColumn>'
const PARTE_DA_TABELA = 'xl/tables/table1.xml'
/**
 * Here the sheet itself has no filter: it is reached through the relationship to the table part,
 * which carries its own autoFilter.
 */
const NA_TABELA = {
  'xl/worksheets/_rels/sheet1.xml.rels': '<r><Relationship Target="../tables/table1.xml"/></r>',
  [PARTE_DA_TABELA]: `<table><autoFilter ref="A1:A3">${UM_FILTRO}</autoFilter></table>`,
}
test.for<[caso: string, filtro: string, partes: Record<string, string>, vistas: string]>([
  ['as que ele escondeu não se veem', '', {}, '1 2'],
  ['nem com as setas do filtro', '<autoFilter ref="A1:A3"><filterColumn/></autoFilter>', {}, '1 2'],
  ['a que um filtro tirou da vista, sim', `<autoFilter ref="A1:A3">${UM_FILTRO}</autoFilter>`, {}, '1 2 3'],
  ['também o de uma tabela do Excel', '', NA_TABELA, '1 2 3'],
])('das linhas que o Excel não mostra, %s', async ([, filtro, partes, vistas]) => {
  // Rows 3 and 4 are hidden, but the filter range ends at row 3. An active filter therefore brings
  // back only 3, and 4 stays hidden.
  const linhas = [1, 2, 3, 4].map((n) => `<row r="${n}" hidden="${n > 2 ? 1 : 0}"><c><v>${n}</v></c></row>`)
  const aba = `<w><sheetData>${linhas.join('')}</sheetData>${filtro}</w>`
  const lida = await lerXlsx(await montarXlsx('', { [PARTE_DA_ABA]: aba, ...partes }), '')
  if (!lida.ok) throw new Error(lida.recusa)
  // escondidas is checked with the row object itself, so it must hold the same arrays as linhas.
  expect(lida.linhas.filter((linha) => !lida.escondidas?.has(linha)).join(' ')).toBe(vistas)
})

/** Com o que o LibreOffice escreve: ele cala que um grupo está fechado. */
test('o que está em um grupo fechado não é segredo; a linha que ele escondeu, e uma coluna, são', async () => {
  // An h marks a hidden row and the digit is its outline level. A group counts as closed when all
  // its rows at that level are hidden; in '1 1h 1' the neighbours are visible, so the middle row
  // was hidden by hand.
  const [grupoFechado, grupoAberto, dentroDoAberto] = ['1h 1h', '1 1h 1', '1 2h 2h 1']
  const niveis = `0 0 ${grupoFechado} 0 ${grupoAberto} 0 ${dentroDoAberto} 0h ${grupoFechado}`.split(' ')
  const linhas = niveis.map(
    (nivel, i) =>
      `<row r="${i + 1}" hidden="${nivel.endsWith('h')}" outlineLevel="${nivel[0]}" collapsed="false"><c><v>${i + 1}</v></c></row>`,
  )
  const colunas = '<cols><col min="2" max="3" hidden="true" outlineLevel="1"/></cols>'
  const aba = `<w>${colunas}<sheetData>${linhas.join('')}</sheetData></w>`
  const lida = await lerXlsx(await montarXlsx('', { [PARTE_DA_ABA]: aba }), '')
  const escondidas = [...((lida.ok && lida.escondidas) || [])].map(String)
  // 7 is the hidden row inside the open group and 14 the hidden one at level 0. Rows 1 and 2 are
  // visible, so '1' and '2' stand for the hidden columns 2 and 3, counted from zero. The sort is
  // by text, which puts '14' before '2'.
  expect(escondidas.sort()).toEqual(['1', '14', '2', '7'])
})

test('a letra que o Excel escreve por extenso volta a ser uma letra', async () => {
  // _x000D_ is a carriage return and _x005F_ an underscore. The second text must be decoded only
  // once: a second pass would turn the resulting _x000D_ into a carriage return too.
  const textos = comTextos(['pão_x000D_\ndoce', 'coluna_x005F_x000D_'])
  expect(await linhasDe(await montarXlsx(doTexto(0) + doTexto(1), textos))).toEqual([
    ['pão\r\ndoce'],
    ['coluna_x000D_'],
  ])
})

/** O índice do zip jura que toda parte grande tem este tamanho. */
const jurando = (tamanho: number) => (bytes: Buffer) => {
  // This signature opens each entry of the zip's central directory, and the uncompressed size sits
  // 24 bytes after it, in little-endian order.
  const entrada = Buffer.from('PK\x01\x02')
  // Only entries declaring more than 1 MiB are changed, so the small parts stay readable and the
  // refusal comes from the large one. The buffer is altered in place.
  for (let em = bytes.indexOf(entrada); em >= 0; em = bytes.indexOf(entrada, em + 1))
    if (bytes.readUInt32LE(em + 24) > MEGA) bytes.writeUInt32LE(tamanho, em + 24)
  return bytes
}
/**
 * One byte above the ceiling, so the declared size alone is enough to refuse the part.
 */
const enorme = jurando(TETO_ENTRADA_ZIP + 1)

const ABA_ILEGIVEL = `não consegui ler a aba dentro do arquivo (${PARTE_DA_ABA})`
/**
 * 1,048,576 tags of 4 bytes make a little over 4 MiB, which passes the 1 MiB mark that jurando
 * looks for. Declared as 1,000 bytes, it must be refused as well.
 */
const BOMBA = UMA_LINHA + '<a/>'.repeat(MEGA)

/**
 * Each file is a function, so it is built inside its own test. The expected text is a fragment of
 * the refusal, not the whole sentence.
 */
const recusados: [caso: string, arquivo: () => Buffer | Promise<Buffer>, recusa: string][] = [
  ['um .xls antigo', () => Buffer.from('d0cf11e0a1b11ae1'.repeat(99), 'hex'), 'não abriu como .xlsx'],
  ['um download pela metade', () => LOJA.subarray(0, 3_000), 'não abriu como .xlsx'],
  ['um zip qualquer', () => montarXlsx('', { 'xl/workbook.xml': null }), 'não consegui achar nenhuma aba'],
  ['a aba que falta', () => montarXlsx('', { [PARTE_DA_ABA]: null }), 'que não está dentro dele'],
  ['a aba em branco', () => montarXlsx('<row><c r="A1"/></row>'), 'a aba não tem nenhuma linha com conteúdo'],
  ['a aba que acaba no meio', () => montarXlsx('', { [PARTE_DA_ABA]: `<w>${UMA_LINHA}` }), ABA_ILEGIVEL],
  ['uma bomba de zip', () => montarXlsx(BOMBA).then(enorme), ABA_ILEGIVEL],
  ['uma bomba que mente o tamanho', () => montarXlsx(BOMBA).then(jurando(1_000)), ABA_ILEGIVEL],
  [
    'uma bomba nos textos',
    () => montarXlsx(UMA_LINHA, { [PARTE_DOS_TEXTOS]: `<sst>${BOMBA}</sst>` }).then(enorme),
    'não consegui ler os textos dentro do arquivo',
  ],
  ['etiquetas sem fundo', () => montarXlsx(UMA_LINHA + '<a>'.repeat(99) + '</a>'.repeat(99)), ABA_ILEGIVEL],
  ['um texto sem fim', () => montarXlsx(`<row><c><v>${'&lt;'.repeat(MEGA)}</v></c></row>`), ABA_ILEGIVEL],
  [
    'uma entidade que aponta para outro arquivo',
    () =>
      montarXlsx('', {
        [PARTE_DA_ABA]: '<!DOCTYPE w [<!ENTITY x SYSTEM "segredo.txt">]><w><row><c><v>&x;</v></c></row></w>',
      }),
    ABA_ILEGIVEL,
  ],
]
for (const [caso, arquivo, recusa] of recusados)
  test(`recusa em uma frase ${caso}`, async () =>
    expect(await lerXlsx(await arquivo(), '')).toEqual({
      ok: false,
      recusa: expect.stringContaining(recusa),
    }))

test('a aba que não existe é recusada com as que existem', async () =>
  expect(await lerXlsx(LOJA, 'Vendas')).toEqual({
    ok: false,
    recusa: 'não existe aba chamada "Vendas" (as abas do arquivo são: Clientes, Números & Datas)',
  }))

/**
 * 100 cells a row, so that 20,000 rows reach exactly 2,000,000 cells.
 */
const CEM_CELULAS = `<row>${'<c><v>1</v></c>'.repeat(100)}</row>`

/**
 * Passing a ceiling does not refuse the file: the rows read so far come back with truncado set.
 * Position 2,000,000 is the 2,000,001st shared text, so only the first row remains. In the last
 * case one text of 32,000 characters is stored once but weighs on each row that uses it, and
 * reading stops at 3,145 rows, about 100 million characters.
 */
const tetos: [caso: string, arquivo: () => Promise<Buffer>, linhas: number, truncado: boolean][] = [
  ['2.000.000 de células cabem', () => montarXlsx(CEM_CELULAS.repeat(20_000)), 20_000, false],
  ['uma a mais, não', () => montarXlsx(CEM_CELULAS.repeat(20_000) + UMA_LINHA), 20_000, true],
  [
    'linhas demais, cada uma com a célula na última coluna',
    () => montarXlsx('<row><c r="ZZZZZZ1"><v>1</v></c></row>'.repeat(TETO_LINHAS_LIDAS + 1)),
    TETO_LINHAS_LIDAS,
    true,
  ],
  [
    'um texto além dos 2.000.000 que são lidos',
    () => montarXlsx(doTexto(0) + doTexto(2_000_000), comTextos(Array(2_000_001).fill('a'))),
    1,
    true,
  ],
  [
    'um texto longo repetido em toda linha',
    () => montarXlsx(doTexto(0).repeat(19_000), comTextos(['é'.repeat(32_000)])),
    3_145,
    true,
  ],
]
// Only the number of rows and the flag are compared, not the content.
for (const [caso, arquivo, length, truncado] of tetos)
  test(`tetos: ${caso}`, async () =>
    expect(await lerXlsx(await arquivo(), '')).toMatchObject({ linhas: { length }, truncado }))
