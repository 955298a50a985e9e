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

test.each<[mensagem: string, solta: number | null, exata: number | null, peloNome: number | null]>([
  ['2ª via do boleto', 3, 3, 3],
  ['2a via do boleto', 3, 3, 3],
  ['3 - 2ª via do boleto', 3, 3, 3],
  ['2ª via', 3, null, null],
  ['segunda via', null, null, null],
  ['matricula', 2, 2, 2],
  ['boleto', 3, null, null],
  ['via boleto', null, null, null],
  ['dois', 2, 2, null],
  ['A três.', 3, 3, null],
  ['2 por favor', 2, 2, null],
  ['a 2, obrigada', 2, 2, null],
  ['Aptamil 2', null, null, null],
  ['mesa para 4', null, null, null],
  ['4 pessoas', null, null, null],
  ['3 queijos tem?', null, null, null],
  ['é o pedido 4512', null, null, null],
])('"%s" é a opção %s; para quem responde a algo, a %s, e a uma pergunta, a %s', (mensagem, ...numeros) => {
  const escolhas = (['solta', 'exata', 'pelo-nome'] as const).map((escolha) => {
    const opcao = casarOpcao(DA_ESCOLA, normalizarParaComparar(mensagem), escolha)
    return opcao && DA_ESCOLA.indexOf(opcao) + 1
  })
  expect(escolhas).toEqual(numeros)
})

test('um pedaço do nome só escolhe se é de uma opção, e "Menu" pode ser o nome de uma', () => {
  const pizzaria = ['Pedido', 'Pedido para festas', 'Menu'].map(
    (rotulo): OpcaoDoMenu => ({ id: rotulo, rotulo, acao: { tipo: 'humano' } }),
  )
  const escolhida = (mensagem: string) => casarOpcao(pizzaria, mensagem)?.id
  expect(['pedido', 'para festas', 'para'].map(escolhida)).toEqual([
    'Pedido',
    'Pedido para festas',
    'Pedido para festas',
  ])
  expect(escolhida('e o pedido')).toBeUndefined()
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
