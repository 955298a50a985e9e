import { join } from 'node:path'
import type { BrowserContext, CDPSession, Page } from 'playwright-core'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { appEmpacotado, pastaDeDados, sistema } from './aplicativo'
import { aoEncerrar } from './ciclo'
import { acharNavegador } from './navegador-instalado'

export type Medidas = { largura: number; altura: number }

/** Só em desenvolvimento: abre uma porta local por onde os testes usam as janelas como uma pessoa. */
export const ACESSO_DOS_TESTES = '--janelas-para-testes'

// A primeira janela nasce com o navegador, antes da página do aplicativo: já com a cor dela, ela não pisca.
const PAGINA_DE_ABERTURA = 'text/html,<!doctype html><title>Talvim</title><body bgcolor=140c2b>'

type Preferencias = { browser?: object; [outra: string]: unknown }

const PREFERENCIAS: Preferencias = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  intl: { accept_languages: 'pt-BR,pt', selected_languages: 'pt-BR,pt' },
}

const estado = {
  aberto: undefined as Promise<BrowserContext> | undefined,
  livre: undefined as Page | undefined,
  esperadas: new Map<string, (pagina: Page) => void>(),
  fios: new WeakMap<Page, Promise<CDPSession>>(),
}

/** As medidas são as da primeira janela quando ela deixa de estar maximizada. */
export function abrirNavegador(medidas: Medidas = { largura: 1280, altura: 800 }): Promise<BrowserContext> {
  estado.aberto ??= iniciar(medidas).catch((erro: unknown) => {
    estado.aberto = undefined
    throw erro
  })
  return estado.aberto
}

/** A janela que nasceu com o navegador, maximizada e ainda sem conteúdo, é de quem a pedir primeiro. */
export async function tomarPrimeiraPagina(medidas?: Medidas): Promise<Page | undefined> {
  await abrirNavegador(medidas)
  const pagina = estado.livre
  estado.livre = undefined
  return pagina
}

/** Abre uma janela menor sobre outra, sem barra de endereço e sem laço entre as duas páginas. */
export async function abrirAoLado(de: Page, endereco: string, medidas: Medidas): Promise<Page> {
  const chegada = new Promise<Page>((resolver, rejeitar) => {
    estado.esperadas.set(endereco, resolver)
    de.once('close', () => rejeitar(new Error('A janela de origem foi fechada.')))
  })
  const { largura, altura } = medidas
  const posicao = `left=\${screenX + (outerWidth - ${largura}) / 2 | 0},top=\${screenY + (outerHeight - ${altura}) / 3 | 0}`
  const aspecto = `\`popup,noopener,width=${largura},height=${altura},${posicao}\``
  try {
    await avaliarAParte(de, `void open(${JSON.stringify(endereco)}, '_blank', ${aspecto})`)
    return await chegada
  } finally {
    chegada.catch(() => {})
    estado.esperadas.delete(endereco)
  }
}

/** Avalia em um mundo à parte: os scripts da página não veem nem trocam o que roda ali. */
export async function avaliarAParte(pagina: Page, expressao: string): Promise<unknown> {
  const fio = await fioDe(pagina)
  const { frameTree } = await fio.send('Page.getFrameTree')
  const { executionContextId } = await fio.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: 'talvim',
  })
  const { result, exceptionDetails } = await fio.send('Runtime.evaluate', {
    expression: expressao,
    contextId: executionContextId,
    returnByValue: true,
    awaitPromise: true,
    userGesture: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

/** O fio fala com o navegador sobre uma página, por baixo dela. */
export function fioDe(pagina: Page): Promise<CDPSession> {
  const fio = estado.fios.get(pagina) ?? pagina.context().newCDPSession(pagina)
  estado.fios.set(pagina, fio)
  return fio
}

async function iniciar(medidas: Medidas): Promise<BrowserContext> {
  const programa = acharNavegador()
  if (!programa)
    throw new Error('Não encontrei um navegador para abrir a janela: instale o Google Chrome ou o Edge.')

  const perfil = join(pastaDeDados(), 'navegador')
  ajustarPreferencias(perfil, medidas)
  const { chromium } = await import('playwright-core')
  const navegador = await chromium.launchPersistentContext(perfil, {
    executablePath: programa,
    headless: false,
    viewport: null,
    colorScheme: null,
    acceptDownloads: false,
    chromiumSandbox: !comoRoot(),
    ignoreDefaultArgs: ['--enable-automation', 'about:blank'],
    args: argumentosDaAbertura(),
    // O tema do GTK é o fundo da janela no Linux enquanto nada foi desenhado.
    env: { ...process.env, LANGUAGE: 'pt_BR', GTK_THEME: 'Adwaita:dark' },
    // Quem encerra é o ciclo do aplicativo, depois de gravar o estado.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
  })
  navegador.once('close', () => {
    estado.aberto = undefined
  })
  navegador.on('page', receberPagina)
  estado.livre = navegador.pages()[0]
  aoEncerrar(() => navegador.close())
  return navegador
}

function argumentosDaAbertura(): string[] {
  const argumentos = [`--app=data:${PAGINA_DE_ABERTURA}`, '--lang=pt-BR', '--hide-crash-restore-bubble']
  // Sem esta marca, o navegador avisa no alto da janela que o root o abriu sem a caixa de areia.
  if (comoRoot()) argumentos.push('--test-type')
  if (!appEmpacotado && process.argv.includes(ACESSO_DOS_TESTES)) argumentos.push('--remote-debugging-port=0')
  return argumentos
}

function comoRoot(): boolean {
  return sistema === 'linux' && process.getuid?.() === 0
}

// Uma janela que o aplicativo não pediu (Ctrl+N, um link) não fica aberta.
function receberPagina(pagina: Page): void {
  const entregar = estado.esperadas.get(pagina.url())
  if (entregar) entregar(pagina)
  else void pagina.close().catch(() => {})
}

// Só pelas preferências dele o navegador já abre a janela maximizada, com o tamanho de volta escolhido.
function ajustarPreferencias(perfil: string, { largura, altura }: Medidas): void {
  const arquivo = join(perfil, 'Default', 'Preferences')
  const lido = lerArquivo(arquivo)
  const preferencias = (lido.estado === 'lido' ? lido.valor : PREFERENCIAS) as Preferencias
  const lugar = { left: 60, top: 40, right: 60 + largura, bottom: 40 + altura, maximized: true }
  const tela = { work_area_left: 0, work_area_top: 0, work_area_right: 1440, work_area_bottom: 900 }
  const app_window_placement = { [`_${PAGINA_DE_ABERTURA}`]: { ...lugar, ...tela } }
  gravarArquivoDaMaquina(arquivo, {
    ...preferencias,
    browser: { ...preferencias.browser, app_window_placement },
  })
}
