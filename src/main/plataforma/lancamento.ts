import type { Browser, BrowserContext, BrowserType, LaunchOptions } from 'playwright-core'
import { sistema } from './aplicativo'

export type OpcoesDoLancamento = NonNullable<Parameters<BrowserType['launchPersistentContext']>[1]>

/** Uma regra da empresa pode deixar o navegador abrir e nunca responder; um computador recém-ligado só demora. */
export const PRAZO_DO_NAVEGADOR = 30_000

export async function lancarNavegador(
  programa: string,
  perfil: string,
  opcoes: OpcoesDoLancamento,
): Promise<BrowserContext> {
  const { chromium } = await import('playwright-core')
  return chromium.launchPersistentContext(perfil, {
    ...comoAbrir(programa),
    acceptDownloads: false,
    ...opcoes,
  })
}

/** Oculto, e sem a página com que um perfil sempre abre: fica pronto em metade do tempo. */
export async function lancarSemPerfil(programa: string, args: string[]): Promise<Browser> {
  const { chromium } = await import('playwright-core')
  return chromium.launch({ ...comoAbrir(programa), headless: true, args })
}

const comoAbrir = (programa: string): LaunchOptions => ({
  executablePath: programa,
  timeout: PRAZO_DO_NAVEGADOR,
  chromiumSandbox: !comoRoot(),
  // Quem encerra é o ciclo do aplicativo, depois de gravar o estado.
  handleSIGINT: false,
  handleSIGTERM: false,
  handleSIGHUP: false,
})

export const comoRoot = (): boolean => sistema === 'linux' && process.getuid?.() === 0
