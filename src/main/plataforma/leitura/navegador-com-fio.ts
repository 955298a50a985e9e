import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { comoRoot } from '#main/plataforma/lancamento'
import type { Aberto, Lancamento } from '#main/plataforma/ocultos/processo-oculto'
import type { Filtro } from './filtro'
import { Fio } from './fio'
import { apagarCache, pastaDoCache, prepararPerfil } from './perfil'

export type NavegadorComFio = Aberto & { fio: Fio }

const saidaSoPeloFiltro = (porta: number): string[] => [
  `--proxy-server=socks5://127.0.0.1:${porta}`,
  // Sem isto, os endereços deste próprio computador passariam direto.
  '--proxy-bypass-list=<-loopback>',
  '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
]

const PARA_SITES = [
  '--remote-debugging-pipe',
  '--accept-lang=pt-BR,pt',
  '--deny-permission-prompts',
  `--disk-cache-size=${32 * 2 ** 20}`,
  // Nada de conta, chaveiro, extensão ou serviço do próprio navegador.
  '--no-first-run',
  '--disable-sync',
  '--disable-extensions',
  '--disable-default-apps',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-background-networking',
  '--disable-field-trial-config',
  '--disable-breakpad',
  '--disable-back-forward-cache',
  '--disable-features=HttpsUpgrades,HttpsFirstBalancedModeAutoEnable,MediaRouter,OptimizationHints,msForceBrowserSignIn',
  '--password-store=basic',
  '--use-mock-keychain',
  // No Windows ele se reabriria sozinho, e o processo novo não teria o fio.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
]

/** Um navegador para páginas de estranhos: só sai do computador pelo filtro, e não baixa nada. */
export async function abrirComFio(
  { programa, perfil, argumentos: doProcesso }: Lancamento,
  filtro: Filtro,
  { argumentos, aVista = false }: { argumentos: string[]; aVista?: boolean },
): Promise<NavegadorComFio> {
  await prepararPerfil(perfil)
  const todos = [...PARA_SITES, ...saidaSoPeloFiltro(await filtro.porta()), ...doProcesso]
  todos.push(`--user-data-dir=${perfil}`, `--disk-cache-dir=${pastaDoCache(perfil)}`)
  if (comoRoot()) todos.push('--no-sandbox')
  // Ele sai sozinho quando o fio se rompe, também se o aplicativo morrer.
  const processo = spawn(programa, [...todos, ...argumentos], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    windowsHide: !aVista,
    // No Linux, é daqui que vem a língua das caixas e das páginas de erro.
    env: { ...process.env, LANGUAGE: 'pt_BR' },
  })
  const saiu = new Promise<void>((avisar) => processo.once('exit', () => avisar()))
  await once(processo, 'spawn')

  const fio = new Fio(processo.stdio[3] as Writable, processo.stdio[4] as Readable)
  await fio.navegador.send('Browser.setDownloadBehavior', { behavior: 'deny' })
  return {
    fio,
    once: (_evento, avisar) => saiu.then(avisar),
    close() {
      fio.navegador.send('Browser.close').catch(() => {})
      return saiu.then(() => apagarCache(perfil))
    },
  }
}
