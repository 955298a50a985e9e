import { isUtf8 } from 'node:buffer'
import { randomUUID } from 'node:crypto'
import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { ignorar } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import type { Fio, Sessao } from './leitura/fio'
import { abrirComFio, type NavegadorComFio } from './leitura/navegador-com-fio'
import { avaliarNoFio } from './mundo-a-parte'
import { type Lancamento, ProcessoOculto } from './ocultos/processo-oculto'
import { criarPerfilTemporario } from './ocultos/sobras'
import { chamada, chamadaQueFica } from './scripts-das-paginas'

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

/** O começo do primeiro texto que ninguém leria: algo o corta ou cobre, e por isso nada foi desenhado. */
type ComTextoPerdido = { perdido: string }

/** `escala` é menor que 1 quando a página era mais larga que o papel. */
type Impresso = { pdf: Buffer; escala: number } | ComTextoPerdido

/** A aba em que uma folha é aberta; `id` é também o do quadro principal. */
type Aba = { id: string; fio: Fio; sessao: Sessao }

/** A página passa inteira pela memória do aplicativo. */
const TETO_DA_FOLHA_MB = 64
export const TETO_DA_FOLHA = TETO_DA_FOLHA_MB * 1024 * 1024

const PRAZO_DO_DESENHO = 15_000
const ESPERA_ANTES_DA_FOTO = 250
const LADO_DA_CONFERENCIA = 1920
/** Em polegadas. */
const A4 = { paperWidth: 8.27, paperHeight: 11.7 }
const MARGEM = 0.4
const PIXELS_POR_POLEGADA = 96
/** Em pontos por polegada: o que uma foto tem além das nítidas não se vê no papel. */
const NITIDAS = 200
const LEVES = 100
/** O navegador não imprime em uma menor. */
const MENOR_ESCALA = 0.1
const MARCA_DO_UTF8 = Buffer.from('\uFEFF')

const PARA_DESENHAR = [
  // Sem a página com que um perfil sempre abre, fica pronto antes.
  '--no-startup-window',
  '--hide-scrollbars',
  '--force-color-profile=srgb',
  // Senão não se leem os pontos de uma foto para reduzi-la. Quem decide o que carrega é `podeCarregar`.
  '--allow-file-access-from-files',
]
/** Um PNG chega inteiro em uma mensagem. */
const TETO_DO_DESENHO = 128 * 2 ** 20

/** Senão o tema escuro, o alto contraste ou a falta de animações do Windows do gestor mudariam a peça. */
const COMO_EM_QUALQUER_COMPUTADOR = {
  features: [
    { name: 'prefers-color-scheme', value: 'light' },
    { name: 'forced-colors', value: 'none' },
    { name: 'prefers-contrast', value: 'no-preference' },
    { name: 'prefers-reduced-motion', value: 'no-preference' },
  ],
}

/**
 * Desligar os scripts não basta: eles ainda rodam em um `<iframe sandbox>`, e um `<meta refresh>` para
 * "mailto:" abre o programa de e-mail do gestor. A caixa de areia vale para todos os quadros.
 */
const CAIXA_DE_AREIA = { name: 'Content-Security-Policy', value: 'sandbox allow-same-origin' }

const navegador = new ProcessoOculto({ abrir: abrirSemRede })

/** Um PNG do tamanho exato da folha; `null` quando ela não abriu. */
export const fotografar = (folha: Folha): Promise<{ png: Buffer } | ComTextoPerdido | null> =>
  comAFolhaAberta(folha, async ({ sessao }) => {
    const [perdido] = await Promise.all([acharTextoPerdido(sessao, false), esperar(ESPERA_ANTES_DA_FOTO)])
    if (perdido) return { perdido }
    const { data } = await sessao.send('Page.captureScreenshot', { format: 'png' })
    return { png: Buffer.from(data, 'base64') }
  })

/**
 * Um PDF no papel que a página pediu, ou em A4, com os fundos; `null` quando a folha não abriu. O que passa do
 * teto é impresso de novo, com as fotos mais leves.
 */
export const imprimir = (folha: Folha, tetoDasNitidas: number): Promise<Impresso | null> =>
  comAFolhaAberta(folha, async ({ sessao }) => {
    const escala = await encaixarNoPapel(sessao)
    const perdido = await acharTextoPerdido(sessao, true)
    if (perdido) return { perdido }
    const comFotosDe = async (pontosPorPolegada: number) => {
      const densidade = (pontosPorPolegada / PIXELS_POR_POLEGADA) * escala
      await avaliarNoFio(sessao, await chamada('papel', 'reduzirFotos', densidade))
      return imprimirAgora(sessao, escala)
    }
    const pdf = await comFotosDe(NITIDAS)
    return { pdf: pdf.length > tetoDasNitidas ? await comFotosDe(LEVES) : pdf, escala }
  })

async function acharTextoPerdido(sessao: Sessao, noPapel: boolean): Promise<string> {
  for (let foto = ''; ; foto = await fotografarTela(sessao)) {
    const perdido = await avaliarNoFio(sessao, await chamadaQueFica('papel', 'textoPerdido', noPapel, foto))
    if (perdido !== null) return String(perdido)
  }
}

/** A de um cartaz sai menor: para conferir as letras basta, e desenhá-lo inteiro três vezes levaria muito tempo. */
async function fotografarTela(sessao: Sessao): Promise<string> {
  const { cssVisualViewport: tela } = await sessao.send('Page.getLayoutMetrics')
  const [width, height] = [tela.clientWidth, tela.clientHeight]
  const clip = {
    x: tela.pageX,
    y: tela.pageY,
    width,
    height,
    scale: Math.min(1, LADO_DA_CONFERENCIA / Math.max(width, height)),
  }
  return (await sessao.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true, clip })).data
}

/** Deixa a página como sairá, e responde a escala em que ela cabe na largura do papel. */
async function encaixarNoPapel(sessao: Sessao): Promise<number> {
  const fazer = async (expressao: Promise<string>) => avaliarNoFio(sessao, await expressao)
  const margem = `${MARGEM}in`
  await fazer(chamada('papel', 'vestir', margem, true))
  const { largura, altura } = areaDoPapel(await imprimirAgora(sessao))
  await fazer(chamada('papel', 'vestir', margem, false))

  const dispor = (escala: number) =>
    sessao.send('Emulation.setDeviceMetricsOverride', {
      width: Math.floor(largura / escala),
      height: Math.floor(altura / escala),
      deviceScaleFactor: 1,
      mobile: false,
    })
  await sessao.send('Emulation.setEmulatedMedia', { ...COMO_EM_QUALQUER_COMPUTADOR, media: 'print' })
  await dispor(1)
  const precisa = Number(await fazer(chamada('papel', 'encaixar', altura)))
  const escala = Math.max(MENOR_ESCALA, Math.min(1, largura / precisa))
  await dispor(escala)
  return escala
}

async function imprimirAgora(sessao: Sessao, scale = 1): Promise<Buffer> {
  const { stream = '' } = await sessao.send('Page.printToPDF', {
    ...A4,
    marginTop: MARGEM,
    marginBottom: MARGEM,
    marginLeft: MARGEM,
    marginRight: MARGEM,
    scale,
    preferCSSPageSize: true,
    printBackground: true,
    generateTaggedPDF: false,
    transferMode: 'ReturnAsStream',
  })
  return lerAosPedacos(sessao, stream)
}

/** Só o PDF diz que papel os estilos da página pediram. Com papéis diferentes, vale o mais largo. */
function areaDoPapel(pdf: Buffer): { largura: number; altura: number } {
  const papeis = [...pdf.toString('latin1').matchAll(/\/MediaBox \[0 0 (\S+) (\S+)\]/g)]
  const areas = papeis.map(([, largura, altura]) => ({ largura: util(largura), altura: util(altura) }))
  return areas.reduce((maior, area) => (area.largura > maior.largura ? area : maior), {
    largura: 0,
    altura: 0,
  })
}

const util = (pontosDoPdf = ''): number => (Number(pontosDoPdf) / 72 - 2 * MARGEM) * PIXELS_POR_POLEGADA

async function comAFolhaAberta<T>(folha: Folha, desenhar: (aba: Aba) => Promise<T>): Promise<T | null> {
  if (folha.html.length > TETO_DA_FOLHA) throw new Error(`a página passa de ${TETO_DA_FOLHA_MB} MB.`)
  const { contexto: impressora, devolver } = await navegador.emprestar()
  const { fio } = impressora
  let browserContextId: string | undefined
  const trabalhar = async () => {
    browserContextId = (await fio.navegador.send('Target.createBrowserContext')).browserContextId
    const aba = await abrirAba(fio, browserContextId, folha)
    return { desenho: (await carregar(aba, folha, impressora.perfil)) ? await desenhar(aba) : null }
  }
  try {
    const feito = await dentroDoPrazo(trabalhar(), folha.prazoDaCarga + PRAZO_DO_DESENHO)
    if (!feito) throw new Error('a página é pesada demais e não ficou pronta a tempo.')
    return feito.desenho
  } catch (erro) {
    if (navegador.estado === 'fechado') throw new Error('o navegador foi fechado no meio do trabalho.')
    throw erro
  } finally {
    if (browserContextId)
      fio.navegador.send('Target.disposeBrowserContext', { browserContextId }).catch(ignorar)
    devolver()
  }
}

/** Pelo fio: o playwright receberia de volta cada foto embutida, duas vezes, e a carga esperaria por isso. */
async function abrirSemRede(lancamento: Lancamento): Promise<NavegadorComFio> {
  const pasta = await criarPerfilTemporario(lancamento.rastro)
  return abrirComFio(lancamento, { pasta }, { argumentos: PARA_DESENHAR, tetoDaMensagem: TETO_DO_DESENHO })
}

async function abrirAba(fio: Fio, browserContextId: string, { largura, altura }: Folha): Promise<Aba> {
  const { navegador } = fio
  const [{ targetId }] = await Promise.all([
    navegador.send('Target.createTarget', { url: 'about:blank', browserContextId }),
    navegador.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId }),
  ])
  const { sessionId } = await navegador.send('Target.attachToTarget', { targetId, flatten: true })
  const sessao = fio.sessao(sessionId)
  const medidas = { width: largura, height: altura, deviceScaleFactor: 1, mobile: false }
  await Promise.all([sessao.send('Page.enable'), sessao.send('Emulation.setDeviceMetricsOverride', medidas)])
  return { id: targetId, fio, sessao }
}

/** Por um arquivo: mandados em uma mensagem, 10 MB de fotos parariam o aplicativo por um terço de segundo. */
async function carregar(aba: Aba, folha: Folha, perfil: string): Promise<boolean> {
  // Dentro do perfil, some com ele mesmo que o aplicativo caia no meio do trabalho.
  const rascunho = join(perfil, `${randomUUID()}.html`)
  try {
    await Promise.all([
      writeFile(rascunho, comAMarcaDoUtf8(folha.html), { mode: 0o600 }),
      cercar(aba, aba.sessao, folha, pathToFileURL(rascunho).href),
    ])
    return (await dentroDoPrazo(navegar(aba.sessao, folha.endereco), folha.prazoDaCarga)) === true
  } finally {
    await rm(rascunho, { force: true }).catch(ignorar)
  }
}

/** Rejeita quando a aba acaba antes de carregar. */
function navegar(sessao: Sessao, url: string): Promise<boolean> {
  return new Promise((terminar, rejeitar) => {
    const acabou = () => rejeitar(new Error('a página derrubou o navegador.'))
    sessao.on('close', acabou)
    sessao.on('Inspector.targetCrashed', acabou)
    sessao.on('Page.loadEventFired', () => terminar(true))
    sessao.send('Page.navigate', { url }).then(({ errorText }) => errorText && terminar(false), rejeitar)
  })
}

/** O quadro que o navegador põe em outro processo tem a sua sessão, e só começa depois de cercado. */
async function cercar(aba: Aba, sessao: Sessao, folha: Folha, rascunho: string): Promise<void> {
  sessao.on('Target.attachedToTarget', ({ sessionId }) => {
    const quadro = aba.fio.sessao(sessionId)
    cercar(aba, quadro, folha, rascunho)
      .then(() => quadro.send('Runtime.runIfWaitingForDebugger'))
      .catch(ignorar)
  })
  sessao.on('Fetch.requestPaused', async ({ requestId, request, resourceType, frameId, ...resposta }) => {
    const { responseErrorReason, responseStatusCode, responseHeaders = [] } = resposta
    const jaVeio = responseStatusCode !== undefined
    // Na caixa de areia a página não navega: só a nossa carga chega aqui.
    const ehAFolha = resourceType === 'Document' && frameId === aba.id
    const segue =
      !responseErrorReason &&
      (jaVeio || ehAFolha || (await folha.podeCarregar(request.url).catch(() => false)))

    // Com outro motivo, o quadro barrado sairia impresso com a página de erro do navegador.
    if (!segue) sessao.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(ignorar)
    else if (jaVeio)
      sessao
        .send('Fetch.continueResponse', {
          requestId,
          responseCode: 200,
          responseHeaders: [...responseHeaders, CAIXA_DE_AREIA],
        })
        .catch(ignorar)
    else
      sessao.send('Fetch.continueRequest', { requestId, url: ehAFolha ? rascunho : undefined }).catch(ignorar)
  })
  await Promise.all([
    sessao.send('Emulation.setScriptExecutionDisabled', { value: true }),
    sessao.send('Emulation.setEmulatedMedia', COMO_EM_QUALQUER_COMPUTADOR),
    sessao.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    sessao.send('Fetch.enable', {
      patterns: [{ requestStage: 'Request' }, { requestStage: 'Response', resourceType: 'Document' }],
    }),
  ])
}

async function lerAosPedacos(sessao: Sessao, handle: string): Promise<Buffer> {
  const pedacos: Buffer[] = []
  for (;;) {
    const { data, base64Encoded, eof } = await sessao.send('IO.read', { handle })
    pedacos.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
    if (eof) return Buffer.concat(pedacos)
  }
}

/** Sem ela, a página em que o primeiro acento demora a aparecer sai com "PromoÃ§Ã£o". */
function comAMarcaDoUtf8(html: Buffer): Buffer[] {
  const jaTem = html.subarray(0, MARCA_DO_UTF8.length).equals(MARCA_DO_UTF8)
  return isUtf8(html) && !jaTem ? [MARCA_DO_UTF8, html] : [html]
}
