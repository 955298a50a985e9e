import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { emMB, emMs, type Medida, mediana, memoriaDe } from './medida'

type Abertura = { tempo: number; memoria: number }

const VOLTAS = 7
/** Depois disto o processo já fez tudo o que a abertura pede dele. */
const REPOUSO = 4_000

export async function medirAbertura(): Promise<Medida[]> {
  const casa = mkdtempSync(join(tmpdir(), 'medir-abertura-'))
  try {
    // A primeira vez cria o perfil do navegador, e não conta.
    await abrirTalvim(casa)
    await abrirJanelaNua(casa)
    const talvim: Abertura[] = []
    const nua: Abertura[] = []
    for (let volta = 0; volta < VOLTAS; volta++) {
      talvim.push(await abrirTalvim(casa))
      nua.push(await abrirJanelaNua(casa))
    }
    return [
      comparar('Abrir o Talvim até a tela de entrada', 'tempo', emMs, 1.5, talvim, nua),
      comparar('Memória do processo principal em repouso', 'memoria', emMB, 1.3, talvim, nua),
    ]
  } finally {
    rmSync(casa, { recursive: true, force: true, maxRetries: 5 })
  }
}

function comparar(
  nome: string,
  campo: keyof Abertura,
  escrever: (valor: number) => string,
  meta: number,
  talvim: Abertura[],
  nua: Abertura[],
): Medida {
  const [nosso, deles] = [talvim, nua].map((aberturas) => mediana(aberturas.map((uma) => uma[campo])))
  if (!nosso || !deles) throw new Error(`Não consegui medir: ${nome}.`)
  const referencia = `${escrever(deles)} de uma janela vazia`
  return { nome, valor: escrever(nosso), referencia, razao: nosso / deles, meta }
}

function abrirTalvim(casa: string): Promise<Abertura> {
  const argumentos = ['dist/main/index.js', '--janelas-para-testes']
  return abrir(casa, argumentos, async () => {
    const porta = join(casa, 'Talvim/navegador/DevToolsActivePort')
    const [numero, caminho] = readFileSync(porta, 'utf8').split('\n')
    const navegador = await chromium.connectOverCDP(`ws://127.0.0.1:${numero}${caminho}`, {
      noDefaults: true,
    })
    const paginas = navegador.contexts().flatMap((contexto) => contexto.pages())
    const quando = await paginas[0]?.evaluate(QUANDO_A_ENTRADA_APARECEU)
    await navegador.close()
    return Number(quando)
  })
}

function abrirJanelaNua(casa: string): Promise<Abertura> {
  const perfil = join(casa, 'nua')
  mkdirSync(perfil, { recursive: true })
  return abrir(casa, ['ferramentas/medidas/janela-nua.mjs', acharNavegador() ?? '', perfil], async (saida) =>
    Number(saida),
  )
}

/** O instante em que a janela serviu é lido depois do repouso, para não pesar na abertura. */
async function abrir(
  casa: string,
  argumentos: string[],
  quandoServiu: (saida: string) => Promise<number>,
): Promise<Abertura> {
  const inicio = Date.now()
  const processo = spawn(process.execPath, argumentos, {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      ...process.env,
      HOME: casa,
      XDG_CONFIG_HOME: casa,
      TALVIM_API_URL: 'http://127.0.0.1:9',
      TALVIM_WS_URL: 'ws://127.0.0.1:9',
      TALVIM_SITE_URL: 'http://127.0.0.1:9',
      WEBHOOK_TOKEN: '',
    },
  })
  let saida = ''
  processo.stdout.on('data', (dados) => (saida += dados))
  const terminou = once(processo, 'exit')
  try {
    await esperar(REPOUSO)
    const memoria = memoriaDe(processo.pid)
    return { tempo: (await quandoServiu(saida)) - inicio, memoria }
  } finally {
    processo.kill()
    await terminou
  }
}

// O maior texto da tela de entrada é o último grande desenho da página.
const QUANDO_A_ENTRADA_APARECEU = `new Promise((resolver, rejeitar) => {
  if (document.activeElement?.labels?.[0]?.textContent !== 'Chave da conta')
    return rejeitar(new Error('A tela de entrada não abriu.'))
  new PerformanceObserver((lista) => resolver(performance.timeOrigin + lista.getEntries().at(-1).startTime))
    .observe({ type: 'largest-contentful-paint', buffered: true })
})`
