import { expect, test } from 'vitest'
import { roteiroVazio } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { roteiroDeExemplo } from './atendimento'
import { casarOpcao, marcaDeTexto, marcaDoMenu, montarMenu, opcoesDoMenu, pediuGente } from './ofertas'

const exemplo = roteiroDeExemplo()

const escolhas: [mensagem: string, numero: number | null][] = [
  ['3', 3],
  ['003', 3],
  ['opção 2', 2],
  ['2 por favor', 2],
  ['quero a opção 2', 2],
  ['quero a opção 2 agora', null],
  ['a 2 b', null],
  ['1 ou 2', null],
  ['0', null],
  ['4', null],
  ['PEDIR um orcamento', 2],
  ['pedir um orçamento hoje', null],
  ['', null],
]
for (const [mensagem, numero] of escolhas) {
  test(`"${mensagem}" escolhe ${numero ?? 'nada'}`, () => {
    const esperada = numero === null ? null : exemplo.opcoes[numero - 1]
    expect(casarOpcao(exemplo.opcoes, normalizarParaComparar(mensagem))).toBe(esperada)
  })
}

test('pede gente só com a palavra inteira, e a frase na ordem', () => {
  const roteiro = roteiroVazio(0)
  roteiro.gatilhos.palavras = ['alguém', 'falar com gerente', '!!']
  const pede = (mensagem: string) => pediuGente(roteiro, normalizarParaComparar(mensagem))
  expect(['tem ALGUEM aí?', 'quero falar com gerente'].map(pede)).toEqual([true, true])
  expect(['alguéns', 'gerente com falar', '', '!!'].map(pede)).toEqual([false, false, false, false])
})

test('a marca muda com o que o cliente lê, e não com a resposta por trás', () => {
  expect(marcaDeTexto('abc')).toBe('1a47e90b')
  expect(marcaDoMenu(exemplo.opcoes)).toBe('68ea5f18')
  const comOutroTexto = exemplo.opcoes.map((opcao) =>
    opcao.acao.tipo === 'responder' ? { ...opcao, acao: { ...opcao.acao, texto: 'novo' } } : opcao,
  )
  expect(marcaDoMenu(comOutroTexto)).toBe('68ea5f18')
  expect(marcaDoMenu([...exemplo.opcoes].reverse())).not.toBe('68ea5f18')
})

test('o menu leva os nomes ao pé da letra e só as opções que respondem algo', () => {
  const roteiro = { ...exemplo, saudacao: 'Sou {obrela} da {empresa}.', avisoLgpd: '' }
  roteiro.opcoes = [
    { id: 'a', rotulo: 'Vazia', acao: { tipo: 'responder', texto: '' } },
    ...exemplo.opcoes.slice(1),
  ]
  const nomes = { obrela: 'Bia', empresa: "Pão $& Cia $'" }
  expect(opcoesDoMenu(roteiro).map(({ id }) => id)).toEqual(['orcamento', 'falar-com-pessoa'])
  expect(montarMenu(roteiro, nomes, true)).toBe(
    "Sou Bia da Pão $& Cia $'.\n\n1 - Pedir um orçamento\n2 - Falar com uma pessoa\n\nResponda com o número da opção.",
  )
})
