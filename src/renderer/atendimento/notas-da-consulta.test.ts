import { describe, expect, test } from 'vitest'
import type { ConsultaDaOpcao, FerramentaDaOpcao, OrigemDoParametro } from '#shared/atendimento'
import type { ConexaoNaTela, ConsultaNaTela } from '#shared/conexoes'
import { type Colunas, NENHUMA } from '../pecas/useColunas'
import { conferirAlvo, rotularAlvo } from './alvo'
import { consultaNova, FERRAMENTAS } from './ferramentas'
import type { Nota } from './nota'
import { notasDoAlvo } from './notas-do-alvo'
import { conferirCampos, notasDoParametro } from './notas-dos-parametros'

const LIA = { id: 'lia', name: 'Lia' }
const CPF = { nome: 'cpf', obrigatorio: true, descricao: '' }
const CONTATO = { de: 'contato' } as const

const conexao = (muda: Partial<ConexaoNaTela>): ConexaoNaTela => ({
  ...{ id: 'c', nome: 'loja', tipo: 'banco', descricao: '', modo: 'leitura', obrelas: ['lia'] },
  ...{ somenteGestor: false, temCredencial: false, consultas: [] },
  ...muda,
})
const banco = (daConsulta: Partial<ConsultaNaTela> = {}, muda: Partial<ConexaoNaTela> = {}) => {
  const linhasDe = { de: 'todos' } as const
  const consulta = { nome: 'pedidos', descricao: '', sql: '', parametros: [CPF], escrita: false, linhasDe }
  return conexao({ consultas: [{ ...consulta, somenteGestor: false, ...daConsulta }], ...muda })
}
const planilha = (muda: Partial<ConexaoNaTela> = {}) =>
  conexao({ tipo: 'planilha', nome: 'pedidos', ...muda })
const API = conexao({
  tipo: 'api',
  nome: 'pedidos',
  api: {
    ...{ metodo: 'GET', credencial: null, destinoVisivel: '' },
    parametros: [CPF, { ...CPF, nome: 'cep', obrigatorio: false }].map((campo) => ({
      ...campo,
      grafia: campo.nome,
      onde: 'consulta',
    })),
  },
})

const alvoEm = (conexoes: ConexaoNaTela[], muda: Partial<ConsultaDaOpcao> = {}) =>
  conferirAlvo({ ...consultaNova(conexoes), alvo: 'Pedidos', ...muda }, conexoes)

/** Os avisos levam um "!" na frente do trecho esperado. */
function conferir(notas: Nota[], trechos: string[]): void {
  const esperadas = trechos.map((trecho) => ({
    tom: trecho.startsWith('!') ? 'aviso' : 'nota',
    texto: expect.stringContaining(trecho.replace(/^!/, '')),
  }))
  expect(notas).toMatchObject(esperadas)
}

test.each<[ConexaoNaTela[], FerramentaDaOpcao]>([
  [[], 'consultar_banco'],
  [[API, planilha()], 'ler_planilha'],
  [[API, banco()], 'consultar_banco'],
])('a opção nova começa pela primeira ferramenta que tem conexão (%#)', (conexoes, ferramenta) => {
  expect(consultaNova(conexoes).ferramenta).toBe(ferramenta)
})

describe('o alvo', () => {
  const TUDO = { problema: 'Quebrou.', somenteGestor: true }
  test.each<[string, ConexaoNaTela[], Partial<ConsultaDaOpcao>, string[]]>([
    ['nada escolhido nem cadastrado', [], { alvo: ' ' }, ['!Sem consulta escolhida', 'não tem banco']],
    ['bancos sem consulta', [conexao({}), conexao({})], {}, ['!2 bancos', 'alcança Pedidos']],
    ['a consulta que sumiu', [banco({ nome: 'outra' })], {}, ['!entre as consultas', 'alcança']],
    [
      'a planilha que sumiu, ainda que uma consulta tenha o nome dela',
      [banco()],
      { ferramenta: 'ler_planilha' },
      ['não tem planilha', '!entre as planilhas', 'alcança'],
    ],
    [
      'a consulta certa, escrita com maiúscula',
      [banco({ descricao: 'Os de um cliente' })],
      {},
      ['do banco loja — Os de um cliente. Campos que ela espera: cpf.', 'alcança'],
    ],
    [
      'a consulta que acha por um pedaço do que o cliente digita',
      [banco({ sql: "select nome from clientes where cpf like concat('%', :cpf, '%')" })],
      {},
      ['do banco loja', '!procura por um pedaço', 'alcança'],
    ],
    [
      'a que só tem um pedaço fixo',
      [banco({ sql: "select nome from clientes where uf like 'P%' and cpf = :cpf" })],
      {},
      ['do banco loja', 'alcança'],
    ],
    [
      'a consulta com tudo errado',
      [banco({ ...TUDO, escrita: true }, { problema: 'Sem senha.', obrelas: [] })],
      {},
      ['!não a aceitou: Quebrou.', '!O banco loja', '!muda dados', '!"só quando', '!Lia não está', 'alcança'],
    ],
    [
      'a consulta aberta de um banco fechado',
      [banco({}, { somenteGestor: true })],
      {},
      ['cpf', '!fecha todas as consultas', 'alcança'],
    ],
    [
      'a planilha com tudo errado',
      [planilha({ ...TUDO, modo: 'leitura-escrita', obrelas: [] })],
      {},
      ['!A planilha pedidos não', '!para escrever', '!"só quando', '!Lia não está', 'alcança'],
    ],
    [
      'o banco que escreve, com uma consulta que só lê',
      [banco({}, { modo: 'leitura-escrita' })],
      {},
      ['cpf', 'alcança'],
    ],
  ])('%s', (_caso, conexoes, muda, trechos) => {
    conferir(notasDoAlvo(alvoEm(conexoes, muda), LIA), trechos)
  })

  test('sem atendente ninguém está barrada', () => {
    conferir(notasDoAlvo(alvoEm([planilha({ obrelas: [] })]), undefined), ['alcança'])
  })

  test.each<[Partial<ConsultaNaTela>, string]>([
    [{ ...TUDO, escrita: true }, 'pedidos — loja · não está valendo'],
    [{ somenteGestor: true, escrita: true }, 'pedidos — loja · só quando eu pedir'],
    [{ escrita: true }, 'pedidos — loja · muda dados'],
    [{ nome: 'outra' }, 'pedidos — não está cadastrada'],
  ])('na lista, só a ressalva mais grave (%#)', (daConsulta, linha) => {
    expect(rotularAlvo('pedidos', alvoEm([banco(daConsulta)]))).toBe(linha)
  })
})

const COLUNAS = { colunas: ['Cliente', 'Situação', 'Fone', 'Celular'], semDDD: ['Fone'] }
test.each<[string, ConexaoNaTela, string[], string[], colunas?: Colunas]>([
  ['o campo certo', banco(), [' cpf ', ''], []],
  ['em maiúsculas', banco(), ['CPF'], ['!Escreva cpf.', '!cpf: este campo é exigido']],
  ['um que ela não tem', banco(), ['cep'], ['!Campos aceitos: cpf.', '!todo campo é obrigatório']],
  ['a consulta sem campos', banco({ parametros: [] }), ['a', 'b'], ['!os campos a, b.']],
  [
    'no banco, o opcional é exigido',
    banco({ parametros: [{ ...CPF, obrigatorio: false }] }),
    [],
    ['!cpf: este'],
  ],
  ['na API, o opcional pode faltar', API, ['cpf'], []],
  ['na API, o obrigatório não', API, ['cep'], ['!Some uma linha']],
  ['uma coluna qualquer', planilha(), ['Telefone'], []],
  ['uma coluna dela, sem acento', planilha(), [' situacao'], [], COLUNAS],
  ['uma que ela não tem', planilha(), ['Telefone'], ['!não tem a coluna Telefone'], COLUNAS],
  ['a dos telefones sem DDD', planilha(), ['fone'], ['!Na coluna fone há telefones sem o DDD'], COLUNAS],
  ['a dos telefones inteiros', planilha(), ['Celular'], [], COLUNAS],
  ['duas colunas', planilha(), ['a', 'b'], ['!Com 2 colunas']],
])('os campos: %s', (_caso, cadastrada, nomes, trechos, colunas = NENHUMA) => {
  const parametros = nomes.map((nome) => ({ nome, origem: CONTATO }))
  conferir(conferirCampos(parametros, alvoEm([cadastrada]), colunas), trechos)
})

test.each<[string, string, OrigemDoParametro, string[]]>([
  ['sem nome, antes de sem valor', ' ', { de: 'fixo', valor: '' }, ['!Sem o nome da coluna']],
  ['sem letra que o app guarde', 'имя?', CONTATO, ['!não serve como nome de coluna']],
  ['só com letras acentuadas', 'çã', CONTATO, ['número verificado']],
  ['de 36 caracteres', 'a'.repeat(36), CONTATO, ['!tem 36 caracteres']],
  ['sem valor', 'loja', { de: 'fixo', valor: ' ' }, ['!Valor fixo em branco']],
  ['sem pergunta', 'cep', { de: 'resposta', pergunta: '' }, ['!Escreva a pergunta']],
  ['que o cliente responde', 'cep', { de: 'resposta', pergunta: 'Qual?' }, ['!de outra pessoa']],
  [
    'livre e repetido',
    'cpf ',
    { de: 'texto-livre' },
    ['!Marcando texto livre', '!de outra pessoa', '!Há outro parâmetro'],
  ],
])('o parâmetro %s', (_caso, nome, origem, trechos) => {
  const todos = [
    { nome: 'cpf', origem: CONTATO },
    { nome: '', origem: CONTATO },
    { nome, origem },
  ]
  conferir(notasDoParametro({ nome, origem }, todos, FERRAMENTAS.ler_planilha), trechos)
})
