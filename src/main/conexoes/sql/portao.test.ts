import { describe, expect, test } from 'vitest'
import type { Dialeto } from '#shared/conexoes'
import { marcadoresDoSql } from './marcadores'
import { classificarSql } from './portao'

/** O esperado é a classe, ou um trecho da recusa. */
type Caso = [sql: string, esperado: string]

const EM_TODOS: Caso[] = [
  ['SELECT count(1) FROM pedidos; ', 'leitura'],
  ['select\ta\r\nfrom t', 'leitura'],
  ['select cast(valor as varchar(20)), created_at, drop$x from t', 'leitura'],
  ['with x as (select 1) select a from x union all select 2', 'leitura'],
  [
    'select p.id, sum(i.valor) as itens from pedidos p join itens on (itens.id = p.id), t where a in (1, abs(2)) group by p.id, upper(b) order by 1, lower(c)',
    'leitura',
  ],
  ['select extract(year from now()), a is not distinct from lower(b), max(c) from (select 1) s', 'leitura'],
  [
    "select 1 from information_schema.tables where table_schema not in ('pg_catalog') and a = :tabela",
    'leitura',
  ],
  ["select 1 from t where situacao = 'open'", 'leitura'],
  [
    "select REPLACE (nome, 'a', 'b') from t where translate(regexp_replace(cpf, '[.]', ''), '-', '') = :cpf",
    'leitura',
  ],
  ["update t set nome = replace(nome, 'a', 'b') where id in (select 1)", 'escrita'],
  ["insert into t (a) values ('x')", 'escrita'],
  ['insert into "t" (a) select 1', 'escrita'],
  ['delete from t where id = :id', 'escrita'],
  [' \n', 'está vazio'],
  ['select 1;;', 'mais de um comando'],
  ["select 'x;y'", 'mais de um comando'],
  ["select 'x--y'", 'comentário'],
  ['select\u3164 1', 'invisível'],
  ['select \uFEFF1', 'invisível'],
  ["select 'drop'", 'usa "drop"'],
  ['select éDROP', 'usa "drop"'],
  ['select 1.e1drop table t', 'usa "drop"'],
  ['select $commit', 'usa "commit"'],
  ['select preco + (1 + taxa) from itens', 'parêntese depois de "preco"'],
  ['select valor::numeric(10,2) from t', 'parêntese depois de "numeric"'],
  ['select "preco" (1) from itens', 'chama "preco()"'],
  ['with x(a) as (select 1) select a from x', 'chama "x()"'],
  ['select * from ｆｎ(1)', 'chama "ｆｎ()"'],
  ['with x as (select 1) replace into t select 1', 'usa "replace", que escreve'],
  ['with x as (select 1) replace t select 1', 'usa "replace", que escreve'],
  ['select a into copia from t', 'usa "into", que escreve'],
  ['delete from t', 'o DELETE não tem WHERE'],
  ['(select 1)', 'começa com "(nada reconhecível)"'],
  ['merge into t using s on (t.id = s.id)', 'começa com "merge"'],
]

const SO_NO: Record<Dialeto, Caso[]> = {
  mysql: [['select t.lo_mais, `a` from t', 'leitura']],
  postgres: [
    ['select (t).*, r.total * 1.5 from pg_catalog.pg_tables t cross join (values (1), (2)) r', 'leitura'],
    ['select p.pg_valor, l.lo_nome from public.user p, lojas l', 'leitura'],
    ['select t.lo_get from t', 'chama "lo_get()"'],
    ['select t."pg_promote" from t', 'chama "pg_promote()"'],
    ['select :cpf.ts_stat', 'chama "ts_stat()"'],
    ['select g.f from t join u on a = :order, lower(:b) g', 'função "lower" no lugar de uma tabela'],
    [
      "select (select g.f from t join u on rank(1) within group (order by o.x) = 1, lower('a') g) from o",
      'função "lower" no lugar de uma tabela',
    ],
    ['select g.f from current_user g', 'no lugar de uma tabela'],
    ['delete from t using lower(:a) g where g.f', 'no lugar de uma tabela'],
  ],
  sqlserver: [
    ['select [open], "kill" from t order by 1 offset 1 rows fetch next 2 rows only', 'leitura'],
    ['select 1 kill 52', '"kill" começa outro'],
    ['select 1dbcc freeproccache', '"dbcc" começa outro'],
    ["select 1 [a]]'] deny select on t to public select ''", '"deny" começa outro'],
    ["select 1 \"'\" disable trigger g on t select ''", '"disable" começa outro'],
    ['select 1 select 2', '"select" começa outro'],
    ['select next value for s', 'que escreve'],
    ['update t set a = 1 where id = 1 delete from t', '"delete" começa outro'],
    ['update t set a = 1 where id = 1 set rowcount 1', '"set" começa outro'],
    ['delete from t select 1 where 1 = 1', '"select" começa outro'],
  ],
}

function veredito(sql: string, dialeto: Dialeto): string {
  const classificado = classificarSql(sql, dialeto)
  return classificado.ok ? classificado.classe : classificado.erro
}

describe.for(['postgres', 'mysql', 'sqlserver'] as const)('%s', (dialeto) => {
  test.for([...EM_TODOS, ...SO_NO[dialeto]])('%s → %s', ([sql, esperado]) => {
    if (/^(leitura|escrita)$/.test(esperado)) expect(veredito(sql, dialeto)).toBe(esperado)
    else expect(veredito(sql, dialeto)).toContain(esperado)
  })
})

test('o tamanho conta depois de aparar', () => {
  expect(veredito(` ${'select '.padEnd(4_000, 'a')} `, 'mysql')).toBe('leitura')
  expect(veredito('select '.padEnd(4_001, 'a'), 'mysql')).toBe('o SQL passa de 4000 caracteres')
})

test.for([
  ['postgres', "$1 ':x'':y' c::text $2 10:30 $1 \":z", ['cpf', 'dia']],
  ['sqlserver', "@p1 ':x'':y' c::text @p2 10:30 @p1 \":z", ['cpf', 'dia']],
  ['mysql', "? ':x'':y' c::text ? 10:30 ? \":z", ['cpf', 'dia', 'cpf']],
] as const)('marcadores em %s', ([dialeto, texto, ordem]) => {
  expect(marcadoresDoSql(":Cpf ':x'':y' c::text :dia 10:30 :cpf \":z", dialeto)).toEqual({ texto, ordem })
})
