import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { abrirJanela, type Janela, paginaPrincipal } from '#main/plataforma/janela/janela'
import { abrirTela } from './tela'

export type JanelaDeTeste = {
  janela: Janela
  pagina: Page
  /** Uma pasta só deste teste, que é também a pasta pessoal dele. */
  casa: string
  /** Espera a próxima pergunta ou seletor. */
  dialogo: () => Promise<Page>
  fechar: () => Promise<void>
}

const PAGINA = `<!doctype html><title>Talvim</title><script src="/primeiro.js"></script>
<h1>Colônia</h1><input aria-label="Nota"><a href="https://fora.example/" target="_blank">Fora</a>`

// Como a ponte de verdade: guarda as primitivas para si e mostra só a sua interface.
const PONTE = `{
  const { __talvimPedir: pedir, __talvimOuvir: ouvir } = globalThis
  delete globalThis.__talvimPedir
  delete globalThis.__talvimOuvir
  globalThis.talvim = { pedir: (canal, ...argumentos) => pedir(canal, argumentos), ouvir }
}`

/** A janela de verdade, no navegador de verdade, com uma página mínima e sem o resto do aplicativo. */
export async function abrirJanelaDeTeste(): Promise<JanelaDeTeste> {
  const casa = await mkdtemp(join(tmpdir(), 'talvim-janela-'))
  const tela = await abrirTela()
  Object.assign(process.env, { HOME: casa, XDG_CONFIG_HOME: join(casa, '.config'), DISPLAY: tela.nome })
  await writeFile(join(casa, 'index.html'), PAGINA)
  await writeFile(join(casa, 'primeiro.js'), 'globalThis.vistoNoComeco = Object.keys(globalThis)')
  await writeFile(join(casa, 'ponte.js'), PONTE)

  const janela = await abrirJanela({ largura: 1280, altura: 800, pasta: casa, ponte: join(casa, 'ponte.js') })
  await new Promise<void>((pronta) => janela.aoFicarPronta(pronta))
  const pagina = paginaPrincipal()
  if (!pagina) throw new Error('A janela não ficou aberta.')
  const contexto = pagina.context()
  return {
    janela,
    pagina,
    casa,
    dialogo: async () => {
      const dialogo =
        contexto.pages().find((aberta) => aberta !== pagina) ?? (await contexto.waitForEvent('page'))
      await dialogo.getByRole('button').first().waitFor()
      return dialogo
    },
    fechar: async () => {
      await contexto.close()
      tela.fechar()
      await rm(casa, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
