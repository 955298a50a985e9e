import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  abrirMariaDb,
  abrirPostgres,
  abrirRepartidor,
  portaLivre,
  SENHA_DO_BANCO,
  type ServidorDeBanco,
} from '#apoio/bancos'
import { encerrarConsultas, motorDeBanco } from './motor'
import type { PedidoAoBanco } from './pedido'

const POSTGRES = {
  nome: 'PostgreSQL',
  abrir: abrirPostgres,
  numeros: (ate: number) => `select generate_series(1, ${ate}) n`,
  demorada: 'select pg_sleep(600)',
  outras: "select pid from pg_stat_activity where application_name = 'Talvim'",
  emCurso: "select pid from pg_stat_activity where wait_event = 'PgSleep'",
  derrubar: (id: unknown) => `select pg_terminate_backend(${id})`,
  cifrada: 'select ssl::int from pg_stat_ssl where pid = pg_backend_pid()',
  semDireitos: "create user visita password 'visita'",
  tipos: `select timestamp '2025-03-10 10:00', date '2025-03-10', 9007199254740993, 19.9::real, 1.50, null,
    'ab'::bytea, '{"a": 12345678901234567890}'::jsonb, true, array[date '2025-03-10']`,
  proprios: ['true', '["2025-03-10"]'],
  caixa: 'create table caixa (quando timestamptz, total int)',
  instante: (segundos: number) => `to_timestamp(${segundos})`,
}
const MARIADB = {
  nome: 'MariaDB',
  abrir: abrirMariaDb,
  numeros: (ate: number) => `select seq n from seq_1_to_${ate}`,
  // Uma conta, e não `sleep`, que percebe sozinho que o cliente foi embora.
  demorada: 'select max(md5(seq)) from seq_1_to_9000000000',
  outras: "select id from information_schema.processlist where db = 'loja' and id <> connection_id()",
  // O texto aos pedaços: inteiro, esta procura acharia também a anterior, que ainda está fechando.
  emCurso: "select id from information_schema.processlist where info like concat('%select ', 'max%')",
  derrubar: (id: unknown) => `kill ${id}`,
  cifrada:
    "select variable_value <> '' from information_schema.session_status where variable_name = 'ssl_cipher'",
  semDireitos:
    "create user visita identified by 'visita'; create table avisos (a int); grant select on avisos to visita",
  tipos: `select timestamp '2025-03-10 10:00:00', date '2025-03-10', 9007199254740993, cast(19.9 as float), 1.50, null,
    cast('ab' as binary), json_object('a', 12345678901234567890), ativo from clientes limit 1`,
  proprios: ['1'],
  caixa: 'create table caixa (quando timestamp, total int)',
  instante: (segundos: number) => `from_unixtime(${segundos})`,
}

const pedidoA = (
  { cadastro: { credencial, ...cadastro } }: Pick<ServidorDeBanco, 'cadastro'>,
  muda: Partial<PedidoAoBanco>,
): PedidoAoBanco => ({
  ...cadastro,
  ...credencial,
  sql: 'select 1',
  valores: [],
  escrita: false,
  prazoMs: 20_000,
  tetoLinhas: 40,
  tetoBytes: 16_384,
  confiarNoCertificado: false,
  ...muda,
})

const falhou = (frase: string) => ({ ok: false, motivo: 'banco', detalhe: expect.stringContaining(frase) })

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

describe.for([POSTGRES, MARIADB])('$nome', (banco) => {
  let servidor: ServidorDeBanco
  const pedir = (muda: Partial<PedidoAoBanco>) => motorDeBanco(pedidoA(servidor, muda))

  beforeAll(async () => {
    servidor = await banco.abrir()
    await servidor.rodar(`create table clientes (nome text, ativo bit);
      insert into clientes values ('Ana', b'1'), ('Bia', b'1'); ${banco.semDireitos}`)
  })
  afterEach(() => expect.poll(() => servidor.rodar(banco.outras)).toEqual([]))
  afterAll(() => servidor.fechar())

  test.for([
    [
      'nenhuma linha ainda traz as colunas',
      `select * from (${banco.numeros(1)}) t where n = 0`,
      {},
      0,
      false,
    ],
    ['o teto exato não é corte', banco.numeros(40), {}, 40, false],
    ['uma a mais é', banco.numeros(41), {}, 40, true],
    ['dois bilhões de linhas não são lidos', banco.numeros(2_000_000_000), {}, 40, true],
    ['o teto de caracteres', banco.numeros(40), { tetoBytes: 11 }, 10, true],
    ['a primeira linha entra sempre', banco.numeros(2), { tetoBytes: 0 }, 1, true],
  ] as const)('%s', async ([, sql, tetos, length, truncado]) => {
    expect(await pedir({ sql, ...tetos })).toMatchObject({
      tabela: { colunas: ['n'], linhas: expect.objectContaining({ length }), truncado },
    })
  })

  test('datas e números chegam como estão gravados', async () => {
    const comuns = ['2025-03-10 10:00:00', '2025-03-10', '9007199254740993', '19.9', '1.50', '', '[2 bytes]']
    const linha = [...comuns, '{"a": 12345678901234567890}', ...banco.proprios]
    expect(await pedir({ sql: banco.tipos })).toMatchObject({ tabela: { linhas: [linha] } })
  })

  test('a escrita só grava quando é pedida como escrita', async () => {
    const sql = "update clientes set nome = 'Bea' where nome = 'Bia'"
    expect(await pedir({ sql })).toEqual(falhou('modo somente leitura'))
    expect(await pedir({ sql, escrita: true })).toMatchObject({ tabela: { afetadas: 1 } })
    expect(await servidor.rodar('select nome from clientes order by nome')).toEqual([['Ana'], ['Bea']])
  })

  test('com o servidor em UTC, a venda da noite é do dia em que foi feita aqui', async () => {
    vi.stubEnv('TZ', 'America/Sao_Paulo')
    const [meioDia, noite, maisTarde] = [1741618800, 1741656600, 1741658400].map(banco.instante)
    await servidor.rodar(`${banco.caixa}; insert into caixa values (${meioDia}, 100), (${noite}, 250)`)
    const doDia = "from caixa where quando >= '2025-03-10' and quando < '2025-03-11'"
    expect(await pedir({ sql: `select sum(total), max(quando) ${doDia}` })).toMatchObject({
      tabela: { linhas: [['350', expect.stringMatching(/^2025-03-10 22:30:00/)]] },
    })
    await pedir({ sql: "insert into caixa values ('2025-03-10 23:00', 1)", escrita: true })
    expect(await servidor.rodar(`select total from caixa where quando = ${maisTarde}`)).toEqual([[1]])
  })

  test.runIf(banco === MARIADB)(
    'o fuso vai pelo nome, com o horário de verão da época, se o servidor o conhece como é hoje',
    async () => {
      await servidor.rodar(`use mysql; insert into time_zone values (1, 'N'), (2, 'N');
        insert into time_zone_name values ('America/Sao_Paulo', 1), ('America/Fortaleza', 2);
        insert into time_zone_transition_type values (1, 0, -7200, 1, '-02'), (1, 1, -10800, 0, '-03'), (2, 0, -7200, 0, '-02');
        insert into time_zone_transition values (1, 1541300400, 0), (1, 1550368800, 1)`)
      const noVerao = () => pedir({ sql: `select ${banco.instante(1541899800)}` })
      vi.stubEnv('TZ', 'America/Sao_Paulo')
      expect(await noVerao()).toMatchObject({ tabela: { linhas: [['2018-11-10 23:30:00']] } })
      vi.stubEnv('TZ', 'America/Fortaleza')
      expect(await noVerao()).toMatchObject({ tabela: { linhas: [['2018-11-10 22:30:00']] } })
    },
  )

  test.runIf(banco === POSTGRES)(
    'por um PgBouncer ela entra, e o próximo cliente não herda nenhum ajuste dela',
    async ({ onTestFinished }) => {
      const repartidor = await abrirRepartidor(servidor)
      onTestFinished(repartidor.fechar)
      const ajustes =
        "select name, setting from pg_settings where source = 'session' and name <> 'application_name'"
      const antes = await repartidor.rodar(ajustes)
      for (const muda of [
        { sql: 'select nome from clientes where nome = $1', valores: ['Ana'] },
        { sql: "update clientes set nome = 'Ana' where nome = 'Ana'", escrita: true },
      ])
        expect(await motorDeBanco(pedidoA(repartidor, muda))).toMatchObject({ ok: true })
      expect(await repartidor.rodar(ajustes)).toEqual(antes)
    },
  )

  test.runIf(banco === POSTGRES)('10/03 é 10 de março', async () => {
    const sql = 'select cast($1 as date)'
    expect(await pedir({ sql, valores: ['10/03/2025'] })).toMatchObject({
      tabela: { linhas: [['2025-03-10']] },
    })
  })

  test.runIf(banco === POSTGRES)('o valor cujo tipo o servidor não adivinha vai como texto', async () => {
    const sql =
      "select nome, '$1' from clientes where nome like concat('%', $1, '%') or nome = concat($2, 'x')"
    expect(await pedir({ sql, valores: ['An', 'An'] })).toMatchObject({ tabela: { linhas: [['Ana', '$1']] } })
  })

  test.runIf(banco === POSTGRES)(
    'a base antiga, que não diz a codificação, é lida com os acentos',
    async () => {
      await servidor.rodar("create database antiga encoding 'SQL_ASCII' template template0")
      const naAntiga = (muda: Partial<PedidoAoBanco>) => pedir({ base: 'antiga', ...muda })
      for (const sql of [
        'create table clientes (id int, nome varchar(30))',
        "insert into clientes values (1, convert_from('\\x4a6fe36f', 'SQL_ASCII')), (2, 'Ana')",
      ])
        expect(await naAntiga({ sql, escrita: true })).toMatchObject({ ok: true })
      const joao = { tabela: { colunas: ['id', 'nome'], linhas: [['1', 'João']] } }
      expect(await naAntiga({ sql: 'select id, nome from clientes where id < 2' })).toMatchObject(joao)
      const peloNome = 'select id, nome from clientes where nome = $1'
      expect(await naAntiga({ sql: peloNome, valores: ['João'] })).toMatchObject(joao)
      const escrito = "select id, nome from clientes where nome = 'João' and 'é''\\n' <> 'é';"
      expect(await naAntiga({ sql: escrito })).toMatchObject(joao)
    },
  )

  test.runIf(banco === MARIADB)(
    'no servidor que abre uma transação a cada ligação, a leitura não grava e a escrita fica',
    async ({ onTestFinished }) => {
      // Sem transações na tabela, nada desfaria a escrita; e o `init_connect` não vale para o superusuário.
      await servidor.rodar(`create table notas engine = myisam select 1 n; grant all on notas to visita;
        set global init_connect = 'start transaction'`)
      onTestFinished(async () => void (await servidor.rodar("set global init_connect = ''")))
      const visita = { usuario: 'visita', segredo: 'visita' }
      expect(await pedir({ ...visita, sql: 'delete from notas' })).toEqual(falhou('modo somente leitura'))
      expect(await pedir({ ...visita, sql: 'select n from notas' })).toMatchObject({
        tabela: { linhas: [['1']] },
      })

      await servidor.rodar('create table vendas (n int) engine = innodb; grant all on vendas to visita')
      const venda = { ...visita, sql: 'insert into vendas (n) values (7)', escrita: true }
      expect(await pedir(venda)).toMatchObject({ tabela: { afetadas: 1 } })
      expect(await servidor.rodar('select n from vendas')).toEqual([[7]])
    },
  )

  test.for<[string, Partial<PedidoAoBanco>]>([
    ['usuário ou senha recusados pelo banco', { segredo: `${SENHA_DO_BANCO}!` }],
    ['usuário ou senha recusados pelo banco', { segredo: '' }],
    ['esse banco de dados não existe', { base: 'outra' }],
    ['a tabela ou coluna citada', { sql: 'select * from certificate' }],
    ['a tabela ou coluna citada', { sql: 'select idade from clientes' }],
    ['não tem permissão', { usuario: 'visita', segredo: 'visita', sql: 'select * from clientes' }],
    ['o banco recusou a consulta (', { sql: 'select from from certificate' }],
  ])('%s: %o', async ([frase, muda]) => {
    vi.stubEnv('PGPASSWORD', SENHA_DO_BANCO)
    expect(await pedir(muda)).toEqual(falhou(frase))
    expect(vi.mocked(console.error).mock.calls).toEqual([
      [expect.stringMatching(/^\[banco] \w+ em [\d.:]+ falhou:$/), { code: expect.stringMatching(/^\w*$/) }],
    ])
  })

  test('sem servidor, com um que desliga e com um que não fala', async () => {
    expect(await pedir({ porta: await portaLivre() })).toEqual(falhou('o servidor recusou a conexão'))
    const outro = createServer((soquete) => soquete.on('error', () => {}).resume()).listen(0, '127.0.0.1')
    await once(outro, 'listening')
    const porta = (outro.address() as AddressInfo).port
    expect(await pedir({ porta, prazoMs: 1_000 })).toMatchObject({ motivo: 'prazo' })
    outro.on('connection', (soquete) => soquete.end())
    expect(await pedir({ porta })).toEqual(falhou('a conexão caiu no meio'))
    // Só fecha quando não sobra ligação nenhuma.
    await once(outro.close(), 'close')
  })

  test('no prazo, a consulta para também no servidor', async () => {
    expect(await pedir({ sql: banco.demorada, prazoMs: 1_500 })).toEqual({
      ok: false,
      motivo: 'prazo',
      detalhe: 'o banco não respondeu em 2s',
    })
  })

  test.for([
    ['a conexão caiu no meio', 'leitura', () => {}],
    ['a conexão caiu no meio', 'escrita', () => {}],
    ['o Talvim foi fechado', 'leitura', encerrarConsultas],
    ['o Talvim foi fechado', 'escrita', encerrarConsultas],
  ] as const)('interrompida: %s, em uma %s', async ([frase, classe, antesDeDerrubar]) => {
    const escrita = classe === 'escrita'
    await expect.poll(() => servidor.rodar(banco.emCurso)).toHaveLength(0)
    const resposta = pedir({ sql: banco.demorada, escrita })
    await expect.poll(() => servidor.rodar(banco.emCurso)).toHaveLength(1)
    const [id] = (await servidor.rodar(banco.emCurso)).flat()
    antesDeDerrubar()
    await servidor.rodar(banco.derrubar(id))
    expect(await resposta).toEqual({ ...falhou(frase), motivo: escrita ? 'interrompida' : 'banco' })
  })

  test('células enormes não enchem a memória', async () => {
    const sql = `select repeat('a', 12000000) from (${banco.numeros(40)}) t`
    const resposta = await pedir({ sql, tetoBytes: Number.POSITIVE_INFINITY })
    expect(resposta.ok ? 'leu tudo' : resposta.detalhe).toContain('grande demais')
  })

  test('com TLS: o certificado é conferido, o nome também, e nada volta a ser em claro', async ({
    onTestFinished,
  }) => {
    const seguro = await banco.abrir({ tls: true })
    onTestFinished(seguro.fechar)
    const pedido = pedidoA(seguro, { sql: banco.cifrada, host: 'localhost' })
    const cifrada = { tabela: { linhas: [['1']] } }
    expect(await motorDeBanco(pedido)).toEqual(falhou('certificado próprio'))
    expect(await motorDeBanco({ ...pedido, confiarNoCertificado: true })).toMatchObject(cifrada)

    // O Node só aceita outra autoridade ao nascer. "127.1" é este computador por um nome que o certificado não tem.
    const pedidos = JSON.stringify([pedido, { ...pedido, host: '127.1' }])
    const programa = `import { motorDeBanco } from '#main/conexoes/bancos/motor'
      console.log(JSON.stringify(await Promise.all(${pedidos}.map(motorDeBanco))))`
    const { stdout } = await promisify(execFile)(
      process.execPath,
      ['--import=tsx', '--input-type=module', '-e', programa],
      {
        env: { ...process.env, NODE_EXTRA_CA_CERTS: join(seguro.pasta, 'servidor.pem') },
      },
    )
    expect(JSON.parse(stdout)).toMatchObject([cifrada, falhou('certificado próprio')])
  })
})
