import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright-core'
import { listarProcessos } from './processos'
import { abrirTela } from './tela'

/**
 * O aplicativo construído, aberto em uma tela só dele e usado pelas suas janelas.
 * Ele abre a porta dos testes porque recebe `--janelas-para-testes`; o aplicativo instalado ignora isso.
 */
export type App = {
  /** A janela principal do processo que está aberto agora. */
  pagina: () => Promise<Page>
  /** Espera uma pergunta ou um seletor aparecer, lê e aperta o botão; responde o que estava escrito. */
  responder: (botao: string) => Promise<string>
  /** A janela da pergunta ou do seletor, para quem precisa de mais que um botão. */
  dialogo: () => Promise<Page>
  /** Roda o gesto que faz o aplicativo se reabrir e espera a janela do processo novo. */
  aoReabrir: (gesto: () => Promise<unknown>) => Promise<Page>
  /** Entra na conta sem passar pela tela; responde a página do aplicativo reaberto. */
  entrar: (chave: string) => Promise<Page>
  /** Abre o aplicativo outra vez com a mesma pasta; responde quando esse segundo processo termina. */
  abrirDeNovo: () => Promise<void>
  /** Pede ao processo que termine, como um sistema que desliga, e espera. */
  mandarSair: () => Promise<void>
  /** Só ao processo do aplicativo que está aberto agora, mesmo que ele tenha se reaberto sozinho. */
  sinalizar: (sinal: NodeJS.Signals) => void
  /** A ele e a tudo o que abriu, como um Ctrl+C ou um terminal que se fecha. */
  sinalizarTodos: (sinal: NodeJS.Signals) => void
  /** Os agentes vivos que ele abriu, também depois de ele fechar. */
  agentes: () => number[]
  /** A linha de comando de tudo o que ainda roda por causa dele, o navegador inclusive. */
  processos: () => string[]
  /** Mata o processo e tudo o que ele abriu, sem aviso. */
  matar: () => Promise<void>
  /** Abre depois de fechado ou morto, com os mesmos dados. */
  abrir: () => Promise<Page>
  /** Tudo o que o aplicativo escreveu no terminal. */
  saida: () => string
  /** Do processo aberto por último com `abrir`; um que se reabriu sozinho tem outro. */
  pid: () => number | undefined
  /** A pasta pessoal dele: nada do que ele grava fica fora dela. */
  casa: string
  pastaDeDados: string
  temporarios: string
  /** O nome da tela virtual dele. */
  tela: string
  /** Espera o aplicativo terminar sozinho. */
  terminou: () => Promise<void>
  fechar: () => Promise<void>
}

const PRAZO = 60_000
const ENTRADA = 'dist/main/index.js'
const DIALOGOS = /^https:\/\/dialogos-do-talvim\.example\//

export async function abrirApp(ambiente: Record<string, string> = {}, entrada = ENTRADA): Promise<App> {
  const casa = await mkdtemp(join(tmpdir(), 'talvim-app-'))
  const tela = await abrirTela()
  const pastaDeDados = join(casa, 'config', 'Talvim')
  const temporarios = join(casa, 'tmp')
  await mkdir(temporarios)
  const porta = join(pastaDeDados, 'navegador', 'DevToolsActivePort')
  const env = {
    PATH: process.env.PATH ?? '',
    HOME: casa,
    XDG_CONFIG_HOME: join(casa, 'config'),
    TMPDIR: temporarios,
    LANG: 'C.UTF-8',
    DISPLAY: tela.nome,
    // O relay e o site são os do serviço do teste, ou uma porta fechada; sem WEBHOOK_TOKEN, o webhook não abre.
    TALVIM_WS_URL: `${(ambiente.TALVIM_API_URL ?? 'http://127.0.0.1:9').replace(/^http/, 'ws')}/ws`,
    TALVIM_SITE_URL: ambiente.TALVIM_API_URL ?? 'http://127.0.0.1:9',
    ...ambiente,
  }

  let processo: ChildProcess | undefined
  // Um para cada abertura: o agente de um aplicativo morto continua no grupo dele.
  const grupos = new Set<number | undefined>()
  let navegador: Browser | undefined
  let enderecoAnterior = ''
  let saida = ''
  let terminou: Promise<unknown> = Promise.resolve()

  const iniciar = () => {
    // Um grupo próprio: o aplicativo reaberto e o navegador dele terminam junto, por um só número.
    const novo = spawn(process.execPath, [resolve(entrada), '--janelas-para-testes'], {
      cwd: casa,
      detached: true,
      env,
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    for (const fonte of [novo.stdout, novo.stderr]) fonte.on('data', (dados) => (saida += dados))
    return novo
  }

  const conectar = async (): Promise<Browser> => {
    if (navegador?.isConnected()) return navegador
    const endereco = await ate('a janela do aplicativo abrir', () => {
      const lido = enderecoDaPorta(porta)
      return lido !== enderecoAnterior && lido
    })
    enderecoAnterior = endereco
    navegador = await chromium.connectOverCDP(endereco, { noDefaults: true })
    return navegador
  }

  const paginas = async () => (await conectar()).contexts().flatMap((contexto) => contexto.pages())
  const pagina = () =>
    ate('a página do aplicativo aparecer', async () =>
      (await paginas()).find((aberta) => aberta.url().startsWith('https://app.talvim.example/')),
    )
  const dialogo = () =>
    ate('uma pergunta aparecer', async () => (await paginas()).find((aberta) => DIALOGOS.test(aberta.url())))

  const doGrupo = () => listarProcessos().filter(({ grupo }) => grupos.has(grupo))
  const sinalizar = (sinal: NodeJS.Signals) => {
    if (processo?.kill(sinal)) return
    const reaberto = doGrupo().find(({ comando }) => comando.includes(resolve(entrada)))
    if (reaberto) process.kill(reaberto.pid, sinal)
  }

  const sinalizarTodos = (sinal: NodeJS.Signals) => {
    try {
      if (processo?.pid) process.kill(-processo.pid, sinal)
    } catch {
      // O grupo já terminou sozinho.
    }
  }

  const matar = async () => {
    sinalizarTodos('SIGKILL')
    await terminou
    await navegador?.close().catch(() => {})
  }

  async function aoReabrir(gesto: () => Promise<unknown>): Promise<Page> {
    const anterior = await conectar()
    const fechou = new Promise((resolver) => anterior.once('disconnected', resolver))
    await gesto()
    await fechou
    return pagina()
  }

  const app: App = {
    pagina,
    dialogo,
    responder: async (botao) => {
      const aberta = await dialogo()
      const texto = await aberta.getByRole('main').or(aberta.getByRole('alertdialog')).first().innerText()
      const fechada = aberta.waitForEvent('close')
      // O clique fecha a janela antes de ele mesmo terminar.
      await aberta
        .getByRole('button', { name: botao, exact: true })
        .click()
        .catch(() => {})
      await fechada
      return texto
    },
    aoReabrir,
    entrar: async (chave) => {
      const entrada = await pagina()
      return aoReabrir(() => entrada.evaluate(`void talvim.contas.entrarComChave('${chave}')`))
    },
    abrirDeNovo: async () => {
      const segundo = iniciar()
      await new Promise((resolver) => segundo.once('exit', resolver))
    },
    abrir: async () => {
      // O navegador de um aplicativo morto ainda responde por um instante.
      await navegador?.close().catch(() => {})
      processo = iniciar()
      grupos.add(processo.pid)
      // Os processos reabertos herdam a saída: ela só se fecha depois do último deles.
      terminou = once(processo, 'close')
      return pagina()
    },
    mandarSair: async () => {
      sinalizar('SIGTERM')
      await terminou
    },
    sinalizar,
    sinalizarTodos,
    agentes: () => doGrupo().flatMap(({ pid, comando }) => (comando.includes('--session-id=') ? [pid] : [])),
    processos: () =>
      listarProcessos()
        .filter(({ grupo, comando }) => grupos.has(grupo) || comando.includes(casa))
        .map(({ comando }) => comando),
    matar,
    saida: () => saida,
    pid: () => processo?.pid,
    casa,
    pastaDeDados,
    temporarios,
    tela: tela.nome,
    terminou: async () => void (await terminou),
    fechar: async () => {
      await matar()
      tela.fechar()
      await rm(casa, { recursive: true, force: true, maxRetries: 5 })
    },
  }
  try {
    await app.abrir()
    return app
  } catch (erro) {
    await app.fechar()
    throw new Error(`O aplicativo não abriu. Ele escreveu:\n${saida}`, { cause: erro })
  }
}

/** O navegador escreve aqui a porta e o caminho que escolheu. */
function enderecoDaPorta(arquivo: string): string {
  try {
    const [porta, caminho] = readFileSync(arquivo, 'utf8').split('\n')
    return porta && caminho ? `ws://127.0.0.1:${porta}${caminho}` : ''
  } catch {
    return ''
  }
}

async function ate<Valor>(
  oQue: string,
  olhar: () => Valor | Promise<Valor>,
): Promise<Exclude<Valor, undefined | false | ''>> {
  const limite = Date.now() + PRAZO
  while (Date.now() < limite) {
    const visto = await olhar()
    if (visto) return visto as Exclude<Valor, undefined | false | ''>
    await esperar(50)
  }
  throw new Error(`Passou o prazo esperando ${oQue}.`)
}
