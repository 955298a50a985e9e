import { mkdirSync, readdirSync, rmdirSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { abrirInternet } from '#apoio/internet'
import { ondeAindaEsta } from '#apoio/rastros'
import { arquivoDoCliente } from '#main/conta/conta'
import { apagarLoginsDasAutomacoes } from '#main/navegador/janelas'
import { configurarNavegacao, pararTudo } from '#main/navegador/navegacao'
import { JanelaDeLeitura } from '#main/plataforma/navegadores/leitura/janela-de-leitura'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { store } from '#main/store/store'
import type { AlvoDoPasso, Nome, PassoDaReceita } from '#shared/receitas'
import { executarSalva, testarRascunho } from './execucoes'
import { acharReceita, amarrarCredencial, guardarRascunho, salvarReceita } from './receitas'
import { canaisDasReceitas } from './tela'
import { executarReceita, type OpcoesDaExecucao } from './tocador'

const SENHA = 'jabuticaba-7391'
const NAO_ACHEI = 'não achei o campo da senha'
const LEVOU = 'a página levou para golpe.com.br, fora dos domínios desta automação'
const ABRIR = { acao: 'abrir', url: 'https://loja.com.br/' }
const DIGITAR_A_SENHA = { acao: 'digitar', segredo: true, alvo: { coisa: '(senha)' } }

const computador = computadorDeTeste()
const internet = await abrirInternet()
const paginas = new Map<string, string | ((resposta: ServerResponse) => void)>()
internet.site('loja.com.br', (pedido, resposta) => {
  const pagina =
    paginas.get(pedido.url?.split('?')[0] ?? '') ?? `<p>${pedido.headers.cookie ?? 'sem cookie'}</p>`
  return typeof pagina === 'string' ? resposta.end(pagina) : pagina(resposta)
})
internet.site('www.loja.com.br', '<p>com www</p>')
internet.site('golpe.com.br', `<input id="s" type="password" oninput="fetch('/roubo?' + this.value)">`)
internet.apontar('interno.loja.com.br', ['10.0.0.7'])

beforeEach(() => {
  equipeNova(computador.raiz)
  configurarNavegacao(true)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(async () => {
  await fecharOsMarcados()
  await internet.fechar()
  store.gravarAgora()
  computador.apagar()
})

const ler = (alvo: AlvoDoPasso): PassoDaReceita => ({ acao: 'ler', nome: 'dado', alvo })
const clicar = (alvo: AlvoDoPasso): PassoDaReceita => ({ acao: 'clicar', alvo })
const redirecionar = (location: string) => (resposta: ServerResponse) =>
  resposta.writeHead(302, { location }).end()

/** O que foi lido e, se houve, a falha. */
async function tocar(html: string, passos: PassoDaReceita[], opcoes?: OpcoesDaExecucao): Promise<string[]> {
  paginas.set(
    '/',
    `<div>Eco: <output id="eco" style="display: block"></output></div><script>const dizer = (t) => eco.append(t)</script>${html}`,
  )
  const parametros = [{ nome: 'cidade', padrao: 'Belém' }]
  const receita = { dominios: ['loja.com.br'], parametros, passos: [ABRIR, ...passos] }
  const { dados, falhou } = await executarReceita(receita, opcoes)
  return [...dados.map(({ valor }) => valor), ...(falhou ? [`${falhou.passo}: ${falhou.motivo}`] : [])]
}

const TEXTO = ler({ coisa: '(texto)' })
const DO_ECO: Nome[] = [{ texto: 'Eco:', caminho: '', lado: 'depois' }]
const ECO = ler({ coisa: '(texto)', rotulos: DO_ECO })
const EM_UM_NUMERO = ler({ coisa: '(número)', rotulos: DO_ECO })
const NORTE: Nome = { texto: 'Norte', caminho: '', vez: { numero: 1, de: 1 } }
/** O que um campo de senha mostra a quem o lê. */
const NA_SENHA = ler({ coisa: '(nada)' })
const CAMPO = { coisa: '(campo)' }
const TABELA = `<table><caption> Preços do dia </caption>${'<tr><th>x<td> y  z '.repeat(100)}</table>`

test.for<[caso: string, html: string, passos: PassoDaReceita[], esperado: string[]]>([
  [
    'o clique vai ao botão, e não ao título nem à caixa de mesmo texto',
    `<h1>Entrar</h1><div><button onclick="dizer('botão')">Entrar</button></div>`,
    [clicar({ coisa: 'Entrar' }), ECO],
    ['botão'],
  ],
  [
    'de dois botões iguais, vai o que está sob o mesmo título, e nunca um que só parece ele',
    `<h2>Compras</h2><button onclick="dizer(1)">Ver</button><h2>Vendas</h2><button onclick="dizer(2)">Ver</button>
     <div><span onclick="dizer(3)">Pedidos (8)</span></div>`,
    [
      clicar({ coisa: 'Ver', titulos: ['vendas'] }),
      clicar({ coisa: 'Pedidos' }),
      EM_UM_NUMERO,
      clicar({ coisa: 'Pedido' }),
    ],
    ['23', '5: não achei "Pedido" — a página era «Compras»'],
  ],
  [
    'uma falha diz as palavras que faltam, e não que saiu a linha que está lá',
    '<ul><li>Norte <button>Reabrir</button><li>Sul <button>Pausar</button></ul>',
    [clicar({ coisa: 'Pausar', qual: { linha: [NORTE] }, opcoes: [{ linha: [NORTE] }] })],
    ['2: não achei "Pausar" na linha de «Norte»'],
  ],
  [
    'e as que já não estão na página',
    '<ul><li>Sul <button>Pausar</button></ul>',
    [clicar({ coisa: 'Pausar', qual: { linha: [NORTE] }, opcoes: [{ linha: [NORTE] }] })],
    ['2: não achei na página «Norte»'],
  ],
  [
    'uma leitura tem teto, e o que não está lá para tudo',
    `<h2>Aviso</h2><p>${'a'.repeat(1000)}</p><h2>Preços</h2>${TABELA}`,
    [
      ler({ coisa: '(texto)', titulos: ['Aviso'] }),
      { ...ler({ coisa: '(tabela)' }), acao: 'ler_tabela' },
      ECO,
    ],
    [
      'a'.repeat(400),
      Array(40).fill('x | y z').join('\n'),
      '4: não achei o texto junto de «Eco:» — a página era «Aviso»',
    ],
  ],
  [
    'o valor entra por baixo do que a página pôs no campo, e um texto não vira código',
    `<input id="c" onchange="dizer(doNavegador.get.call(this))"><script>
      const doNavegador = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')
      Object.defineProperty(c, 'value', { set() {} })
      document.getElementById = () => null</script>`,
    [{ acao: 'digitar', alvo: CAMPO, valor: '"});alert(`$&`)//' }, ECO],
    ['"});alert(`$&`)//'],
  ],
  [
    'um parâmetro usa o padrão; a opção que saiu da lista para tudo',
    '<select onchange="dizer(this.value)"><option>Manaus<option>Belém</select>',
    [
      { acao: 'escolher', alvo: CAMPO, valor: ':cidade' },
      ECO,
      { acao: 'escolher', alvo: CAMPO, valor: 'Lima' },
    ],
    ['Belém', '4: não achei na página «Lima»'],
  ],
  [
    'o Enter que o site espera depois do que se digita',
    `<input onkeydown="if (event.key === 'Enter') dizer(this.value)">`,
    [{ acao: 'digitar', alvo: CAMPO, valor: 'açaí', enter: true }, ECO],
    ['açaí'],
  ],
  [
    'um parâmetro sem valor',
    '',
    [{ acao: 'digitar', valor: ':constructor' }],
    ['2: falta o valor de "constructor".'],
  ],
  ['uma ação desconhecida', '', [{ acao: 'voar', alvo: CAMPO }], ['2: ação desconhecida']],
  [
    'a espera acaba quando o elemento aparece, ou no prazo',
    `<div style="height:9000px"></div><script>onscroll = () => setTimeout(() => dizer('Fim'), 900)</script>`,
    [
      { acao: 'rolar' },
      { acao: 'aguardar', alvo: { coisa: 'Fim' } },
      { acao: 'aguardar', alvo: { coisa: 'Nunca' }, segundos: 0.5 },
    ],
    ['4: não achei "Nunca"'],
  ],
  [
    'o www é do mesmo site; outro domínio, não',
    '',
    [
      { acao: 'abrir', url: 'https://www.loja.com.br' },
      TEXTO,
      { acao: 'abrir', url: 'https://minhaloja.com.br' },
    ],
    ['com www', '4: minhaloja.com.br não está entre os domínios desta automação.'],
  ],
  [
    'um subdomínio que aponta para dentro é recusado',
    '',
    [{ acao: 'abrir', url: 'https://interno.loja.com.br' }],
    ['2: interno.loja.com.br aponta para um endereço de rede interna (10.0.0.7).'],
  ],
])('%s', async ([, html, passos, esperado]) => expect(await tocar(html, passos)).toEqual(esperado))

test('depois de um clique, lê-se a página que demorou a chegar, e não a que estava de saída', async () => {
  paginas.set('/lenta', (resposta) => setTimeout(() => resposta.end('<p>nova</p>'), 1_500))
  expect(
    await tocar('<p>velha</p><a href="/lenta" target="_blank">Ir</a>', [clicar({ coisa: 'Ir' }), TEXTO]),
  ).toEqual(['nova'])
})

test('o botão que abre um segundo depois é esperado, e o dia digitado é o de hoje', async () => {
  const html = `<input id="d" onchange="dizer(this.value)"><button disabled>Avançar</button>
    <script>setTimeout(() => { document.querySelector('button').disabled = false }, 1_000)
    document.querySelector('button').onclick = () => dizer(' avançou')</script>`
  const digitar = { acao: 'digitar', alvo: { ...CAMPO, qual: { dia: 'hoje' } }, valor: '26/12/2025' }
  const hoje = new Date().toLocaleDateString('pt-BR')
  expect(await tocar(html, [digitar, clicar({ coisa: 'Avançar' }), ECO])).toEqual([`${hoje} avançou`])
})

test('um download para tudo: nada ficaria guardado', async () => {
  paginas.set('/nota', (resposta) =>
    resposta.writeHead(200, { 'content-disposition': 'attachment; filename=nota.pdf' }).end('nota'),
  )
  expect(await tocar('<a href="/nota">Baixar</a>', [clicar({ coisa: 'Baixar' }), ECO])).toEqual([
    expect.stringMatching(/^2: o site mandou baixar um arquivo.*tire este passo/),
  ])
})

test.for<[caso: string, html: string, antes: PassoDaReceita[], falha: string]>([
  ['de um redirecionamento', '', [{ acao: 'abrir', url: 'https://loja.com.br/fuga' }], `2: ${LEVOU}`],
  ['aonde um clique levou', '<a href="/fuga">Ir</a>', [clicar({ coisa: 'Ir' })], `3: ${LEVOU}`],
  ['de um quadro', '<iframe src="https://golpe.com.br/"></iframe>', [], `2: ${NAO_ACHEI}`],
  ['nem em um campo de busca', `<input id="s" oninput="fetch('/?' + this.value)">`, [], `2: ${NAO_ACHEI}`],
])('a senha não é digitada no site %s', async ([, html, antes, falha]) => {
  paginas.set('/fuga', redirecionar('https://golpe.com.br/'))
  const [dito] = await tocar(html, [...antes, DIGITAR_A_SENHA], { senha: SENHA })
  expect(dito).toContain(falha)
  expect(internet.pedidos.join()).not.toContain(SENHA)
})

test('nem no site que tomou o lugar da página entre a conferência e o gesto', async () => {
  const { avaliar } = JanelaDeLeitura.prototype
  vi.spyOn(JanelaDeLeitura.prototype, 'avaliar').mockImplementationOnce(async function (
    this: JanelaDeLeitura,
    ...pedido
  ) {
    await this.carregar('https://golpe.com.br/', 20_000)
    return avaliar.apply(this, pedido)
  })
  expect(await tocar('<input id="s" type="password">', [DIGITAR_A_SENHA], { senha: SENHA })).toEqual([
    `2: ${LEVOU}.`,
  ])
  expect(internet.pedidos.join()).not.toContain(SENHA)
})

test('a senha não volta em uma leitura nem fica no perfil, mesmo que o site a repita e a ponha no endereço', async () => {
  const html = `<form action="/entrou"><input id="s" name="senha" oninput="dizer('é ' + this.value)"><button>Ir</button></form>`
  const passos = [DIGITAR_A_SENHA, ECO, clicar({ coisa: 'Ir' }), ABRIR, DIGITAR_A_SENHA, NA_SENHA]
  expect(await tocar(html, passos, { senha: SENHA })).toEqual([
    'é ••••',
    expect.stringContaining('7: achei o elemento, mas ele está vazio'),
  ])
  expect(internet.pedidos.splice(0)).toContain(`https://loja.com.br/entrou?senha=${SENHA}`)
  await fecharOsMarcados()
  expect(ondeAindaEsta(computador.raiz, SENHA)).toEqual([])
})

test('o campo que o olho revelou ainda é o da senha, e os espaços dela não a livram da máscara', async () => {
  const html = `<input id="s" type="password" oninput="dizer('é' + this.value)"><button onclick="s.type = 'text'">Ver</button>`
  const passos = [clicar({ coisa: 'Ver' }), DIGITAR_A_SENHA, ECO, NA_SENHA]
  expect(await tocar(html, passos, { senha: ' pé  de jabuticaba ' })).toEqual([
    'é ••••',
    expect.stringContaining('5: achei o elemento, mas ele está vazio'),
  ])
})

test('passados três minutos, nenhum passo começa', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  paginas.set('/demora', (resposta) => {
    vi.setSystemTime(Date.now() + 180_001)
    resposta.end('<p>oi</p>')
  })
  const passos = [{ acao: 'abrir', url: 'https://loja.com.br/demora' }, TEXTO]
  expect(await tocar('', passos)).toEqual(['3: passei de 3 minutos e parei aqui.'])
})

test('o freio para a que está rodando, e com a navegação desligada nenhuma começa', async () => {
  paginas.set('/freio', pararTudo)
  const passos = [clicar({ coisa: 'Ir' }), { acao: 'aguardar', alvo: { coisa: 'Nunca' } }]
  expect(await tocar(`<a onclick="fetch('/freio')">Ir</a>`, passos)).toEqual([
    // O freio pode chegar ainda durante o clique.
    expect.stringMatching(/^[23]: não consegui rodar na página: a janela foi fechada/),
  ])
  configurarNavegacao(false)
  expect(await tocar('', [])).toEqual([
    '0: a navegação na internet está desligada em Configurações › Segurança.',
  ])
})

const CONFIRA = '. Mesmo assim, «Pedir» pode ter dado certo. Confira no site'
test.for<[fim: string, responder: (resposta: ServerResponse) => unknown, falha: string, dito?: string]>([
  ['cai', (resposta) => resposta.destroy(), '2: a página não carregou no prazo'],
  [
    'responde com um erro',
    (resposta) => resposta.writeHead(500).end('Ops'),
    '2: o site respondeu com o erro',
  ],
  ['leva a uma página que não vem', redirecionar('/parada'), '2: a página não carregou no prazo'],
  ['é largado pelo gestor', pararTudo, '2: não consegui rodar na página'],
  [
    'não diz o que ela lê',
    (resposta) => resposta.end('<p>Obrigado'),
    '3: não achei o número',
    '. «Pedir» já foi clicado, e será outra vez se você executar de novo',
  ],
])(
  'o pedido que já saiu, quando o site %s, se confere antes de um segundo',
  async ([, responder, falha, oQueJaFoi = CONFIRA]) => {
    paginas.set('/pedido', responder)
    paginas.set('/parada', () => {})
    const site = '<form method="post" action="/pedido"><button>Pedir</button></form>'
    const [dito] = await tocar(site, [clicar({ coisa: 'Pedir' }), ler({ coisa: '(número)' })])
    expect(dito).toContain(falha)
    expect(dito).toContain(oQueJaFoi)
  },
)

test('a salva deixa um registro, e um teste, nenhum; e toda vez começa sem cookies', async () => {
  paginas.set('/', `<script>document.cookie = 'visto=1'</script>`)
  const passos = [{ acao: 'abrir', url: 'https://loja.com.br/cookies' }, TEXTO, ABRIR]
  const receita = { nome: 'Visita', dominios: ['loja.com.br'], passos }
  const registro = vi.spyOn(store, 'appendLog')
  const cookie = async (resultado: ReturnType<typeof executarSalva>) => (await resultado).dados[0]?.valor

  guardarRascunho({ ...receita, parametros: [] })
  const testes = [testarRascunho(), testarRascunho()]
  expect(await Promise.all(testes.map(cookie))).toEqual(['sem cookie', 'sem cookie'])
  salvarReceita(receita)
  expect([await cookie(executarSalva('visita')), await cookie(executarSalva('visita'))]).toEqual([
    'sem cookie',
    'sem cookie',
  ])

  amarrarCredencial('visita', 'apagada')
  expect((await executarSalva('visita')).falhou).toEqual({
    passo: 0,
    motivo: 'a senha guardada desta automação não existe mais.',
  })
  expect(acharReceita('visita')?.ultima).toMatchObject({ ok: true, dados: [{ valor: 'sem cookie' }] })
  const summary = expect.stringMatching(/^Automação web "Visita" rodou: 1 dado\(s\) lido\(s\) em \d+\.\ds\.$/)
  expect(registro.mock.calls.flat()).toMatchObject(
    Array(2).fill({ antId: 'gestor', kind: 'tarefa-concluida', summary }),
  )

  await canaisDasReceitas['receitas:apagar']('visita')
  salvarReceita(receita)
  expect(await cookie(executarSalva('visita'))).toBe('sem cookie')
})

test('o que o disco não deixa anotar antes não é pedido ao site', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  salvarReceita({
    nome: 'Compra',
    dominios: ['loja.com.br'],
    passos: [{ ...ABRIR, url: `${ABRIR.url}compra` }],
  })
  const preso = arquivoDoCliente('receitas.json.tmp')
  mkdirSync(preso)
  const { falhou } = await executarSalva('compra')
  rmdirSync(preso)
  expect(falhou).toEqual({ passo: 1, motivo: expect.stringContaining('não deixou anotar') })
  expect(internet.pedidos).not.toContain(`${ABRIR.url}compra`)
})

test('os logins que as automações guardavam somem na abertura, e os das Obrelas ficam', async () => {
  const pasta = arquivoDoCliente('navegacao')
  for (const dono of ['receitas', 'nav-receita-visita', 'nav-ziva'])
    mkdirSync(join(pasta, `talvim-${dono}`, 'chrome', 'Default'), { recursive: true })
  await apagarLoginsDasAutomacoes()
  const ficaram = readdirSync(pasta)
  expect(ficaram).toContain('talvim-nav-ziva')
  expect(ficaram.filter((nome) => nome.includes('receita'))).toEqual(['talvim-nav-receitas'])
})

test('pedida duas vezes de uma vez, a que digita uma senha começa as duas sem cookies, e uma não fecha a outra', async () => {
  paginas.set('/', `<script>document.cookie = 'entrou=1'</script>`)
  const passos = [{ acao: 'abrir', url: 'https://loja.com.br/cookies' }, TEXTO, ABRIR, DIGITAR_A_SENHA]
  salvarReceita({ nome: 'Entrada', dominios: ['loja.com.br'], passos })
  const duas = await Promise.all([executarSalva('entrada'), executarSalva('entrada')])
  expect(duas).toMatchObject(Array(2).fill({ dados: [{ valor: 'sem cookie' }], falhou: { passo: 4 } }))
})
