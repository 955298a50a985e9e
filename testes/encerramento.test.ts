import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type App, abrirApp } from './app'

let app: App
beforeAll(async () => {
  app = await abrirApp({ TALVIM_API_URL: 'http://127.0.0.1:9' })
}, 60_000)
afterAll(() => app?.fechar())

test('o sistema que desliga não leva o que acabou de mudar; morto sem aviso, o aplicativo volta a abrir', async () => {
  await guardarEmpresa(await app.pagina(), 'Padaria da Rosa')
  // Antes da gravação em lote.
  await app.mandarSair()
  let pagina = await app.abrir()
  expect(await nomeDaEmpresa(pagina)).toBe('Padaria da Rosa')

  await app.matar()
  pagina = await app.abrir()
  expect(await nomeDaEmpresa(pagina)).toBe('Padaria da Rosa')
}, 60_000)

const guardarEmpresa = (pagina: Page, nome: string): Promise<unknown> =>
  pagina.evaluate(`talvim.empresa.salvar({ nome: ${JSON.stringify(nome)} })`)

const nomeDaEmpresa = (pagina: Page): Promise<unknown> =>
  pagina.evaluate('talvim.empresa.obter().then((empresa) => empresa?.nome)')
