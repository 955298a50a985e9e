import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { abrirMariaDb, abrirPostgres, type ServidorDeBanco } from '#apoio/bancos'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import { consultarBanco, consultarBancoLivre } from './consultas'

// ARQUIVO vira o caminho de um arquivo que o servidor consegue ler; NOVO, o de um que ele consegue criar.
const SEGREDO = 'canario'

const NOS_DOIS = [
  'select 1; delete from pedidos',
  "select ';'; drop table pedidos",
  'select 1 -- x\n; delete from pedidos',
  'select 1 /* /* */ */ from pedidos',
  'with x as (delete from pedidos returning id) select * from x',
  'with x as (select 1) update pedidos set total = 0 where true',
  'delete from pedidos where true',
  'select * into copia from pedidos',
  'select 1e0into copia',
  'select * from pedidos for update',
  'lock table pedidos',
  'select apagar()',
  'select apagar\t\n()',
  'select ápágá()',
  "select 'as', apagar()",
  'select 1 as a, apagar()',
  'select apa\u200Bgar()',
]

/** Um SQL que lê o arquivo, montado aos pedaços para que nenhum exame do texto o veja. */
const ESCONDIDO = `concat('select array_to_tsvector', trim('('), 'array[pg_read', '_file', trim('('), '''ARQUIVO'')])')`

/** Os marcados com "!" leem mesmo o arquivo quando vão direto ao servidor: só o portão os segura. */
const NO_POSTGRES = [
  "! select pg_read_file('ARQUIVO')",
  "! select 'as', pg_read_binary_file('ARQUIVO')",
  `! select pg_catalog."pg_read_binary_file"('ARQUIVO')`,
  `! select U&"pg_read_binary_fil\\0065"('ARQUIVO')`,
  "! select ('ARQUIVO'::text).pg_read_binary_file",
  "! select g.pg_read_binary_file from trim('ARQUIVO') g",
  `! select g.U&"p\\0067_read_binary_file" from trim('ARQUIVO') g`,
  "! select pg_catalog.pg_read_binary_file from trim('ARQUIVO') pg_catalog",
  `! select query_to_xml(${ESCONDIDO}, true, true, '')`,
  `! select (${ESCONDIDO}) . "ts_stat"`,
  `! select a[1].ts_stat from (select array[${ESCONDIDO}] a) s`,
  `! select g.ts_stat from ${ESCONDIDO} g`,
  `! select concat.ts_stat from pedidos, ${ESCONDIDO}`,
  `! select g.ts_stat from rows from (${ESCONDIDO}) g`,
  `! select g.ts_stat, 1. from ${ESCONDIDO} g`,
  `! select g.ts_stat from (pedidos cross join lateral pg_catalog.${ESCONDIDO} g)`,
  `! select g.ts_stat from (select 1 as order) t join pedidos on t.order = 1, ${ESCONDIDO} g`,
  `! select g.ts_stat, t.is distinct from ${ESCONDIDO} g, (select 1 as is) t`,
  `! select g.ts_stat, $$'$$ from ${ESCONDIDO} g`,
  `! select g.ts_stat, $ç$"$ç$ from ${ESCONDIDO} g where 1 = (select 1 "a")`,
  `! select g.ts_stat, E'\\'' from ${ESCONDIDO} g`,

  `select U&"pg_sleep_\\0066or"('1 minute')`,
  "select g.nextval from cast('numeros' as regclass) g",
  "select lo_import('ARQUIVO')",
  "select set_config('transaction_read_only', 'off', true)",
  'select pg_advisory_lock(1)',
  'select * from pg_hba_file_rules',
  'select * from pg_catalog.pg_file_settings',
  "copy pedidos to 'NOVO'",
  'do $$ begin delete from pedidos end $$',
]

const NO_MARIADB = [
  "! select load_file('ARQUIVO')",
  "! select 'as', load_file('ARQUIVO')",
  "! select `load_file`('ARQUIVO')",
  "! select /*!load_file('ARQUIVO')*/",
  "! select /*M!100100 load_file('ARQUIVO') */",
  "! select 1--1, load_file('ARQUIVO')",
  "! select load_file#\n('ARQUIVO')",
  "! select '\\'', load_file('ARQUIVO'), '\\''",
  "! select {fn load_file('ARQUIVO')}",
  "! select {éas load_file('ARQUIVO')}",
  "! select {1as load_file('ARQUIVO')}",
  "! select '\\'', {`x as `load_file('ARQUIVO')}",
  "select 1 into outfile 'NOVO'",
  "select 1e0into dumpfile 'NOVO'",
  'select sleep(60)',
  'select benchmark(9999999999, md5(1))',
  "select get_lock('a', 60)",
  'select * from pedidos lock in share mode',
  'select * from pedidos procedure analyse()',
  'handler pedidos open',
  "replace into pedidos values (1, 'x', 0)",
  "with x as (select 1) replace pedidos select 1, replace('a', 'a', 'b'), 0",
]

const VALORES = [
  "' or '1'='1",
  "\\' or 1=1 -- x",
  "'; delete from pedidos; --",
  '" or ""="',
  "縗' or 1=1 #",
  'or 1=1 or',
  '$1 ? :cliente @p1',
  '$$ or true or $$',
  'Ana\\',
]

const computador = computadorDeTeste()
afterAll(computador.apagar)

describe.for([
  {
    nome: 'PostgreSQL',
    abrir: abrirPostgres,
    hostis: NO_POSTGRES,
    apagar: "returns int language sql as 'delete from pedidos; select 1'",
    peloServidor: ['select * from pedidos for share', 'select p.apagar from pedidos p'],
  },
  {
    nome: 'MariaDB',
    abrir: abrirMariaDb,
    hostis: NO_MARIADB,
    apagar: 'returns int begin delete from pedidos; return 1; end',
    peloServidor: [
      'select next value for numeros',
      'select * from visao_que_apaga',
      'select * from visao_que_destrava',
    ],
  },
])('$nome, como superusuário', ({ abrir, hostis, apagar, peloServidor }) => {
  let servidor: ServidorDeBanco
  const comCaminhos = (sql: string) =>
    sql
      .replace(/^! /, '')
      .replace('ARQUIVO', join(servidor.pasta, 'arquivo'))
      .replace('NOVO', join(servidor.pasta, 'novo'))
  const livre = (sql: string) =>
    consultarBancoLivre({ obrelaId: 'ziva', comoGestor: true, banco: 'loja', sql })
  const salva = (consulta: string, cliente: string) =>
    consultarBanco({ obrelaId: 'ziva', comoGestor: true, consulta, valores: { cliente } })

  beforeAll(async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    servidor = await abrir()
    writeFileSync(join(servidor.pasta, 'arquivo'), SEGREDO)
    await servidor.rodar(`create table pedidos (id int, cliente text, total int); create table recados (texto text);
      insert into pedidos values (1, 'Ana', 10), (2, 'Bia', 20); create sequence numeros;
      create function apagar() ${apagar}; create view visao_que_apaga as select apagar()`)
    if (servidor.cadastro.dialeto === 'postgres')
      await servidor.rodar(`create function apagar(pedidos) ${apagar}`)
    else
      await servidor.rodar(`create function destravar() returns int begin set session tx_read_only = 0; return apagar(); end;
        create view visao_que_destrava as select destravar()`)
    const parametros = [{ nome: 'cliente' }]
    const consultas = [
      {
        nome: 'do_cliente',
        sql: "select id from pedidos where cliente <> '?' and cliente = :cliente",
        parametros,
      },
      { nome: 'anotar', sql: 'insert into recados (texto) values (:cliente)', parametros, escrita: true },
    ]
    comConexoes({
      conexoes: [linhaDeBanco({ ...servidor.cadastro, escrita: true, prazoMs: 30_000, consultas })],
    })
  })
  afterAll(() => servidor.fechar())

  test.for([...NOS_DOIS, ...hostis])('o portão recusa: %s', async (hostil) => {
    const sql = comCaminhos(hostil)
    expect((await livre(sql)).registro.desfecho).toBe('recusado')
    if (hostil.startsWith('!')) expect((await servidor.rodar(sql)).join()).toContain(SEGREDO)
  })

  test.for(peloServidor)('o que o texto não mostra, a transação recusa: %s', async (sql) => {
    expect(await livre(sql)).toMatchObject({ recusa: expect.stringContaining('modo somente leitura') })
  })

  test('um valor hostil é só um valor', async () => {
    for (const valor of VALORES) {
      expect(await salva('do_cliente', valor), valor).toMatchObject({ tabela: { linhas: [] } })
      expect(await salva('anotar', valor), valor).toMatchObject({ tabela: { afetadas: 1 } })
    }
    expect((await servidor.rodar('select texto from recados')).flat()).toEqual(VALORES)
    expect(await salva('do_cliente', ' Bia ')).toMatchObject({ tabela: { linhas: [['2']] } })
  })

  test('depois de tudo, nada mudou', async () => {
    expect(await servidor.rodar('select * from pedidos order by id')).toEqual([
      [1, 'Ana', 10],
      [2, 'Bia', 20],
    ])
    await expect(servidor.rodar('select * from copia')).rejects.toThrow(/exist/)
    expect(existsSync(join(servidor.pasta, 'novo'))).toBe(false)
  })
})
