import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'

let app: App
beforeAll(async () => {
  app = await abrirApp({ TALVIM_API_URL: 'http://127.0.0.1:9' })
})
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
})

test('o gestor sabe que a equipe veio da cópia, e vê a gravação falhar até ela voltar', async () => {
  await guardarEmpresa(await app.pagina(), 'Bar da Lu')
  await app.mandarSair()
  await app.abrir()
  await app.mandarSair()
  const contas = join(app.pastaDeDados, 'clientes')
  const estado = join(contas, readdirSync(contas)[0] ?? '', 'talvim-state.json')
  writeFileSync(estado, '{}')
  const pagina = await app.abrir()
  expect(await app.responder('Entendi')).toContain('Recuperei a sua equipe')
  expect(await nomeDaEmpresa(pagina)).toBe('Bar da Lu')

  mkdirSync(`${estado}.tmp`)
  await guardarEmpresa(pagina, 'Bar do Lu')
  const faixa = pagina.getByRole('region', { name: 'Falha ao salvar' })
  const tentar = faixa.getByRole('button', { name: 'Tentar de novo' })
  await tentar.click()
  await faixa.getByText('Ainda não consegui salvar.').waitFor()
  rmSync(`${estado}.tmp`, { recursive: true })
  // Uma nova tentativa do próprio aplicativo pode chegar antes do clique.
  await Promise.race([tentar.click(), faixa.waitFor({ state: 'detached' })])
  await faixa.waitFor({ state: 'detached' })
})

test('"Recarregar" em uma página que quebrou traz o aplicativo de volta, com o que ele tinha', async () => {
  const quebrada = await app.pagina()
  await guardarEmpresa(quebrada, 'Oficina do Zé')
  const fio = await quebrada.context().newCDPSession(quebrada)
  void fio.send('Page.crash').catch(() => {})
  await quebrada.waitForEvent('crash')
  const pagina = await app.aoReabrir(async () => void fio.send('Page.reload').catch(() => {}))
  expect(await nomeDaEmpresa(pagina)).toBe('Oficina do Zé')
})

test('pelo npm start, o serviço local atravessa a troca de conta e termina com o aplicativo', async () => {
  const iniciado = await abrirApp({}, 'ferramentas/iniciar.mjs')
  onTestFinished(iniciado.fechar)
  const entrada = await iniciado.pagina()
  const pagina = await iniciado.aoReabrir(() =>
    entrada.evaluate(`void talvim.contas
      .criarConta({ nome: 'Rosa', email: 'rosa@padaria.example', documento: '52998224725' })
      .then(({ chave }) => talvim.contas.entrarComChave(chave))`),
  )
  // Só o catálogo do serviço tem a Teresa.
  await pagina.getByText('Teresa').waitFor()
  await guardarEmpresa(pagina, 'Padaria da Rosa')

  // Só responde quando ninguém mais segura a saída: nem o aplicativo reaberto, nem o serviço.
  await iniciado.mandarSair()
  expect(await nomeDaEmpresa(await iniciado.abrir())).toBe('Padaria da Rosa')

  // O Ctrl+C chega também ao serviço e ao lançador.
  iniciado.sinalizarTodos('SIGINT')
  await iniciado.terminou()
  await expect.poll(iniciado.processos).toEqual([])
})

const guardarEmpresa = (pagina: Page, nome: string): Promise<unknown> =>
  pagina.evaluate(`talvim.empresa.salvar({ nome: ${JSON.stringify(nome)} })`)

const nomeDaEmpresa = (pagina: Page): Promise<unknown> =>
  pagina.evaluate('talvim.empresa.obter().then((empresa) => empresa?.nome)')
