import { expect, test } from 'vitest'
import { type OpcaoDoMenu, roteiroVazio } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { roteiroDeExemplo } from './atendimento'
import {
  casarOpcao,
  marcaDeTexto,
  marcaDoMenu,
  montarMenu,
  opcoesDoMenu,
  pedeOMenu,
  pediuGente,
} from './ofertas'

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

const DA_ESCOLA = ['Uniformes', 'Matrícula', '2ª via do boleto', 'Uma pessoa'].map(
  (rotulo, i): OpcaoDoMenu => ({ id: `${i}`, rotulo, acao: { tipo: 'humano' } }),
)

test.each<[mensagem: string, numero: number | null]>([
  ['2ª via do boleto', 3],
  ['2a via do boleto', 3],
  ['Segunda via do boleto', 3],
  ['quero a segunda via do boleto, por favor', 3],
  ['3 - 2ª via do boleto', 3],
  ['2ª via', null],
  ['boleto', null],
  ['matricula', 2],
  ['Quero o 2', 2],
  ['número 2', 2],
  ['o 2', 2],
  ['a 2, obrigada', 2],
  ['2️⃣', 2],
  ['dois', 2],
  ['A três.', 3],
  ['Um', 1],
  ['quero um', null],
  ['segunda', null],
  ['Aptamil 2', null],
  ['mesa para 4', null],
  ['4 pessoas', null],
  ['3 queijos tem?', null],
  ['obrigada', null],
])('"%s" é a opção %s', (mensagem, numero) => {
  const opcao = casarOpcao(DA_ESCOLA, normalizarParaComparar(mensagem))
  expect(opcao && DA_ESCOLA.indexOf(opcao) + 1).toBe(numero)
})

test('"Menu" pode ser o nome de uma opção', () => {
  const pizzaria = ['Pedido', 'Menu'].map(
    (rotulo): OpcaoDoMenu => ({ id: rotulo, rotulo, acao: { tipo: 'humano' } }),
  )
  expect(['menu', 'voltar'].map((mensagem) => pedeOMenu(pizzaria, mensagem))).toEqual([false, true])
  expect(['menu', 'menu do dia'].map((mensagem) => pedeOMenu(DA_ESCOLA, mensagem))).toEqual([true, false])
})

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
