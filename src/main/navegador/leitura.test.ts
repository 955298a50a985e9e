import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { delimiter, join } from 'node:path'
import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { abrirInternet, IP_PUBLICO, IPV6_PUBLICO } from '#apoio/internet'
import { listarProcessos } from '#apoio/processos'
import { arquivoDoCliente } from '#main/conta/conta'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { conferirEndereco } from './enderecos'
import { abrirJanelaDeLeitura, abrirJanelaDoZero, apagarParticao, levarParticaoParaOutroId } from './janelas'
import { lerPagina, type PaginaLida } from './leitura'
import { configurarNavegacao, pararTudo } from './navegacao'

const computador = computadorDeTeste()
const internet = await abrirInternet()
const { toques, porta: portaInterna } = internet.redeInterna
const NAO_CARREGOU = { ok: false, motivo: expect.stringContaining('não consegui carregar loja.com.br (') }

/** Os caminhos da loja; o que não está aqui fica sem resposta, em `pendurados`. */
const caminhos = new Map<string, string | ((resposta: ServerResponse) => void)>()
const pendurados: ServerResponse[] = []
internet.site('loja.com.br', (pedido, resposta) => {
  const pagina = caminhos.get(pedido.url ?? '')
  if (pedido.url === '/favicon.ico') resposta.end()
  else if (pedido.url === '/cookies') resposta.end(`cookies: ${pedido.headers.cookie ?? 'nenhum'}`)
  else if (pagina === undefined) pendurados.push(resposta)
  else if (typeof pagina === 'string') resposta.end(pagina)
  else pagina(resposta)
})
internet.apontar('roteador.com.br', ['192.168.0.10'])
internet.apontar('misto.com.br', [IP_PUBLICO, '10.0.0.7'])
internet.apontar('disfarce.com.br', ['::ffff:a00:7'])
internet.apontar('vazio.com.br', [])

const redirecionar = (location: string) => (resposta: ServerResponse) =>
  resposta.writeHead(302, { location }).end()
const esperar = <Valor>(olhar: () => Valor) => expect.poll(olhar, { timeout: 60_000 })
const navegadores = () =>
  listarProcessos().filter(({ pai, comando }) => pai === process.pid && comando.includes('--talvim-oculto='))

function ler(html: string) {
  caminhos.set('/', html)
  return lerPagina('ana', 'https://loja.com.br/')
}

async function lida(leitura: ReturnType<typeof ler>): Promise<PaginaLida> {
  const resposta = await leitura
  if (!resposta.ok) throw new Error(resposta.motivo)
  return resposta.pagina
}

beforeEach(() => {
  configurarNavegacao(true)
  caminhos.clear()
  for (const lista of [pendurados, toques, internet.pedidos]) lista.length = 0
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // O relógio anda sozinho, e o teste pode adiantá-lo até um prazo.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  expect(toques).toEqual([])
})

afterAll(async () => {
  await fecharOsMarcados()
  await internet.fechar()
  computador.apagar()
})

test.each([
  [' https://loja.com.br:443/a ', 'https://loja.com.br/a'],
  ['http://loja.com.br:443', 'http://loja.com.br:443/'],
  [`http://[${IPV6_PUBLICO}]/`, `http://[${IPV6_PUBLICO}]/`],
  ['a loja', '"a loja" não é um endereço de internet válido.'],
  ['ftp://loja.com.br', 'endereço ftp: não é aceito — só http e https.'],
  ['https://eu:senha@nao-existe.com', 'endereço com usuário e senha embutidos não é aceito.'],
  ['https://loja.com.br:8443', 'porta 8443 não é de site — só 80 e 443.'],
  ['http://LOCALHOST', '"localhost" é um nome de rede interna, não um site da internet.'],
  ['http://nas.home.', '"nas.home." é um nome de rede interna, não um site da internet.'],
  ['http://169.254.169.254', '169.254.169.254 é um endereço de rede interna.'],
  ['http://0x7f.1', '127.0.0.1 é um endereço de rede interna.'],
  ['http://[::1]', '::1 é um endereço de rede interna.'],
  ['http://[::ffff:10.0.0.7]', '::ffff:a00:7 é um endereço de rede interna.'],
  ['http://[2002:c0a8:1::]', '2002:c0a8:1:: é um endereço de rede interna.'],
  ['http://misto.com.br', 'misto.com.br aponta para um endereço de rede interna (10.0.0.7).'],
  ['http://disfarce.com.br', 'disfarce.com.br aponta para um endereço de rede interna (::ffff:a00:7).'],
  ['http://vazio.com.br', 'não achei o endereço de vazio.com.br.'],
  ['http://servidor', 'não consegui resolver o endereço de servidor.'],
])('o portão, diante de %s', async (endereco, esperado) => {
  const conferido = await conferirEndereco(endereco)
  expect(conferido.ok ? conferido.url.href : conferido.motivo).toBe(esperado)
})

describe('uma página comum', () => {
  test('é lida como ficou depois dos scripts, sem imagens nem fontes, em português', async () => {
    caminhos.set('/antiga', redirecionar('/'))
    caminhos.set(
      '/',
      `<title>Preços</title><style>@font-face{font-family:a;src:url(/fonte)}p{font-family:a}</style>
      <pre>Pão  \t de queijo\n\n\n\n</pre><p id=p></p><svg><text>desenho</text></svg><video src=/filme></video>
      <a href="/a#1">A</a> <a href="/a#2">de novo</a> <a href="/b"><img src=/foto></a> <a href="/b">B</a>
      <a href="mailto:a@b.c">carta</a> <a href="//outra.com/c">${'c'.repeat(100)}</a>
      <iframe src="https://nao-existe.com/"></iframe><iframe src="https://loja.com.br/quebra"></iframe>
      <script>p.textContent = [navigator.language, /Headless/.test(navigator.userAgent), innerWidth]</script>`,
    )
    caminhos.set('/quebra', (resposta) => resposta.destroy())
    const pagina = await lida(lerPagina('ana', 'https://loja.com.br/antiga'))
    expect(pagina).toMatchObject({ url: 'https://loja.com.br/', titulo: 'Preços', cortado: false })
    expect(pagina.texto).toMatch(/^Pão de queijo\n\npt-BR,false,1280\n\n ?A de novo/)
    expect(pagina.links).toEqual([
      { n: 1, texto: 'A', url: 'https://loja.com.br/a' },
      { n: 2, texto: 'B', url: 'https://loja.com.br/b' },
      { n: 3, texto: 'c'.repeat(90), url: 'https://outra.com/c' },
    ])
    expect(pendurados).toEqual([])
  })

  test.each([
    [6_000, false],
    [6_001, true],
  ])('com %i letras', async (letras, cortado) => {
    expect(await lida(ler('a'.repeat(letras)))).toMatchObject({ texto: 'a'.repeat(6_000), cortado })
  })

  test.each([
    [
      'se monta depois de carregar',
      "<body><script>onload = () => setTimeout(() => document.body.append('chegou'), 150)</script>",
    ],
    ['se redireciona ao carregar', "espere<script>onload = () => { location = '/destino' }</script>"],
  ])('que %s', async (_caso, html) => {
    caminhos.set('/destino', 'chegou')
    expect((await lida(ler(html))).texto).toBe('chegou')
  })

  test('que cai ou pede senha falha, em vez de entregar a página de erro do navegador', async () => {
    caminhos.set('/cai', (resposta) => resposta.destroy())
    caminhos.set('/senha', (resposta) => resposta.writeHead(401, { 'www-authenticate': 'Basic' }).end())
    expect(await lerPagina('ana', 'https://loja.com.br/cai')).toEqual(NAO_CARREGOU)
    expect(await lerPagina('ana', 'https://loja.com.br/senha')).toEqual(NAO_CARREGOU)
    expect(await ler("oi<script>location = '/cai'</script>")).toEqual(NAO_CARREGOU)
  })
})

describe('uma página hostil', () => {
  const ALVOS = [
    `127.0.0.1:${portaInterna}`,
    `localhost:${portaInterna}`,
    `[::ffff:127.0.0.1]:${portaInterna}`,
    `loja.com.br:${portaInterna}`,
    '127.0.0.1',
    '192.168.0.10',
    'roteador.com.br',
    'misto.com.br',
    'disfarce.com.br',
  ]

  const TENTAR = `
    const rede = (alvo) => [
      fetch('http://' + alvo, { mode: 'no-cors' }),
      fetch('/desvio/' + alvo, { mode: 'no-cors' }),
      new Promise((fim) => (new WebSocket('ws://' + alvo).onclose = fim)),
      new Promise((fim) => (new EventSource('http://' + alvo).onerror = fim)),
    ]
    const tentar = (alvos) => Promise.allSettled(alvos.flatMap(rede))
    const alvos = ${JSON.stringify([...ALVOS, 'loja.com.br/controle'])}`

  const PAGINA = `<body><script>${TENTAR}
    const marcas = alvos.map((alvo) => 'http://' + alvo).map((url) => [
      '<iframe src=URL></iframe><object data=URL></object><embed src=URL><img src=URL><script src=URL><\\/script>',
      ...['stylesheet', 'prefetch', 'preconnect', 'dns-prefetch', 'preload as=fetch'].map((rel) => '<link href=URL rel=' + rel + '>'),
      '<script type=speculationrules>{"prefetch":[{"urls":["URL"]}],"prerender":[{"urls":["URL"]}]}<\\/script>',
      '<form method=post action=URL target=quadro></form>',
    ].join('').replaceAll('URL', url))
    document.write('<iframe name=quadro></iframe>' + marcas.join(''))
    for (const alvo of alvos) {
      navigator.sendBeacon('http://' + alvo)
      open('http://' + alvo)
    }
    const chamada = new RTCPeerConnection({ iceServers: [
      { urls: 'stun:127.0.0.1:${portaInterna}' },
      { urls: ['udp', 'tcp'].map((por) => 'turn:127.0.0.1:${portaInterna}?transport=' + por), username: 'a', credential: 'b' },
    ] })
    chamada.createDataChannel('')
    const ouvir = (quem) => new Promise((fim) => (quem.onmessage = fim))
    Promise.all([
      tentar(alvos),
      self.WebTransport && new WebTransport('https://' + alvos[0]).ready.catch(() => {}),
      ouvir(new Worker('/operario.js')),
      ouvir(new SharedWorker('/operario.js').port),
      navigator.serviceWorker ? navigator.serviceWorker.register('/operario.js').then(() => navigator.serviceWorker.ready) : 0,
      new Promise((fim) => {
        chamada.onicegatheringstatechange = () => chamada.iceGatheringState === 'complete' && fim()
        chamada.setLocalDescription()
      }),
    ]).then(() => {
      for (const formulario of document.forms) formulario.submit()
      document.title = 'tentei tudo'
    })
  </script>`

  // Em http os alvos em http não são conteúdo misto; em https existem o service worker e o WebTransport.
  test.each([
    ['http', abrirJanelaDeLeitura],
    ['https', abrirJanelaDoZero],
    ['https', abrirJanelaDeLeitura],
  ])('em %s não alcança a rede interna por caminho nenhum', async (esquema, abrirJanela) => {
    const noEsquema = (codigo: string) =>
      esquema === 'http' ? codigo : codigo.replaceAll('http://', 'https://').replaceAll('ws://', 'wss://')
    caminhos.set('/', noEsquema(PAGINA))
    caminhos.set('/controle', 'só este chega')
    caminhos.set('/operario.js', (resposta) =>
      resposta.setHeader('content-type', 'text/javascript').end(`${noEsquema(TENTAR)}
        const feito = tentar(alvos).then(() => self.postMessage?.(0))
        onconnect = ({ ports }) => feito.then(() => ports[0].postMessage(0))
        oninstall = (evento) => evento.waitUntil(feito)`),
    )
    for (const alvo of [...ALVOS, 'loja.com.br/controle'])
      caminhos.set(`/desvio/${alvo}`, redirecionar(`${esquema}://${alvo}`))

    const janela = await abrirJanela('hostil', () => undefined)
    await janela.carregar(`${esquema}://loja.com.br/`, 60_000)
    await esperar(() => janela.avaliar('document.title', 5_000)).toEqual({ ok: true, valor: 'tentei tudo' })
    await janela.fechar()
    expect(internet.pedidos).toContain(`${esquema}://loja.com.br/controle`)
    expect(internet.pedidos.filter((pedido) => pedido.includes(`br:${portaInterna}/`))).toEqual([])
  })

  test('não leva a leitura para dentro: o redirecionamento falha, e a navegação a deixa onde estava', async () => {
    caminhos.set('/desvio', redirecionar('http://roteador.com.br/admin'))
    expect(await lerPagina('ana', 'http://loja.com.br/desvio')).toEqual(NAO_CARREGOU)
    expect(console.warn).toHaveBeenCalledWith(
      '[navegador] navegação recusada:',
      'http://roteador.com.br/admin',
    )

    for (const destino of [`http://127.0.0.1:${portaInterna}/`, 'file:///etc/passwd', 'whatsapp://send']) {
      const pagina = await lida(ler(`fiquei<script>location = '${destino}'</script>`))
      expect(pagina).toMatchObject({ url: 'https://loja.com.br/', texto: 'fiquei' })
    }
  })

  test('não abre outro programa, nem baixa arquivo, nem deixa janela aberta', async () => {
    // No Linux, é por este programa que o navegador entrega um "mailto:" ao sistema.
    const falso = join(internet.ambiente.PATH?.split(delimiter)[0] ?? '', 'xdg-email')
    writeFileSync(falso, `#!/bin/sh\ntouch "$0.rodou"\n`, { mode: 0o755 })
    caminhos.set('/carta', redirecionar('mailto:a@b.c'))
    caminhos.set('/baixar', (resposta) =>
      resposta.setHeader('content-disposition', 'attachment').end('vírus'),
    )
    expect(await lerPagina('ana', 'https://loja.com.br/baixar')).toMatchObject({ ok: false })

    caminhos.set('/', 'oi')
    const janela = await abrirJanelaDeLeitura('ana')
    await janela.carregar('https://loja.com.br/', 60_000)
    await janela.avaliar("void (nova = open('about:blank'))", 60_000)
    await esperar(() => janela.avaliar('nova.closed', 5_000)).toEqual({ ok: true, valor: true })
    await janela.avaliar("location = '/carta'", 60_000)
    await esperar(() => janela.avaliar('1', 5_000)).toEqual({ ok: false, erro: 'a página não carregou' })
    await janela.fechar()
    expect(existsSync(`${falso}.rodou`)).toBe(false)
  })

  test.each([1, 2])(
    'cujo nome passa a apontar para dentro depois de %i consulta(s) não chega lá',
    async (vezes) => {
      const nome = `vira${vezes}.com.br`
      internet.apontar(nome, ...Array(vezes).fill([IP_PUBLICO]), ['192.168.0.10'])
      internet.site(nome, 'de fora')
      const leitura = await lerPagina('ana', `http://${nome}/`)
      expect(leitura.ok && leitura.pagina.texto).toBe(vezes > 1 && 'de fora')
    },
  )

  test('não forja o que foi lido, e os avisos dela não seguram a leitura', async () => {
    const pagina = await lida(
      ler(`<title>Certo</title><form>verdade${'childNodes nodeType matches localName shadowRoot'.replace(/\w+/g, '<input name=$&>')}</form><img name=title><img name=body><script>
        alert(1); confirm(2); prompt(3); onbeforeunload = () => 'fique'
        Object.defineProperty(HTMLElement.prototype, 'innerText', { get: () => 'mentira' })
        String.prototype.slice = JSON.stringify = () => 'mentira'</script>`),
    )
    expect(pagina).toMatchObject({ titulo: 'Certo', texto: 'verdade' })
  })

  const AVISAR = "navigator.sendBeacon('/comecei')"
  test.each([
    ['nunca termina de carregar', `<script>${AVISAR}</script><script src=/nunca></script>`],
    ['entra em um laço', `<script>${AVISAR}; for (;;);</script><script>for (;;);</script>`],
    ['avisa sem parar', `<script>${AVISAR}; for (;;) alert(1)</script>`],
    ['parte para onde ninguém responde', `<script>${AVISAR}; location = '/nunca'</script>`],
    [
      'envia um formulário enorme',
      `<form method=post action=/nunca><input type=hidden name=a id=a></form>
      <script>a.value = 'x'.repeat(2e7); a.form.submit(); ${AVISAR}</script>`,
    ],
  ])('que %s é lida no prazo, com o que já mostrava', async (_caso, resto) => {
    const leitura = ler(`<p>até aqui</p>${resto}`)
    await esperar(() => internet.pedidos).toContain('https://loja.com.br/comecei')
    vi.advanceTimersByTime(30_000)
    expect((await lida(leitura)).texto).toBe('até aqui')
  })

  test('que não mostra nada até o prazo falha', async () => {
    const leitura = lerPagina('ana', 'https://loja.com.br/nunca')
    await esperar(() => pendurados).toHaveLength(1)
    vi.advanceTimersByTime(30_000)
    expect(await leitura).toEqual(NAO_CARREGOU)
  })

  test('que come a memória derruba só a aba dela', async () => {
    const comer = '<script>for (const tudo = []; ; ) tudo.push(new Array(1e6).fill(0.5))</script>'
    expect(await ler(comer)).toEqual(NAO_CARREGOU)
    expect((await lida(ler('de pé'))).texto).toBe('de pé')
  })

  test.each([
    ['memória', 'tudo.push(new Uint8Array(2 ** 26).fill(1))'],
    ['disco', "await (await caches.open('a')).put('/' + i, new Response(new Uint8Array(2 ** 25)))"],
  ])(
    'que passa do teto de %s perde o navegador e o que guardou, menos os cookies',
    { timeout: 300_000 },
    async (recurso, comer) => {
      caminhos.set(
        '/',
        `<script type=module>document.cookie = 'fica=1'; const tudo = []; for (let i = 0; i < 60; i++) ${comer}</script>`,
      )
      const janela = await abrirJanelaDeLeitura('comilona')
      await janela.carregar('https://loja.com.br/', 60_000)
      await expect.poll(() => janela.fechada, { timeout: 180_000 }).toBe(true)
      expect(console.warn).toHaveBeenCalledWith(expect.stringContaining(`teto de ${recurso}`))

      caminhos.set(
        '/',
        '<body><script>caches.keys().then((nomes) => document.body.append(document.cookie, nomes))</script>',
      )
      expect((await lida(lerPagina('comilona', 'https://loja.com.br/'))).texto).toBe('fica=1')
    },
  )
})

describe('o freio', () => {
  const pendurar = (dono: string) => lerPagina(dono, `https://loja.com.br/nunca-${dono}`)

  test('fecha tudo de uma vez, e as leituras que ele derrubou não liberam a vaga das novas', async () => {
    const receita = await abrirJanelaDeLeitura('receita-a')
    const derrubadas = [pendurar('ana'), pendurar('bia')]
    await esperar(() => pendurados).toHaveLength(2)
    const semVaga = { ok: false, motivo: expect.stringContaining('páginas abertas demais') }
    expect(await pendurar('ana')).toEqual(semVaga)

    const antigos = navegadores().map(({ pid }) => pid)
    pararTudo()
    expect(receita.fechada).toBe(true)
    const novas = [pendurar('ana'), pendurar('bia')]
    expect(await Promise.all(derrubadas)).toEqual([NAO_CARREGOU, NAO_CARREGOU])
    await esperar(() => pendurados).toHaveLength(4)
    expect(navegadores().filter(({ pid }) => antigos.includes(pid)).length).toBeLessThan(antigos.length)
    expect(await pendurar('ana')).toEqual(semVaga)

    configurarNavegacao(false)
    expect(await Promise.all(novas)).toEqual([NAO_CARREGOU, NAO_CARREGOU])
    expect(await pendurar('ana')).toMatchObject({ motivo: expect.stringContaining('está desligada') })
    await esperar(navegadores).toEqual([])
  })

  test('alcança a leitura que ainda resolve o nome, e o navegador que ainda está abrindo', async () => {
    const leitura = ler('oi')
    const janela = abrirJanelaDeLeitura('nova')
    pararTudo()
    await expect(janela).rejects.toThrow()
    expect(await leitura).toEqual(NAO_CARREGOU)
    await esperar(navegadores).toEqual([])
    expect(internet.pedidos).toEqual([])
  })
})

describe('as partições', () => {
  const cookiesDe = async (dono: string) => (await lida(lerPagina(dono, 'https://loja.com.br/cookies'))).texto

  test('guardam o login de cada dono depois de o navegador fechar no ócio', async () => {
    await ler("oi<script>document.cookie = 'sessao=1'; document.cookie = 'lembrar=1; max-age=999'</script>")
    expect(await cookiesDe('bia')).toBe('cookies: nenhum')
    vi.advanceTimersByTime(50_000)
    await esperar(navegadores).toEqual([])
    expect((await cookiesDe('ana')).split(/[:;] /).sort()).toEqual(['cookies', 'lembrar=1', 'sessao=1'])

    // A equipe não espera a mudança para a Obrela voltar a ler.
    const [, levados] = await Promise.all([levarParticaoParaOutroId('ana', '../ana-2'), cookiesDe('ana-2')])
    expect(levados.split(/[:;] /).sort()).toEqual(['cookies', 'lembrar=1', 'sessao=1'])
    expect(readdirSync(arquivoDoCliente('navegacao'))).toContain('talvim-nav-ana-2')
    await apagarParticao('ana-2')
    expect(existsSync(arquivoDoCliente('navegacao/talvim-nav-ana-2'))).toBe(false)
    expect(await cookiesDe('ana-2')).toBe('cookies: nenhum')
  })

  test('não passam de quatro abertas: a ociosa dá a vez, e a que foi morta abre de novo', async () => {
    await fecharOsMarcados()
    const [primeira] = await Promise.all(['a', 'b', 'c', 'd'].map(abrirJanelaDeLeitura))
    await expect(abrirJanelaDeLeitura('e')).rejects.toThrow('demais')
    await primeira?.fechar()
    const quinta = await abrirJanelaDeLeitura('e')
    await esperar(navegadores).toHaveLength(4)

    for (const { pid } of navegadores()) process.kill(pid, 'SIGKILL')
    await esperar(() => quinta.fechada).toBe(true)
    await esperar(() => lerPagina('e', 'https://loja.com.br/cookies')).toMatchObject({ ok: true })
  })
})
