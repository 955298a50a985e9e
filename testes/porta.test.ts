import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import { CANAIS_COM_ARGUMENTOS, pedidosTortos } from '#apoio/pedidos-tortos'
import { iniciarServicoLocal } from '../servico-local/servico'
import { montarApi } from '../src/preload/api'

vi.setConfig({ testTimeout: 180_000 })

test('depois de cada canal receber cada tipo em cada argumento, todas as telas ainda abrem', async () => {
  const pasta = await mkdtemp(join(tmpdir(), 'talvim-porta-'))
  const servico = await iniciarServicoLocal({ porta: 0, pasta })
  onTestFinished(() => servico.fechar().then(() => rm(pasta, { recursive: true })))
  await writeFile(join(pasta, 'xdg-open'), '#!/bin/sh\n', { mode: 0o755 })
  const { app, pagina } = await abrirNaConta(servico.criarConta(), {
    TALVIM_API_URL: servico.endereco,
    TALVIM_WS_URL: servico.enderecoDoRelay,
    TALVIM_SITE_URL: servico.endereco,
    PATH: [pasta, process.env.PATH].join(delimiter),
  })
  await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: 'Lia' }).waitFor()
  await pagina.evaluate("talvim.ants.hire('lia')")
  const erros: string[] = []
  pagina.on('pageerror', (erro) => erros.push(erro.message))
  fecharAsPerguntas(pagina)

  const metodos = metodosPorCanal()
  for (const canal of CANAIS_COM_ARGUMENTOS) {
    for (const argumentos of pedidosTortos(canal, 'lia')) {
      const escritos = argumentos.map((valor) => JSON.stringify(valor) ?? 'undefined')
      await pagina.evaluate(`${metodos.get(canal)}(${escritos}).catch(() => {})`)
    }
  }

  await pagina.reload()
  const telas = pagina.getByRole('navigation', { name: 'Telas' }).getByRole('button')
  await telas.first().waitFor()
  for (const tela of await telas.all()) {
    await tela.click()
    // As respostas chegam em ordem: depois desta, a tela já recebeu o que pediu ao abrir.
    await pagina.evaluate('talvim.chat.grupos().then(() => new Promise(requestAnimationFrame))')
    expect(await pagina.getByRole('main').innerText()).not.toMatch(/^$|Não consegui (mostrar|ler)/)
  }
  await telas.filter({ hasText: 'Obreleiro' }).click()
  await pagina.getByText('tolice', { exact: true }).first().waitFor()
  expect(erros).toEqual([])
  expect(app.saida()).not.toContain('TypeError')
})

test('com o serviço mudo, o aplicativo sai da tela de espera e abre na conta guardada', async () => {
  const mudo = createServer(() => {})
  await once(mudo.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => mudo.close().closeAllConnections())
  const onde = `127.0.0.1:${(mudo.address() as AddressInfo).port}`
  const { app, pagina } = await abrirNaConta('TALVIM-SEGREDO', {
    TALVIM_API_URL: `http://${onde}`,
    TALVIM_WS_URL: `ws://${onde}`,
    TALVIM_SITE_URL: `http://${onde}`,
  })
  await pagina.getByRole('navigation', { name: 'Telas' }).waitFor()
  await expect.poll(app.saida).toContain('[servico] /me falhou: sem resposta')
  expect(app.saida()).not.toContain('SEGREDO')
})

async function abrirNaConta(
  chave: string,
  ambiente: Record<string, string>,
): Promise<{ app: App; pagina: Page }> {
  const app = await abrirApp(ambiente)
  onTestFinished(app.fechar)
  await app.matar()
  await writeFile(join(app.pastaDeDados, 'conta-ativa.json'), JSON.stringify({ chave }))
  return { app, pagina: await app.abrir() }
}

/** Um pedido que pergunta algo ao gestor só termina quando a pergunta se fecha. */
function fecharAsPerguntas(pagina: Page): void {
  pagina.context().on('page', (pergunta) => {
    // O clique fecha a janela antes de ele mesmo terminar.
    pergunta
      .getByRole('button', { name: 'Cancelar' })
      .click()
      .catch(() => {})
  })
}

/** A página só alcança um canal pelo método dele, como `talvim.ants.hire`. */
function metodosPorCanal(): Map<string, string> {
  const metodos = new Map<string, string>()
  let atual = ''
  const percorrer = (valor: object, caminho: string): void => {
    atual = caminho
    if (typeof valor === 'function') valor()
    else for (const [nome, dentro] of Object.entries(valor)) percorrer(dentro, `${caminho}.${nome}`)
  }
  const anotar = async (canal: string) => metodos.set(canal, atual)
  percorrer(
    montarApi(anotar, () => () => {}),
    'talvim',
  )
  return metodos
}
