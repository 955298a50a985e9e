import { expect, test } from 'vitest'
import { conferirDeQuemSao } from './pessoas'
import { Numero } from './planilhas/grade'

test('o total da empresa é de todos os clientes, e os zeros que um número perdeu não fazem outra pessoa', () => {
  const conferir = conferirDeQuemSao({ de: 'pessoa', coluna: 'CPF' })
  const linhas = [['012.345.678-90'], [new Numero('1234567890')]]
  expect(conferir({ colunas: ['CPF'], linhas })).toBeUndefined()
  // Totals are recognised by reference, so the Set has to hold the very arrays passed as linhas;
  // copies with equal cells would count as ordinary rows.
  expect(conferir({ colunas: ['CPF'], linhas, totais: new Set(linhas) })?.motivo).toBe('varias-pessoas')
  // Both cells have the digits 112, so comparing digits alone would join two people.
  expect(conferir({ colunas: ['CPF'], linhas: [['1-12'], ['11-2']] })?.motivo).toBe('varias-pessoas')
  expect(conferir({ colunas: ['CPF'], linhas: [['Ана'], ['Яна']] })?.motivo).toBe('varias-pessoas')
})

test.for<[caso: string, colunas: string, linhas: string[], motivo?: string, abaixo?: string]>([
  [
    'o nome em maiúsculas, sem acento e com um espaço a mais é o mesmo',
    'Pet|Tutor',
    ['Bob|Inês Sá', 'Mel|INES  SA'],
  ],
  ['o mesmo telefone, com e sem o país', 'Pet|Tutor', ['Bob|+55 31 98483-1108', 'Mel|(31) 98483-1108']],
  ['e sem o nono dígito', 'Pet|Tutor', ['Bob|031 9.8483.1108', 'Mel|3184831108']],
  ['e ao lado de outro', 'Pet|Tutor', ['Bob|(31) 3222-0202 / 98483-1108', 'Mel|31984831108']],
  [
    'o do escritório não junta dois celulares',
    'Pet|Tutor',
    ['Bob|(31) 3222-0202 / 98483-1108', 'Mel|(31) 3222-0202 / 98483-1109'],
    'varias-pessoas',
  ],
  [
    'sem o DDD, pode ser de outra cidade',
    'Pet|Tutor',
    ['Bob|98483-1108', 'Mel|31 98483-1108'],
    'varias-pessoas',
  ],
  [
    'o da família, com o nome de cada um',
    'Pet|Tutor',
    ['Bob|Ana 31 98483-1108', 'Mel|Bia 31 98483-1108'],
    'varias-pessoas',
  ],
  ['uma letra já é outra pessoa', 'Pet|Tutor', ['Bob|Ana', 'Mel|Anna'], 'varias-pessoas'],
  ['o nome só na primeira linha do grupo', 'Nota|Tutor', ['1|Ana', '2|'], 'varias-pessoas'],
  ['um traço no lugar do nome', 'Nota|Tutor', ['1|-', '2|-'], 'varias-pessoas'],
  ['uma linha só, sem nome', 'Nota|Tutor', ['1|'], 'varias-pessoas'],
  ['a linha mais curta do que a tabela', 'Nota|Tutor', ['1|Ana', '2'], 'varias-pessoas'],
  ['duas colunas do mesmo nome, e só uma igual', 'tutor|tutor', ['Ana|Bia', 'Ana|Caio'], 'varias-pessoas'],
  [
    'a coluna mudou de nome, ainda que só haja uma linha',
    'Pet|Responsável',
    ['Bob|Ana'],
    'sem-a-coluna-da-pessoa',
  ],
  ['a linha de baixo não diz de quem é', 'Nota|Tutor', ['1|Ana'], 'varias-pessoas', '2|'],
  ['a de baixo é de outro', 'Nota|Tutor', ['1|Ana'], undefined, '2|Bia'],
  ['nada achado', 'Pet|Responsável', []],
])('%s', ([, colunas, linhas, motivo, abaixo]) => {
  // A row written '2' becomes a single cell, so its Tutor is undefined and counts as blank, just
  // like '2|'.
  const achadas = {
    colunas: colunas.split('|'),
    linhas: linhas.map((linha) => linha.split('|')),
    abaixo: abaixo ? [abaixo.split('|')] : [],
  }
  // The configured ' tutor' has a space and a small letter, yet it must find 'Tutor'. A case with
  // no motivo expects undefined, meaning no refusal.
  expect(conferirDeQuemSao({ de: 'pessoa', coluna: ' tutor' })(achadas)?.motivo).toBe(motivo)
  expect(conferirDeQuemSao({ de: 'todos' })(achadas)).toBeUndefined()
})
