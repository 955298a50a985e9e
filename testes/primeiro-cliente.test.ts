import { chromium, type Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'

test('pelo npm start e sem roteiro, um cliente da página dos celulares é respondido, também no dia seguinte', async () => {
  const app = await abrirApp({}, 'ferramentas/iniciar.mjs')
  onTestFinished(app.fechar)
  const navegador = await chromium.launch({ executablePath: acharNavegador() })
  onTestFinished(() => navegador.close())
  const celulares = await navegador.newPage()
  celulares.setDefaultTimeout(60_000)

  const entrada = await app.pagina()
  const pagina = await app.aoReabrir(() =>
    entrada.evaluate(`void talvim.contas
      .criarConta({ nome: 'Rosa', email: 'rosa@padaria.example', documento: '52998224725' })
      .then(({ chave }) => talvim.contas.entrarComChave(chave))`),
  )
  await pagina.getByText('Teresa').waitFor()
  await pagina.evaluate(`(async () => {
    await talvim.ants.hire('lia')
    await talvim.ants.setSchedule('lia', { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: 'UTC' })
    await talvim.ants.setInstrucoes('lia', 'Responda a todos os clientes.')
    await talvim.ants.start('lia')
    await talvim.whatsapp.connect()
  })()`)

  await celulares.goto(enderecoDosCelulares(app))
  await celulares.getByRole('button', { name: 'Ler o código' }).click()
  await serRespondido(celulares, pagina, 'Tem pão?')

  await app.mandarSair()
  const reaberta = await app.abrir()
  await celulares.goto(enderecoDosCelulares(app))
  await serRespondido(celulares, reaberta, 'E bolo?')
}, 180_000)

const enderecoDosCelulares = (app: App): string =>
  app
    .saida()
    .match(/http:\S+\/celulares\//g)
    ?.at(-1) ?? ''

async function serRespondido(celulares: Page, pagina: Page, texto: string): Promise<void> {
  await expect.poll(() => pagina.evaluate('talvim.whatsapp.monitor()')).toMatchObject({ aoVivo: true })
  await celulares.getByRole('textbox', { name: 'Mensagem' }).fill(texto)
  await celulares.keyboard.press('Enter')
  await celulares.getByText(`Olá! Recebi a sua mensagem: “${texto}”.`).waitFor()
}
