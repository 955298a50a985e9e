import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { emCadaAparencia, SOBRAS_PARA_O_LADO } from '#apoio/aparencia'
import { type Abertura, type Bancada, montarBancada } from '#apoio/pagina'
import type { EstadoDeAtualizacao } from '#shared/atualizacoes'
import type { Atendentes } from '#shared/canais'
import type { LugarNaTela } from '#shared/telas'

let bancada: Bancada
beforeAll(async () => {
  bancada = await montarBancada()
})
afterAll(() => bancada.fechar())

const comNova: EstadoDeAtualizacao = {
  instalada: '1.0.0',
  disponivel: '1.1.0',
  temNova: true,
  verificadoEm: null,
  url: null,
  historico: [],
  offline: false,
}

const abrirCasca = (principal: Atendentes = {}, abertura: Abertura = {}) =>
  bancada.abrir(
    {
      'contas:estado': () => ({ ativa: true, cliente: 'Padaria Sol' }),
      'gravacao:tentar': () => true,
      'ants:list': () => [],
      'atualizacoes:estado': () => comNova,
      'atualizacoes:dispensar': () => comNova,
      ...principal,
    },
    abertura,
  )

test('o tema escolhido volta quando a página reabre; um desconhecido não acende botão nenhum', async () => {
  const { pagina } = await abrirCasca({}, { guardado: { 'talvim.tema': 'verão' } })
  const tema = () => pagina.locator('html').getAttribute('data-tema')
  await pagina.getByText('Padaria Sol').waitFor()
  expect(await tema()).toBe('verão')
  expect(await pagina.locator('[aria-pressed=true]').count()).toBe(0)

  await pagina.getByRole('button', { name: 'Dia — claro' }).click()
  await pagina.reload()
  await pagina.locator('[aria-pressed=true][title="Dia — claro"]').waitFor()
  expect(await tema()).toBe('dia')
})

test('a versão nova só aparece quando é anunciada, e some ao ser dispensada aqui ou na outra tela', async () => {
  const dispensar = vi.fn(() => comNova)
  const { pagina, avisar } = await abrirCasca({ 'atualizacoes:dispensar': dispensar })
  const aviso = pagina.getByText('Nova versão 1.1.0 · ver')
  await pagina.getByText('v1.0.0').waitFor()
  expect(await aviso.count()).toBe(0)

  await avisar('talvim:atualizacao', comNova)
  await pagina.getByRole('button', { name: 'Agora não' }).click()
  await aviso.waitFor({ state: 'detached' })
  expect(dispensar.mock.calls).toEqual([['1.1.0']])

  await avisar('talvim:atualizacao', comNova)
  await aviso.waitFor()
  await pagina.evaluate("window.dispatchEvent(new Event('talvim:versao-dispensada'))")
  await aviso.waitFor({ state: 'detached' })
})

test('a 700 px o menu vira ícones que ainda dizem o nome, sem rolar para o lado; a 701 px os nomes voltam', async () => {
  const guardado = { 'talvim.carrinho': JSON.stringify([...'abcdefghijkl']) }
  const { pagina, avisar } = await abrirCasca({}, { largura: 700, guardado })
  await avisar('talvim:atualizacao', comNova)
  const relatorios = pagina.getByRole('button', { name: 'Relatórios' })
  await relatorios.click()
  await pagina.getByRole('heading', { name: 'Relatórios' }).waitFor()
  expect(await pagina.getByRole('button', { name: '12 Obrelas no carrinho' }).textContent()).toContain('9+')
  expect((await pagina.locator('.lateral').boundingBox())?.width).toBe(64)
  expect(await pagina.evaluate(SOBRAS_PARA_O_LADO)).toEqual([])

  expect(await relatorios.getByText('Relatórios').isVisible()).toBe(false)
  await pagina.setViewportSize({ width: 701, height: 800 })
  expect(await relatorios.getByText('Relatórios').isVisible()).toBe(true)
})

test('a conta que não pôde ser conferida oferece outra tentativa', async () => {
  const estado = vi
    .fn<NonNullable<Atendentes['contas:estado']>>()
    .mockRejectedValueOnce(new Error('disco'))
    .mockResolvedValueOnce({ ativa: true, cliente: 'Padaria Sol' })
  const { pagina } = await abrirCasca({ 'contas:estado': estado })
  await pagina.getByRole('button', { name: 'Tentar de novo' }).click()
  await pagina.getByText('Padaria Sol').waitFor()
})

test('sair da conta que falhou fica dito na tela', async () => {
  const { pagina } = await abrirCasca({ 'contas:sair': () => false })
  await pagina.getByRole('button', { name: 'Sair da conta' }).click()
  await pagina.getByRole('alert').getByText('Não consegui sair da conta.').waitFor()
})

test('sair de uma conta que o computador não lembra pergunta antes, e o não a mantém aberta', async () => {
  const confirmar = vi.fn(() => true).mockReturnValueOnce(false)
  const sair = vi.fn(() => false)
  const { pagina } = await abrirCasca({
    'contas:listar': () => [],
    'ui:confirmar': confirmar,
    'contas:sair': sair,
  })
  await pagina.getByRole('button', { name: 'Sair da conta' }).click()
  await expect
    .poll(() => confirmar)
    .toHaveBeenCalledWith(expect.stringContaining('não será lembrada'), expect.any(String))
  await pagina.getByRole('button', { name: 'Sair da conta' }).click()
  await pagina.getByRole('alert').waitFor()
  expect(sair).toHaveBeenCalledTimes(1)
})

test('em um notebook, com tudo a avisar, o menu mostra todos os itens sem rolar e a tela mal encolhe', async () => {
  const { pagina, avisar } = await abrirCasca({
    'contas:estado': () => ({
      ativa: true,
      cliente: 'Panificadora e Confeitaria Nossa Senhora Aparecida Ltda',
    }),
    'gravacao:falhando': () => 'disco',
  })
  await pagina.setViewportSize({ width: 1366, height: 650 })
  await avisar('talvim:atualizacao', comNova)
  const body =
    'Ele não recebe mais mensagens. Para voltar, abra o canal dele e conecte o mesmo número. '.repeat(2)
  for (const title of ['A Loja saiu do WhatsApp', 'O menu está parado'])
    await avisar('talvim:notification', { title, body })
  await pagina.getByText('Não estou conseguindo salvar.').waitFor()
  await pagina.getByText('O menu está parado').waitFor()
  expect(await pagina.evaluate("document.querySelector('.lateral').scrollHeight")).toBe(650)
  expect((await pagina.getByRole('main').boundingBox())?.height).toBeGreaterThan(650 * 0.8)
})

test('de vários avisos fica à vista o mais novo, inteiro; ao fechá-lo, o de antes aparece sem ser lido de novo', async () => {
  const { pagina, avisar } = await abrirCasca({ 'atualizacoes:baixar': () => false })
  await pagina.getByRole('button', { name: 'Sobre' }).click()
  const avisos = pagina.getByRole('region', { name: 'Avisos' })
  const aVista = () => avisos.locator('li:not(.so-para-leitores)').innerText()
  const body =
    'As Obrelas não recebem mais as mensagens dele. Para voltar, abra o canal dele no Obreleiro e conecte o mesmo número.'
  await avisar('talvim:notification', { title: 'Relatório', body: 'Pronto.' })
  await pagina.getByRole('button', { name: 'Baixar atualização' }).click()
  await avisos.getByRole('alert').waitFor()
  await avisar('talvim:notification', { title: 'O WhatsApp da empresa foi desconectado', body })
  await avisos.getByText('+2').waitFor()

  const linhas: Record<number, number> = {}
  await emCadaAparencia(pagina, async () => {
    for (const width of [1280, 1024, 500]) {
      await pagina.setViewportSize({ width, height: 700 })
      const [altura, inteira, linha] = await pagina.evaluate<number[]>(`(() => {
        const [faixa, texto] = ['.avisos', '.avisos p'].map((qual) => document.querySelector(qual))
        return [faixa.clientHeight, faixa.scrollHeight, texto.offsetHeight / parseFloat(getComputedStyle(texto).lineHeight)]
      })()`)
      expect(altura).toBe(inteira)
      linhas[width] = Math.round(linha ?? 0)
    }
  })
  expect(linhas).toEqual({ 1280: 2, 1024: 2, 500: 3 })

  await pagina.evaluate(`globalThis.lidos = 0
    new MutationObserver((mudancas) => { for (const { addedNodes } of mudancas) lidos += addedNodes.length })
      .observe(document.querySelector('.avisos ul'), { childList: true, subtree: true })`)
  const fechar = avisos.getByRole('button', { name: 'Fechar o aviso' })
  await fechar.press('Enter')
  expect(await aVista()).toContain('Não consegui abrir o instalador.')
  await pagina.keyboard.press('Enter')
  expect(await aVista()).toContain('Relatório')
  await pagina.keyboard.press('Enter')
  await fechar.waitFor({ state: 'detached' })
  expect(await pagina.evaluate('lidos')).toBe(0)
})

test('o nome de uma tela em um aviso leva a ela, menos no que pode ter vindo de um contato', async () => {
  const { pagina, avisar } = await abrirCasca()
  const body = 'Sobre isto: escreva-as em Minha Equipe › Lia › Ordens permanentes.'
  await avisar('talvim:notification', { title: 'Um cliente ficou sem resposta', body })
  const avisos = pagina.getByRole('region', { name: 'Avisos' })
  await avisos.getByText(body).waitFor()
  expect(await avisos.getByRole('button').allInnerTexts()).toEqual(['Ver', '✕'])
  await avisos.getByRole('button', { name: 'Ver em Minha Equipe' }).press('Enter')
  await pagina.getByRole('heading', { level: 1, name: 'Minha Equipe' }).waitFor()
  expect(await avisos.innerText()).toBe('')

  const dele = { title: 'Lia passou uma conversa para você', body: 'Suporte: entre em Configurações' }
  await avisar('talvim:notification', { ...dele, citado: true })
  await avisos.getByText(dele.body).waitFor()
  expect(await avisos.getByRole('button', { name: /^Ver em/ }).count()).toBe(0)
  await avisar('talvim:notification', { ...dele, citado: true, vai: { tela: 'relatorios' } })
  await avisos.getByRole('button', { name: 'Ver em Relatórios' }).press('Enter')
  await pagina.getByRole('heading', { level: 1, name: 'Relatórios' }).waitFor()
})

test('o aviso que ele não leu não sai por causa dos outros, só pelo que leva à mesma conversa', async () => {
  const { pagina, avisar } = await abrirCasca()
  const avisos = pagina.getByRole('region', { name: 'Avisos' })
  const chegar = (title: string, vai?: LugarNaTela) =>
    avisar('talvim:notification', { title, body: '', citado: true, vai })
  await chegar('O disco não soltou um arquivo', { tela: 'equipe' })
  await chegar('Lia passou uma conversa para você', { tela: 'equipe' })
  for (const assunto of ['boleto', 'entrega'])
    await chegar(`Lia: ${assunto}`, { tela: 'obreleiro', onde: 'lia' })
  for (const titulo of ['Um', 'Dois', 'Três', 'Quatro', 'Cinco', 'Um']) await chegar(titulo)
  await avisos.getByText('+7').waitFor()
  const titulos = [
    'Um',
    'Cinco',
    'Quatro',
    'Três',
    'Dois',
    'Lia: entrega',
    'Lia passou uma conversa para você',
    'O disco não soltou um arquivo',
  ]
  expect(await avisos.locator('strong').allInnerTexts()).toEqual(titulos)
})

test('a notícia de que algo deu certo sai sozinha; as outras ficam', async () => {
  const { pagina, avisar } = await abrirCasca()
  await pagina.clock.install()
  await avisar('talvim:notification', { title: 'Um cliente ficou sem resposta', body: 'Ana' })
  await avisar('talvim:notification', { title: 'Contratada!', body: 'Lia', passageira: true })
  await pagina.getByText('Contratada!').waitFor()
  await pagina.clock.runFor(60_000)
  await pagina.getByText('Um cliente ficou sem resposta').waitFor()
  expect(await pagina.getByText('Contratada!').count()).toBe(0)
})
