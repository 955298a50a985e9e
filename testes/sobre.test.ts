import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { type App, abrirApp } from '#apoio/app'
import { apertar, irAte } from '#apoio/teclado'
import pacote from '../package.json' with { type: 'json' }
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

const VERSOES = [
  { versao: pacote.version, data: 'no começo' },
  { versao: '98.0', data: '2026-08-29', melhorias: ['Abre mais depressa.'] },
  {
    versao: '99.0',
    data: '2026-09-01T10:00:00Z',
    bugs: Array.from({ length: 40 }, (_, n) => `Conserto ${n + 1}.`),
    novidades: ['semespaço'.repeat(20)],
  },
]

const pasta = mkdtempSync(join(tmpdir(), 'talvim-sobre-'))
const ABERTOS = join(pasta, 'abertos')
let servico: ServicoLocal
let app: App
let pagina: Page

const publicar = (arquivo: object) => writeFileSync(join(pasta, 'versao.json'), JSON.stringify(arquivo))
const resultado = () => pagina.getByRole('main').getByRole('status').innerText()
const dialogos = () => pagina.getByRole('dialog').getByRole('heading', { level: 2 }).allInnerTexts()
const foco = () => pagina.locator(':focus').innerText()
const avisoDaLateral = () => pagina.getByRole('button', { name: /^Nova versão/ })

beforeAll(async () => {
  publicar({})
  writeFileSync(join(pasta, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${ABERTOS}'\n`, { mode: 0o755 })
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  app = await abrirApp({ TALVIM_API_URL: servico.endereco, PATH: [pasta, process.env.PATH].join(delimiter) })
  const entrada = await app.pagina()
  pagina = await app.aoReabrir(() =>
    entrada.evaluate(`void talvim.contas.entrarComChave('${servico.criarConta('Padaria Sol')}')`),
  )
})
afterAll(async () => {
  await app?.fechar()
  await servico?.fechar()
  rmSync(pasta, { recursive: true, force: true })
})

test('quem nunca falou com o site não tem histórico, e a busca que falha não diz que está em dia', async () => {
  await apertar(pagina, 'Sobre')
  await pagina.getByRole('main').getByText(`v${pacote.version}`).waitFor()
  expect(await pagina.getByRole('main').innerText()).toMatch(/Cliente\s+Padaria Sol/)
  expect(await resultado()).toBe('')

  await apertar(pagina, 'Histórico de versões')
  await pagina.getByText('Ainda não tenho o histórico aqui.').waitFor()
  await pagina.keyboard.press('Escape')
  await apertar(pagina, 'Buscar novas atualizações')
  await expect.poll(resultado).toMatch(/^Não consegui falar com o servidor .* nesta máquina\.$/)

  publicar({ versao: '0.9' })
  await pagina.keyboard.press('Enter')
  await expect
    .poll(resultado)
    .toMatch(/^Você está na versão mais recente\s+Última verificação: \d\d\/\d\d\/\d{4}, \d\d:\d\d$/)
})

test('a versão nova chega sozinha depois de abrir, também à tela que já estava aberta', async () => {
  publicar({ versao: '99.0', versoes: VERSOES })
  await app.mandarSair()
  pagina = await app.abrir()
  await apertar(pagina, 'Sobre')
  await avisoDaLateral().waitFor({ timeout: 60_000 })
  await expect.poll(resultado).toContain('Versão 99.0 disponível')
  expect(await defeitosDaTela(pagina)).toEqual([])

  await apertar(pagina, 'Baixar atualização')
  await expect
    .poll(() => existsSync(ABERTOS) && readFileSync(ABERTOS, 'utf8'))
    .toBe(`${servico.endereco}/downloads/talvim-setup.exe\n`)
})

test('as notas abrem por cima do histórico e rolam pelo teclado; cada Esc fecha um e devolve o foco', async () => {
  await apertar(pagina, 'Histórico de versões')
  const linhas = await pagina.getByRole('dialog').getByRole('listitem').allInnerTexts()
  expect(linhas.map((linha) => linha.replace(/\s+/g, ' '))).toEqual([
    'v99.0 01/09/2026 ›',
    'v98.0 29/08/2026 ›',
    `v${pacote.version} instalada no começo ›`,
  ])
  const abrirNotas = async (versao: string) => {
    await apertar(pagina, versao)
    return pagina.getByRole('dialog', { name: versao }).innerText()
  }
  expect(await abrirNotas('v98.0')).toMatch(/^v98.0 · 29\/08\/2026\s+Melhorias\s+Abre mais depressa.\s+✕$/)
  await pagina.mouse.dblclick(5, 5)
  expect(await abrirNotas(`v${pacote.version}`)).toContain('Sem mudanças registradas nesta versão.')
  await pagina.keyboard.press('Escape')

  expect(await abrirNotas('v99.0')).toMatch(/Correção de Bugs.*Novas Funcionalidades/s)
  expect(await defeitosDaTela(pagina)).toEqual([])
  await pagina.keyboard.press('End')
  await expect.poll(async () => (await pagina.getByText('semespaço').boundingBox())?.y).toBeLessThan(800)

  // A tecla segurada se repete.
  await pagina.keyboard.down('Escape')
  await pagina.keyboard.down('Escape')
  await pagina.keyboard.up('Escape')
  expect([await dialogos(), await foco()]).toEqual([['Histórico de versões'], expect.stringMatching('v99.0')])
  await pagina.keyboard.press('Escape')
  expect([await dialogos(), await foco()]).toEqual([[], 'Histórico de versões'])
})

test('"Agora não" cala o aviso de vez, mas a versão continua na tela; a seguinte avisa de novo', async () => {
  // O aviso da lateral tem um botão com o mesmo nome.
  await irAte(pagina, 'button', 'Baixar atualização')
  await pagina.keyboard.press('Tab')
  await pagina.keyboard.press('Enter')
  await expect.poll(resultado).toContain('Combinado, não aviso mais desta versão.')
  expect([await avisoDaLateral().count(), await foco()]).toEqual([0, 'Versão 99.0 disponível'])

  await apertar(pagina, 'Buscar novas atualizações')
  await expect.poll(resultado).toMatch(/Baixar atualização\s+Agora não\s+Ver o que mudou/)
  expect(await avisoDaLateral().count()).toBe(0)

  publicar({ versao: '99.1', versoes: VERSOES })
  await apertar(pagina, 'Buscar novas atualizações')
  await apertar(pagina, 'Relatórios')
  await apertar(pagina, 'Nova versão 99.1')
  await expect.poll(resultado).toMatch(/^Versão 99.1 disponível\s+Baixar atualização\s+Agora não\s+Última/)
})

test('o instalador que não abre é dito', async () => {
  publicar({ versao: '99.2', url: 'file:///C:/instalador.exe' })
  await apertar(pagina, 'Buscar novas atualizações')
  await expect.poll(resultado).toContain('Versão 99.2 disponível')
  await apertar(pagina, 'Baixar atualização')
  await pagina.getByText('Não consegui abrir o instalador.').waitFor()
})
