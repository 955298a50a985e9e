import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { registroDe } from '#main/base/texto'
import { comoRoot } from '#main/plataforma/lancamento'
import type { Aberto, Lancamento } from '#main/plataforma/ocultos/processo-oculto'
import type { Filtro } from './filtro'
import { Fio, type Sessao } from './fio'

/** Um navegador aberto para ler páginas de estranhos, que só sai do computador pelo filtro. */
export type Leitor = Aberto & { fio: Fio; comoSeApresenta: string }

const TAMANHO_NO_REGISTRO = 120
const DISPENSADOS = ['Image', 'Font', 'Media', 'CSPViolationReport'] as const
const ESQUEMAS_DE_PAGINA = ['http', 'https', 'ws', 'wss', 'about', 'blob', 'data']
/** Ao ficar sem aba nenhuma, o navegador esquece os cookies da sessão. */
const ABA_QUE_FICA = 'about:blank'
const PORTA_DO_ESQUEMA: Record<string, number> = { 'http:': 80, 'https:': 443 }

const saidaSoPeloFiltro = (porta: number): string[] => [
  `--proxy-server=socks5://127.0.0.1:${porta}`,
  // Sem isto, os endereços deste próprio computador passariam direto.
  '--proxy-bypass-list=<-loopback>',
  '--host-resolver-rules=MAP * ~NOTFOUND , EXCLUDE 127.0.0.1',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
]

const SO_PARA_LER = [
  '--headless',
  '--remote-debugging-pipe',
  '--accept-lang=pt-BR,pt',
  '--blink-settings=imagesEnabled=false',
  '--mute-audio',
  '--deny-permission-prompts',
  `--disk-cache-size=${32 * 2 ** 20}`,
  // Uma aba que ninguém vê anda no mesmo passo de uma à vista.
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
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

export async function abrirLeitor(
  { programa, perfil, argumentos }: Lancamento,
  filtro: Filtro,
): Promise<Leitor> {
  barrarOutrosProgramas(perfil)
  const todos = [...SO_PARA_LER, ...saidaSoPeloFiltro(await filtro.porta()), ...argumentos]
  if (comoRoot()) todos.push('--no-sandbox')
  // Ele sai sozinho quando o fio se rompe, também se o aplicativo morrer.
  const processo = spawn(programa, [...todos, `--user-data-dir=${perfil}`, ABA_QUE_FICA], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    windowsHide: true,
  })
  const saiu = new Promise<void>((avisar) => processo.once('exit', () => avisar()))
  await once(processo, 'spawn')

  const fio = new Fio(processo.stdio[3] as Writable, processo.stdio[4] as Readable)
  const { navegador } = fio
  const [{ userAgent }] = await Promise.all([
    navegador.send('Browser.getVersion'),
    navegador.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    julgarPedidos(navegador, filtro),
    fecharJanelasNovas(navegador),
  ])
  return {
    fio,
    comoSeApresenta: userAgent.replace('HeadlessChrome', 'Chrome'),
    once: (_evento, avisar) => saiu.then(avisar),
    close() {
      navegador.send('Browser.close').catch(ignorar)
      return saiu
    },
  }
}

/** Sem isto, um "mailto:" abre o programa de e-mail do gestor sem perguntar, e sem passar pelo filtro. */
function barrarOutrosProgramas(perfil: string): void {
  const policy = { url_blocklist: ['*'], url_allowlist: ESQUEMAS_DE_PAGINA.map((esquema) => `${esquema}:*`) }
  const arquivo = join(perfil, 'Default', 'Preferences')
  const lido = lerArquivo(arquivo)
  const guardadas = lido.estado === 'lido' ? registroDe(lido.valor) : {}
  const gravacao = gravarArquivoDaMaquina(arquivo, { ...guardadas, policy })
  if (!gravacao.ok) throw new Error('Não consegui preparar o perfil.', { cause: gravacao.erro })
}

/** No navegador, e não na aba: os pedidos de um quadro de outro site não passam por ela. */
async function julgarPedidos(navegador: Sessao, filtro: Filtro): Promise<void> {
  navegador.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    const segue = resourceType === 'Document' && (await podeNavegarPara(request.url, filtro))
    // "Aborted" deixa a página onde estava; a recusa do filtro poria no lugar dela a página de erro.
    const resposta = segue
      ? navegador.send('Fetch.continueRequest', { requestId })
      : navegador.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    resposta.catch(ignorar)
  })
  navegador.on('Fetch.authRequired', ({ requestId }) => {
    const semSenha = { requestId, authChallengeResponse: { response: 'CancelAuth' } } as const
    navegador.send('Fetch.continueWithAuth', semSenha).catch(ignorar)
  })
  await navegador.send('Fetch.enable', {
    patterns: [...DISPENSADOS, 'Document' as const].map((resourceType) => ({ resourceType })),
    handleAuthRequests: true,
  })
}

async function podeNavegarPara(destino: string, filtro: Filtro): Promise<boolean> {
  if (!URL.canParse(destino)) return false
  const { protocol, hostname, port } = new URL(destino)
  const deCostume = PORTA_DO_ESQUEMA[protocol]
  const host = hostname.replace(/^\[|\]$/g, '')
  if (deCostume && (await filtro.destinos(host, port ? Number(port) : deCostume)).length > 0) return true
  console.warn('[navegador] navegação recusada:', destino.slice(0, TAMANHO_NO_REGISTRO))
  return false
}

/** O bloqueio do navegador deixa passar a janela que uma página abre logo depois de um gesto. */
async function fecharJanelasNovas(navegador: Sessao): Promise<void> {
  navegador.on('Target.targetCreated', ({ targetInfo: { targetId, openerId } }) => {
    if (openerId) navegador.send('Target.closeTarget', { targetId }).catch(ignorar)
  })
  await navegador.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
}

function ignorar(): void {}
