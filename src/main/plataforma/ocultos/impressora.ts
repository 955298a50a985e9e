import { isUtf8 } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Browser, BrowserContext, Page, Route } from 'playwright-core'
import { ignorar, mensagemDoErro } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { lancarSemPerfil } from '#main/plataforma/lancamento'
import { avaliarAParte, fioDe } from '#main/plataforma/navegador'
import { type Aberto, type Lancamento, ProcessoOculto } from './processo-oculto'
import { anotarPerfilTemporario } from './sobras'

/** Uma página a desenhar, sem scripts e sem rede. */
type Folha = {
  html: Buffer
  /** Um endereço `file:`. Só serve para a página achar os vizinhos: o conteúdo é sempre o de `html`. */
  endereco: string
  largura: number
  altura: number
  prazoDaCarga: number
  /** Perguntado de tudo o que ela pedir, menos do que já traz em `data:`. */
  podeCarregar(endereco: string): Promise<boolean>
}

type Impressora = Aberto & { processo: Browser }

/** A página passa inteira pela memória do aplicativo. */
const TETO_DA_FOLHA_MB = 64
export const TETO_DA_FOLHA = TETO_DA_FOLHA_MB * 1024 * 1024

const PRAZO_DO_DESENHO = 15_000
const ESPERA_ANTES_DA_FOTO = 250
const MARGEM = '0.4in'
const MARCA_DO_UTF8 = Buffer.from('\uFEFF')

/** O portão não vê toda conexão; com isto, nem um endereço em números leva a algum lugar. */
const SEM_REDE = ['--no-proxy-server', '--host-resolver-rules=MAP * ~NOTFOUND']

/**
 * Desligar os scripts não basta: eles ainda rodam em um `<iframe sandbox>`, e um `<meta refresh>` para
 * "mailto:" abre o programa de e-mail do gestor. A caixa de areia vale para todos os quadros.
 */
const CAIXA_DE_AREIA = { name: 'Content-Security-Policy', value: 'sandbox allow-same-origin' }

/** O `@page` da própria página venceria o papel pedido. */
const FIXAR_O_PAPEL = `{
  const papel = new CSSStyleSheet()
  papel.replaceSync('@page { size: A4 !important; margin: ${MARGEM} !important }')
  document.adoptedStyleSheets = [papel]
}`

/** Sem esta marca o navegador não diz em que perfil o playwright o abriu. */
const DIZER_OS_ARGUMENTOS = '--enable-automation'
const DO_PERFIL = '--user-data-dir='

const navegador = new ProcessoOculto({ abrir: abrirSemRede })

/** Um PNG do tamanho exato da folha; `null` quando ela não abriu. */
export const fotografar = (folha: Folha): Promise<Buffer | null> =>
  comAFolhaAberta(folha, async (pagina) => {
    await pagina.waitForTimeout(ESPERA_ANTES_DA_FOTO)
    return pagina.screenshot({ type: 'png', timeout: 0 })
  })

/** Um PDF em A4, com os fundos; `null` quando a folha não abriu. */
export const imprimir = (folha: Folha): Promise<Buffer | null> =>
  comAFolhaAberta(folha, async (pagina) => {
    await avaliarAParte(pagina, FIXAR_O_PAPEL)
    const margin = { top: MARGEM, right: MARGEM, bottom: MARGEM, left: MARGEM }
    return pagina.pdf({ format: 'A4', printBackground: true, margin })
  })

async function comAFolhaAberta(folha: Folha, desenhar: (pagina: Page) => Promise<Buffer>) {
  if (folha.html.length > TETO_DA_FOLHA) throw new Error(`a página passa de ${TETO_DA_FOLHA_MB} MB.`)
  const { contexto: impressora, devolver } = await navegador.emprestar()
  let contexto: BrowserContext | undefined
  const trabalhar = async () => {
    contexto = await impressora.processo.newContext({
      viewport: { width: folha.largura, height: folha.altura },
      deviceScaleFactor: 1,
      javaScriptEnabled: false,
      acceptDownloads: false,
    })
    const pagina = await contexto.newPage()
    return { desenho: (await carregar(pagina, folha, impressora.perfil)) ? await desenhar(pagina) : null }
  }
  try {
    const feito = await dentroDoPrazo(trabalhar(), folha.prazoDaCarga + PRAZO_DO_DESENHO)
    if (!feito) throw new Error('a página é pesada demais e não ficou pronta a tempo.')
    return feito.desenho
  } catch (erro) {
    if (navegador.estado === 'fechado') throw new Error('o navegador foi fechado no meio do trabalho.')
    // Depois da primeira linha vem o diário do navegador, que não é para um modelo ler.
    throw new Error(mensagemDoErro(erro).split('\n')[0], { cause: erro })
  } finally {
    void contexto?.close().catch(ignorar)
    devolver()
  }
}

async function abrirSemRede({ programa, argumentos, rastro }: Lancamento): Promise<Impressora> {
  const processo = await lancarSemPerfil(programa, [...argumentos, ...SEM_REDE, DIZER_OS_ARGUMENTOS])
  const saiu = new Promise((avisar) => processo.once('disconnected', avisar))
  const fio = await processo.newBrowserCDPSession()
  const linha = await fio.send('Browser.getBrowserCommandLine')
  const perfil = linha.arguments.find((argumento) => argumento.startsWith(DO_PERFIL))?.slice(DO_PERFIL.length)
  if (!perfil) throw new Error('Ele não disse onde está o perfil.')
  await anotarPerfilTemporario(rastro, perfil)
  return { processo, navegador: fio, perfil, saiu, fechar: () => processo.close() }
}

/** Por um arquivo: mandados em uma mensagem, 10 MB de fotos parariam o aplicativo por um terço de segundo. */
async function carregar(pagina: Page, folha: Folha, perfil: string): Promise<boolean> {
  // Dentro do perfil, some com ele mesmo que o aplicativo caia no meio do trabalho.
  const rascunho = join(perfil, `${randomUUID()}.html`)
  const atender = async (rota: Route) => {
    const pedido = rota.request()
    // Na caixa de areia a página não navega: só a nossa carga chega aqui.
    if (pedido.isNavigationRequest() && !pedido.frame().parentFrame())
      return rota.continue({ url: pathToFileURL(rascunho).href })
    const pode = await folha.podeCarregar(pedido.url()).catch(() => false)
    // Com outro motivo, o quadro barrado sairia impresso com a página de erro do navegador.
    return pode ? rota.continue() : rota.abort('aborted')
  }
  try {
    await writeFile(rascunho, comAMarcaDoUtf8(folha.html), { mode: 0o600 })
    await Promise.all([
      porNaCaixaDeAreia(pagina),
      pagina.route(
        () => true,
        (rota) => atender(rota).catch(ignorar),
      ),
    ])
    return await pagina.goto(folha.endereco, { timeout: folha.prazoDaCarga }).then(
      () => true,
      (erro: unknown) => (navegador.estado === 'fechado' ? Promise.reject(erro) : false),
    )
  } finally {
    await rm(rascunho, { force: true }).catch(ignorar)
  }
}

/** Sem ela, a página em que o primeiro acento demora a aparecer sai com "PromoÃ§Ã£o". */
function comAMarcaDoUtf8(html: Buffer): Buffer[] {
  const jaTem = html.subarray(0, MARCA_DO_UTF8.length).equals(MARCA_DO_UTF8)
  return isUtf8(html) && !jaTem ? [MARCA_DO_UTF8, html] : [html]
}

async function porNaCaixaDeAreia(pagina: Page): Promise<void> {
  const fio = await fioDe(pagina)
  fio.on('Fetch.requestPaused', ({ requestId, responseHeaders = [], responseErrorReason }) => {
    const resposta = responseErrorReason
      ? fio.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : fio.send('Fetch.continueResponse', {
          requestId,
          responseCode: 200,
          responseHeaders: [...responseHeaders, CAIXA_DE_AREIA],
        })
    resposta.catch(ignorar)
  })
  await fio.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] })
}
