import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'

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

test('"Recarregar" em uma página que quebrou traz o aplicativo de volta, com o que ele tinha', async () => {
  const quebrada = await app.pagina()
  await guardarEmpresa(quebrada, 'Oficina do Zé')
  const fio = await quebrada.context().newCDPSession(quebrada)
  void fio.send('Page.crash').catch(() => {})
  await quebrada.waitForEvent('crash')
  const pagina = await app.aoReabrir(async () => void fio.send('Page.reload').catch(() => {}))
  expect(await nomeDaEmpresa(pagina)).toBe('Oficina do Zé')
}, 60_000)

test('pelo npm start, o serviço local atravessa a troca de conta e termina com o aplicativo', async () => {
  const iniciado = await abrirApp({}, 'ferramentas/iniciar.mjs')
  onTestFinished(iniciado.fechar)
  const entrada = await iniciado.pagina()
  const pagina = await iniciado.aoReabrir(() =>
    entrada.evaluate(`void talvim.contas
      .criarConta({ nome: 'Rosa', email: 'rosa@padaria.example', documento: '1' })
      .then(({ chave }) => talvim.contas.entrarComChave(chave))`),
  )
  // Só o catálogo do serviço tem a Teresa.
  await pagina.getByText('Teresa').waitFor()
  await guardarEmpresa(pagina, 'Padaria da Rosa')

  // Só responde quando ninguém mais segura a saída: nem o aplicativo reaberto, nem o serviço.
  await iniciado.mandarSair()
  expect(await nomeDaEmpresa(await iniciado.abrir())).toBe('Padaria da Rosa')
}, 90_000)

const guardarEmpresa = (pagina: Page, nome: string): Promise<unknown> =>
  pagina.evaluate(`talvim.empresa.salvar({ nome: ${JSON.stringify(nome)} })`)

const nomeDaEmpresa = (pagina: Page): Promise<unknown> =>
  pagina.evaluate('talvim.empresa.obter().then((empresa) => empresa?.nome)')
