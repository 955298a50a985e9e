import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import type { Page, Route } from 'playwright-core'
import { dentroDoPrazo } from '#main/base/prazo'
import { janelasFechadas } from '#main/plataforma/ciclo/ciclo'
import type { Eventos } from '#shared/canais'
import { type Abertura, chamarAParte, fioDe, tomarPrimeiraPagina } from './navegador'
import { lerDaPagina } from './pagina-do-disco'
import { FUNDO } from './perfil-do-navegador'
import { ligarPonte } from './ponte-da-janela'

type OpcoesDaJanela = Abertura & {
  /** A página construída e o script da ponte, quando não são os que vêm com o aplicativo. */
  pasta?: string
  ponte?: string
}

export type Janela = {
  focar(): void
  restaurar(): void
  fechar(): void
  destruida(): boolean
  /** Chama uma vez, quando a página desenhou o seu primeiro conteúdo. */
  aoFicarPronta(fn: () => void): void
  /** A página quebrou e o gestor mandou recarregar: esta janela já não aceita comandos, e ficaria em branco. */
  aoRecarregarQuebrada(fn: () => void): void
  /** Os avisos chegam na ordem dos envios. Os da abertura esperam os scripts da página; fora isso, sem quem ouça, perdem-se. */
  enviar<Evento extends keyof Eventos>(evento: Evento, carga?: Eventos[Evento]): void
  /** Espera, com prazo, a página mandar o que ainda não guardou. Nunca falha. */
  recolherPendencias(): Promise<void>
}

/** O endereço é fixo para que a memória local da página dure; ninguém escuta nele. */
const ORIGEM = 'https://app.talvim.example'

/** Uma página travada não pode impedir a saída. */
const PRAZO_DAS_PENDENCIAS = 3_000

const PASTA_DA_PAGINA = fileURLToPath(new URL('../renderer', import.meta.url))
const SCRIPT_DA_PONTE = fileURLToPath(new URL('../preload.js', import.meta.url))

let principal: Page | undefined

/** A página por onde as perguntas e os avisos aparecem; vazia antes de haver janela e depois que ela fecha. */
export function paginaPrincipal(): Page | undefined {
  return principal
}

export async function abrirJanela(opcoes: OpcoesDaJanela): Promise<Janela> {
  const { endereco, pasta = PASTA_DA_PAGINA, ponte: script = SCRIPT_DA_PONTE } = opcoes
  const origem = endereco ? new URL(endereco).origin : ORIGEM
  const [textoDaPonte, pagina] = await Promise.all([readFile(script, 'utf8'), tomarPrimeiraPagina(opcoes)])
  if (!pagina) throw new Error('A janela principal já foi aberta.')
  principal = pagina

  pagina.on('close', () => {
    principal = undefined
    janelasFechadas()
  })
  // Com quem escute, o alerta da página fica na tela até a pessoa responder.
  pagina.on('dialog', () => {})

  const fio = await fioDe(pagina)
  const [ponte] = await Promise.all([
    ligarPonte(fio, origem, textoDaPonte),
    pagina.route('**/*', (rota) => responderRota(rota, origem, endereco ? undefined : pasta)),
    pagina
      .context()
      .grantPermissions(['notifications', 'clipboard-read', 'clipboard-write'], { origin: origem }),
    fio.send('Emulation.setDefaultBackgroundColorOverride', { color: FUNDO }),
  ])
  const irParaCasa = async () => {
    await pagina.goto(endereco ?? `${ORIGEM}/`, { waitUntil: 'commit' })
    // Sem página anterior, o "voltar" do navegador não tira ninguém do aplicativo.
    await fio.send('Page.resetNavigationHistory')
  }
  const carregada = irParaCasa().catch(() => {})
  pagina.on('framenavigated', (quadro) => {
    if (quadro === pagina.mainFrame() && new URL(quadro.url()).origin !== origem)
      void irParaCasa().catch(() => {})
  })

  let represados: (() => void)[] | undefined = []
  void carregada
    .then(() => pagina.waitForLoadState('domcontentloaded'))
    .catch(() => {})
    .then(() => {
      for (const entregar of represados ?? []) entregar()
      represados = undefined
    })

  // Um pedido à janela espera o anterior: focar antes de restaurar não traria nada para a frente.
  let ultimo: Promise<unknown> = Promise.resolve()
  const emOrdem = (passo: () => Promise<unknown>) => {
    ultimo = ultimo.then(passo).catch(() => {})
  }
  return {
    focar: () => emOrdem(() => fio.send('Page.bringToFront')),
    restaurar: () => emOrdem(() => restaurar(pagina)),
    fechar: () => emOrdem(() => pagina.close()),
    destruida: () => pagina.isClosed(),
    aoFicarPronta: (fn) =>
      void carregada.then(() => chamarAParte(pagina, 'esperarPrimeiroDesenho')).then(fn, () => {}),
    aoRecarregarQuebrada: (fn) => void fio.once('Inspector.targetReloadedAfterCrash', fn),
    enviar: (evento, carga) => {
      if (represados) represados.push(() => void ponte.enviar(evento, carga))
      else if (!pagina.isClosed()) void ponte.enviar(evento, carga)
    },
    recolherPendencias: async () => {
      if (!pagina.isClosed()) await dentroDoPrazo(ponte.enviar('talvim:antesDeFechar'), PRAZO_DAS_PENDENCIAS)
    },
  }
}

/** Sem pasta, a página vem de quem a serve em desenvolvimento. */
async function responderRota(rota: Route, origem: string, pasta: string | undefined): Promise<void> {
  const pedido = rota.request()
  const daqui = new URL(pedido.url()).origin === origem
  if (daqui && pasta) return rota.fulfill(await lerDaPagina(pasta, pedido.url()))
  if (daqui) return rota.continue()
  // A resposta sem conteúdo deixa a página onde está; um erro a trocaria pela do navegador.
  if (pedido.isNavigationRequest()) return rota.fulfill({ status: 204 })
  return rota.abort()
}

async function restaurar(pagina: Page): Promise<void> {
  const fio = await fioDe(pagina)
  const { windowId, bounds } = await fio.send('Browser.getWindowForTarget')
  if (bounds.windowState !== 'minimized') return
  await fio.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
}
