import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { abrirPostgres, SENHA_DO_BANCO, type ServidorDeBanco } from '#apoio/bancos'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import type { Linha } from '#main/conexoes/registro/campos'
import { linhaDeRegistroDeConexao } from '#main/conexoes/usos'
import { colunasDaConsulta, consultarBanco, consultarBancoLivre } from './consultas'

const CONSULTAS = [
  {
    nome: 'eco',
    sql: 'select :cpf::text as cpf, :nome || :CPF as junto',
    parametros: [{ nome: 'nome' }, { nome: 'cpf' }],
  },
  { nome: 'tres', sql: 'select 1 union select 2 union select 3', tetoLinhas: 2 },
  { nome: 'do_gestor', sql: 'select 1', somenteGestor: true },
]

const computador = computadorDeTeste()
let servidor: ServidorDeBanco
const cadastrar = (muda: Linha = {}) =>
  comConexoes({
    conexoes: [linhaDeBanco({ ...servidor.cadastro, prazoMs: 30_000, consultas: CONSULTAS, ...muda })],
  })

beforeAll(async () => {
  servidor = await abrirPostgres()
})
beforeEach(() => cadastrar())
afterAll(async () => {
  await servidor.fechar()
  computador.apagar()
})

const salva = (consulta: string, valores = {}) =>
  consultarBanco({ obrelaId: ' Ziva', comoGestor: false, consulta, valores })
const livre = (sql: string, comoGestor = true) =>
  consultarBancoLivre({ obrelaId: 'ziva', comoGestor, banco: 'LOJA ', sql })

test('os valores vão aparados, cada um ao seu marcador, e o registro só leva medidas', async () => {
  const uso = await salva(' ECO', { nome: 'Ana', cpf: ' 123 ' })
  expect(uso).toMatchObject({ tabela: { colunas: ['cpf', 'junto'], linhas: [['123', 'Ana123']] } })
  expect(linhaDeRegistroDeConexao(uso.registro)).toMatch(
    /^banco loja\/eco · 127\.0\.0\.1:\d+\/loja · leitura · 1 linha\(s\) · \d+ ms · 17 B$/,
  )
  expect((await salva('eco', { nome: 'a'.repeat(256), cpf: '1' })).ok).toBe(true)
})

test('as colunas de uma consulta se sabem sem nenhum valor, peça ela um texto, uma data ou um número', async () => {
  const sql = "select 'Ana' as cliente where now() > :dia::date and 1 = :loja and 'a' = :nome"
  const parametros = ['dia', 'loja', 'nome'].map((nome) => ({ nome }))
  cadastrar({ consultas: [{ nome: 'pedidos', sql, parametros }] })
  expect([await colunasDaConsulta('Pedidos'), await colunasDaConsulta('outra')]).toEqual([['cliente'], []])
})

test('vale o teto da consulta; no SQL escrito na hora, o do banco', async () => {
  expect(await salva('tres')).toMatchObject({ registro: { linhas: 2 }, tabela: { truncado: true } })
  expect(await livre(`${CONSULTAS[1]?.sql};\n`)).toMatchObject({ registro: { linhas: 3, consulta: '' } })
})

test.for<[string, string, () => ReturnType<typeof salva>, Linha?]>([
  ['parametro', 'falta "nome"', () => salva('eco', { cpf: '1', nome: ' ' })],
  ['parametro', '"x" não existe nesta consulta (aceito: nome, cpf)', () => salva('eco', { x: '1' })],
  ['parametro', '(aceito: nenhum)', () => salva('tres', { '': '1' })],
  ['parametro', 'passa de 256 caracteres', () => salva('eco', { nome: 'a'.repeat(257), cpf: '1' })],
  ['parametro', 'quebra de linha ou caractere invisível', () => salva('eco', { nome: 'a\tb', cpf: '1' })],
  ['so-gestor', '"do_gestor"', () => salva('do_gestor')],
  ['so-gestor', '"tres"', () => salva('tres'), { somenteGestor: true }],
  ['desconhecida', '"(vazio)"', () => salva(' ')],
  ['desconhecida', '"tres"', () => salva('tres'), { obrelas: ['lia'] }],
  ['sem-conexao', 'nenhuma conexão', () => salva('tres'), { consultas: [] }],
  ['desconhecida', '"loja"', () => livre('select 1'), { obrelas: ['lia'] }],
  ['so-gestor', '"loja"', () => livre('select 1', false)],
  ['parametro', 'o SQL usa :cpf', () => livre('select :cpf')],
  ['somente-leitura', 'só pode CONSULTAR', () => livre('update t set a = 1 where b = 2'), { escrita: true }],
])('recusa %s: %s', async ([motivo, frase, usar, muda]) => {
  cadastrar(muda)
  expect(await usar()).toMatchObject({
    recusa: expect.stringContaining(frase),
    registro: { motivo, desfecho: 'recusado', duracaoMs: 0 },
  })
})

test('a falha do banco é uma frase sem a senha', async () => {
  const anotado = vi.spyOn(console, 'error').mockImplementation(() => {})
  cadastrar({ credencial: { usuario: 'outra', segredo: SENHA_DO_BANCO } })
  const uso = await salva('tres')
  expect(uso).toMatchObject({
    recusa: expect.stringContaining('Não consegui completar "tres": usuário ou senha recusados pelo banco.'),
    registro: { motivo: 'banco', desfecho: 'falhou' },
  })
  expect(JSON.stringify([uso, anotado.mock.calls])).not.toContain(SENHA_DO_BANCO)
})
