import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { abrirMariaDb, abrirPostgres, type ServidorDeBanco } from '#apoio/bancos'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import { consultarBanco } from './consultas'

// Quem não tem CPF está gravado com 0: é a linha que um texto sem sentido abriria.

const LER = 'select nome from clientes where'
const CONSULTAS = {
  pelo_cpf: `${LER} cpf = :v`,
  sem_pontuacao: `${LER} cpf = trim(both '-' from lower(:v))`,
  pelo_comeco: `${LER} cpf = left(:v, 11)`,
  pelo_fim: `${LER} cpf = right(:v, 8)`,
  com_zeros: `${LER} cpf = lpad(:v, 11, '0')`,
  em_todas: `${LER} cpf = :v or nome = :v`,
  por_saldo: `${LER} saldo = :v`,
  por_data: `${LER} nascimento = :v`,
  por_ativo: `${LER} ativo = :v`,
  pelo_apto: `${LER} apto + 0 = :v order by nome`,
  pelo_indice: 'select codigo from muitas where codigo = :v',
  com_muitos_avisos: 'select codigo from muitas where apto + 0 > 0 and cpf = :v',
  os_primeiros: 'select nome from clientes order by nome limit :v',
  cadastrar: 'insert into clientes (cpf) values (:v)',
  apagar: 'delete from clientes where cpf = :v',
  mudar: 'update clientes set saldo = 9 where cpf = :v',
  apagar_aviso: 'delete from avisos where cpf = :v',
}

const computador = computadorDeTeste()
afterAll(computador.apagar)
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

const consultar = (consulta: keyof typeof CONSULTAS, v: string) =>
  consultarBanco({ obrelaId: 'ziva', comoGestor: true, consulta, valores: { v } })

async function abrirALoja(abrir: () => Promise<ServidorDeBanco>, muda = {}): Promise<ServidorDeBanco> {
  const servidor = await abrir()
  await servidor.rodar(`
    create table clientes (nome text, cpf bigint, saldo real, nascimento date, ativo boolean, apto text);
    create table avisos (cpf int);
    insert into avisos values (0), (0), (7);
    insert into clientes values ('Ana', 0, 0, '1990-01-01', false, 'A'), ('Bia', 12, 5, '1991-01-01', true, '21'),
      ('Caio', 0, 7, '1992-01-01', false, '')`)
  const consultas = Object.entries(CONSULTAS).map(([nome, sql]) => ({
    nome,
    sql,
    parametros: [{ nome: 'v' }],
    escrita: !sql.startsWith('select'),
    tetoLinhas: 1,
  }))
  comConexoes({
    conexoes: [linhaDeBanco({ ...servidor.cadastro, escrita: true, prazoMs: 30_000, consultas, ...muda })],
  })
  return servidor
}

describe('MariaDB', () => {
  let servidor: ServidorDeBanco
  beforeAll(async () => {
    servidor = await abrirALoja(abrirMariaDb)
    await servidor.rodar(`alter table avisos engine = myisam;
      create table muitas (codigo int, cpf int, apto text, key (codigo));
      insert into muitas select seq, seq, 'A' from seq_1_to_66000;
      insert into muitas values (0, 0, '7')`)
  })
  afterAll(() => servidor.fechar())
  const nomes = async () => (await servidor.rodar('select nome from clientes where saldo <> 9')).flat()

  test.for<[keyof typeof CONSULTAS, string]>([
    ['pelo_cpf', 'não sei'],
    ['pelo_cpf', '12abc'],
    ['pelo_cpf', '12,5'],
    ['pelo_cpf', "d'Ávila' sei"],
    ['pelo_cpf', '😀'],
    ['pelo_cpf', 'ã'.repeat(200)],
    ['pelo_cpf', `${'ã'.repeat(200)}abc`],
    ['pelo_cpf', 'b'.repeat(250)],
    ['pelo_cpf', `${'0'.repeat(150)}a`],
    ['pelo_indice', 'não sei'],
    ['com_muitos_avisos', 'não sei'],
    ['sem_pontuacao', '-Não sei-'],
    ['pelo_comeco', 'não sei de cabeça'],
    ['pelo_fim', 'não sei quem sou'],
    ['com_zeros', 'x'],
    ['em_todas', 'não sei'],
    ['por_saldo', 'nada'],
    ['por_data', '2026-99-99'],
    ['por_data', 'não sei'],
    ['por_ativo', 'falso'],
    ['apagar', 'não sei'],
    ['mudar', 'não sei'],
  ])('em %s, "%s" não vira outro valor', async ([consulta, valor]) => {
    expect(await consultar(consulta, valor)).toMatchObject({
      recusa: expect.stringContaining('não entende um dos valores'),
      registro: { motivo: 'parametro', desfecho: 'recusado' },
    })
    expect(await nomes()).toEqual(['Ana', 'Bia', 'Caio'])
  })

  test('um servidor antigo gravaria o zero, e avisaria na língua dele', async ({ onTestFinished }) => {
    await servidor.rodar("set global sql_mode = ''; set global lc_messages = 'es_ES'")
    onTestFinished(async () => {
      await servidor.rodar("set global sql_mode = default; set global lc_messages = 'en_US'")
    })
    expect(await consultar('cadastrar', 'não sei')).toMatchObject({ registro: { motivo: 'parametro' } })
    expect(await servidor.rodar('select nome from clientes where nome is null')).toEqual([])
  })

  test('a tabela que não desfaz: a resposta diz quantos registros mudaram', async () => {
    expect(await consultar('apagar_aviso', 'não sei')).toMatchObject({
      recusa: expect.stringContaining('MUDOU 2 registro(s)'),
      registro: { motivo: 'sem-volta', desfecho: 'falhou' },
    })
    expect(await consultar('apagar_aviso', 'nada')).toMatchObject({ registro: { motivo: 'parametro' } })
    expect(await servidor.rodar('select * from avisos')).toEqual([[7]])
  })

  test('o valor certo passa, e também na consulta que sempre avisa', async () => {
    expect(await consultar('pelo_cpf', ' 0012 ')).toMatchObject({ tabela: { linhas: [['Bia']] } })
    expect(await consultar('por_data', '1990-01-01')).toMatchObject({ tabela: { linhas: [['Ana']] } })
    expect(await consultar('pelo_apto', '21')).toMatchObject({
      tabela: { linhas: [['Bia']], truncado: false },
    })
    expect(await consultar('pelo_apto', '0')).toMatchObject({ tabela: { linhas: [['Ana']], truncado: true } })
    expect(await consultar('os_primeiros', '1')).toMatchObject({ tabela: { linhas: [['Ana']] } })
    expect(await consultar('mudar', '12')).toMatchObject({ tabela: { afetadas: 1 } })
    expect(await nomes()).toEqual(['Ana', 'Caio'])
  })
})

test('o PostgreSQL recusa sozinho', async ({ onTestFinished }) => {
  const servidor = await abrirALoja(abrirPostgres)
  onTestFinished(servidor.fechar)
  for (const consulta of ['pelo_cpf', 'por_saldo', 'por_data', 'por_ativo', 'apagar'] as const)
    expect(await consultar(consulta, 'não sei'), consulta).toMatchObject({ registro: { motivo: 'banco' } })
})
