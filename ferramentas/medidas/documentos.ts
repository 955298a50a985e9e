import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Browser, chromium, type Page } from 'playwright-core'
import { htmlParaPng } from '#main/navegador/arte'
import { htmlParaPdf } from '#main/navegador/pdf'
import { comoRoot } from '#main/plataforma/navegadores/lancamento'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { desenharPng } from '../../servico-local/png'
import { compararComOPlaywright, frioEQuente } from './frio-e-quente'
import type { Medida } from './medida'

type Trabalho = {
  nome: string
  nosso: () => Promise<{ ok: true } | { ok: false; motivo: string }>
  arquivo: string
  viewport: { width: number; height: number }
  desenhar: (pagina: Page) => Promise<unknown>
}

const FOTO = desenharPng(512, (x, y) => [x, y, x * y])
const ARTE = `<meta charset="utf-8"><body style="background:url(data:image/png;base64,${FOTO.toString('base64')})">
  <h1 style="font-size:140px">Pão de queijo por R$ 4,90</h1>`
const RELATORIO = `<meta charset="utf-8"><h1>Vendas</h1><img src="foto.png">
  <table>${'<tr><td>Pão francês<td>120<td>R$ 96,00'.repeat(200)}</table>`

export async function medirDocumentos(): Promise<Medida[]> {
  const raiz = realpathSync(mkdtempSync(join(tmpdir(), 'medir-documentos-')))
  process.env.XDG_CONFIG_HOME = join(raiz, 'dados')
  try {
    return [...(await comparar(pdfEm(raiz))), ...(await comparar(arteEm(raiz)))]
  } finally {
    rmSync(raiz, { recursive: true, force: true })
  }
}

function pdfEm(pasta: string): Trabalho {
  const arquivo = join(pasta, 'relatorio.html')
  writeFileSync(arquivo, RELATORIO)
  writeFileSync(join(pasta, 'foto.png'), FOTO)
  const margin = { top: '0.4in', right: '0.4in', bottom: '0.4in', left: '0.4in' }
  return {
    nome: 'Um PDF de 200 linhas com uma foto',
    nosso: () => htmlParaPdf(arquivo, [pasta]),
    arquivo,
    viewport: { width: 1024, height: 1400 },
    desenhar: (pagina) => pagina.pdf({ format: 'A4', printBackground: true, margin }),
  }
}

function arteEm(pasta: string): Trabalho {
  const arquivo = join(pasta, 'arte.html')
  writeFileSync(arquivo, ARTE)
  return {
    nome: 'Uma arte de 1080×1080',
    nosso: () => htmlParaPng(ARTE, 1080, 1080),
    arquivo,
    viewport: { width: 1080, height: 1080 },
    // Com a mesma espera antes da foto.
    desenhar: (pagina) => pagina.waitForTimeout(250).then(() => pagina.screenshot()),
  }
}

const comparar = (trabalho: Trabalho): Promise<Medida[]> =>
  compararComOPlaywright(
    trabalho.nome,
    () => peloTalvim(trabalho),
    () => peloPlaywright(trabalho),
  )

const peloTalvim = ({ nosso }: Trabalho): Promise<number[]> =>
  frioEQuente(async () => {
    const feito = await nosso()
    if (!feito.ok) throw new Error(feito.motivo)
  }).finally(fecharOsMarcados)

function peloPlaywright({ arquivo, viewport, desenhar }: Trabalho): Promise<number[]> {
  let navegador: Browser | undefined
  return frioEQuente(async () => {
    navegador ??= await chromium.launch({ executablePath: acharNavegador(), chromiumSandbox: !comoRoot() })
    const contexto = await navegador.newContext({ viewport })
    const pagina = await contexto.newPage()
    await pagina.goto(pathToFileURL(arquivo).href)
    await desenhar(pagina)
    // O Talvim também responde sem esperar por isto.
    void contexto.close().catch(() => {})
  }).finally(() => navegador?.close())
}
