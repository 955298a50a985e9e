/*
 * Feeds raw connection data through the catalog and checks which lines survive, which problem each
 * rejection leaves and what a given Obrela gets to see. The rejection table calls `montarCatalogo`
 * directly with a raw object, so no file is involved there. The later tests set content with
 * `comConexoes` and read it back through `catalogo()` and the per-Obrela lookups, which covers
 * loading, the held result and the retry after a failed read. The catalog is module state, so
 * those tests set their own content before asking anything.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta, linhaDeEndpoint, linhaDePlanilha } from '#apoio/conexoes'
import * as arquivosDoCliente from '#main/base/arquivos-do-cliente'
import { estaMaquina } from '#main/caminhos/maquina'
import type { Linha } from './campos'
import { catalogo, montarCatalogo } from './catalogo'
import {
  apisDaObrela,
  bancosDaObrela,
  consultasDaObrela,
  destinoEsperandoSenha,
  podeCriarConexoes,
} from './liberadas'

const computador = computadorDeTeste()
beforeAll(() => {
  // `catalogo()` warns on the console when it finds new problems, and these tests cause them on
  // purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterAll(computador.apagar)

const endpoint = (muda: Linha) => ({ endpoints: [linhaDeEndpoint(muda)] })
const banco = (muda: Linha) => ({ conexoes: [linhaDeBanco(muda)] })
/**
 * A valid query goes first, so a rejected second one also shows that the connection falls with its
 * queries: the table expects no bank and no query left.
 */
const consulta = (muda: Linha) =>
  banco({ consultas: [linhaDeConsulta({ nome: 'boa' }), linhaDeConsulta(muda)] })
const planilha = (muda: Linha) => ({ conexoes: [linhaDePlanilha(muda)] })
/**
 * Numbered names keep the lines distinct, so a long list runs into the ceiling and not into the
 * duplicate rule.
 */
const varias = (quantas: number, linha: (muda: Linha) => Linha, nome = 'linha') =>
  Array.from({ length: quantas }, (_, n) => linha({ nome: `${nome}_${n}` }))
const APAGA = 'delete from pedidos where id = 1'

const rejeitadas: [raiz: Linha, problema: string][] = [
  [endpoint({ nome: '1a' }), 'Endpoint com nome inválido ("1a")'],
  [endpoint({ metodo: 'post' }), 'Endpoint "estoque": o método POST muda dados'],
  [endpoint({ url: 'http://loja.example' }), 'precisa começar com https:// (veio "http:")'],
  [endpoint({ url: 'https://ana:x@loja.example' }), 'usuário e senha embutidos'],
  [endpoint({ url: 'https://loja.example/#' }), 'não pode ter "#"'],
  [endpoint({ url: 'https://loja.example:80' }), 'a porta 80 não é de serviço web'],
  [endpoint({ url: 'https://[::1]/' }), 'o endereço ::1 não pode ser usado — loopback'],
  [endpoint({ url: 'https://0x7f.1/' }), 'loopback'],
  [
    endpoint({ url: 'https://{onde}/', parametros: [{ nome: 'onde', onde: 'caminho' }] }),
    'não pode ser usado',
  ],
  [endpoint({ url: 'https://loja.example/{cpf}', parametros: [{ nome: 'cpf' }] }), 'a URL usa {cpf}'],
  [endpoint({ parametros: [{ nome: 'cpf', onde: 'caminho' }] }), 'não aparece como {cpf} na URL'],
  [endpoint({ parametros: [{ nome: 'cpf', onde: 'corpo' }] }), 'GET não leva parâmetro no corpo'],
  [endpoint({ credencial: { tipo: 'outro', segredo: ' ' } }), 'a credencial está sem o segredo.'],
  [endpoint({ credencial: { tipo: 'cabecalho', nome: 'Host', segredo: 'x' } }), '"Host" é montado pelo app'],
  [endpoint({ obrelas: ['*', ''] }), 'nenhuma Obrela liberada'],
  [{ endpoints: {} }, 'A lista "endpoints"'],
  [banco({ host: 'servidor:5432' }), 'Banco "loja": host inválido ("servidor:5432").'],
  [banco({ porta: 65_536 }), 'porta inválida (65536).'],
  [banco({ base: 'ven\u200Bdas' }), 'falta o nome da base'],
  [banco({ credencial: { segredo: '' } }), 'está sem usuário'],
  [banco({ tipo: 'API' }), 'entra na lista "endpoints"'],
  [banco({ consultas: varias(25, linhaDeConsulta) }), 'mais de 24 consultas'],
  [consulta({ nome: 'BOA' }), 'consulta "boa" repetida.'],
  [consulta({ sql: 'drop table pedidos' }), 'Banco "loja": consulta "pedidos": o SQL usa "drop"'],
  [consulta({ sql: APAGA }), 'o SQL escreve (DELETE FROM …)'],
  [consulta({ sql: APAGA, escrita: true }), 'a conexão está como somente-leitura'],
  [consulta({ escrita: true }), 'mas o SQL é de leitura'],
  [consulta({ sql: 'select :cpf' }), 'o SQL usa :cpf e não existe parâmetro'],
  [consulta({ sql: "select ':cpf'", parametros: [{ nome: 'cpf' }] }), 'não aparece como :cpf'],
  [
    consulta({ sql: 'select :cpf', parametros: [{ nome: 'cpf', obrigatorio: false }] }),
    'não pode ser opcional',
  ],
  [planilha({ arquivo: '/srv/empresa/precos.xls' }), '(veio ".xls")'],
  [planilha({ arquivo: '/home/ana/.ssh/chaves.txt' }), 'chaves de acesso'],
]
test.each(rejeitadas)('não vale, e diz por quê (%#)', (raiz, problema) => {
  const { endpoints, bancos, consultas, planilhas, problemas, arquivoIlegivel } = montarCatalogo(raiz)
  // The one-element array also proves that a bad line is reported once, with no follow-on
  // problems.
  expect(problemas).toEqual([expect.stringContaining(problema)])
  expect([...endpoints, ...bancos, ...consultas, ...planilhas]).toEqual([])
  // A bad line is not an unreadable file; a non-null value here would make `catalogo()` read the
  // file again after a wait.
  expect(arquivoIlegivel).toBeNull()
})

test('cada Obrela vê só o que é dela, sem senha e sem a chave que vai no endereço', () => {
  const consultas = [linhaDeConsulta(), linhaDeConsulta({ nome: 'cancelar', sql: APAGA, escrita: true })]
  comConexoes({
    criadoras: [' TEVO ', '*'],
    endpoints: [
      linhaDeEndpoint({
        nome: ' Estoque ',
        url: 'https://loja.example:8443/a%C3%A7%C3%A3o/{CPF}?chave=sigilo',
        parametros: [{ nome: 'cpf', onde: 'caminho' }],
        credencial: { segredo: 'sigilo' },
        prazoMs: 5,
      }),
    ],
    conexoes: [
      linhaDeBanco({
        dialeto: 'MySQL',
        escrita: true,
        tetoLinhas: 999,
        consultas,
        credencial: { usuario: 'a', segredo: 'sigilo' },
      }),
      linhaDeBanco({
        nome: 'caixa',
        obrelas: ['ziva', 'tevo'],
        somenteGestor: true,
        consultas: [linhaDeConsulta(), linhaDeConsulta({ nome: 'saldo', somenteGestor: false })],
      }),
    ],
  })
  // The upper-case name shows that the lookup ignores case.
  const daZiva = [...apisDaObrela('ZIVA'), ...bancosDaObrela('ziva'), ...consultasDaObrela('ziva')]
  // Array length and order count here too. The 5 ms deadline rises to the minimum of 1,000 and the
  // ceiling of 999 rows drops to 200. `cancelar` writes and does not say `somenteGestor: false`,
  // so it is for the manager only. `saldo` does say it, yet stays with the manager because its
  // connection is.
  expect(daZiva).toMatchObject([
    {
      nome: 'estoque',
      destinoVisivel: 'https://loja.example:8443/ação/{CPF}',
      prazoMs: 1_000,
      autenticado: true,
    },
    { nome: 'loja', destinoVisivel: '127.0.0.1:3306/vendas', prazoMs: 8_000 },
    { nome: 'caixa', autenticado: false },
    { nome: 'pedidos', conexao: 'loja', somenteGestor: false, tetoLinhas: 200 },
    { nome: 'cancelar', somenteGestor: true },
    { nome: 'saldo', somenteGestor: true, tetoLinhas: 40 },
  ])
  // The word sits in the URL's query and in two credentials, so one search covers these three
  // places.
  expect(JSON.stringify(daZiva)).not.toContain('sigilo')
  // `tevo` is released only on `caixa`, whose `pedidos` lost its name to the one from `loja`, so
  // `saldo` is what remains. An empty Obrela name matches no bank.
  expect([...apisDaObrela('tevo'), ...consultasDaObrela('tevo'), ...bancosDaObrela('')]).toMatchObject([
    { nome: 'saldo' },
  ])
  // `" TEVO "` is trimmed and lowered, while `"*"` is dropped from the list and so grants nothing,
  // even to an Obrela asking by that name.
  expect(['tevo', 'ziva', '*', ''].filter(podeCriarConexoes)).toEqual(['tevo'])
  // A repeated query name costs only that query; the connection `caixa` stays loaded.
  expect(catalogo().problemas).toEqual([
    'Consulta "pedidos" (caixa) tem o mesmo nome de outra já carregada e foi ignorada.',
  ])
})

test('a que espera a senha não vale, mas se sabe aonde ela iria; depois do teto, nem isso', () => {
  const semSenha = { credencial: { usuario: 'ana', segredo: '' } }
  comConexoes({
    endpoints: [
      linhaDeEndpoint(semSenha),
      ...varias(24, linhaDeEndpoint),
      linhaDeEndpoint({ ...semSenha, nome: 'tarde' }),
    ],
    conexoes: [
      linhaDeBanco(semSenha),
      7,
      ...varias(20, linhaDeBanco),
      ...varias(5, linhaDePlanilha, 'planilha'),
    ],
  })
  const { endpoints, bancos, planilhas } = catalogo()
  // Only accepted lines use up the ceiling of 24. The line without a password and the `7` take no
  // place, so 20 banks leave room for 4 of the 5 spreadsheets. Those have their own name prefix
  // because banks and spreadsheets share one set of names.
  expect([endpoints.size, bancos.size, planilhas.size]).toEqual([24, 20, 4])
  // `tarde` comes after 24 valid endpoints, and the loop stops before noting its destination,
  // hence the empty string.
  expect(['estoque', ' LOJA', 'tarde'].map(destinoEsperandoSenha)).toEqual([
    'https://api.loja.example/estoque',
    '127.0.0.1:5432/vendas',
    '',
  ])
})

// The last text is valid JSON padded with spaces to 262,145 characters, so size alone can reject
// it. The first two place the secret beside the syntax error, where a parser message could quote
// it.
test.each([
  ['{"credencial": {"segredo": sigilo}}', 'não é um JSON válido'],
  ['{\n"segredo": "sigilo"\n"nome": 1}', 'há um erro na linha 3'],
  ['[]', 'não é um objeto JSON'],
  ['{}'.padEnd(262_145), 'grande demais'],
])('um arquivo estragado fecha tudo, sem citar o que há nele (%#)', (texto, problema) => {
  comConexoes(texto)
  expect(catalogo().arquivoIlegivel).toContain(problema)
  expect(catalogo().problemas.join()).not.toContain('sigilo')
})

test('o arquivo que não se deixou ler uma vez não fecha tudo para sempre', ({ onTestFinished }) => {
  // The retry wait is measured with `performance.now()`, so the fake clock has to drive that as
  // well.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  comConexoes(banco({}))
  // Only the first read fails; later calls reach the real function.
  vi.spyOn(arquivosDoCliente, 'lerTexto').mockImplementationOnce(() => {
    throw new Error('EBUSY')
  })
  expect(catalogo().arquivoIlegivel).toContain('EBUSY')
  vi.advanceTimersByTime(9_999)
  // One millisecond short of the 10,000 wait, the failed catalog is still the one in use; the next
  // millisecond allows a new read.
  expect(bancosDaObrela('ziva')).toEqual([])
  vi.advanceTimersByTime(1)
  expect(bancosDaObrela('ziva')).toHaveLength(1)
})

test('o arquivo salvo pelo Bloco de Notas é lido, menos em um disco de rede', () => {
  // `JSON.parse` refuses a leading U+FEFF, so the mark has to be gone before parsing.
  const texto = `\uFEFF${JSON.stringify(banco({}))}`
  comConexoes(texto)
  expect(bancosDaObrela('ziva')).toHaveLength(1)
  vi.spyOn(estaMaquina, 'discosDeRede', 'get').mockReturnValue([computador.raiz])
  // The content is set again because a readable catalog already held would be returned without
  // looking at the disk.
  comConexoes(texto)
  expect([catalogo().arquivoIlegivel, bancosDaObrela('ziva')]).toEqual([
    expect.stringContaining('(rede)'),
    [],
  ])
})
