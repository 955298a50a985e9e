import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'
import { lerQr } from '#apoio/qr'

// O gestor prepara a empresa, em ordem e pelas telas: a janela, o serviço e o agente são os de verdade.

const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: 'UTC' }

const aberto = appComObrela()
let pagina: Page

const botao = (name: string) => pagina.getByRole('button', { name, exact: true })
const ir = (tela: string) => pagina.getByTitle(tela, { exact: true }).click()
const statusNoServico = () => [0, 1].map((slot) => aberto.servico.whatsapp.status(slot))

beforeAll(async () => {
  pagina = await aberto.app.pagina()
  pagina.setDefaultTimeout(60_000)
})

test('a Obrela nova espera a ficha da empresa para se apresentar, e o dia dela vai para os Relatórios', async () => {
  // Fora do horário dela, a apresentação fica para o próximo expediente.
  await pagina.evaluate(`talvim.ants.setSchedule('lia', ${JSON.stringify(SEMPRE)})`)
  await ir('Minha Equipe')
  await botao('Iniciar trabalho').click()
  await botao('Pausar').waitFor()
  expect(await pagina.evaluate("talvim.chat.history('lia')")).toEqual([])

  aberto.servico.roteirizar('Você, Lia, acabou de ser contratada', [
    { texto: 'Oi! Vou atender a Padaria Sol.' },
  ])
  await ir('Minha Empresa')
  await pagina.getByLabel('Nome da empresa').fill('Padaria Sol')
  await ir('Obreleiro (Chat)')
  await pagina.getByText('Oi! Vou atender a Padaria Sol.').waitFor()

  await ir('Minha Empresa')
  expect(await pagina.getByLabel('Nome da empresa').inputValue()).toBe('Padaria Sol')
  await ir('Relatórios')
  await pagina.getByText(/Log completo \([1-9]/).waitFor()
})

test('o código que aparece no feed de um número novo vincula esse número, e não o principal', async () => {
  await ir('Configurações')
  await pagina.getByLabel('Nome do novo número').fill('Leads')
  await pagina.keyboard.press('Enter')
  await pagina.getByLabel('Nome do número Leads').fill(' Loja   do centro ')
  await pagina.keyboard.press('Enter')
  const renomeado = pagina.getByLabel('Nome do número Loja do centro')
  await expect.poll(() => renomeado.inputValue()).toBe('Loja do centro')

  await vincular('Loja do centro', '5541988880000')
  await pagina.getByText('WhatsApp conectado · +55 41 98888-0000').waitFor()
  expect(statusNoServico()).toEqual(['STOPPED', 'WORKING'])
})

test('o piloto segura quem não está na lista, e quem escreveu é liberado com um clique', async () => {
  await vincular('Empresa', '5541977770000')
  await ir('Configurações')
  await pagina.getByRole('checkbox', { name: 'Empresa' }).click()
  await expect.poll(() => pagina.evaluate('talvim.piloto.obter()')).toMatchObject({ ligadoEm: [0] })
  const marta = aberto.servico.whatsapp.contato('5511966660000', 'Marta')
  marta.escrever('Tem pão?')
  await expect
    .poll(() => pagina.evaluate('talvim.whatsapp.passes()'))
    .toMatchObject({ passes: [{ chatId: marta.chatId }] })

  await botao('Ver quem escreveu agora').click()
  await botao('Liberar +55 11 96666-0000').click()
  await pagina.getByLabel('Número', { exact: true }).fill('(11) 95555-0000')
  await botao('Liberar este número').click()
  await botao('Tirar da lista +55 11 95555-0000').waitFor()
  expect(await pagina.evaluate('talvim.piloto.obter()')).toMatchObject({
    contatos: [{ numero: '5511966660000', apelido: '', chatId: marta.chatId }, { numero: '5511955550000' }],
  })
})

test('desconectar tira o feed da tela, e remover um número o desvincula', async () => {
  await abrirFeed('Empresa')
  await pagina.getByRole('log').getByText('Tem pão?').waitFor()
  await botao('Desconectar').click()
  expect(await aberto.app.responder('Confirmar')).toContain('Nada é apagado no WhatsApp de ninguém.')
  await botao('Conectar WhatsApp').waitFor()
  expect(await pagina.getByRole('log').getByText('Tem pão?').count()).toBe(0)

  await ir('Configurações')
  await botao('Remover Loja do centro').click()
  await aberto.app.responder('Remover "Loja do centro"')
  await pagina.getByLabel('Nome do número WhatsApp').waitFor()
  expect(statusNoServico()).toEqual(['STOPPED', 'STOPPED'])
})

async function abrirFeed(rotulo: string): Promise<void> {
  await ir('Obreleiro (Chat)')
  await pagina.locator('.canais').getByText(rotulo).click()
}

async function vincular(rotulo: string, numero: string): Promise<void> {
  await abrirFeed(rotulo)
  await botao('Conectar WhatsApp').click()
  const codigo = await lerQr(pagina.getByAltText('QR Code do WhatsApp'))
  expect(aberto.servico.whatsapp.escanear(codigo, { numero })).toBe(true)
  await pagina.getByRole('region', { name: 'Conexão do WhatsApp' }).getByText('· ao vivo').waitFor()
}
