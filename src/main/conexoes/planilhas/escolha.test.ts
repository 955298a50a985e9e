/*
 * Checks which rows a question brings from a spreadsheet, and when the answer must be held back
 * because more than one person could fit. The last argument of two of the functions tells the
 * manager from the customer: a customer gets rows only on a clear match, while the manager also
 * finds parts of words and numbers. One function looks in a single column, another in all the
 * cells, and the third looks for a verified phone. Most expectations go through achar, which
 * reduces an answer to the first cell of each row.
 */
import { expect, test } from 'vitest'
import { diaLocal } from '#shared/dias'
import { escolherPelaColuna, escolherPeloTelefone, escolherPeloTexto } from './escolha'

/** O que cada um recebe: as células da coluna que vieram, ou "?" quando não dá para saber qual é a dele. */
async function achar(
  escolha: Promise<Awaited<ReturnType<typeof escolherPelaColuna>>>,
): Promise<string[] | '?'> {
  const { linhas, outras } = await escolha
  // An empty list means that nothing even resembles the question, while "?" means there were
  // candidates and none was chosen. When rows did come, "outras" is not looked at, so a test that
  // cares about it has to compare the raw answer.
  return linhas.length === 0 && outras.length > 0 ? '?' : linhas.map((linha) => linha.at(0) ?? '')
}
const emLinhas = (celulas: string[]) => celulas.map((celula) => [celula])

/** Cada coluna tem ao menos uma pessoa parecida com quem pergunta. */
test.for<[coluna: string[], acham: Record<string, string[] | '?'>]>([
  [
    ['529.982.247-25', '529.982.247-52', '52998224725', '529.982.247-2'],
    {
      '52998224725': ['529.982.247-25', '52998224725'],
      '529 982 247 25': ['529.982.247-25', '52998224725'],
      'meu CPF é 529.982.247-25': ['529.982.247-25', '52998224725'],
      '52998224752': ['529.982.247-52'],
      '29982247-25': [],
    },
  ],
  [
    // O Excel engoliu o zero do começo.
    ['1234567890', '11234567890', '2345678000190', '12.345.678/0001-90', '12.345.678/0002-71'],
    {
      '012.345.678-90': ['1234567890'],
      '01234567890': ['1234567890'],
      '02.345.678/0001-90': ['2345678000190'],
      '12345678000190': ['12.345.678/0001-90'],
      '12345678': [],
    },
  ],
  [
    ['000123', '001230', '1234', '000124'],
    {
      '123': ['000123'],
      'nº 123': ['000123'],
      '1230': ['001230'],
      '00123': ['000123'],
      '12': [],
      '12-3': '?',
    },
  ],
  [['000123', '123', '0456', '00456'], { '123': ['123'], '000123': ['000123'], '0123': '?', '456': '?' }],
  [
    ['12-3', '123', '45-6', '78'],
    { '12-3': ['12-3'], '123': ['123'], '456': [], '7-8': [], '12 3': ['12-3'] },
  ],
  [
    ['00123-4', '01234-5', '00777-1', '2026/0088'],
    {
      '1234': '?',
      '001234': '?',
      '123-4': ['00123-4'],
      '777': '?',
      '88': '?',
      '2026/88': ['2026/0088'],
      '7771': '?',
    },
  ],
  [['A-12', 'B-12', '13', 'A-120'], { '12': '?', a12: ['A-12'], 'a 12': ['A-12'], 'A-13': [], '13': ['13'] }],
  [
    ['124', 'Pedido 125', 'nº 126', '#127', '1240'],
    {
      'pedido 124': ['124'],
      'é o pedido nº 124': ['124'],
      'n° 124': ['124'],
      '#124': ['124'],
      '125': ['Pedido 125'],
      '126': ['nº 126'],
      'numero 127': ['#127'],
    },
  ],
  [
    ['="000123"', "'000124", '125.0', '\u200b126\u200b'],
    { '123': ['="000123"'], '124': ["'000124"], 'nº 125': ['125.0'], '126': ['\u200b126\u200b'] },
  ],
  [['OS 88', 'NF 88', 'OS 89'], { '88': '?', 'os 88': ['OS 88'], 'nota 89': [], '89': ['OS 89'] }],
  [
    ['2024/00123', '2024-124', '20241-23'],
    { '2024/123': ['2024/00123'], '2024124': ['2024-124'], '2024/12': [] },
  ],
  [
    ['R$ 1.234,56', '1234.56', '12.34', '123456', '1.234', '-50', '1.10', '1.1'],
    {
      '1234,56': ['R$ 1.234,56', '1234.56'],
      'R$ 1234.56': ['R$ 1.234,56', '1234.56'],
      '12,34': ['12.34'],
      '1234': ['1.234'],
      '50': [],
      '1.1': ['1.1'],
    },
  ],
  [
    ['2026-12-28', '2026-12-28 14:30', '2027-12-28', '2026-12-29', '28/12/1926'],
    {
      '28/12/2026': ['2026-12-28', '2026-12-28 14:30'],
      '28 de dezembro de 2026': ['2026-12-28', '2026-12-28 14:30'],
      'segunda, 28/12/26 às 14h30': ['2026-12-28 14:30'],
      '28/12': '?',
      'dia 29/12': ['2026-12-29'],
      '29 dez': ['2026-12-29'],
    },
  ],
  // Sem formato de data, a célula mostra o número que o Excel guarda.
  [['46384', '46385', '4638'], { '28/12/2026': ['46384'], '28-12-2026': ['46384'], '28/12': [] }],
  [
    ['(41) 98800-0203', '(42) 98800-0203', '41 98800-0204', '41 3322-1100 / 41 99911-2233'],
    {
      '41988000203': ['(41) 98800-0203'],
      '+55 41 98800-0203': ['(41) 98800-0203'],
      '41 8800-0203': ['(41) 98800-0203'],
      '41 99911 2233': ['41 3322-1100 / 41 99911-2233'],
      '98800-0203': '?',
      '98800-0299': [],
    },
  ],
])('em %j, cada um acha só o seu', async ([coluna, acham]) => {
  // Each question gets its own rows, so the order in which they finish doesn't matter. What a
  // question brings depends on the neighbours in the column: "123" brings "000123" when that is
  // the only one that fits, but only "123" when both are there, and then "0123", which is written
  // like neither, brings "?".
  const vieram = Object.keys(acham).map(async (pede) => [
    pede,
    await achar(escolherPelaColuna(emLinhas(coluna), 0, pede, false)),
  ])
  expect(Object.fromEntries(await Promise.all(vieram))).toEqual(acham)
})

test('"amanhã" é um dia', async () => {
  const dia = (dias: number) => diaLocal(new Date(Date.now() + dias * 86_400_000))
  // The dates follow the clock, so yesterday's run and today's ask the same thing. The day after
  // tomorrow and the written word "hoje" are there as neighbours that must not come for "Amanhã".
  const coluna = emLinhas([dia(0), `${dia(1)} 09:00`, dia(2), 'hoje'])
  expect(await achar(escolherPelaColuna(coluna, 0, 'Amanhã', false))).toEqual([`${dia(1)} 09:00`])
  expect(await achar(escolherPelaColuna(coluna, 0, 'pra hoje', false))).toEqual([dia(0)])
  // The bare word also matches the cell where it is written, besides the date it stands for; "pra
  // hoje" above matches only the date.
  expect(await achar(escolherPelaColuna(coluna, 0, 'hoje', false))).toEqual([dia(0), 'hoje'])
})

test('o gestor vê os de todos os anos, e fica sabendo do que é só parecido', async () => {
  const pedir = (coluna: string[], valor: string) => escolherPelaColuna(emLinhas(coluna), 0, valor, true)
  // Two years share this day. In the customer's table the same question over 2026 and 2027 brings
  // "?", but here both rows come and only the 29th stays out.
  expect(await pedir(['1980-12-28', '1990-12-28', '1990-12-29'], '28/12')).toMatchObject({
    linhas: { length: 2 },
  })
  // An exact cell wins, and the one that differs by zeros is reported in "outras" as text, not as
  // a row. "1234" is in neither.
  expect(await pedir(['123', '000123', '1234'], '123')).toEqual({ linhas: [['123']], outras: ['000123'] })
  // With no exact cell, the two spellings tie, and not even the manager gets a row chosen for
  // them.
  expect(await pedir(['0123', '000123'], '123')).toEqual({ linhas: [], outras: ['0123', '000123'] })
})

test('o gestor acha pelas palavras, ainda que separadas', async () => {
  const nomes = emLinhas(['Maria Aparecida da Silva', 'Maria Souza', 'João da Silva'])
  // "Aparecida" stands between the words asked for, so the name is found in pieces, and emPedacos
  // says so.
  expect(await escolherPeloTexto(nomes, 'maria da silva', true)).toMatchObject({
    linhas: [['Maria Aparecida da Silva']],
    emPedacos: true,
  })
  // For the customer the same kind of search brings nothing, not even a doubt, since "?" would
  // already reveal that a similar name exists.
  expect(await achar(escolherPeloTexto(nomes, 'maria silva', false))).toEqual([])
  const naColuna = (valor: string, doGestor = true) => achar(escolherPelaColuna(nomes, 0, valor, doGestor))
  // The plural still finds "Silva", but in "Maria Prado" below one word that fits is not enough.
  expect(await naColuna('Silvas')).toEqual(['Maria Aparecida da Silva', 'João da Silva'])
  expect(await naColuna('Maria Souza')).toEqual(['Maria Souza'])
  expect(await naColuna('Maria Prado')).toEqual([])
  // A customer has to give the whole cell: a surname alone would bring the rows of other people.
  expect(await naColuna('Silva', false)).toEqual([])
})

/**
 * The first cell names the row in the expectations. "123" is an order in one row, and a quantity
 * and a price in the next, so a search in any column can take one for the other.
 */
const PEDIDOS = [
  ['123', 'Ana', '2', 'R$ 45,00'],
  ['1234', 'Bia', '123', 'R$ 123,00'],
  ['000456', 'Caio', '1', 'entregar 28/12 na rua 9, 77'],
  ['789', 'Duda', '1', '41988000203'],
]
test.for<[procura: string, oCliente: string[] | '?', oGestor: string[]]>([
  ['ana', ['123'], ['123']],
  ['123', '?', ['123', '1234']],
  ['456', ['000456'], ['000456']],
  ['234', [], ['1234']],
  ['(41) 98800-0203', ['789'], ['789']],
  ['0203', [], ['789']],
  ['28/12', ['000456'], ['000456']],
  ['rua 9', ['000456'], ['000456']],
  ['77', ['000456'], ['000456']],
])('procurando "%s" em qualquer coluna', async ([procura, oCliente, oGestor]) => {
  expect(await achar(escolherPeloTexto(PEDIDOS, procura, false))).toEqual(oCliente)
  // The manager also finds parts: "234" inside "1234", and "0203" at the end of a phone. For the
  // customer both bring an empty list.
  expect(await achar(escolherPeloTexto(PEDIDOS, procura, true))).toEqual(oGestor)
})

// The number may come with other phones, a name or an extension around it. Two cells with
// different extensions are a doubt, and so is a number without the area code, unless another cell
// has it in full. The same digits under another country code are someone else's.
test.for<[coluna: string[], veio: string[] | '?']>([
  [['41 98800-0203 (WhatsApp)', '41 98800-0204 (WhatsApp)'], ['41 98800-0203 (WhatsApp)']],
  [['41 3322-1100 - 41 98800-0203', '41 3322-1100'], ['41 3322-1100 - 41 98800-0203']],
  [['41 3322-1100 41 98800-0203', '51 98800-0203'], ['41 3322-1100 41 98800-0203']],
  [['(41) 3322-1100\n(41) 98800-0203', '(41) 98800-020'], ['(41) 3322-1100\n(41) 98800-0203']],
  [['Rua 9, 77 - 41 98800-0203 Maria'], ['Rua 9, 77 - 41 98800-0203 Maria']],
  [['41 988 000 203', '419.880.002-03'], ['41 988 000 203']],
  [['(41) 98800-0203 ramal 5'], ['(41) 98800-0203 ramal 5']],
  [['(41) 98800-0203 ramal 5', '(41) 98800-0203 ramal 7'], '?'],
  [['(41) 98800-0203', '4188000203'], '?'],
  [
    ['(41) 98800-0203', '5541988000203'],
    ['(41) 98800-0203', '5541988000203'],
  ],
  [['+1 41 98800-0203', '98800-0204', '42 98800-0203'], []],
  // Sem o DDD, pode ser o dele.
  [['98800-0203', '41 98800-0204'], '?'],
  [['41 3322-1100 / 98800-0203'], '?'],
  [['98800-0203', '41 98800-0203'], ['41 98800-0203']],
])('o telefone verificado em %j', async ([coluna, veio]) => {
  // The same phone with and without the 9 that follows the area code 41; both must bring the same
  // rows.
  for (const numero of ['5541988000203', '554188000203'])
    expect(await achar(escolherPeloTelefone(emLinhas(coluna), 0, numero))).toEqual(veio)
})
