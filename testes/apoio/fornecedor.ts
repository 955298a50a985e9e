import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'
import { chromium, type Page } from 'playwright-core'
import { vi } from 'vitest'
import type { Internet } from './internet'
import { arquivosDe } from './rastros'

/** O site de um fornecedor: uma entrada com senha e, atrás dela, o painel de preços. */
type Fornecedor = {
  dominio: string
  endereco: string
  usuario: string
  senha: string
  /** O que o painel mostra para o açaí. */
  preco: string
  /** Depois da reforma, o preço não está mais onde estava. */
  reformado: boolean
  /** Para onde ele manda todo mundo, depois de invadido. */
  desvio?: string
  /** Quantas vezes alguém entrou com a senha certa. */
  entradas: number
  /** Os cookies de quem está dentro. */
  sessoes: Set<string | undefined>
}

const DOMINIO = 'fornecedor.com.br'

const ENTRADA = `<title>Fornecedor</title><h1>Entrar</h1>
  <form method="post" action="/entrar">
    <input name="usuario" placeholder="Usuário"> <input id="chave" name="chave" type="password" placeholder="Senha">
    <div><button>Entrar</button></div>
  </form>`

const painel = ({ preco, reformado }: Fornecedor) => `<title>Painel</title><h1>Preços de hoje</h1>
  ${reformado ? `<section><strong class="valor">${preco}</strong></section>` : `<p>Açaí: <span id="preco">${preco}</span></p>`}`

export function abrirFornecedor(internet: Internet): Fornecedor {
  const sessoes: Fornecedor['sessoes'] = new Set()
  const fornecedor: Fornecedor = {
    dominio: DOMINIO,
    endereco: `https://${DOMINIO}/`,
    usuario: 'rosa',
    senha: 'jabuticaba-7391',
    preco: 'R$ 18,90',
    reformado: false,
    entradas: 0,
    sessoes,
  }
  const acertou = async (pedido: IncomingMessage) => {
    const campos = new URLSearchParams(await text(pedido))
    return campos.get('usuario') === fornecedor.usuario && campos.get('chave') === fornecedor.senha
  }
  internet.site(DOMINIO, async (pedido, resposta) => {
    if (fornecedor.desvio) return resposta.writeHead(302, { location: fornecedor.desvio }).end()
    // Como quase todo site, ele não pede a senha a quem já entrou.
    if (sessoes.has(pedido.headers.cookie)) return resposta.end(painel(fornecedor))
    if (pedido.url !== '/entrar' || !(await acertou(pedido))) return resposta.end(ENTRADA)
    const cookie = `sessao=${randomUUID()}`
    sessoes.add(cookie)
    fornecedor.entradas++
    return resposta.writeHead(303, { location: '/painel', 'set-cookie': cookie }).end()
  })
  return fornecedor
}

/** Com cliques e teclas, até o painel aparecer. */
export async function entrarNoFornecedor(janela: Page, { usuario, senha }: Fornecedor): Promise<void> {
  for (const [campo, valor] of [
    ['Usuário', usuario],
    ['Senha', senha],
  ] as const) {
    await janela.getByPlaceholder(campo).click()
    await janela.keyboard.type(valor)
  }
  await janela.getByRole('button', { name: 'Entrar' }).click()
  await janela.getByText('Preços de hoje').waitFor()
}

/**
 * A janela que o gestor vê, como a da gravação, já com um site dentro. A pasta é a dos temporários do aplicativo, que
 * precisa ter recebido `--janelas-para-testes`.
 */
export function janelaAVista(temporarios: string): Promise<Page> {
  const achar = async () => {
    const arquivo = arquivosDe(temporarios).find((nome) => nome.endsWith('DevToolsActivePort'))
    const [porta, caminho] = readFileSync(arquivo ?? '', 'utf8').split('\n')
    const navegador = await chromium.connectOverCDP(`ws://127.0.0.1:${porta}${caminho}`, { noDefaults: true })
    const janela = navegador.contexts()[0]?.pages()[0]
    if (janela?.url().startsWith('http')) return janela
    await navegador.close()
    throw new Error('A janela ainda não mostra uma página.')
  }
  return vi.waitFor(achar, { timeout: 30_000, interval: 100 })
}

/** Em um botão da barra que o Talvim põe por cima do site, fora do alcance da página e do playwright. */
export async function apertarNaBarra(janela: Page, rotulo: string): Promise<void> {
  const fio = await janela.context().newCDPSession(janela)
  await fio.send('DOM.enable')
  const achar = async () => {
    const { nodes } = await fio.send('DOM.getFlattenedDocument', { depth: -1, pierce: true })
    const texto = nodes.find(({ nodeValue }) => nodeValue === rotulo)
    const { model } = await fio.send('DOM.getBoxModel', { nodeId: texto?.parentId ?? 0 })
    return model.content as [number, number]
  }
  const [x, y] = await vi.waitFor(achar, { timeout: 10_000, interval: 100 })
  await janela.mouse.click(x + 2, y + 2)
  await fio.detach()
}
