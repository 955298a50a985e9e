import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { abrirJanelaDeTeste, type JanelaDeTeste } from '#apoio/janela'
import { escolherArquivo, escolherOndeSalvar, escolherPasta } from '#main/tela/seletor/seletores'
import { type Pergunta, perguntar } from './perguntas'

let aberta: JanelaDeTeste
const PERGUNTA: Pergunta = {
  titulo: 'Apagar os dados desta conta',
  mensagem: 'Apagar tudo de "<b>Padaria</b>"?',
  detalhe: 'Não dá para desfazer.',
  botoes: ['Apagar tudo', 'Guardar', 'Cancelar'],
  padrao: 1,
  cancelar: 2,
}

beforeAll(async () => {
  aberta = await abrirJanelaDeTeste()
  mkdirSync(join(aberta.casa, 'Documents', 'Notas fiscais'), { recursive: true })
  for (const nome of ['preços.xlsx', 'logo.png', 'mudança.talvim'])
    writeFileSync(join(aberta.casa, 'Documents', nome), '')
})
afterAll(() => aberta.fechar())

const respostas: [como: string, gesto: (dialogo: Page) => Promise<unknown>, esperada: number][] = [
  ['clicar em um botão', (d) => d.getByRole('button', { name: 'Apagar tudo' }).click(), 0],
  ['apertar Enter escolhe o padrão', (d) => d.keyboard.press('Enter'), 1],
  ['as setas alcançam os outros botões', (d) => apertar(d, 'ArrowLeft', 'Enter'), 0],
  ['Esc cancela', (d) => d.keyboard.press('Escape'), 2],
  ['fechar a janela cancela', (d) => d.close(), 2],
]
for (const [como, gesto, esperada] of respostas)
  test(`pergunta: ${como}`, async () => {
    const resposta = perguntar({ ...PERGUNTA, dona: aberta.janela })
    // A janela se fecha no meio do gesto que a responde.
    await gesto(await aberta.dialogo()).catch(() => {})
    expect(await resposta).toBe(esperada)
  })

test.each([
  ['o Enter cancela', ['Apagar', 'Cancelar'], 1, 1, 'Apagar'],
  ['o "Cancelar" vem antes', ['Cancelar', 'Apagar'], 0, 0, 'Apagar'],
  ['o Enter segue adiante', ['Reiniciar agora', 'Depois'], 0, 1, 'Reiniciar agora'],
  ['há um botão só', ['Entendi'], 0, 0, 'Entendi'],
])('só o caminho adiante é pintado quando %s', async (_caso, botoes, padrao, cancelar, pintado) => {
  const resposta = perguntar({ mensagem: 'E agora?', botoes, padrao, cancelar, dona: aberta.janela })
  const dialogo = await aberta.dialogo()
  expect(await dialogo.locator('button.principal').allInnerTexts()).toEqual([pintado])
  expect(await dialogo.locator('button:focus-visible').innerText()).toBe(botoes[padrao])
  await dialogo.close()
  await resposta
})

test('a pergunta mostra os textos como são e prende a janela dona até a resposta', async () => {
  await aberta.pagina.getByLabel('Nota').focus()
  const resposta = perguntar({ ...PERGUNTA, dona: aberta.janela })
  const seguinte = perguntar({ ...PERGUNTA, mensagem: 'E agora?', dona: aberta.janela })
  const dialogo = await aberta.dialogo()
  expect(await dialogo.title()).toBe(PERGUNTA.titulo)
  expect(await dialogo.getByRole('heading').innerText()).toBe(PERGUNTA.mensagem)
  expect(await falhasDeAcessibilidade(dialogo)).toEqual([])

  const nota = await aberta.pagina.getByLabel('Nota').boundingBox()
  const escrever = async (texto: string) => {
    await aberta.pagina.mouse.click((nota?.x ?? 0) + 5, (nota?.y ?? 0) + 5)
    await aberta.pagina.keyboard.type(texto)
    return aberta.pagina.evaluate("document.querySelector('input').value")
  }
  expect(await escrever('presa')).toBe('')
  await dialogo.close()
  await resposta

  const outro = await aberta.dialogo()
  expect(await outro.getByRole('heading').innerText()).toBe('E agora?')
  await outro.close()
  await seguinte
  expect(await aberta.pagina.evaluate('document.activeElement.tagName')).toBe('INPUT')
  expect(await escrever('solta')).toBe('solta')
})

test('uma pasta vazia é escolhida só com o teclado', async () => {
  const escolha = escolherPasta({ titulo: 'Pasta', botao: 'Liberar esta pasta', dona: aberta.janela })
  const dialogo = await aberta.dialogo()
  await apertar(dialogo, 'ArrowDown', 'Enter')
  await dialogo.getByText('Não há pastas aqui dentro').waitFor()
  expect(await falhasDeAcessibilidade(dialogo)).toEqual([])
  await dialogo
    .getByRole('button', { name: 'Liberar esta pasta' })
    .press('Enter')
    .catch(() => {})
  expect(await escolha).toBe(join(aberta.casa, 'Documents', 'Notas fiscais'))
})

test('uma pasta nova nasce onde o seletor está', async () => {
  const escolha = escolherPasta({ titulo: 'Pasta' })
  const dialogo = await aberta.dialogo()
  await dialogo.getByRole('button', { name: 'Nova pasta' }).click()
  await dialogo.getByLabel('Nome da pasta nova').fill('Clientes')
  await dialogo.keyboard.press('Enter')
  await dialogo.getByRole('button', { name: 'Clientes' }).waitFor()
  await dialogo
    .getByRole('button', { name: 'Escolher esta pasta' })
    .click()
    .catch(() => {})
  expect(await escolha).toBe(join(aberta.casa, 'Documents', 'Clientes'))
})

test('o filtro esconde os outros arquivos, e o caminho digitado alcança qualquer um', async () => {
  const filtros = [
    { nome: 'Planilhas', extensoes: ['xlsx', 'csv'] },
    { nome: 'Todos os arquivos', extensoes: ['*'] },
  ]
  const escolha = escolherArquivo({ titulo: 'Planilha', filtros })
  const dialogo = await aberta.dialogo()
  const nomes = () => dialogo.getByRole('option').allInnerTexts()
  expect(await nomes()).toEqual(expect.arrayContaining(['preços.xlsx']))
  expect(await nomes()).not.toContain('logo.png')
  expect(await falhasDeAcessibilidade(dialogo)).toEqual([])
  await dialogo.getByLabel('Mostrar').selectOption('Todos os arquivos')
  await expect.poll(nomes).toContain('logo.png')

  const caminho = dialogo.getByLabel('Caminho')
  await caminho.fill('não existe.xlsx')
  await caminho.press('Enter')
  await dialogo.getByRole('alert').getByText('Não achei').waitFor()
  await caminho.fill(`"${join(aberta.casa, 'index.html')}"`)
  await caminho.press('Enter').catch(() => {})
  expect(await escolha).toBe(join(aberta.casa, 'index.html'))
})

test('salvar completa a extensão e só troca um arquivo com um segundo sim', async () => {
  const escolha = escolherOndeSalvar({
    titulo: 'Salvar',
    caminhoInicial: join(aberta.casa, 'Documents', 'mudança'),
    filtros: [{ nome: 'Mudança do Talvim', extensoes: ['talvim'] }],
  })
  const dialogo = await aberta.dialogo()
  await dialogo.getByRole('button', { name: 'Salvar' }).click()
  await dialogo
    .getByRole('button', { name: 'Substituir' })
    .click()
    .catch(() => {})
  expect(await escolha).toBe(join(aberta.casa, 'Documents', 'mudança.talvim'))
})

test('desistir do seletor responde nulo', async () => {
  const escolha = escolherArquivo({ titulo: 'Logo', dona: aberta.janela })
  await (await aberta.dialogo()).keyboard.press('Escape').catch(() => {})
  expect(await escolha).toBeNull()
})

async function apertar(pagina: Page, ...teclas: string[]): Promise<void> {
  for (const tecla of teclas) await pagina.keyboard.press(tecla)
}
