import type { BrowserContext, BrowserType } from 'playwright-core'
import { sistema } from './aplicativo'

export type OpcoesDoLancamento = NonNullable<Parameters<BrowserType['launchPersistentContext']>[1]>

/** Uma regra da empresa pode deixar o navegador abrir e nunca responder; um computador recém-ligado só demora. */
export const PRAZO_DO_NAVEGADOR = 30_000

/** O que vale para todo navegador que o aplicativo abre, à vista ou oculto. */
export async function lancarNavegador(
  programa: string,
  perfil: string,
  opcoes: OpcoesDoLancamento,
): Promise<BrowserContext> {
  const { chromium } = await import('playwright-core')
  return chromium.launchPersistentContext(perfil, {
    executablePath: programa,
    timeout: PRAZO_DO_NAVEGADOR,
    acceptDownloads: false,
    chromiumSandbox: !comoRoot(),
    // Quem encerra é o ciclo do aplicativo, depois de gravar o estado.
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    ...opcoes,
  })
}

export const comoRoot = (): boolean => sistema === 'linux' && process.getuid?.() === 0
