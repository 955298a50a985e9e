import { join } from 'node:path'
import type { BrowserContext, BrowserType, LaunchOptions } from 'playwright-core'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { mensagemDoErro } from '#main/base/erros'
import { registroDe } from '#main/base/texto'
import { appEmpacotado, pastaDeDados, sistema } from '#main/plataforma/aplicativo'
import { navegadoresInstalados } from './navegador-instalado'

type OpcoesDoLancamento = NonNullable<Parameters<BrowserType['launchPersistentContext']>[1]>
type Preferencias = Record<string, unknown>

/** Uma regra da empresa pode deixar o navegador abrir e nunca responder; um computador recém-ligado só demora. */
export const PRAZO_DO_NAVEGADOR = 30_000

/** Só em desenvolvimento: abre uma porta local por onde os testes usam as janelas como uma pessoa. */
export const ACESSO_DOS_TESTES = '--janelas-para-testes'

const DE_TODO_PERFIL: Preferencias = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

/** Um que não serve pode levar o prazo inteiro para dizer isso: não a cada abertura. */
let oQueServiu: string | undefined

/** Nada, quando nenhum serve. Quem rejeita já encerrou o que chegou a abrir. */
export async function noPrimeiroQueServe<T>(abrir: (programa: string) => Promise<T>): Promise<T | undefined> {
  const naFrente = (programa: string) => Number(programa === oQueServiu)
  for (const programa of navegadoresInstalados().sort((a, b) => naFrente(b) - naFrente(a))) {
    try {
      const aberto = await abrir(programa)
      oQueServiu = programa
      return aberto
    } catch (erro) {
      console.error(`[navegador] ${programa} não serviu:`, mensagemDoErro(erro))
    }
  }
  return undefined
}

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

/** De todo navegador que o gestor vê. */
export function argumentosDeJanela(): string[] {
  const argumentos = ['--hide-crash-restore-bubble']
  // Sem esta marca, o navegador avisa no alto da janela que o root o abriu sem a caixa de areia.
  if (comoRoot()) argumentos.push('--test-type')
  if (!appEmpacotado && process.argv.includes(ACESSO_DOS_TESTES)) argumentos.push('--remote-debugging-port=0')
  return argumentos
}

/** Com o navegador fechado, por cima das que ele mesmo guardou. */
export function gravarPreferencias(perfil: string, nossas: (guardadas: Preferencias) => Preferencias) {
  const arquivo = join(perfil, 'Default', 'Preferences')
  const lido = lerArquivo(arquivo)
  const guardadas = lido.estado === 'lido' ? registroDe(lido.valor) : {}
  return gravarArquivoDaMaquina(arquivo, { ...guardadas, ...DE_TODO_PERFIL, ...nossas(guardadas) })
}

export const comoRoot = (): boolean => sistema === 'linux' && process.getuid?.() === 0

const comoAbrir = (programa: string): LaunchOptions => ({
  executablePath: programa,
  timeout: PRAZO_DO_NAVEGADOR,
  chromiumSandbox: !comoRoot(),
  // Nada é posto ali; sem isto, cada queda do aplicativo deixaria uma pasta nos temporários.
  artifactsDir: join(pastaDeDados(), 'artefatos'),
  // Quem encerra é o ciclo do aplicativo, depois de gravar o estado.
  handleSIGINT: false,
  handleSIGTERM: false,
  handleSIGHUP: false,
})
