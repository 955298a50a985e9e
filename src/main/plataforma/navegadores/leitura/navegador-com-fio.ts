import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { basename, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { ignorar } from '#main/base/erros'
import { comoRoot } from '#main/plataforma/navegadores/lancamento'
import type { Aberto, Lancamento } from '#main/plataforma/navegadores/ocultos/processo-oculto'
import type { Filtro } from './filtro'
import { Fio } from './fio'
import { enxugarPerfil, pastaDoCache, prepararPerfil } from './perfil'

export type NavegadorComFio = Aberto & { fio: Fio }

/** De quem são os cookies, e por onde se sai. */
export type Particao = { pasta: string; filtro: Filtro }

type ComoAbrir = { argumentos: string[]; aVista?: boolean; tetoDaMensagem?: number }

const SEM_REDE = ['--no-proxy-server', '--host-resolver-rules=MAP * ~NOTFOUND']

const saidaSoPeloFiltro = (porta: number): string[] => [
  `--proxy-server=socks5://127.0.0.1:${porta}`,
  // Sem isto, os endereços deste próprio computador passariam direto.
  '--proxy-bypass-list=<-loopback>',
  '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
]

const RECURSOS_DESLIGADOS = [
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'MediaRouter',
  'OptimizationHints',
  'PreconnectToSearch',
  // No Windows, faz uma conexão falhar de vez em quando, e aqui todas vão à mesma porta.
  'TcpPortRandomizationWin',
  // Em um perfil novo o Edge entra sozinho na conta do Windows, e os sites da Microsoft veriam o gestor.
  'msImplicitSignin',
  'msForceBrowserSignIn',
  // E continuaria aberto depois da última janela, com o perfil trancado.
  'msEdgeStartupBoost',
]

const PARA_SITES = [
  '--remote-debugging-pipe',
  '--accept-lang=pt-BR,pt',
  '--deny-permission-prompts',
  `--disk-cache-size=${32 * 2 ** 20}`,
  // Nada de conta, chaveiro, extensão ou serviço do próprio navegador.
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-extensions',
  '--disable-default-apps',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-background-networking',
  '--disable-field-trial-config',
  '--disable-breakpad',
  '--disable-back-forward-cache',
  `--disable-features=${RECURSOS_DESLIGADOS.join(',')}`,
  '--password-store=basic',
  '--use-mock-keychain',
  // No Windows ele se reabriria sozinho, e o processo novo não teria o fio.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
]

const OCULTO = [
  '--headless',
  '--mute-audio',
  // A voz sintetizada é do sistema, e sairia mesmo sem o som.
  '--disable-speech-api',
  // Uma aba que ninguém vê anda no mesmo passo de uma à vista.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
]

/** Um navegador para páginas de estranhos: não baixa nada, e só sai do computador pelo filtro; sem um, não sai. */
export async function abrirComFio(
  { programa, argumentos: doProcesso }: Lancamento,
  { pasta, filtro }: Pick<Particao, 'pasta'> & Partial<Particao>,
  { argumentos, aVista = false, tetoDaMensagem }: ComoAbrir,
): Promise<NavegadorComFio> {
  // Um navegador recusa ou estraga o perfil de outro.
  const perfil = join(pasta, basename(programa, '.exe'))
  await prepararPerfil(perfil, filtro !== undefined || aVista)
  const todos = [
    ...PARA_SITES,
    ...(filtro ? saidaSoPeloFiltro(await filtro.porta()) : SEM_REDE),
    ...doProcesso,
  ]
  todos.push(`--user-data-dir=${perfil}`, `--disk-cache-dir=${pastaDoCache(perfil)}`)
  if (!aVista) todos.push(...OCULTO)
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

  const fio = new Fio(processo.stdio[3] as Writable, processo.stdio[4] as Readable, tetoDaMensagem)
  await fio.navegador.send('Browser.setDownloadBehavior', { behavior: 'deny' })
  return {
    fio,
    navegador: fio.navegador,
    perfil,
    saiu,
    fechar() {
      fio.navegador.send('Browser.close').catch(ignorar)
      return saiu.then(() => enxugarPerfil(perfil))
    },
  }
}
