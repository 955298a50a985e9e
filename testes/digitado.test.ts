import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

let pasta: string
let servico: ServicoLocal
let app: App
let pagina: Page

beforeAll(async () => {
  pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  app = await abrirApp({ TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco })
  const entrada = await app.pagina()
  pagina = await app.aoReabrir(() =>
    entrada.evaluate(`void talvim.contas
      .criarConta({ nome: 'Rosa', email: 'rosa@padaria.example', documento: '1' })
      .then(({ chave }) => talvim.contas.entrarComChave(chave))`),
  )
  await pagina.getByRole('button', { name: 'Adicionar ao carrinho', description: 'Lia' }).waitFor()
  await pagina.evaluate("talvim.ants.hire('lia')")
  await abrirALinha()
}, 60_000)

afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  await rm(pasta, { recursive: true, force: true })
})

async function abrirALinha(): Promise<void> {
  await pagina.getByTitle('Minha Equipe').click()
  await pagina.getByTitle('Abrir para configurar').click()
}

async function fecharAJanela(): Promise<void> {
  await pagina.close({ runBeforeUnload: true })
  await app.terminou()
}

const casos: [saida: string, campo: string, texto: string, sair: () => Promise<void>][] = [
  ['a janela fechada', 'Fim', '19:45', fecharAJanela],
  ['a janela fechada', 'Ordens permanentes de Lia', 'Nunca dê desconto.', fecharAJanela],
  ['o sistema que desliga', 'Como ela se chama na sua empresa', 'Lili', () => app.mandarSair()],
]
for (const [saida, campo, texto, sair] of casos) {
  test(`${saida} não leva o que ainda se digitava em "${campo}"`, async () => {
    await pagina.getByLabel(campo, { exact: true }).fill(texto)
    await sair()
    pagina = await app.abrir()
    await abrirALinha()
    expect(await pagina.getByLabel(campo, { exact: true }).inputValue()).toBe(texto)
  }, 90_000)
}
