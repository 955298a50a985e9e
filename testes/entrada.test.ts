import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { defeitosDaTela } from '#apoio/aparencia'
import { type Bancada, montarBancada } from '#apoio/pagina'
import type { Atendentes } from '#shared/canais'

let bancada: Bancada
beforeAll(async () => {
  bancada = await montarBancada()
})
afterAll(() => bancada.fechar())

const sol = { id: 'a1', cliente: 'Padaria Sol', ultimoAcessoEm: '', ativa: false, deixouDeAtender: true }

async function abrirEntrada(principal: Atendentes) {
  const { pagina } = await bancada.abrir({
    'contas:estado': () => ({ ativa: false }),
    'contas:listar': () => [],
    'ants:list': () => [],
    ...principal,
  })
  await pagina.getByLabel('Chave da conta').waitFor()
  return pagina
}

test('dois Enter criam uma conta só, e a entrada que falhou se repete com a chave emitida', async () => {
  const criarConta = vi.fn(async () => ({ ok: true, chave: 'TLV-NOVA' }) as const)
  const entrarComChave = vi
    .fn<NonNullable<Atendentes['contas:entrarComChave']>>()
    .mockResolvedValueOnce({ ok: false, motivo: 'offline' })
    .mockResolvedValueOnce({ ok: true, cliente: 'Loja da Bia' })
  const pagina = await abrirEntrada({
    'contas:criarConta': criarConta,
    'contas:entrarComChave': entrarComChave,
  })

  await pagina.getByText('Criar minha conta agora').click()
  await pagina.getByLabel('Nome ou empresa').fill('Loja da Bia')
  await pagina.getByLabel('E-mail').fill('bia@loja.com')
  await pagina.getByLabel('CPF ou CNPJ').fill('123.456.789-01')
  // No mesmo instante, antes que a tela possa desligar o botão.
  await pagina.locator('.criar-conta').evaluate((formulario) => {
    const { requestSubmit } = formulario as unknown as { requestSubmit: () => void }
    requestSubmit.call(formulario)
    requestSubmit.call(formulario)
  })
  await pagina.getByRole('alert').getByText('Confira a internet').waitFor()
  expect(await pagina.getByLabel('Chave da conta').inputValue()).toBe('')

  await pagina.getByRole('button', { name: 'Entrar na minha conta' }).click()
  await pagina.getByRole('strong').getByText('Loja da Bia').waitFor()
  expect(criarConta.mock.calls).toEqual([
    [{ nome: 'Loja da Bia', email: 'bia@loja.com', documento: '123.456.789-01' }],
  ])
  expect(entrarComChave.mock.calls).toEqual([['TLV-NOVA'], ['TLV-NOVA']])
})

test('fechar o cadastro devolve o foco à chave e guarda o que foi digitado', async () => {
  const pagina = await abrirEntrada({})
  await pagina.getByText('Criar minha conta agora').click()
  await pagina.keyboard.type('Loja da Bia')
  await pagina.getByText('Já tenho uma chave').click()
  await pagina.keyboard.type('TLV')
  await pagina.getByText('Criar minha conta agora').click()
  expect(await pagina.getByLabel('Chave da conta').inputValue()).toBe('TLV')
  expect(await pagina.getByLabel('Nome ou empresa').inputValue()).toBe('Loja da Bia')
})

test('o cadastro abre sem o erro da chave e diz o que falta; sem chaveiro, a tela avisa', async () => {
  const pagina = await abrirEntrada({
    'contas:entrarComChave': () => ({ ok: false, motivo: 'recusada' }),
    'contas:podeLembrar': () => false,
  })
  await pagina.getByText('não vou lembrar a sua conta').waitFor()
  await pagina.keyboard.type('errada\n')
  await pagina.getByRole('alert').getByText('Chave não reconhecida.').waitFor()
  await pagina.getByText('Criar minha conta agora').click()
  await pagina.keyboard.type('Loja da Bia')
  await pagina.getByRole('button', { name: 'Criar conta e entrar', description: 'Falta um e-mail' }).waitFor()
  expect(await pagina.getByRole('alert').count()).toBe(0)
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
})

test('a recusa do cadastro aparece junto do botão dele, e some quando ele corrige o que escreveu', async () => {
  const pagina = await abrirEntrada({
    'contas:criarConta': () => ({ ok: false, erro: 'Esse CPF não existe.' }),
  })
  await pagina.getByText('Criar minha conta agora').click()
  await pagina.getByLabel('Nome ou empresa').fill('Loja da Bia')
  await pagina.getByLabel('E-mail').fill('bia@loja.com')
  await pagina.getByLabel('CPF ou CNPJ').fill('123.456.789-00')
  const criar = pagina.getByRole('button', { name: 'Criar conta e entrar' })
  const antes = await criar.boundingBox()
  await criar.click()
  const recusa = pagina.locator('.criar-conta').getByRole('alert')
  await recusa.getByText('Esse CPF não existe.').waitFor()
  expect(await criar.boundingBox()).toEqual(antes)
  await pagina.getByLabel('CPF ou CNPJ').fill('123.456.789-09')
  await recusa.waitFor({ state: 'detached' })
})

test('com várias contas lembradas, a recusa da chave aparece dentro da janela', async () => {
  const lembradas = ['a1', 'a2', 'a3', 'a4', 'a5', 'a6'].map((id) => ({ ...sol, id }))
  const pagina = await abrirEntrada({
    'contas:listar': () => lembradas,
    'contas:entrarComChave': () => ({ ok: false, motivo: 'recusada' }),
  })
  await pagina.getByText('Entrar de novo').waitFor()
  await pagina.keyboard.type('errada\n')
  const { y = 0, height = 0 } = (await pagina.getByRole('alert').boundingBox()) ?? {}
  expect(y + height).toBeLessThan(pagina.viewportSize()?.height ?? 0)
})

test('a conta lembrada que não abre devolve a tela; a que abre a mantém ocupada até reabrir', async () => {
  const entrar = vi.fn(async () => true).mockResolvedValueOnce(false)
  const pagina = await abrirEntrada({ 'contas:listar': () => [sol], 'contas:entrar': entrar })
  const conta = pagina.getByRole('button', { name: 'Padaria Sol' })

  await conta.click()
  await pagina.getByRole('alert').getByText('Cole a chave de novo').waitFor()
  expect(await conta.isEnabled()).toBe(true)

  await conta.click()
  await expect.poll(() => entrar.mock.calls.length).toBe(2)
  await pagina.waitForTimeout(50)
  expect(await conta.isDisabled()).toBe(true)
  expect(await pagina.getByRole('alert').count()).toBe(0)
})

test('apagar mostra a recusa como veio, cala o cancelamento e relê as contas', async () => {
  const recusa = 'Saia desta conta antes de apagar os dados dela.'
  const apagarDados = vi
    .fn<NonNullable<Atendentes['contas:apagarDados']>>()
    .mockResolvedValueOnce({ ok: false, erro: 'cancelado' })
    .mockResolvedValueOnce({ ok: false, erro: recusa })
    .mockResolvedValueOnce({ ok: true })
  const listar = vi.fn(() => (apagarDados.mock.calls.length < 3 ? [sol] : []))
  const pagina = await abrirEntrada({ 'contas:listar': listar, 'contas:apagarDados': apagarDados })
  const apagar = pagina.getByRole('button', { name: 'Apagar dados' })
  await pagina.evaluate(`localStorage['rascunho:${sol.id}'] = localStorage['rascunho:outra'] = 'texto'`)

  await apagar.click()
  await expect.poll(() => listar.mock.calls.length).toBe(2)
  expect(await pagina.getByRole('alert').count()).toBe(0)
  await apagar.click()
  expect(await pagina.getByRole('alert').textContent()).toBe(`⚠️ ${recusa}`)
  await apagar.click()
  await pagina.getByText('Entrar de novo').waitFor({ state: 'detached' })
  expect(
    await pagina.evaluate('Object.keys(localStorage).filter((chave) => /^rascunho/.test(chave))'),
  ).toEqual(['rascunho:outra'])
})

test('esquecer uma conta diz antes o que faltará para voltar, e só um sim a tira da lista', async () => {
  const confirmar = vi.fn(async (_titulo: unknown, _detalhe: unknown) => true).mockResolvedValueOnce(false)
  const esquecer = vi.fn(() => true)
  const pagina = await abrirEntrada({
    'contas:listar': () => (esquecer.mock.calls.length ? [] : [sol]),
    'contas:esquecer': esquecer,
    'ui:confirmar': confirmar,
  })
  await pagina.getByRole('button', { name: 'Esquecer' }).click()
  await expect.poll(() => confirmar.mock.calls.length).toBe(1)
  expect(confirmar.mock.calls[0]?.[1]).toMatch(/vai precisar da chave.*peça antes a .+@/s)
  expect(esquecer).not.toHaveBeenCalled()
  await pagina.getByRole('button', { name: 'Esquecer' }).click()
  await pagina.getByText('Entrar de novo').waitFor({ state: 'detached' })
})

test('a conta que o serviço deixou de aceitar diz por que a entrada apareceu, e a quem escrever', async () => {
  const pagina = await abrirEntrada({
    'contas:estado': () => ({ ativa: false, erro: 'recusada' }),
    'contas:listar': () => [sol],
  })
  await pagina
    .getByRole('alert')
    .getByText(/não está aceitando a chave.*Escreva para .+@/)
    .waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
})
