import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import { abrirChaveiro, type Chaveiro } from '#apoio/chaveiro'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

let pasta: string
let servico: ServicoLocal
let chaveiro: Chaveiro
let app: App

beforeAll(async () => {
  pasta = await mkdtemp(join(tmpdir(), 'talvim-servico-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  chaveiro = await abrirChaveiro()
  const enderecos = { TALVIM_API_URL: servico.endereco, TALVIM_SITE_URL: servico.endereco }
  app = await abrirApp({ ...enderecos, ...chaveiro.ambiente })
})

afterAll(async () => {
  await app?.fechar()
  await chaveiro?.fechar()
  await servico?.fechar()
  await rm(pasta, { recursive: true, force: true })
})

test('da primeira conta à troca por uma conta lembrada, sem digitar a chave', async () => {
  let pagina = await criarConta(await app.pagina(), 'Padaria da Rosa', 'rosa@padaria.example')
  // Mandado na abertura, antes de a página ouvir.
  await pagina.getByRole('region', { name: 'Avisos' }).getByText('Bem-vindo, Padaria da Rosa!').waitFor()
  await pagina.getByRole('button', { name: 'Noite' }).click()
  servico.whatsapp.vincular()

  // Fechar a janela encerra o aplicativo; ao voltar, a conta e o tema continuam.
  await pagina.close()
  await app.terminou()
  pagina = await app.abrir()
  await pagina.getByText('Padaria da Rosa').waitFor()
  expect(await temaDe(pagina)).toBe('noite')

  // Uma segunda abertura termina sozinha e não toca na que já está aberta.
  await app.abrirDeNovo()
  expect(await pagina.getByText('Padaria da Rosa').isVisible()).toBe(true)

  await pagina.evaluate('talvim.whatsapp.info()')
  pagina = await app.aoReabrir(() => pagina.getByRole('button', { name: 'Sair da conta' }).click())
  await pagina.getByRole('heading', { name: 'Entrar de novo' }).waitFor()
  pagina = await criarConta(pagina, 'Oficina do Zé', 'ze@oficina.example')
  await pagina.getByText('Oficina do Zé', { exact: true }).waitFor()

  pagina = await app.aoReabrir(() => pagina.getByRole('button', { name: 'Sair da conta' }).click())
  // Só a que tinha um número, também depois de outra conta ter sido aberta e fechada.
  pagina = await app.aoReabrir(() => pagina.getByRole('button', { name: /ninguém atende/ }).click())
  await pagina.getByText('Padaria da Rosa').waitFor()
  expect(await temaDe(pagina)).toBe('noite')
})

async function criarConta(pagina: Page, nome: string, email: string): Promise<Page> {
  await pagina.getByRole('button', { name: 'Criar minha conta agora' }).click()
  await pagina.getByLabel('Nome ou empresa').fill(nome)
  await pagina.getByLabel('E-mail').fill(email)
  await pagina.getByLabel('CPF ou CNPJ').fill('529.982.247-25')
  return app.aoReabrir(() => pagina.getByRole('button', { name: 'Criar conta e entrar' }).click())
}

function temaDe(pagina: Page): Promise<string | null> {
  return pagina.locator('html').getAttribute('data-tema')
}
