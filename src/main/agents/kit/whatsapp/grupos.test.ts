import { expect, test } from 'vitest'
import { eleNomeou, grupoComONome } from './grupos'

const grupos = (nomes: string[]) => nomes.map((nome, i) => ({ chatId: `${i}`, nome }))

const nomeados: [caso: string, palavras: string, nomes: string[], citados: string[]][] = [
  ['com aspas e emoji', 'Avise no grupo "Entregas" na hora.', ['Entregas 🚚', 'Caixa'], ['Entregas 🚚']],
  ['em minúsculas, entre aspas', 'Avise o grupo "entregas".', ['entregas'], ['entregas']],
  ['em minúsculas, sem aspas', 'Avise o grupo quando sair.', ['quando'], []],
  [
    'vários',
    'Avise os grupos Entregas, Caixa e Cozinha.',
    ['Entregas', 'Caixa', 'Sol'],
    ['Entregas', 'Caixa'],
  ],
  ['o nome inteiro', 'Avise o grupo da Loja Centro.', ['Loja', 'Loja Centro'], ['Loja Centro']],
  ['um pedaço do nome', 'Avise o grupo Cozinha.', ['Cozinha Padaria Sol'], []],
  ['um pedaço do de outro', 'Avise o grupo Cozinha.', ['Cozinha', 'Cozinha Padaria Sol'], []],
  ['o começo do que ele escreveu', 'Avise o grupo Cozinha Norte.', ['Cozinha'], []],
  ['dois com o mesmo nome', 'Avise o grupo Entregas.', ['Entregas', 'ENTREGAS!'], []],
  ['uma palavra das ordens', 'No grupo Entregas, trate bem os clientes.', ['Clientes', 'de', 'os'], []],
  ['o que não é um nome', 'Avise o grupo da cozinha.', ['Cozinha', 'da cozinha'], []],
  ['um nome só de desenhos', 'Avise o grupo Entregas.', ['🚚'], []],
]
test.each(nomeados)('grupos que o gestor escreveu: %s', (_caso, palavras, nomes, citados) => {
  const todos = grupos(nomes)
  expect(todos.filter((um) => eleNomeou(um, palavras, todos)).map(({ nome }) => nome)).toEqual(citados)
})

test('ela chama um grupo pelo nome inteiro, e só quando um só o tem', () => {
  const achar = (escrito: string, ...nomes: string[]) => grupoComONome(escrito, grupos(nomes))?.nome
  expect(achar('grupo entregas', 'Entregas 🚚', 'Caixa')).toBe('Entregas 🚚')
  expect(achar('Entregas', 'Entregas', 'Entregas')).toBeUndefined()
  expect(achar('Cozinha', 'Cozinha Padaria Sol')).toBeUndefined()
})
