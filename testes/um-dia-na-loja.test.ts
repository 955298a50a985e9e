import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, expect, test } from 'vitest'
import type { Autenticador } from '#apoio/autenticador'
import { abrirPostgres, SENHA_DO_BANCO } from '#apoio/bancos'
import { linhaDeBanco } from '#apoio/conexoes'
import { olharPdf } from '#apoio/desenhos'
import { eco, esperar, lojaDeTeste, menuDoNumero, usar } from '#apoio/loja'
import { listarProcessos } from '#apoio/processos'
import { provedoresDeTeste } from '#apoio/provedores-de-agenda'
import { arquivosDe, lugaresCom, ondeAindaEsta } from '#apoio/rastros'
import { TEXTO_VOU_CHAMAR_ALGUEM } from '#main/store/atendimento/quem-atende'
import type { OpcaoDoMenu } from '#shared/atendimento'
import type { Contato } from '../servico-local/whatsapp/contato'

// Uma quarta-feira na Padaria Sol, do Paulo. A Lia cuida da matriz e dele; a Nina, da filial.
// Cada teste é uma hora desse dia e conta com as anteriores; depois de cada uma, os segredos são procurados.

const postgres = await abrirPostgres()
afterAll(postgres.fechar)
const provedores = provedoresDeTeste()
const loja = lojaDeTeste(Object.assign(provedores.ambiente, { TZ: 'America/Sao_Paulo' }))

const [ONTEM, HOJE] = ['2033-03-08', '2033-03-09']
const PEDIDO_DO_RELATORIO = 'Faça o relatório das encomendas de hoje.'
const RESUMO_DO_RELATORIO = 'Bom dia! Hoje saem duas encomendas, R$ 127,00 ao todo.'
const RELATORIO_NO_CELULAR = `*Encomendas* (tarefa agendada de Lia)\n\n${RESUMO_DO_RELATORIO}`
const ORDENS_DA_NINA = 'Responda a quem escrever à filial.'
const REUNIAO = 'Reunião com o moinho'
/** A Lia sabe destas coisas, mas não quando atende um cliente. */
const SO_DO_GESTOR = /127,00|fubá|Marquei para|Cancelei a das/
const VER_A_AGENDA = usar('agenda_consultar', { de: HOJE, ate: HOJE })
const OPCOES: OpcaoDoMenu[] = [
  {
    id: 'encomenda',
    rotulo: 'Minha encomenda',
    acao: {
      tipo: 'consultar',
      ferramenta: 'consultar_banco',
      alvo: 'minha_encomenda',
      parametros: [{ nome: 'fone', origem: { de: 'contato' } }],
      instrucao: 'Diga o item e a situação.',
    },
  },
  { id: 'pessoa', rotulo: 'Falar com o Paulo', acao: { tipo: 'humano' } },
]
const MENU =
  'Aqui é a Padaria Sol.\n\n1 - Minha encomenda\n2 - Falar com o Paulo\n\nResponda com o número da opção.'

let paulo: Contato
let autenticador: Autenticador
let filial: number
let clientes: Record<'rita' | 'iara' | 'caio' | 'davi', Contato>
let chaves: Record<'padaria' | 'oficina', string>

afterEach(procurarOsSegredos)

test('na véspera, o Paulo monta a equipe e deixa o dia combinado', async () => {
  await loja.acertarRelogio(new Date(`${ONTEM}T17:00-03:00`))
  chaves = { padaria: loja.chave, oficina: loja.servico.criarConta('Oficina do Zé') }
  loja.whatsapp.vincular()
  filial = await loja.adicionarNumero('Filial')
  clientes = {
    rita: loja.whatsapp.contato('5541988001001', 'Rita Bastos'),
    iara: loja.cliente('Iara Couto'),
    caio: loja.cliente('Caio Prado', filial),
    davi: loja.cliente('Davi Lopes', filial),
  }

  const { ants, agenda, atendimento, seguranca, tarefas } = loja.talvim
  await loja.pagina.evaluate("talvim.empresa.salvar({ nome: 'Padaria Sol' })")
  for (const id of ['lia', 'nina']) await ants.hire(id)
  await ants.setAcesso('lia', { numeros: atenderEm(0), agenda: true, web: true })
  await ants.setAcesso('nina', { numeros: atenderEm(filial) })
  await ants.setInstrucoes('nina', ORDENS_DA_NINA)
  const roteiros = [menuDoNumero(0, 'Aqui é a Padaria Sol.', OPCOES)]
  await atendimento.salvar({ ...(await atendimento.obter()), roteiros })

  paulo = await loja.cadastrarGestor()
  autenticador = await loja.ligarAutenticador()
  await provedores.conectar(() => agenda.conectar('google'))
  await ligarOBancoDasEncomendas()
  await seguranca.ligarNavegacao(true)
  const todaManha = { dias: [1, 2, 3, 4, 5], hora: '08:00', ativa: true, noWhatsApp: true }
  await tarefas.salvar({ nome: 'Encomendas', pedido: PEDIDO_DO_RELATORIO, obrelaId: 'lia', ...todaManha })

  for (const id of ['lia', 'nina']) await ants.start(id)
  await loja.sossegar()
})

test('07:30, a padaria ainda está fechada', async () => {
  await darAHora('07:30')
  clientes.caio.escrever('Já abriram?')
  await loja.registrou('Fora do expediente (seg a sex, 08:00 às 18:00) — não atendeu')
  expect(await equipe()).toEqual({ lia: 'fora-do-expediente', nina: 'fora-do-expediente' })
})

test('08:00, o expediente começa, e o relatório sai do banco, vira PDF e chega ao celular dele', async () => {
  const { pasta } = await loja.talvim.entregas.listar('lia')
  const [html, pdf] = [join(pasta, 'encomendas.html'), join(pasta, 'encomendas.pdf')]
  const ferramentas = loja.roteiro(
    PEDIDO_DO_RELATORIO,
    [
      usar('consultar_banco', { consulta: 'encomendas_do_dia' }),
      usar('Write', {
        file_path: html,
        content: '<title>Relatório das encomendas</title><h1>R$ 127,00</h1>',
      }),
      usar('gerar_pdf', { caminho: html }),
    ],
    RESUMO_DO_RELATORIO,
  )
  await darAHora('08:00')

  await esperar(() => loja.whatsapp.enviadas()).toMatchObject([
    { para: paulo.chatId, slot: 0, texto: RELATORIO_NO_CELULAR },
  ])
  expect(olharPdf(readFileSync(pdf)).titulo).toBe('Relatório das encomendas')
  expect(ferramentas()[0]).toMatch(/torta de limão \| 85.*bolo de fubá \| 42/)
  expect(await equipe()).toEqual({ lia: 'trabalhando', nina: 'trabalhando' })
  await loja.abrirCanal('Lia Secretária')
  await loja.pagina.getByRole('log').getByText('encomendas.pdf').waitFor()
})

test('10:00, chegam os clientes: pelo menu na matriz, pelas ordens na filial, e a Iara quer falar com ele', async () => {
  const { rita, iara, caio } = clientes
  await darAHora('10:00')
  for (const cliente of [rita, iara]) cliente.escrever('Bom dia')
  caio.escrever('Tem pão de queijo?')
  rita.escrever('1')
  iara.escrever('2')

  await esperar(rita.recebidas).toEqual([
    MENU,
    expect.stringMatching(/situacao\ntorta de limão \| no forno$/),
  ])
  await esperar(iara.recebidas).toEqual([MENU, TEXTO_VOU_CHAMAR_ALGUEM])
  await esperar(() => loja.whatsapp.enviadas(caio.chatId)).toMatchObject([
    { slot: filial, texto: eco('Tem pão de queijo?') },
  ])
  await (await conversasComEle()).getByText('Iara Couto').waitFor()
  await esperar(() => loja.estado().passesParaHumano).toHaveProperty([iara.chatId])
  expect(oQueOModeloLeu('Diga o item e a situação.')).not.toMatch(SO_DO_GESTOR)
})

test('11:00, da rua, ele marca uma reunião por áudio', async () => {
  await darAHora('11:00')
  const marcar = usar('agenda_criar', { titulo: REUNIAO, inicio: `${HOJE}T16:00`, fim: `${HOJE}T17:00` })
  loja.roteiro('transcrito] Lia, marque o moinho', [marcar], 'Marquei para as quatro.')
  paulo.mandarAudio('Lia, marque o moinho para hoje às quatro')

  await esperar(() => paulo.recebidas().slice(1)).toEqual([
    expect.stringMatching(/^Marquei para as quatro\.\n\n✓ pus na agenda «.*», .*16:00 às 17:00$/),
  ])
  expect(provedores.google.calendario.compromissos).toMatchObject([
    { titulo: REUNIAO, inicio: `${HOJE}T16:00:00-03:00` },
  ])
})

test('12:00, o aplicativo morre com as duas ocupadas, e dez minutos depois a loja segue', async () => {
  const { iara, caio } = clientes
  await darAHora('12:00')
  provedores.internet.site('moinho.com.br', () => {})
  loja.servico.roteirizar('preço da farinha', [usar('abrir_endereco', { url: 'https://moinho.com.br' })])
  await loja.abrirCanal('Lia Secretária')
  await loja.escrever('Veja o preço da farinha em moinho.com.br')
  await esperar(() => provedores.internet.pedidos).toContain('https://moinho.com.br/')
  const modelo = await loja.deixarNoMeio(caio, 'Separe uma dúzia')
  const deAntes = [...loja.app.agentes(), ...navegadoresOcultos()]
  expect([loja.app.agentes().length, navegadoresOcultos().length > 0]).toEqual([2, true])

  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()
  // Agora, antes de a abertura varrer o que ficou pelo meio.
  procurarOsSegredos()

  loja.deixarRelogioEm(hojeAs('12:10'))
  await loja.usarPagina(await loja.app.abrir())
  await esperar(() => listarProcessos().filter(({ pid }) => deAntes.includes(pid))).toEqual([])
  modelo.soltar()

  iara.escrever('Paulo, ainda está aí?')
  caio.escrever('Separou?')
  await esperar(() => caio.recebidas().slice(1)).toEqual([eco('Separou?')])
  await (await conversasComEle()).getByText('Iara Couto').waitFor()
  expect(iara.recebidas()).toHaveLength(2)
})

test('13:00, o moinho desmarca, e a reunião só sai da agenda com o código dele', async () => {
  await darAHora('13:00')
  const cancelar = [VER_A_AGENDA, usar('agenda_cancelar', { numeros: [1] })]
  loja.roteiro('| Lia, cancele a reunião', cancelar, 'Cancelei a das quatro.')
  paulo.escrever('Lia, cancele a reunião')
  await esperar(() => paulo.recebidas().slice(2)).toEqual([
    expect.stringContaining(`${REUNIAO} — 09/03 16:00`),
  ])
  expect(provedores.google.calendario.compromissos).toHaveLength(1)

  paulo.escrever(await autenticador.codigo())
  await esperar(() => paulo.recebidas().slice(3)).toEqual([expect.stringContaining('está no Obreleiro')])
  expect(provedores.google.calendario.compromissos).toEqual([])
  await loja.abrirCanal('Lia Secretária')
  await loja.pagina.getByRole('log').getByText('Cancelei a das quatro.').waitFor()
})

test('14:00, a Nina é demitida no meio de um atendimento, e a Lia fica com a filial', async () => {
  const { davi } = clientes
  await darAHora('14:00')
  const modelo = await loja.deixarNoMeio(davi, 'Vocês entregam?')
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  const nina = loja.pagina.getByRole('listitem').filter({ hasText: 'Nina' })
  await nina.getByRole('button', { name: 'Demitir' }).click()
  expect(await loja.app.responder('Confirmar')).toContain('Demitir Nina?')
  await esperar(loja.app.agentes).toEqual([])
  modelo.soltar()
  await esperar(davi.recebidas).toEqual([expect.stringContaining('Já pedi para uma pessoa da nossa equipe')])

  await loja.talvim.ants.setAcesso('lia', { numeros: atenderEm(0, filial), agenda: true })
  await loja.talvim.ants.setInstrucoes('lia', ORDENS_DA_NINA)
  await loja.talvim.whatsapp.devolverConversa(davi.chatId)
  davi.escrever('Alguém?')
  await esperar(() => davi.recebidas().slice(1)).toEqual([eco('Alguém?')])
  expect(oQueOModeloLeu('| Alguém?')).not.toMatch(SO_DO_GESTOR)
  expect(await equipe()).toEqual({ lia: 'trabalhando' })
})

test('15:00, ele entra na conta da oficina do irmão, e lá não há nada da padaria', async () => {
  await darAHora('15:00')
  const daPadaria = [
    ...['Paulo Reis', 'Rita Bastos', 'Iara Couto', 'Caio Prado', 'Davi Lopes'],
    ...[paulo, ...Object.values(clientes)].map(({ chatId }) => chatId),
    ...[PEDIDO_DO_RELATORIO, RESUMO_DO_RELATORIO, ORDENS_DA_NINA, REUNIAO, 'minha_encomenda', 'Padaria Sol'],
  ]
  await trocarDeConta(chaves.oficina, (entrada) =>
    entrada.getByLabel('Chave da conta').pressSequentially(`${chaves.oficina}\n`),
  )
  await loja.pagina.getByText('Teresa').waitFor()
  // Escreve à padaria, que está fechada neste computador: a oficina não pode ouvir.
  clientes.rita.escrever('A torta ficou pronta?')

  loja.whatsapp.vincular()
  await loja.contratar('lia', { agenda: true })
  const freguesa = loja.cliente('Joana')
  freguesa.escrever('O carro ficou pronto?')
  await esperar(freguesa.recebidas).toEqual([eco('O carro ficou pronto?')])
  await loja.sossegar()

  const { agenda, conexoes, gestor, numeros, tarefas, whatsapp } = loja.talvim
  expect(await agenda.estado()).toMatchObject({ situacao: 'desconectada' })
  expect(await gestor.token.estado()).toMatchObject({ ativo: false })
  expect(await numeros.listar()).toHaveLength(1)
  await loja.abrirCanal('Lia Secretária')
  const naOficina = {
    pagina: await loja.pagina.content(),
    listas: await Promise.all([conexoes.listar(), tarefas.listar(), whatsapp.passes(), gestor.obter()]),
    modelo: loja.servico.pedidos(freguesa.chatId),
  }
  expect(lugaresCom(daPadaria, naOficina)).toEqual([])
  await loja.registrou('Respondeu a mensagem de "Joana"')
  expect(ondeAindaEsta(loja.arquivoDaConta(''), ...daPadaria)).toEqual([])
  expect(errosNoRegistro()).toEqual([])
})

test('de volta à padaria, tudo está como ele deixou, e os segredos ainda abrem', async () => {
  const { rita, iara } = clientes
  await trocarDeConta(chaves.padaria, (entrada) =>
    entrada.getByRole('button', { name: /Padaria Sol/ }).click(),
  )
  expect(await equipe()).toEqual({ lia: 'trabalhando' })
  expect(await loja.talvim.gestor.token.revelar(await autenticador.codigo())).toBeTruthy()

  const devolver = (await conversasComEle()).getByRole('button', { name: 'Devolver para Lia' })
  await devolver.click()
  await devolver.waitFor({ state: 'detached' })
  iara.escrever('Obrigada!')

  await postgres.rodar("update encomendas set situacao = 'pronta'")
  for (const texto of ['Boa tarde', '1']) rita.escrever(texto)
  await esperar(() => rita.recebidas().slice(2)).toEqual([
    MENU,
    expect.stringContaining('torta de limão | pronta'),
  ])
  // Devolver não responde a ninguém; a dúzia do meio-dia, que a queda levou, ninguém leu.
  const esperam = ['Iara', 'Caio Prado'].map((nome) => ({ nome: expect.stringContaining(nome) }))
  expect([iara.recebidas().length, await loja.talvim.whatsapp.semResposta()]).toMatchObject([2, esperam])

  const agenda = loja.roteiro('Sobrou algo hoje?', [VER_A_AGENDA], 'Nada mais.')
  await loja.sossegar()
  await loja.abrirCanal('Lia Secretária')
  await loja.escrever('Sobrou algo hoje?')
  await loja.pagina.getByRole('log').getByText('Nada mais.').waitFor()
  expect(agenda()).toEqual([expect.stringMatching(/nenhum compromisso/i)])
})

test('18:00, o expediente acaba, ele fecha a janela, e não sobra nada', async () => {
  await darAHora('18:00')
  await loja.pagina.getByText('Relatório do dia pronto').waitFor()
  expect(await equipe()).toEqual({ lia: 'fora-do-expediente' })

  await loja.pagina.close()
  await loja.app.terminou()
  await esperar(loja.app.processos).toEqual([])
  const doAgente = ['tmp', 'sessions'].map((pasta) => join(loja.app.pastaDeDados, 'agent-sdk', pasta))
  expect([loja.app.temporarios, ...doAgente].flatMap(arquivosDe)).toEqual([])
  // O aplicativo se reabriu duas vezes nesta conta depois das oito, e o relatório saiu uma vez só.
  expect(paulo.recebidas().filter((texto) => texto === RELATORIO_NO_CELULAR)).toHaveLength(1)
  // Nenhuma falha interna: só o que o dia fez de propósito.
  expect(errosNoRegistro()).toEqual([
    expect.stringMatching(/^nina: Não consegui atender .*Caio Prado.*: o aplicativo fechou/),
    expect.stringMatching(/^lia: .*A resposta tem dado de sistema, então ela ficou no Obreleiro/),
  ])
})

const atenderEm = (...slots: number[]) => slots.map((slot) => ({ slot, ler: true, responder: true }))
const hojeAs = (hora: string) => new Date(`${HOJE}T${hora}-03:00`)
const darAHora = (hora: string) => loja.acertarRelogio(hojeAs(hora))

async function ligarOBancoDasEncomendas(): Promise<void> {
  await postgres.rodar(`create table encomendas (fone text, item text, valor int, situacao text);
    insert into encomendas values ('5541988001001', 'torta de limão', 85, 'no forno'), ('5541988001002', 'bolo de fubá', 42, 'pronto')`)
  const consultas = [
    { nome: 'encomendas_do_dia', sql: 'select item, valor from encomendas order by valor desc' },
    {
      nome: 'minha_encomenda',
      sql: 'select item, situacao from encomendas where fone = :fone',
      parametros: [{ nome: 'fone', descricao: 'só os dígitos' }],
    },
  ]
  await loja.cadastrarConexoes({
    conexoes: [linhaDeBanco({ ...postgres.cadastro, obrelas: ['lia'], consultas })],
  })
}

async function trocarDeConta(chave: string, entrar: (entrada: Page) => Promise<void>): Promise<void> {
  const { app, pagina } = loja
  const entrada = await app.aoReabrir(() => pagina.getByRole('button', { name: 'Sair da conta' }).click())
  loja.chave = chave
  await loja.usarPagina(await app.aoReabrir(() => entrar(entrada)))
}

async function equipe(): Promise<Record<string, string>> {
  const contratadas = (await loja.talvim.ants.list()).filter(({ hired }) => hired)
  return Object.fromEntries(contratadas.map(({ id, status }) => [id, status]))
}

const conversasComEle = () => loja.abrirComVoce('Empresa')

const oQueOModeloLeu = (pedido: string): string => JSON.stringify(loja.servico.pedidos(pedido).at(-1)?.corpo)

const navegadoresOcultos = (): number[] =>
  listarProcessos()
    .filter(({ comando }) => comando.includes('--talvim-oculto=') && comando.includes(loja.app.casa))
    .map(({ pid }) => pid)

const errosNoRegistro = (): string[] =>
  loja
    .estado()
    .logs.flatMap(({ antId, kind, summary }) =>
      kind === 'erro' || kind === 'falha' ? `${antId}: ${summary}` : [],
    )

/** A chave da conta aberta só pode estar no arquivo dela; a da outra conta e o resto, em lugar nenhum. */
function procurarOsSegredos(): void {
  const { segredo, recuperacao } = autenticador
  const outrasChaves = Object.values(chaves).filter((chave) => chave !== loja.chave)
  const segredos = [
    SENHA_DO_BANCO,
    segredo,
    ...recuperacao,
    ...provedores.google.oauth.segredos,
    ...outrasChaves,
  ]
  expect(loja.ondeAparece(...segredos)).toEqual([])
  expect(loja.ondeAparece(loja.chave)).toEqual([join(loja.app.pastaDeDados, 'conta-ativa.json')])
}
