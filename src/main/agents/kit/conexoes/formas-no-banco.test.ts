/*
 * Checks that one phone number is found in a database however it was typed there, and that similar
 * numbers stay out. The same table is loaded into a Postgres and a MariaDB server, opened once and
 * shared by the tests, which only read it. Each comparison then runs through the consultar_banco
 * tool, first for a contact whose chat has that number, then with the number written by hand under
 * NA_TELA.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import { abrirMariaDb, abrirPostgres, type ServidorDeBanco } from '#apoio/bancos'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco } from '#apoio/conexoes'
import { montarKit } from '#apoio/kit'
import { doContato, NA_TELA } from '#apoio/servidos'

/**
 * The order counts: rows get their ids from it, the query sorts by id, and the result is compared
 * with this very list.
 */
const DELE = [
  '5516991110004',
  '16991110004',
  '1691110004',
  '016991110004',
  '(16) 99111-0004',
  '(16)99111-0004',
  '16 99111-0004',
  '16 9 9111 0004',
  '16-99111-0004',
  '16.99111.0004',
  '(16) 9111-0004',
  '(016) 99111-0004',
  '(0xx16) 99111-0004',
  '+5516991110004',
  '+55 16 99111-0004',
  '+55 (16) 99111-0004',
  '+55 (016) 99111-0004',
  'Ana – 16 99111–0004',
]
/**
 * Near misses: no DDD, another DDD, two digits swapped, a different prefix, a blank and a zero.
 * One of them in a result breaks the equality.
 */
const DE_OUTROS = ['99111-0004', '(11) 99111-0004', '(16) 99111-0040', '(16) 3111-0004', '', '0']
/** Uma coluna só com os algarismos, que muito sistema guarda como um número. */
const algarismosDe = (fone: string) => fone.replace(/\D/g, '') || '0'

/** Como quem cadastra a consulta compara o telefone. */
const COMPARACOES = {
  coluna: 'fone = :fone',
  na_tabela: "(c.celular=:Fone or c.fone = :fone) and c.id > 0 and nome <> 'x and fone = :fone'",
  de_numeros: 'numero = :fone',
  com_o_ddd: 'concat(ddd, resto) = :fone',
  em_outra: 'exists (select 1 from clientes d where d.id = c.id and trim (d.fone) = :fone)',
  ja_limpa: "replace(replace(fone, '-', ''), ' ', '') = replace(:fone, '-', '')",
  um_pedaco: "id > 0 and not fone not like '%' and fone like concat('%', :fone, '%')",
}
const computador = computadorDeTeste()
let bancos: Record<'postgres' | 'mysql', ServidorDeBanco>
beforeAll(async () => {
  comEntregas(() => [])
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const [postgres, mysql] = await Promise.all([abrirPostgres(), abrirMariaDb()])
  bancos = { postgres, mysql }
  // ddd and resto are one text cut after four characters, so that concat restores it:
  // '5516991110004' becomes '5516' and '991110004'.
  const linhas = [...DELE, ...DE_OUTROS].map(
    (fone, id) =>
      `(${id + 1}, '${fone}', '', '${fone.slice(0, 4)}', '${fone.slice(4)}', ${algarismosDe(fone)}, 'Ana')`,
  )
  // Inside the template the array becomes text joined by commas, which is just what a list of
  // values needs.
  for (const banco of [postgres, mysql])
    await banco.rodar(`create table clientes (id int, fone varchar(40), celular varchar(40), ddd varchar(9),
      resto varchar(40), numero bigint, nome text); insert into clientes values ${linhas}`)
})
afterAll(async () => {
  await Promise.all(Object.values(bancos).map((banco) => banco.fechar()))
  computador.apagar()
})

async function achados(banco: ServidorDeBanco, comparacao: string, fone: string, servido = NA_TELA) {
  const sql = `select fone from clientes c where ${comparacao} order by id`
  const consultas = [{ nome: 'fones', sql, parametros: [{ nome: 'fone' }], linhasDe: { de: 'todos' } }]
  comConexoes({ conexoes: [linhaDeBanco({ ...banco.cadastro, consultas })] })
  const resposta = await montarKit({ servido }).usar('consultar_banco', {
    consulta: 'fones',
    valores: { fone },
  })
  // Lines that are not table rows, and the header, fall away. A row with a blank fone would still
  // count, as an empty text.
  return resposta.split('\n').flatMap((linha) => /^\| (?!fone)(.*)/.exec(linha)?.[1] ?? [])
}

test.for(['postgres', 'mysql'] as const)(
  'em %s, o telefone é achado como estiver escrito',
  async (dialeto) => {
    for (const [nome, comparacao] of Object.entries(COMPARACOES)) {
      // The same person with and without the ninth digit: either chat id must bring the whole
      // list.
      for (const chat of ['5516991110004', '551691110004'])
        expect(await achados(bancos[dialeto], comparacao, chat, doContato(`${chat}@c.us`)), nome).toEqual(
          DELE,
        )
      expect(await achados(bancos[dialeto], comparacao, '16 99111-0004'), nome).toEqual(DELE)
    }
  },
)
