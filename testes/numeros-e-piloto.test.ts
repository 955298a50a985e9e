import { expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { demorada } from '#apoio/demorada'
import { bancadaDeTelas } from '#apoio/telas'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import type { Atendentes } from '#shared/canais'
import type { NumeroWhatsApp } from '#shared/numeros'
import type { PasseNaTela } from '#shared/passes'
import type { CandidatoAoPiloto, ConfigPiloto, ContatoDoPiloto, PilotoSalvo } from '#shared/piloto'

const abrirTela = bancadaDeTelas()

const numerosDe = (...rotulos: string[]): NumeroWhatsApp[] =>
  rotulos.map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' }))
const contato = (campos: Partial<ContatoDoPiloto>) => ({
  numero: '',
  apelido: '',
  em: '',
  chatId: '',
  ...campos,
})
const SEM_TELEFONE: CandidatoAoPiloto = {
  chatId: '987654321098765@lid',
  numero: '',
  nome: 'Seu gestor',
  quando: '2025-03-10T09:05:00',
  liberado: false,
}

async function abrir(principal: Atendentes, piloto: Partial<ConfigPiloto> = {}) {
  const salvar = vi.fn((config: ConfigPiloto): PilotoSalvo | Promise<PilotoSalvo> => ({
    config,
    recusados: 0,
  }))
  const aberta = await abrirTela('Configurações', {
    'atendimento:obter': configPadraoDeAtendimento,
    'whatsapp:numeros': () => numerosDe('WhatsApp'),
    'piloto:obter': () => ({ ligadoEm: [], contatos: [], atualizadoEm: '', ...piloto }),
    'piloto:salvar': salvar,
    'piloto:numerosDoFeed': () => [SEM_TELEFONE],
    ...principal,
  })
  const botao = (name: string) => aberta.pagina.getByRole('button', { name, exact: true })
  const salvos = () => expect.poll(() => salvar.mock.lastCall?.[0].contatos)
  return { ...aberta, salvar, salvos, botao }
}

test('o nome recusado, o que falhou e o apagado dão lugar ao que está gravado', async () => {
  const renomear = vi.fn().mockReturnValueOnce(false).mockRejectedValueOnce(new Error('disco'))
  const { pagina } = await abrir({
    'whatsapp:numeros': () => numerosDe('Empresa', 'Leads'),
    'whatsapp:numeroRenomear': renomear,
  })
  const campo = pagina.getByLabel('Nome do número Leads')
  for (const nome of [' Vendas ', 'Compras', '  ', 'Leads ']) {
    await campo.fill(nome)
    await campo.press('Tab')
    await expect.poll(() => campo.inputValue()).toBe('Leads')
  }
  await pagina.getByRole('alert').getByText('Não consegui mudar o nome do número "Leads".').waitFor()
  expect(renomear.mock.calls).toEqual([
    [1, 'Vendas'],
    [1, 'Compras'],
  ])
})

test('dois Enter pedem um número só; a recusa guarda o nome, e com oito some o lugar de adicionar', async () => {
  let numeros = numerosDe(...'ABCDEFG')
  const pedido = demorada<{ ok: false; erro: string }>()
  const adicionar = vi.fn().mockReturnValueOnce(pedido.resposta).mockRejectedValue(new Error('disco'))
  const { pagina, botao } = await abrir({
    'whatsapp:numeros': () => numeros,
    'whatsapp:numeroAdicionar': adicionar,
  })
  const novo = pagina.getByLabel('Nome do novo número')
  await novo.fill('  ')
  await novo.press('Enter')
  await novo.fill(' Leads ')
  await novo.press('Enter')
  await novo.press('Enter')
  expect(await botao('Remover B').isDisabled()).toBe(true)
  pedido.responder({ ok: false, erro: 'O lugar ainda está ocupado.' })
  await pagina.getByRole('alert').getByText('O lugar ainda está ocupado.').waitFor()
  expect(adicionar.mock.calls).toEqual([['Leads']])
  expect(await novo.inputValue()).toBe(' Leads ')

  await botao('Adicionar número').waitFor()
  numeros = numerosDe(...'ABCDEFGH')
  await botao('Adicionar número').click()
  await pagina.getByText('Não consegui adicionar o número.').waitFor()
  await novo.waitFor({ state: 'detached' })
})

test('nove dígitos não liberam; dez vão como foram escritos, e a recusa é contada', async () => {
  const { pagina, botao, salvar, salvos } = await abrir({})
  await pagina.getByText('Nenhum número liberado. Enquanto o modo estiver desligado').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  salvar.mockImplementation((config) => ({ config: { ...config, contatos: [] }, recusados: 1 }))
  await pagina.getByLabel('Apelido').fill(' Rosa ')
  await pagina.getByLabel('Número', { exact: true }).fill('(41) 3333-000')
  await pagina.keyboard.press('Enter')
  expect(await botao('Liberar este número').isDisabled()).toBe(true)
  await pagina.keyboard.type('0\n')
  await salvos().toMatchObject([{ numero: '(41) 3333-0000', apelido: 'Rosa', chatId: '' }])
  await pagina.getByText('1 número não foi liberado.').waitFor()
  expect(salvar).toHaveBeenCalledOnce()
})

test('quem escreveu sem telefone entra sem o nome que escolheu, e sai sem levar os outros sem telefone', async () => {
  const outro = contato({ chatId: '111111111111111@lid', apelido: 'Rosa', em: '2025-03-09T10:00:00' })
  const { pagina, botao, salvar, salvos } = await abrir(
    { 'whatsapp:numeros': () => numerosDe('Empresa', 'Leads') },
    { ligadoEm: [1], contatos: [outro] },
  )
  await botao('Ver quem escreveu agora').press('Enter')
  await pagina.getByText('Seu gestor · escreveu 10/03, 09:05').waitFor()
  await pagina.getByText('reservada para vocês por 6 horas').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])

  await botao('Liberar 987654321098765@lid').press('Enter')
  await salvos().toEqual([outro, contato({ chatId: SEM_TELEFONE.chatId, em: expect.any(String) })])
  await pagina.getByText('já liberado').waitFor()
  await botao('Tirar da lista 987654321098765@lid').click()
  await salvos().toEqual([outro])

  await pagina.getByRole('checkbox', { name: 'Empresa' }).click()
  await expect.poll(() => salvar.mock.lastCall?.[0].ligadoEm).toEqual([0, 1])
})

test('quem sai da lista volta a ter o botão de liberar, mesmo liberado desde antes de ela ser aberta', async () => {
  const rosa = { ...SEM_TELEFONE, numero: '5511990000010', chatId: '5511990000010@c.us' }
  const { pagina, botao } = await abrir(
    { 'piloto:numerosDoFeed': () => [SEM_TELEFONE, rosa].map((quem) => ({ ...quem, liberado: true })) },
    { contatos: [contato({ chatId: SEM_TELEFONE.chatId }), contato({ numero: rosa.numero })] },
  )
  await botao('Ver quem escreveu agora').click()
  await botao('Tirar da lista 987654321098765@lid').click()
  await botao('Liberar 987654321098765@lid').waitFor()
  expect(await pagina.getByText('já liberado').count()).toBe(1)
})

test('desligado o piloto, ele vê quantas conversas ainda estão com ele e as devolve de uma vez', async () => {
  const passe = (chatId: string, mais: Partial<PasseNaTela> = {}): PasseNaTela => ({
    chatId,
    nome: chatId,
    desde: '2025-03-10T09:05:00',
    devolveEm: '2025-03-10T15:05:00',
    por: 'gestor',
    slot: 0,
    obrelaNome: null,
    origem: 'piloto',
    ...mais,
  })
  const { origem, ...assumida } = passe('3@c.us')
  let passes = [passe('1@c.us'), passe('2@c.us'), assumida, passe('4@c.us', { slot: 1 })]
  const { pagina, botao } = await abrir(
    {
      'whatsapp:numeros': () => numerosDe('Loja', 'Vendas'),
      'whatsapp:passes': () => ({ sabemos: true, passes }),
      'whatsapp:devolverConversa': (chatId) => {
        passes = passes.filter((um) => um.chatId !== chatId)
        return { ok: true, sabemos: true, passes }
      },
    },
    { ligadoEm: [0, 1] },
  )
  await pagina.getByRole('checkbox', { name: 'Loja' }).click()
  await pagina.getByText('2 conversas do tempo do piloto ainda estão com você.').waitFor()
  await botao('Devolver às Obrelas').click()
  await pagina.getByText('do tempo do piloto').waitFor({ state: 'detached' })
  expect(passes.map(({ chatId }) => chatId)).toEqual(['3@c.us', '4@c.us'])
})

test('com a lista cheia ninguém mais entra, por nenhum dos dois caminhos', async () => {
  const contatos = Array.from({ length: 20 }, (_, n) => contato({ numero: `55119900000${10 + n}` }))
  const { pagina, botao, salvar } = await abrir({}, { contatos })
  await pagina.getByLabel('Número', { exact: true }).fill('41999990000')
  await pagina.keyboard.press('Enter')
  await botao('Ver quem escreveu agora').click()
  for (const nome of ['Liberar este número', 'Liberar 987654321098765@lid']) {
    await botao(nome).press('Enter')
    expect(await botao(nome).getAttribute('title')).toContain('A lista já tem 20 números')
  }
  expect(salvar).not.toHaveBeenCalled()
})

test('durante a gravação nada mais muda; se ela falha, a tela volta ao que está gravado e diz', async () => {
  const rosa = contato({ numero: '5541999990000' })
  const { pagina, botao, salvar } = await abrir({ 'piloto:numerosDoFeed': undefined }, { contatos: [rosa] })
  const disco = demorada<void>()
  salvar.mockImplementation(() => disco.resposta.then(() => Promise.reject(new Error('disco'))))
  const chave = pagina.getByRole('checkbox', { name: 'Só estes números falam com as Obrelas' })
  await chave.press('Space')
  await pagina.keyboard.press('Space')
  await botao('Tirar da lista +55 41 99999-0000').press('Enter')
  await pagina.getByText('só este número chega às Obrelas;').waitFor()
  disco.responder()
  await pagina.getByText('A última mudança pode não ter sido gravada.').waitFor()
  expect(await chave.isChecked()).toBe(false)
  expect(salvar).toHaveBeenCalledOnce()

  await botao('Ver quem escreveu agora').click()
  await pagina.getByText('Não consegui ler quem escreveu agora.').waitFor()
})

test('o piloto ligado em um número só diz qual é, para os outros não parecerem parados', async () => {
  const { pagina } = await abrir(
    { 'whatsapp:numeros': () => numerosDe('Empresa', 'Leads') },
    { ligadoEm: [1] },
  )
  await pagina.getByText('O modo vale só em Leads: fora daí').waitFor()
})

test('o piloto que não foi lido não se mostra desligado', async () => {
  const { pagina } = await abrir({ 'piloto:obter': undefined })
  await pagina.getByText('Não sei dizer se o modo piloto está ligado.').waitFor()
  expect(await pagina.locator('.piloto').getByRole('checkbox').count()).toBe(0)
})
