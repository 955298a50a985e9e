import type { BrowserContext } from 'playwright-core'
import { lancarNavegador, type OpcoesDoLancamento } from '#main/plataforma/lancamento'
import { type Lancamento, ProcessoOculto } from './processo-oculto'

export type FichaDoOculto = {
  pasta: string
  /** Perguntadas a cada abertura. */
  opcoes(): OpcoesDoLancamento | Promise<OpcoesDoLancamento>
  /** Antes do primeiro empréstimo. */
  preparar?(contexto: BrowserContext): Promise<void>
}

/** Um processo oculto comandado pelo playwright; `contexto.browser()` abre contextos que não guardam nada. */
export class NavegadorOculto extends ProcessoOculto<BrowserContext> {
  constructor(ficha: FichaDoOculto) {
    super({ pasta: ficha.pasta, abrir: (lancamento) => abrir(lancamento, ficha) })
  }
}

async function abrir({ programa, perfil, argumentos }: Lancamento, ficha: FichaDoOculto) {
  const { args = [], ...opcoes } = await ficha.opcoes()
  const contexto = await lancarNavegador(programa, perfil, {
    headless: true,
    ...opcoes,
    args: [...argumentos, ...args],
  })
  await ficha.preparar?.(contexto)
  return contexto
}
