import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { quadrado } from '#apoio/desenhos'
import { bancadaDeTelas } from '#apoio/telas'
import type { Atendentes } from '#shared/canais'
import type { MemoriaEmpresa } from '#shared/empresa'

const abrirTela = bancadaDeTelas()

const PADARIA: MemoriaEmpresa = {
  nome: 'Padaria Sol',
  oQueFaz: 'Pães, bolos e encomendas para festas no bairro.',
  tomDeVoz: 'Simpático e direto.',
  naoQuero: ['Prometer desconto.', 'Falar de política.'],
  pessoas: [{ nome: 'Marta', quemE: 'cuida do financeiro', chatId: '5511988887777@c.us' }],
  regras: ['Encomenda só com dois dias de antecedência.'],
  marca: { logo: 'sol.png' },
  atualizadoEm: '2025-03-10T12:00:00',
}

async function abrirFicha(guardada: MemoriaEmpresa | null, principal: Atendentes = {}) {
  // O que volta nunca é igual ao que foi: só a hora dele pode aparecer na tela.
  const salvar = vi.fn((_: unknown) => ({ ...PADARIA, atualizadoEm: '2025-08-05T14:30:00' }))
  const aberta = await abrirTela('Minha Empresa', {
    'empresa:obter': () => guardada,
    'empresa:salvar': salvar,
    ...principal,
  })
  const salva = () => expect.poll(() => salvar.mock.lastCall?.[0])
  return { ...aberta, salvar, salva }
}

test('os campos ficam com o que foi digitado, vírgula inclusive, e sair da tela salva a última tecla', async () => {
  const { pagina, ir, salva } = await abrirFicha(null)
  await pagina.getByLabel('Nome da empresa').fill(' Doce Lar ')
  await pagina.locator('summary').press('Enter')
  await pagina.getByRole('textbox', { name: 'Cores' }).pressSequentially('#fff, azul,')
  await salva().toMatchObject({ nome: 'Doce Lar', marca: { cores: ['#fff', 'azul'] } })
  await pagina.getByText('Última mudança em 05/08, 14:30.').waitFor()
  expect(await pagina.getByRole('textbox', { name: 'Cores' }).inputValue()).toBe('#fff, azul,')
  expect(await pagina.getByLabel('Nome da empresa').inputValue()).toBe(' Doce Lar ')

  await pagina.getByLabel('Missão').fill('Adoçar')
  await ir('Carrinho')
  await salva().toMatchObject({ missao: 'Adoçar' })
})

test('o nome da conta só vira o da empresa se ele quiser, e nada sai do lugar', async () => {
  const { pagina, salvar, salva, ir } = await abrirFicha(null)
  const oferta = pagina.getByRole('button', { name: 'Usar "Padaria Sol", o nome da sua conta' })
  await oferta.waitFor()
  expect(salvar).not.toHaveBeenCalled()
  const tomDeVoz = pagina.getByLabel('Tom de voz')
  const antes = await tomDeVoz.boundingBox()
  await oferta.press('Enter')
  await salva().toMatchObject({ nome: 'Padaria Sol' })
  await oferta.waitFor({ state: 'hidden' })
  expect(await tomDeVoz.boundingBox()).toEqual(antes)
  await pagina.keyboard.type(' e Mar')
  await ir('Carrinho')
  await salva().toMatchObject({ nome: 'Padaria Sol e Mar' })
})

test('pelo teclado, a linha nova recebe o foco, a quarta proibição não entra e a removida não leva a vizinha', async () => {
  const { pagina, salva } = await abrirFicha(PADARIA)
  const adicionar = pagina.getByRole('button', { name: 'Adicionar', exact: true })
  await adicionar.press('Enter')
  await pagina.keyboard.type('Vender fiado.')
  expect(await adicionar.isDisabled()).toBe(true)
  await pagina.getByRole('button', { name: 'Remover proibição 1' }).dblclick()
  await salva().toMatchObject({ naoQuero: ['Falar de política.', 'Vender fiado.'] })

  await pagina.getByRole('button', { name: 'Remover regra 1' }).press('Enter')
  await pagina.keyboard.press('Enter')
  await pagina.keyboard.type('Só Pix.')
  await salva().toMatchObject({ regras: ['Só Pix.'] })
})

test('só a imagem que abre, e que o disco guardou, toma o lugar do logo; sem ele, a ficha vai sem marca', async () => {
  const guardar = vi
    .fn((_imagem: string) => {})
    .mockImplementationOnce(() => {
      throw new Error('disco cheio')
    })
  const { pagina, salva } = await abrirFicha(PADARIA, { 'empresa:guardarLogo': guardar })
  await pagina.getByText('Dados cadastrais').click()
  const escolher = (name: string, buffer: Buffer) =>
    pagina.locator('input[type=file]').setInputFiles({ name, mimeType: 'image/png', buffer })
  for (const estragada of [Buffer.from('isto não é uma imagem'), Buffer.alloc(8 * 2 ** 20 + 1)]) {
    await escolher('novo.png', estragada)
    await pagina.getByText('Não consegui abrir esta imagem.').waitFor()
    await pagina.getByRole('button', { name: 'Fechar o aviso' }).click()
  }
  expect(guardar).not.toHaveBeenCalled()
  await escolher('novo.png', quadrado(16))
  await pagina.getByText('Não mudei o logo').waitFor()
  expect(await pagina.getByLabel('Logo').inputValue()).toBe('sol.png')
  expect(await defeitosDaTela(pagina)).toEqual([])

  await escolher('novo.png', quadrado(16))
  await salva().toMatchObject({ marca: { logo: 'novo.png' } })
  expect(guardar.mock.lastCall?.[0]).toBe(`data:image/png;base64,${quadrado(16).toString('base64')}`)
  await pagina.getByRole('button', { name: 'Tirar', exact: true }).click()
  await salva().toMatchObject({ marca: undefined })
  expect(guardar.mock.lastCall?.[0]).toBe('')
})

test('a ficha que passa do que as Obrelas leem é dita no alto da tela', async () => {
  const { pagina } = await abrirFicha(null)
  const aviso = pagina.getByText('A ficha ficou comprida demais')
  await pagina.getByLabel('Tom de voz').fill('x'.repeat(3578))
  expect(await aviso.count()).toBe(0)
  await pagina.keyboard.type('x')
  await aviso.waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a ficha que não foi lida não abre em branco, e o salvamento que falha é dito e repetido', async () => {
  const obter = vi.fn().mockRejectedValueOnce(new Error('disco')).mockReturnValue(PADARIA)
  const { pagina, salvar } = await abrirFicha(null, { 'empresa:obter': obter })
  await pagina.getByText('Não consegui ler a ficha da sua empresa.').waitFor()
  expect(await pagina.getByRole('textbox').count()).toBe(0)
  await pagina.getByRole('button', { name: 'Tentar de novo' }).click()

  salvar.mockRejectedValueOnce(new Error('disco'))
  await pagina.getByLabel('Nome da empresa').fill('Doce Lar')
  await pagina.getByText('Não consegui salvar. Continuo tentando...').waitFor()
  await pagina.getByText('salvo ✓').waitFor()
  expect(salvar.mock.calls).toMatchObject([[{ nome: 'Doce Lar' }], [{ nome: 'Doce Lar' }]])
})
