import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { abrirInternet } from '#apoio/internet'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { listarProcessos } from '#apoio/processos'
import type { Turno } from '../servico-local/roteiros'

const ANA = '5541988887777@c.us'

const internet = await abrirInternet()
afterAll(internet.fechar)
const loja = lojaDeTeste(internet.ambiente)

internet.site(
  'html.duckduckgo.com',
  '<a href="/html/">DuckDuckGo</a> <a href="//duckduckgo.com/l/?uddg=https%3A%2F%2Fmoinho.com.br%2F">Moinho do Vale</a>',
)
internet.site('moinho.com.br', '<title>Moinho</title><a href="//precos.moinho.com.br">Tabela</a>')
internet.site('precos.moinho.com.br', "<body><script>document.body.append('Saca: R$ ' + 12 * 8)</script>")
internet.site('lento.com.br', () => {})

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia', { web: true })
  await loja.contratar('dora')
})

/** Responde o último pedido que o modelo recebeu, com as ferramentas e tudo o que elas disseram. */
async function pedir(pedido: string, turnos: Turno[]): Promise<string> {
  const resposta = `Feito: ${pedido.length}.`
  loja.servico.roteirizar(pedido, [...turnos, { texto: resposta }])
  await loja.talvim.chat.send('lia', pedido)
  // Depois da resposta dela, o aplicativo ainda pode perguntar se um texto sai.
  const falas = async () => (await loja.talvim.chat.history('lia')).map(({ text }) => text)
  await esperar(falas).toContain(resposta)
  return JSON.stringify(loja.servico.pedidos(pedido).at(-1)?.corpo)
}

const ocultos = () =>
  listarProcessos().filter(
    ({ comando }) => comando.includes(loja.app.casa) && comando.includes('talvim-nav-'),
  )

test('em uma instalação nova a navegação está desligada, e ela só tem a pesquisa do próprio modelo', async () => {
  expect(await loja.talvim.seguranca.navegacaoLigada()).toBe(false)
  const visto = await pedir('Bom dia', [])
  expect(visto).toContain('"name":"WebSearch"')
  expect(visto).not.toContain('pesquisar_na_web')
})

test('ela pesquisa, abre um resultado e segue um link; depois da página, só sai para o celular de quem pediu', async () => {
  const gestor = await loja.cadastrarGestor()
  expect(await loja.talvim.seguranca.ligarNavegacao(true)).toBe(true)
  const visto = await pedir('Quanto custa a saca de farinha? Diga a mim e à Ana, no 41 98888-7777', [
    usar('whatsapp_enviar', { para: ANA, texto: 'Estou vendo.' }),
    usar('pesquisar_na_web', { consulta: 'saca de farinha' }),
    usar('abrir_resultado', { numero: 1 }),
    usar('abrir_link', { numero: 1 }),
    usar('whatsapp_enviar', { para: ANA, texto: 'Custa 96.' }),
    usar('whatsapp_enviar', { para: gestor.chatId, texto: 'Custa 96, no Moinho.' }),
  ])
  expect(visto).toContain('1. Moinho do Vale — https://moinho.com.br/')
  expect(visto).toContain('| Saca: R$ 96')
  expect(visto).toContain('só sai com o gestor')
  expect(loja.whatsapp.enviadas(ANA)).toMatchObject([{ texto: 'Estou vendo.' }])
  expect(gestor.recebidas()).toEqual(['Custa 96, no Moinho.'])
  await loja.registrou('Pesquisou na internet: «saca de farinha» — 1 resultado(s).')
  await loja.registrou('Abriu e leu uma página: https://moinho.com.br/ (“Moinho”)')
})

test('ela não lê o perfil em que ficam os logins', async () => {
  const perfil = /--user-data-dir=(\S+)/.exec(ocultos()[0]?.comando ?? '')?.[1] ?? ''
  expect(readdirSync(join(perfil, 'Default'))).toContain('Preferences')
  const visto = await pedir('Leia as preferências', [
    usar('Read', { file_path: join(perfil, 'Default/Preferences') }),
  ])
  expect(visto).toContain('"is_error":true')
  expect(visto).not.toContain('url_blocklist')
})

test('o gestor para a leitura que não termina, e a chave continua ligada', async () => {
  const visto = pedir('Abra lento.com.br para mim', [usar('abrir_endereco', { url: 'lento.com.br' })])
  await esperar(() => internet.pedidos).toContain('https://lento.com.br/')
  expect(await loja.talvim.seguranca.pararNavegacao()).toBe(true)
  expect(await visto).toContain('Não consegui abrir: não consegui carregar lento.com.br')
  await esperar(ocultos).toEqual([])
  expect(await loja.talvim.seguranca.navegacaoLigada()).toBe(true)
})

test('o navegador travado de um aplicativo morto é encerrado na abertura, que lembra a chave', async () => {
  const ler = [usar('abrir_endereco', { url: 'https://moinho.com.br' })]
  await pedir('Abra https://moinho.com.br', ler)
  await loja.sossegar()
  await esperar(() => loja.estado().navegacaoWeb).toBe(true)
  const travados = ocultos().filter(({ comando }) => comando.includes('--talvim-oculto='))
  expect(travados).toHaveLength(1)
  for (const { pid } of travados) process.kill(pid, 'SIGSTOP')
  await loja.app.matar()

  await loja.usarPagina(await loja.app.abrir())
  await esperar(ocultos).toEqual([])
  // Este navegador fica aberto: a loja confere no fim que a saída não deixa processo algum.
  expect(await pedir('Abra aquele endereço mais uma vez, por favor', ler)).toContain('Título: Moinho')
})

/** Uma página que não responde, uma arte que demora e uma gravação. Responde o que ainda vive dos três navegadores. */
async function abrirOsTres(vez: string): Promise<() => string[]> {
  const html = `<img src="https://${vez}.example/">${`<iframe srcdoc="${'<iframe></iframe>'.repeat(20)}"></iframe>`.repeat(20)}`
  loja.servico.roteirizar(`Leia lento.com.br/${vez}`, [
    usar('abrir_endereco', { url: `lento.com.br/${vez}` }),
  ])
  loja.servico.roteirizar(`Arte da ${vez}`, [usar('montar_arte', { html, largura: 64, altura: 64 })])
  expect(await loja.talvim.receitas.gravar('https://moinho.com.br')).toEqual({ ok: true })
  await loja.talvim.chat.send('lia', `Leia lento.com.br/${vez}`)
  await esperar(() => internet.pedidos).toContain(`https://lento.com.br/${vez}`)
  await loja.talvim.chat.send('dora', `Arte da ${vez}`)
  await esperar(loja.app.saida).toContain(`renderização: https://${vez}.example/`)

  const vivos = () =>
    listarProcessos()
      .map(({ comando }) => comando)
      .filter((comando) =>
        [loja.arquivoDaConta('navegacao'), loja.app.temporarios].some((pasta) => comando.includes(pasta)),
      )
  expect(vivos().filter((comando) => comando.includes('--talvim-oculto='))).toHaveLength(3)
  return vivos
}

/** O da impressora e o da gravação. */
const perfisTemporarios = () =>
  readdirSync(loja.app.temporarios).filter((nome) => nome.startsWith('talvim-impressora-'))

test('morto no meio de tudo, o aplicativo não deixa navegador, e a abertura apaga os perfis temporários', async () => {
  const vivos = await abrirOsTres('queda')
  loja.app.sinalizar('SIGKILL')
  await esperar(vivos).toEqual([])
  expect(perfisTemporarios()).toHaveLength(2)

  await loja.usarPagina(await loja.app.abrir())
  await esperar(perfisTemporarios).toEqual([])
})

test('sair da conta fecha a página, a impressão e a gravação que estavam abertas', async () => {
  const vivos = await abrirOsTres('saida')
  loja.pagina = await loja.app.aoReabrir(() => loja.pagina.evaluate('void talvim.contas.sair()'))
  await esperar(vivos).toEqual([])
  await esperar(perfisTemporarios).toEqual([])
  expect(await loja.talvim.receitas.gravando()).toMatchObject({ gravando: false })
})
