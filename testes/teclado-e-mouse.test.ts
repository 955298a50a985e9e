import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type App, abrirApp } from '#apoio/app'
import { abrirMesa, type Mesa } from '#apoio/mesa'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

const pasta = mkdtempSync(join(tmpdir(), 'talvim-mesa-'))
let servico: ServicoLocal
let app: App
let mesa: Mesa
let pagina: Page
let chave: string

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  app = await abrirApp({ TALVIM_API_URL: servico.endereco })
  await app.mandarSair()
  chave = servico.criarConta()
  writeFileSync(join(app.pastaDeDados, 'conta-ativa.json'), JSON.stringify({ chave }))
  mesa = await abrirMesa(app.tela)
  pagina = await app.abrir()
  await pagina.getByText('Teresa').waitFor()
  await pagina.evaluate("talvim.ants.hire('lia')")
})

afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  rmSync(pasta, { recursive: true, force: true })
})

const fechamentos: [como: string, fechar: () => Promise<unknown>][] = [
  ['pelo X', () => mesa.clicarNoX()],
  ['com Alt+F4', () => mesa.teclar('alt+F4')],
  ['pelo sistema que desliga', () => app.mandarSair()],
]
const campos: [oQue: string, rotulo: RegExp, teclas: (vez: number) => string][] = [
  ['o fim do expediente', /^Fim$/, (vez) => `2${vez}:15`],
  ['o apelido', /se chama/i, (vez) => `Lili ${vez}`],
  ['a ordem permanente', /^Ordens permanentes/, (vez) => `Feche o caixa ${vez}`],
]
for (const [vez, [como, fechar]] of fechamentos.entries())
  for (const [oQue, rotulo, teclas] of campos)
    test(`${oQue} que se digitou um instante antes de fechar ${como} está lá na volta`, async () => {
      const texto = teclas(vez)
      const campo = await campoDaLia(rotulo)
      await mesa.clicar(campo)
      if (!texto.includes(':')) await mesa.teclar('ctrl+a')
      await mesa.digitar(texto.replace(':', ''))
      await expect.poll(() => campo.inputValue(), { interval: 10 }).toBe(texto)
      await fechar()
      await app.terminou()

      pagina = await app.abrir()
      expect(await (await campoDaLia(rotulo)).inputValue()).toBe(texto)
    })

test('os atalhos do navegador não fecham, não recarregam e não abrem nada; o botão direito copia e cola', async () => {
  const mensagem = await abrirConversa()
  await mesa.clicar(mensagem)
  await mesa.digitar('bom ')
  await mesa.teclar('ctrl+w', 'F5', 'ctrl+r', 'ctrl+p', 'F7', 'shift+Escape', 'ctrl+n', 'ctrl+f')
  await mesa.digitar('dia')
  await expect.poll(() => mensagem.inputValue()).toBe('bom dia')

  await mesa.teclar('ctrl+a')
  await mesa.clicar(mensagem, 'direito')
  const itens = pagina.getByRole('menuitem')
  await expect.poll(() => itens.allInnerTexts()).toEqual(['Recortar', 'Copiar', 'Colar', 'Selecionar tudo'])
  await mesa.teclar('Down', 'Return')
  await expect.poll(() => mensagem.inputValue()).toBe('')
  await mesa.clicar(mensagem, 'direito')
  await mesa.clicar(itens.getByText('Colar'))
  await expect.poll(() => mensagem.inputValue()).toBe('bom dia')
})

test('no seletor de anexos o Enter anexa, e os atalhos do navegador também não valem', async () => {
  await abrirConversa()
  for (const nome of ['a.txt', 'b.txt', 'c.txt']) writeFileSync(join(pasta, nome), nome)
  await mesa.clicar(pagina.getByRole('button', { name: 'Anexar arquivo' }))
  const seletor = await app.dialogo()
  await mesa.clicar(seletor.getByLabel('Caminho'))
  await mesa.teclar('ctrl+w', 'ctrl+n')
  await mesa.digitar(`${pasta}\n`)
  await mesa.clicar(seletor.getByRole('option', { name: 'a.txt' }))
  await mesa.teclar('shift+Down', 'Return')
  const anexos = pagina.getByRole('button', { name: /^Remover .\.txt$/ })
  await expect.poll(() => anexos.count()).toBe(2)
})

test('o que se digitou um instante antes de entrar em uma conta fica na que estava aberta', async () => {
  await (await campoDaLia(/se chama/i)).fill('Liazinha')
  pagina = await app.entrar(chave)
  expect(await (await campoDaLia(/se chama/i)).inputValue()).toBe('Liazinha')
})

async function campoDaLia(rotulo: RegExp) {
  await pagina.getByRole('button', { name: 'Minha Equipe' }).first().click()
  const linha = pagina.getByRole('button', { name: /Secretária/ }).first()
  if ((await linha.getAttribute('aria-expanded')) !== 'true') await linha.click()
  return pagina.getByLabel(rotulo).and(pagina.locator('input, textarea'))
}

async function abrirConversa() {
  await pagina.getByRole('button', { name: 'Obreleiro' }).first().click()
  return pagina.getByRole('textbox', { name: 'Mensagem' })
}
