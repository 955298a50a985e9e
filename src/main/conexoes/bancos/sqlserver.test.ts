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
afterEach(() => {
  vi.unstubAllEnvs()
  return servidor.fechar()
})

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

// Como o servidor os escreve: os dias desde o ano 1 e os segundos desde a meia-noite.
const DIA_10 = [0xf7, 0x47, 0xb]
const DIA_11 = [0xf8, 0x47, 0xb]
const AS_22_30 = [0x68, 0x3c, 0x1]
const A_1_30 = [0x18, 0x15, 0x0]
test.for([
  ['date', [0x28], DIA_10, '2025-03-10'],
  ['time', [0x29, 0], AS_22_30, '22:30:00'],
  ['datetime2', [0x2a, 0], [...AS_22_30, ...DIA_10], '2025-03-10 22:30:00'],
  ['datetimeoffset', [0x2b, 0], [...A_1_30, ...DIA_11, 0, 0], '2025-03-10 22:30:00-03:00'],
] as const)('a data sai no dia certo: %s', async ([, tipo, celula, esperada]) => {
  vi.stubEnv('TZ', 'America/Sao_Paulo')
  servidor.roteiro = { tipo: [...tipo], celula: [...celula] }
  expect(await pedir()).toMatchObject({ tabela: { linhas: [[esperada]] } })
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
