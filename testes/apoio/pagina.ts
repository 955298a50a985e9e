import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { lerDaPagina } from '#main/plataforma/janela/pagina-do-disco'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import type { Atendentes, Eventos } from '#shared/canais'

const ORIGEM = 'https://pagina.teste'

/** A página e a ponte de verdade; só o processo principal é do teste. */
export type Bancada = {
  abrir: (principal: Atendentes, aberta?: Abertura) => Promise<PaginaAberta>
  fechar: () => Promise<void>
}
export type Abertura = { largura?: number; guardado?: Record<string, string> }
type PaginaAberta = {
  pagina: Page
  avisar: <Evento extends keyof Eventos>(evento: Evento, ...carga: Eventos[Evento][]) => Promise<void>
}

export async function montarBancada(): Promise<Bancada> {
  const pasta = await mkdtemp(join(tmpdir(), 'talvim-pagina-'))
  await build({ configFile: 'vite.config.ts', logLevel: 'error', build: { outDir: join(pasta, 'pagina') } })
  const ponte = readFileSync('dist/preload.js', 'utf8')
  const navegador = await chromium.launch({ executablePath: acharNavegador() })
  return {
    abrir: (principal, aberta = {}) => abrir(navegador, pasta, ponte, principal, aberta),
    fechar: async () => {
      await navegador.close()
      await rm(pasta, { recursive: true })
    },
  }
}

async function abrir(
  navegador: Browser,
  pasta: string,
  ponte: string,
  principal: Atendentes,
  { largura = 1200, guardado = {} }: Abertura,
): Promise<PaginaAberta> {
  const contexto = await navegador.newContext({
    viewport: { width: largura, height: 800 },
    colorScheme: null,
  })
  await contexto.route('**/*', async (rota) =>
    rota.fulfill(await lerDaPagina(join(pasta, 'pagina'), rota.request().url())),
  )
  const canais: Atendentes = { 'gravacao:noDisco': () => true, ...principal }
  await contexto.exposeFunction('pedirAoTeste', async (canal: keyof Atendentes, argumentos: never[]) => {
    const atender = canais[canal] as ((...argumentos: never[]) => unknown) | undefined
    if (!atender) throw new Error(`Ninguém atende ${canal}.`)
    return atender(...argumentos)
  })
  await contexto.addInitScript({ content: primitivas(guardado) })
  await contexto.addInitScript({ content: ponte })
  const pagina = await contexto.newPage()
  await pagina.goto(ORIGEM)
  return {
    pagina,
    avisar: (evento, ...carga) => pagina.evaluate(`avisarPagina(...${JSON.stringify([evento, ...carga])})`),
  }
}

/** Roda dentro da página, no lugar da camada de janelas. */
const primitivas = (guardado: Record<string, string>): string => `{
  for (const [chave, valor] of Object.entries(${JSON.stringify(guardado)})) localStorage[chave] ??= valor
  const ouvintes = new Set()
  const { pedirAoTeste } = globalThis
  globalThis.__talvimPedir = (canal, argumentos) => pedirAoTeste(canal, argumentos)
  globalThis.__talvimOuvir = (evento, ouvinte) => {
    const registro = { evento, ouvinte }
    ouvintes.add(registro)
    return () => ouvintes.delete(registro)
  }
  globalThis.avisarPagina = (evento, carga) => {
    for (const registro of ouvintes) if (registro.evento === evento) registro.ouvinte(carga)
  }
}`
