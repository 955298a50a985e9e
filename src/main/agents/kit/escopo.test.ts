import { expect, test } from 'vitest'
import type { EscopoDaOpcao } from '#main/agents/origens/servido'
import {
  alvoForaDoEscopo,
  chaveForaDoEscopo,
  detalheDeChaveFora,
  linhasDoEscopo,
  restringirAoAlvo,
  valoresFinais,
} from './escopo'

const MEU_PEDIDO: EscopoDaOpcao = {
  ferramenta: 'consultar_banco',
  alvo: ' Pedido ',
  valores: { telefone: '5541999990000', loja: '2' },
  livres: ['numero'],
}
const SEM_CAMPOS: EscopoDaOpcao = { ...MEU_PEDIDO, valores: {}, livres: [] }
const CONSULTAS = [{ nome: 'pedidos' }, { nome: 'PEDIDO' }, { nome: 'pedido' }]

test('fora de uma opção do menu nada é restringido', () => {
  expect(restringirAoAlvo(undefined, 'consultar_banco', CONSULTAS)).toEqual(CONSULTAS)
  expect(alvoForaDoEscopo(undefined, 'pedidos')).toBe(false)
  expect(chaveForaDoEscopo(undefined, { cpf: '1' })).toBeNull()
  expect(valoresFinais(undefined, { cpf: '1' })).toEqual({ cpf: '1' })
  expect(linhasDoEscopo(undefined, 'pedido')).toEqual([])
})

test('a opção alcança um nome só, e só pela ferramenta dela', () => {
  expect(restringirAoAlvo(MEU_PEDIDO, 'consultar_banco', CONSULTAS)).toEqual([{ nome: 'PEDIDO' }])
  expect(restringirAoAlvo(MEU_PEDIDO, 'ler_planilha', CONSULTAS)).toEqual([])
  expect(CONSULTAS.map(({ nome }) => alvoForaDoEscopo(MEU_PEDIDO, nome))).toEqual([true, false, false])
})

const campos: [caso: string, valores: Record<string, string>, fora: string | null][] = [
  ['o campo livre e o que o app preenche passam', { numero: '7', telefone: '1' }, null],
  ['de dois que sobram, a recusa diz o primeiro', { numero: '7', cpf: '1', ano: '2' }, 'cpf'],
  ['outra grafia não contorna o campo do app', { Telefone: '1' }, 'Telefone'],
  ['o nome que todo objeto tem não foi declarado', { constructor: '1' }, 'constructor'],
  ['o nome vazio não foi declarado', { '': '1' }, ''],
]
test.each(campos)('%s', (_caso, valores, fora) => expect(chaveForaDoEscopo(MEU_PEDIDO, valores)).toBe(fora))

test('o telefone que o cliente dita não troca o que o app preencheu', () => {
  const finais = valoresFinais(MEU_PEDIDO, { telefone: '5541988880000', numero: '7' })
  expect(finais).toEqual({ telefone: '5541999990000', loja: '2', numero: '7' })
})

test.each<[caso: string, resposta: string, dado: string, vale: boolean]>([
  ['o dado no meio da frase', 'é 1201 eu acho', '1201', true],
  ['mais de uma palavra, com acento', 'tá no nome de João Sá', 'João Sá', true],
  ['o que só aparece inteiro depois', 'o 12013, não: 1201', '1201', true],
  ['um pedaço de um número', 'é 12013', '1201', false],
  ['um pedaço de uma palavra', 'Joãozinho', 'João', false],
  ['o que ele não escreveu', 'é 1201 eu acho', '1202', false],
  ['nada', 'é 1201 eu acho', ' ', false],
])('da resposta do cliente vale %s: %s → %s, %s', (_caso, resposta, dado, vale) => {
  const escopo = { ...MEU_PEDIDO, respostas: { pedido: resposta } }
  const finais = valoresFinais(escopo, { pedido: dado, telefone: dado })
  expect(finais).toEqual({ telefone: '5541999990000', loja: '2', pedido: vale ? dado : resposta })
})

test('o modelo lê quais campos são dele, na descrição e na recusa', () => {
  expect(linhasDoEscopo(MEU_PEDIDO, 'pedido').join('\n')).toMatch(
    /SOMENTE "pedido".*\nOs campos telefone, loja já vão.*\nVocê preenche só numero;/,
  )
  expect(linhasDoEscopo(SEM_CAMPOS, 'pedido').join('\n')).toMatch(/\nO app não preenche.*\nNão há campo/)
  expect(detalheDeChaveFora({ ...MEU_PEDIDO, livres: ['loja', 'numero'] }, 'cpf')).toMatch(
    /^"cpf" não é .*declarou: telefone, loja, numero\)/,
  )
  expect(detalheDeChaveFora(SEM_CAMPOS, 'cpf')).toContain('declarou: nenhum)')
})
