/*
 * Checks which cells of a column a search finds, by equality, by containment and by phone
 * ownership. A column is one string cut at "|", and the cells found are joined with "|" again, so
 * an empty expected string means that nothing matched. A "#" turns the cell into a Numero, which
 * lets the same digits be tried as text and as a number; it is gone from the expected result.
 */
import { expect, test } from 'vitest'
import { contem, igualA } from './comparar'
import { Numero } from './grade'
import { procurarTelefone } from './telefones'

/** "#123" é uma célula de número do Excel. */
const celulasDe = (coluna: string) =>
  coluna.split('|').map((texto) => (texto.startsWith('#') ? new Numero(texto.slice(1)) : texto))

// Each key is one search, and its value lists the cells found, in column order. "000123" finds the
// number 123 because the search becomes a number too, while among texts it finds neither "1234"
// nor "00123". "12" doesn't find "A-12": the digits are in there, but the whole code is a-12.
test.for<[coluna: string, acham: Record<string, string>]>([
  [
    '529.982.247-25|529.982.247-52|52998224725|CPF 529.982.247-25 (Ana)|529.982.247-2',
    {
      '52998224725': '529.982.247-25|52998224725|CPF 529.982.247-25 (Ana)',
      'meu CPF é 529.982.247-25': '529.982.247-25|52998224725|CPF 529.982.247-25 (Ana)',
      '29982247-25': '',
      "x' or cpf = '52998224725'": '',
      '52998224725 ou 52998224752': '',
    },
  ],
  ['12.345.678/0001-90|12.345.678/0002-71', { '12345678000190': '12.345.678/0001-90', '12345678': '' }],
  // O Excel engoliu o zero do começo; um texto o mantém.
  ['#1234567890|#123', { '012.345.678-90': '1234567890', '000123': '123' }],
  ['000123|1234|00123', { '123': '', '000123': '000123' }],
  ['012.345.678-90|02177778888', { '1234567890': '', '2177778888': '', '01234567890': '012.345.678-90' }],
  ['A-12|B-12|13|A 120', { a12: 'A-12', '12': '', 'A-13': '' }],
  ['10235, 10236|10237;10238|10,23', { '10236': '10235, 10236', '10237': '10237;10238', '23': '' }],
  ['R$ 1.234,56|1234,56|12,34|123456', { '1234,56': 'R$ 1.234,56|1234,56', 'R$ 12,34': '12,34' }],
  ['#1234.5|#12.5|#125', { '1.234,50': '1234.5', '12.5': '12.5', '12,5': '12.5' }],
  ['1.250|36', { '1250': '1.250', '1,25': '' }],
  ['Rua 7, 45|Rua 7, 450|#4.599', { 'rua 7, 45': 'Rua 7, 45', '4.599': '4.599' }],
  [
    '2026-12-28|2026-12-28 14:30|2027-12-28|28/12|2026-12-29',
    {
      '28/12/2026': '2026-12-28|2026-12-28 14:30|28/12',
      '28/12': '2026-12-28|2026-12-28 14:30|2027-12-28|28/12',
      '28/12/26 às 14h30': '2026-12-28 14:30',
    },
  ],
  [
    '(41) 98800-0203|5541988000204|#41988000205',
    {
      '+55 41 98800-0203': '(41) 98800-0203',
      '41 98800 0204': '5541988000204',
      '5541988000205': '41988000205',
    },
  ],
  ['7521-1-10|2026-1-10|11/2026', { '7521-1': '', '2026-1': '', '11/2026': '11/2026' }],
  ['1º A|1º B', { '1° a': '1º A', '1o B': '1º B' }],
  ['O+|O-|A|A+', { 'O-': 'O-', 'o+': 'O+', a: 'A' }],
  ['-2,00|+2,00|2,00', { '-2,00': '-2,00', '2,00': '+2,00|2,00' }],
  [
    '(31) 3222-0202 / 98701-0202|(31) 3222-0303 / (21) 98701-0303',
    { '31 98701-0202': '(31) 3222-0202 / 98701-0202', '31 98701-0303': '' },
  ],
  ['28/12/2026 - 14:00|29/12/2026 9h às 10h|28/12 a 30/12', { '2026-12-28': '28/12/2026 - 14:00' }],
])('na coluna %s, é igual só o que diz o mesmo', ([coluna, acham]) => {
  const celulas = celulasDe(coluna)
  // The arrow passes the cell alone: igualA's matcher takes a ready key as second argument, and
  // filter would put the index there.
  const vieram = Object.keys(acham).map((pede) => [
    pede,
    celulas.filter((celula) => igualA(pede)(celula)).join('|'),
  ])
  expect(Object.fromEntries(vieram)).toEqual(acham)
})

// "1.250,00" is not written inside "1250", so that row passes only through the equality contem
// falls back on.
test.for([
  ['coca 2', 'Coca 2L|Coca 600ml', 'Coca 2L'],
  ['P13', 'Botijão P13|Botijão P45', 'Botijão P13'],
  ['1.250,00', '#1250|#125', '1250'],
  ['m2', 'Piso por m²|Areia por m³', 'Piso por m²'],
  ['52998224725', 'Ana, CPF 529.982.247-25|Bia', 'Ana, CPF 529.982.247-25'],
] as const)('procurando "%s" em %s', ([procura, coluna, veio]) => {
  const celulas = celulasDe(coluna)
  expect(celulas.filter((celula) => contem(procura)(celula)).join('|')).toBe(veio)
})

// An omitted third value counts as false. "419.880.002-03" has the digits of 41 98800-0203, but
// grouped as a CPF.
test.for<[celula: string, ehDele: boolean, semDDD?: boolean]>([
  ['41 3322-1100 - 41 98800-0203', true],
  ['41 3322-1100/41 98800-0203 Maria', true],
  ['(0xx41) 9.8800.0203', true],
  ['41 988 000 203', true],
  ['554188000203', true],
  ['419.880.002-03', false],
  ['+1 41 98800-0203', false],
  ['42 98800-0203', false],
  ['98800-0203', false, true],
  ['98800-0204', false, false],
])('o telefone verificado em "%s": %s', ([celula, ehDele, semDDD = false]) => {
  // The same mobile with and without its ninth digit must give equal answers.
  for (const numero of ['5541988000203', '554188000203']) {
    const telefone = procurarTelefone(numero)
    expect([telefone.ehDele(celula), telefone.semDDD(celula)]).toEqual([ehDele, semDDD])
  }
})

// "(14) 15555-2671" has the same eleven digits as the +1 number; a 9 before the landline 3860-0257
// makes another phone.
test.for([
  ['5511938600257', '(11) 93860-0257', '(11) 3860-0257'],
  ['551138600257', '(11) 3860-0257', '(11) 93860-0257'],
  ['14155552671', '+1 (415) 555-2671', '(14) 15555-2671'],
] as const)('%s é o de "%s", e não o de "%s"', ([numero, dele, alheio]) => {
  expect([dele, alheio].map(procurarTelefone(numero).ehDele)).toEqual([true, false])
})
