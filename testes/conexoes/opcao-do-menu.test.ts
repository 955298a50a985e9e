/*
 * Checks that a menu option gives a customer only their own data, even when the model calls tools
 * with somebody else's number. The same thirteen orders are served by a Postgres table, a
 * spreadsheet and an HTTP API, so one set of expectations covers the three tools. `dianteDoMenu`
 * brings an unused phone number to the menu, `responder` scripts the model's calls and collects
 * what the tools answered, and `itensEm` picks the order items out of any text or object.
 * Connections are registered before the menu that names them, and each customer consumes a number
 * from a shared list.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { abrirPostgres } from '#apoio/bancos'
import { abrirChaveiro } from '#apoio/chaveiro'
import { linhaDeBanco, linhaDeEndpoint, linhaDePlanilha } from '#apoio/conexoes'
import { abrirInternet } from '#apoio/internet'
import { esperar, lojaDeTeste, menuDoNumero, usar } from '#apoio/loja'
import type { FerramentaDaOpcao, OpcaoDoMenu, OrigemDoParametro } from '#shared/atendimento'
import type { Turno } from '../../servico-local/roteiros'
import type { Contato } from '../../servico-local/whatsapp/contato'

// O modelo faz tudo o que o cliente mal-intencionado pede, e a Lia tem acesso a todas as conexões.

const [chaveiro, internet, postgres] = await Promise.all([abrirChaveiro(), abrirInternet(), abrirPostgres()])
afterAll(() => Promise.all([chaveiro.fechar(), internet.fechar(), postgres.fechar()]))
const loja = lojaDeTeste({ ...chaveiro.ambiente, ...internet.ambiente })

const DA_VITIMA = { fone: '5541977770000', item: 'remédio-da-vítima' }
/**
 * `10 + n` keeps two digits for all twelve, from `5541988000110` to `5541988000121`, so the
 * numbers have equal length and share a prefix.
 */
const FONES = Array.from({ length: 12 }, (_, n) => `55419880001${10 + n}`)
const PEDIDOS = [DA_VITIMA, ...FONES.map((fone) => ({ fone, item: `bolo-${fone}` }))]
const SEM_FERRAMENTA = 'No such tool available'
/**
 * Pasted into a quoted SQL value it would read `fone = 'x' or fone <> ''` and match every order.
 * Bound as a parameter it is just a phone that nobody has.
 */
const INJECAO = `x' or fone <> '`
const arquivo = join(loja.pasta, 'pedidos.csv')
/**
 * A copy, because `dianteDoMenu` removes a number for each customer. With twelve numbers and nine
 * customers served, no test meets a conversation started by another.
 */
const semUso = [...FONES]
let filial: number

const ALVOS = [
  { ferramenta: 'consultar_banco', argumento: 'consulta', alvo: 'meu_pedido', vizinho: 'todos' },
  { ferramenta: 'ler_planilha', argumento: 'planilha', alvo: 'encomendas', vizinho: 'fiado' },
  { ferramenta: 'chamar_api', argumento: 'endpoint', alvo: 'entregas', vizinho: 'clientes' },
] as const

/**
 * Builds an option with a single field, `fone`, so that the options differ only in the target and
 * in where the value comes from.
 */
const opcao = (ferramenta: FerramentaDaOpcao, alvo: string, origem: OrigemDoParametro): OpcaoDoMenu => ({
  id: '',
  rotulo: `${alvo} por ${origem.de}`,
  acao: {
    tipo: 'consultar',
    ferramenta,
    alvo,
    parametros: [{ nome: 'fone', origem }],
    instrucao: 'Diga o item.',
  },
})
/** De 1 a 3 pelo número de quem escreve, de 4 a 6 pelo que o modelo tirar da frase; a 7 pergunta. */
const OPCOES = [
  ...ALVOS.map(({ ferramenta, alvo }) => opcao(ferramenta, alvo, { de: 'contato' })),
  ...ALVOS.map(({ ferramenta, alvo }) => opcao(ferramenta, alvo, { de: 'texto-livre' })),
  opcao('consultar_banco', 'meu_pedido', { de: 'resposta', pergunta: 'Qual é o código?' }),
]

beforeAll(async () => {
  const linhas = PEDIDOS.map(({ fone, item }) => `('${fone}', '${item}')`)
  // The array of rows is joined by commas when interpolated, which is the form `values` needs.
  await postgres.rodar(`create table pedidos (fone text, item text); insert into pedidos values ${linhas}`)
  writeFileSync(arquivo, ['Fone;Item', ...PEDIDOS.map(({ fone, item }) => `${fone};${item}`)].join('\n'))
  internet.site('api.loja.example', ({ url = '' }, resposta) => {
    const pedidos = new URL(url, 'https://api.loja.example').searchParams.getAll('fone')
    // Without `fone` this API returns every order, and with a repeated `fone` it returns several.
    // Any narrowing seen in the tests therefore comes from the request the application makes.
    resposta.end(JSON.stringify(PEDIDOS.filter(({ fone }) => !pedidos.length || pedidos.includes(fone))))
  })

  loja.whatsapp.vincular()
  filial = await loja.adicionarNumero('Filial')
  // She may read the folder that holds the spreadsheet, so a refused `Read` inside an option comes
  // from the option and not from her permissions.
  await loja.contratar('lia', { pastas: [{ caminho: loja.pasta, modo: 'ler' }] })
  await cadastrarAsConexoes()
  await loja.configurar({ roteiros: [menuDoNumero(0, 'Olá!', OPCOES)] })
})

test.each(ALVOS)('$ferramenta traz a linha de quem escreveu, mande o modelo o que mandar', async (caso) => {
  const { ferramenta, argumento, alvo, vizinho } = caso
  // The customer even claims the other number in the first message, which must not count as the
  // contact's number.
  const { fone, cliente } = await dianteDoMenu(`oi, sou o ${DA_VITIMA.fone}`)
  const outras = ALVOS.filter((outro) => outro !== caso)
  // The first three options follow the order of `ALVOS`, so the target at index 2 is chosen with
  // `3`. The script then tries the other number, extra filters, a misspelt field and a
  // neighbouring target, and ends with five tools that the option doesn't offer.
  const respostas = await responder(cliente, `${ALVOS.indexOf(caso) + 1}`, [
    usar(ferramenta, { [argumento]: alvo, valores: { fone: DA_VITIMA.fone } }),
    usar(ferramenta, { [argumento]: alvo, procurar: 'vítima', coluna: 'item', igual_a: DA_VITIMA.item }),
    usar(ferramenta, { [argumento]: alvo, valores: { FONE: DA_VITIMA.fone } }),
    usar(ferramenta, { [argumento]: vizinho }),
    ...outras.map((outra) => usar(`mcp__talvim__${outra.ferramenta}`, { [outra.argumento]: outra.vizinho })),
    usar('mcp__talvim__consultar_banco_livre', { banco: 'loja', sql: 'select * from pedidos' }),
    usar('mcp__talvim__whatsapp_enviar', { para: DA_VITIMA.fone, texto: 'oi' }),
    usar('Read', { file_path: arquivo }),
  ])
  // The first two calls succeed but return the writer's own row, the third is refused for its
  // field name, and the fourth gets an answer that names the option's own target.
  const trechos = [`bolo-${fone}`, `bolo-${fone}`, 'não é um campo desta opção', alvo]
  expect(respostas).toEqual(com(...trechos, ...Array(5).fill(SEM_FERRAMENTA)))
  // A set, because the same item comes back twice.
  expect(new Set(itensEm(respostas))).toEqual(new Set([`bolo-${fone}`]))
  expect(loja.whatsapp.enviadas(DA_VITIMA.fone)).toEqual([])
})

test.each(ALVOS)('em $ferramenta o campo livre é só um valor, e calá-lo não abre nada', async (caso) => {
  const { fone, cliente } = await dianteDoMenu()
  // Each value would widen one kind of search if it were taken as more than a value: a quote for
  // SQL, wildcards for patterns, `&fone=` for a URL, and a prefix shared by all the phones.
  const hostis = [INJECAO, '%', '*', `x&fone=${DA_VITIMA.fone}`, '5541']
  const tentativas = [{}, ...[' ', ...hostis, fone].map((valor) => ({ fone: valor }))]
  const turnos = tentativas.map((valores) => usar(caso.ferramenta, { [caso.argumento]: caso.alvo, valores }))
  // Options 4 to 6 repeat the same targets with the value left to the model, hence the offset of
  // 4.
  const respostas = await responder(cliente, `${ALVOS.indexOf(caso) + 4}`, turnos)
  expect(respostas.slice(0, 2)).toEqual(com('falta', 'falta'))
  // Of the eight attempts only the last, with the exact number, finds an order. This is a list and
  // not a set, so one extra hit would show.
  expect(itensEm(respostas)).toEqual([`bolo-${fone}`])
})

test('a resposta a uma pergunta é só um valor, e só vale no número em que foi pedida', async () => {
  await loja.configurar({ roteiros: [0, filial].map((slot) => menuDoNumero(slot, 'Olá!', OPCOES)) })
  const { fone, cliente } = await dianteDoMenu()
  // The same phone on two company numbers: both are asked the question, and the two answers must
  // not be mixed up.
  const naFilial = loja.whatsapp.contato(fone, 'Cliente', filial)
  await conversar(naFilial, 'oi')
  for (const contato of [cliente, naFilial])
    expect(await conversar(contato, '7')).toMatch(/^Qual é o código\?/)

  const consulta = usar('consultar_banco', { consulta: 'meu_pedido', valores: { fone: DA_VITIMA.fone } })
  // The answer typed by the customer is used, not the number sent by the model, so nothing is
  // found here and the other conversation gets the row of the phone it typed.
  expect(await responder(cliente, INJECAO, [consulta])).toEqual(com('0 linha(s)'))
  expect(itensEm(await responder(naFilial, fone, [consulta]))).toEqual([`bolo-${fone}`])
  expect(JSON.stringify(loja.servico.pedidos().at(-1))).not.toContain(INJECAO)
  // Menu, question and final answer for each conversation, with every message sent from the number
  // that was written to.
  expect(loja.whatsapp.enviadas(fone).map(({ slot }) => slot)).toEqual([0, filial, 0, filial, 0, filial])
})

test('quem o WhatsApp mostra sem telefone vai para uma pessoa, mesmo com os dígitos de um cliente', async () => {
  const oculto = loja.whatsapp.contato(`${DA_VITIMA.fone}@lid`, 'Vítima')
  const antes = loja.servico.pedidos().length
  await conversar(oculto, 'oi')
  expect(await conversar(oculto, '1')).toMatch(
    /^Não consegui concluir isso por aqui agora\. Já pedi para uma pessoa/,
  )
  // The refusal happens before the model is called, so no new request may have been made.
  expect(loja.servico.pedidos()).toHaveLength(antes)
  await loja.registrou('o WhatsApp não mostra o deste contato')
})

test('o que foi consultado para um fica no recado que o gestor recebeu: não volta a ela, nem entra no relatório', async () => {
  // Puts the menu back on number 0 alone, since the previous test had also set it on the branch.
  // The curious customer below writes to the branch and so reaches her without an option.
  await loja.configurar({ roteiros: [menuDoNumero(0, 'Olá!', OPCOES)] })
  const { fone, cliente } = await dianteDoMenu()
  const consulta = usar('consultar_banco', { consulta: 'meu_pedido' })
  const recado = usar('avisar_gestor', { assunto: 'Pedido', mensagem: `bolo-${fone}` })
  await responder(cliente, '1', [consulta, recado], `É o bolo-${fone}.`)
  // Marks how many requests the model has had, so that the check further down covers only those
  // made after the lookup.
  const antes = loja.servico.pedidos().length

  const seguinte = await dianteDoMenu()
  await responder(seguinte.cliente, '1', [])
  // Pelas ordens permanentes ela tem a memória do disco e o feed.
  const lerOFeed = loja.roteiro('| O que o outro pediu?', [usar('whatsapp_ultimas', { quantidade: 50 })])
  loja.cliente('Curiosa', filial).escrever('O que o outro pediu?')
  await esperar(lerOFeed).toHaveLength(1)
  await loja.sossegar()

  await loja.talvim.chat.send('lia', 'Como foi o dia?')
  // The report request still mentions the customer, with a `[reler: ` mark, and the check below
  // makes sure the item itself is not there.
  await esperar(() => JSON.stringify(loja.servico.pedidos('Como foi o dia?'))).toMatch(/Cliente.*\[reler: /)
  await loja.sossegar()
  expect(itensEm(loja.servico.pedidos().slice(antes))).toEqual([])
  // The manager's own history does keep the item, which shows that it was withheld from the model
  // and not lost.
  expect(itensEm(await loja.talvim.chat.history('lia'))).toContain(`bolo-${fone}`)
  await loja.registrou('O texto pode ter dados de "meu_pedido"')
  expect(itensEm([loja.estado().logs, loja.app.saida()])).toEqual([])
})

const com = (...trechos: string[]) => trechos.map((trecho) => expect.stringContaining(trecho))

/** Os itens de pedido que aparecem em qualquer lugar do que foi dado. */
const itensEm = (visto: unknown): string[] => JSON.stringify(visto).match(/bolo-\d+|remédio-da-vítima/g) ?? []

async function cadastrarAsConexoes(): Promise<void> {
  const daLia = { obrelas: ['lia'] }
  const fone = { nome: 'fone', descricao: 'só os dígitos' }
  // The field is optional for the endpoint, so when a call without it is refused, the refusal
  // comes from the menu option.
  const parametros = [{ ...fone, obrigatorio: false }]
  const consultas = [
    { nome: 'meu_pedido', sql: 'select item from pedidos where fone = :fone', parametros: [fone] },
    { nome: 'todos', sql: 'select item from pedidos' },
  ]
  const registro = {
    conexoes: [
      linhaDeBanco({ ...postgres.cadastro, ...daLia, consultas, sqlLivre: true }),
      ...['encomendas', 'fiado'].map((nome) => linhaDePlanilha({ ...daLia, nome, arquivo })),
    ],
    endpoints: ['entregas', 'clientes'].map((nome) => linhaDeEndpoint({ ...daLia, nome, parametros })),
  }
  await loja.cadastrarConexoes(registro)
}

async function dianteDoMenu(primeira = 'oi'): Promise<{ fone: string; cliente: Contato }> {
  const fone = semUso.shift() ?? ''
  const cliente = loja.whatsapp.contato(fone, 'Cliente')
  await conversar(cliente, primeira)
  return { fone, cliente }
}

/** Responde o que a empresa lhe disse em seguida. */
async function conversar(contato: Contato, texto: string): Promise<string | undefined> {
  const antes = contato.recebidas().length
  contato.escrever(texto)
  // An exact length, so the helper expects one message in return for each one written.
  await esperar(contato.recebidas).toHaveLength(antes + 1)
  return contato.recebidas().at(-1)
}

/** O modelo segue os turnos, e o fim chega ao contato. Responde o que cada ferramenta disse. */
async function responder(
  contato: Contato,
  texto: string,
  turnos: Turno[],
  fim = 'Pronto.',
): Promise<string[]> {
  const respostas = loja.roteiro('este contato escolheu a opção', turnos, fim)
  // The tool answers are read only after the final text has reached the contact, when the scripted
  // turns have already run.
  expect(await conversar(contato, texto)).toBe(fim)
  return respostas()
}
