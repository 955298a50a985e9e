import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { certificadoProprio, portaLivre } from '#apoio/bancos'
import { abrirSqlServerDeMentira, type SqlServerDeMentira } from '#apoio/sql-server'
import { motorDeBanco } from './motor'
import type { PedidoAoBanco } from './pedido'

const pasta = mkdtempSync(join(tmpdir(), 'talvim-certificado-'))
const certificado = certificadoProprio(pasta)
rmSync(pasta, { recursive: true })

let servidor: SqlServerDeMentira
beforeEach(async () => {
  servidor = await abrirSqlServerDeMentira(certificado)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// Só fecha quando não sobra ligação nenhuma.
afterEach(() => servidor.fechar())

const pedir = (muda: Partial<PedidoAoBanco> = {}) =>
  motorDeBanco({
    dialeto: 'sqlserver',
    host: 'localhost',
    porta: servidor.porta,
    base: 'loja',
    usuario: 'dona',
    segredo: 'senha',
    sql: 'select nome from clientes where cpf = @p1',
    valores: ["1' or 1=1"],
    escrita: false,
    prazoMs: 20_000,
    tetoLinhas: 2,
    tetoBytes: 512,
    confiarNoCertificado: true,
    ...muda,
  })

const passos = () => expect.poll(() => servidor.passos.join(' '))

test('a leitura que enche o teto vem completa e é desfeita; o valor vai fora do texto', async () => {
  servidor.roteiro = { linhas: ['Ana', 'João'] }
  expect(await pedir()).toEqual({
    ok: true,
    tabela: { colunas: ['nome'], linhas: [['Ana'], ['João']], truncado: false },
  })
  await passos().toBe('login begin sql rollback fim')
  for (const trecho of ['cpf = @p1', '@p1 nvarchar', "1' or 1=1"])
    expect(servidor.pedido.includes(trecho, 0, 'utf16le'), trecho).toBe(true)
})

test('passado o teto, a leitura é cancelada e desfeita', async () => {
  servidor.roteiro = { linhas: ['a', 'b', 'c', 'd'], semFim: true }
  expect(await pedir()).toMatchObject({ tabela: { linhas: [['a'], ['b']], truncado: true } })
  await passos().toBe('login begin sql cancelar rollback fim')
})

test('a escrita que devolve mais linhas que o teto não é cancelada', async () => {
  servidor.roteiro = { linhas: ['a', 'b', 'c'], contadas: 3 }
  expect(await pedir({ escrita: true })).toMatchObject({ tabela: { afetadas: 3, truncado: true } })
  await passos().toBe('login sql fim')
})

test('no prazo a ligação é fechada', async () => {
  servidor.roteiro = 'calar'
  expect(await pedir({ prazoMs: 1_000 })).toEqual({
    ok: false,
    motivo: 'prazo',
    detalhe: 'o banco não respondeu em 1s',
  })
  await passos().toMatch(/fim$/)
})

test('a senha não vai ao servidor que diz não ter TLS', async () => {
  servidor.temTls = false
  expect(await pedir()).toMatchObject({ detalhe: expect.stringContaining('não aceitou criptografar') })
  await passos().toBe('fim')
})

const LOGIN_RECUSADO = "Login failed for user 'dona'."
const falhas: [frase: string, Partial<SqlServerDeMentira>, Partial<PedidoAoBanco>?][] = [
  ['certificado próprio', {}, { confiarNoCertificado: false }],
  ['o servidor recusou a conexão', {}, { porta: await portaLivre() }],
  ['usuário ou senha recusados', { errosDoLogin: [LOGIN_RECUSADO] }],
  [
    'esse banco de dados não existe',
    {
      errosDoLogin: ['Cannot open database "loja" requested by the login. The login failed.', LOGIN_RECUSADO],
    },
  ],
  ['a tabela ou coluna citada', { roteiro: { erro: "Invalid object name 'certificate'." } }],
  ['não tem permissão', { roteiro: { erro: "The SELECT permission was denied on the object 'clientes'." } }],
  ['a conexão caiu no meio', { roteiro: 'cair' }],
]
test.for(falhas)('a falha vira a frase: %s', async ([frase, estado, muda]) => {
  Object.assign(servidor, estado)
  expect(await pedir(muda)).toEqual({ ok: false, motivo: 'banco', detalhe: expect.stringContaining(frase) })
})
