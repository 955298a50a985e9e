/*
 * Drives the page of simulated phones in a real browser and checks it against the local service
 * behind it. Tests act on two sides at once: `abrir` opens the page as a person would use it, and
 * `comoOAplicativo` calls the application's HTTP routes with the current account key. What one
 * side does must then show on the other, or in the messages the service recorded. The service, the
 * browser and the temporary folder are shared by the whole file, while the account is new for each
 * test. The table near the end sends requests with foreign `Origin` or `Host` headers straight to
 * the service.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { type OutgoingHttpHeaders, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { WebSocket } from 'ws'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { lerQr } from '#apoio/qr'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { iniciarServicoLocal, type ServicoLocal } from '../servico-local/servico'

/**
 * Created while the module loads, so the path already exists when `beforeAll` hands it to the
 * service.
 */
const pasta = mkdtempSync(join(tmpdir(), 'celulares-'))
let servico: ServicoLocal
let navegador: Browser
let chave: string

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta, paginaDosCelulares: 'dist/celulares' })
  navegador = await chromium.launch({ executablePath: acharNavegador() })
})

// `comoOAplicativo` reads `chave` when it is called, so replacing it here is enough to move the
// next test to its own account.
beforeEach(() => {
  chave = servico.criarConta()
})

// The order matters: pages stop talking to the service before it closes, and the folder goes only
// once the service that was given it has closed.
afterAll(async () => {
  await navegador.close()
  await servico.fechar()
  rmSync(pasta, { recursive: true, force: true })
})

test('o QR que o aplicativo recebe é legível, e a página o lê como o celular da empresa', async () => {
  const pagina = await abrir()
  // The empty object is what makes this a POST, because the helper chooses the method by whether a
  // body was passed.
  await comoOAplicativo('connect?slot=2', {})
  const imagem = pagina.getByAltText('QR Code do pareamento')
  // The code is decoded from the picture on screen, then the same picture must be what the
  // application receives for that slot.
  expect(await lerQr(imagem)).toBe(servico.whatsapp.numeros.de(2).codigo)
  expect(await comoOAplicativo('qr?slot=2')).toEqual({ qr: await imagem.getAttribute('src') })

  await pagina.getByLabel('Telefone').fill('+55 (41) 99999-0000')
  await pagina.getByRole('button', { name: 'Ler o código' }).click()
  await pagina.getByRole('radio', { name: /Número 3/ }).waitFor()
  expect(await comoOAplicativo('info?slot=2')).toMatchObject({
    status: 'WORKING',
    conta: { id: '5541999990000@c.us' },
  })
})

test('texto, áudio e arquivo saem de quem e para onde foi escolhido, e a resposta aparece só lá', async () => {
  const { whatsapp } = servico
  // Two linked numbers are needed, or a message showing up under the wrong one could not be
  // noticed.
  for (const slot of [0, 1]) whatsapp.vincular(slot)
  const pagina = await abrir()
  const conversa = pagina.getByRole('log')

  await pagina.getByRole('textbox', { name: 'Mensagem' }).fill('Tem pão?')
  await pagina.keyboard.press('Enter')
  // The asterisks are WhatsApp bold marks, so the log must show the sentence without them.
  await comoOAplicativo('enviar', { to: '5511990000001@c.us', text: 'Tem, *quentinho*.' })
  await conversa.getByText('Tem, quentinho.').waitFor()
  await conversa.getByText('Tem pão?').waitFor()
  // Ana's conversation is the open one, so this message to another recipient must raise an unread
  // count of 1 there instead of appearing in the log.
  await comoOAplicativo('enviar', { to: '5511990000000@c.us', text: 'A Ana espera por você.' })
  const naoLidas = pagina.getByTitle('Mensagens não lidas')
  await naoLidas.waitFor()
  expect(await naoLidas.allTextContents()).toEqual(['1'])
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
  await pagina.getByRole('radio', { name: /o gestor/ }).check()
  await conversa.getByText('A Ana espera por você.').waitFor()
  expect(await naoLidas.count()).toBe(0)

  await pagina.getByRole('radio', { name: /Número 2/ }).check()
  await conversa.getByText('Nenhuma mensagem ainda').waitFor()
  await pagina.getByText('Novo grupo').click()
  await pagina.getByLabel('Nome do grupo').fill('Cozinha')
  await pagina.getByRole('button', { name: 'Criar' }).click()
  await pagina.getByRole('radio', { name: /Cozinha/, checked: true }).waitFor()
  await pagina.getByLabel('Como áudio').check()
  await pagina.getByLabel('O que é dito no áudio').fill('Fecho às seis')
  await pagina.getByRole('button', { name: 'Enviar' }).click()
  await conversa.getByText('🎤 Fecho às seis').waitFor()
  const conteudo = Buffer.from('%PDF-1.4')
  // The file is handed over from memory, and the same buffer is compared at the end to prove the
  // bytes arrive unchanged.
  await pagina
    .locator('[type=file]')
    .setInputFiles({ name: 'nota.pdf', mimeType: 'application/pdf', buffer: conteudo })
  await pagina.getByRole('textbox', { name: 'Legenda' }).fill('A de hoje')
  await pagina.keyboard.press('Enter')
  await conversa.getByRole('link', { name: /nota\.pdf/ }).waitFor()

  const grupo = whatsapp.numeros.de(1).grupos[0]?.id
  const doGestor = { slot: 1, grupo, de: '5511990000000@c.us' }
  // Only entries with a sender are kept, which leaves what the page wrote. `toMatchObject` also
  // compares the array's length, so a duplicated or stray message fails. Spoken words land in
  // `transcricao` with an empty `texto`, while a caption becomes the `texto` of its file.
  expect(whatsapp.falas.filter((fala) => 'de' in fala)).toMatchObject([
    { slot: 0, de: '5511990000001@c.us', nome: 'Ana Souza', texto: 'Tem pão?' },
    { ...doGestor, texto: '', arquivo: { transcricao: 'Fecho às seis' } },
    { ...doGestor, texto: 'A de hoje', arquivo: { nome: 'nota.pdf', tipo: 'application/pdf', conteudo } },
  ])
})

test('pelo celular da empresa ele responde ao cliente escolhido, e o aplicativo sabe que foi a empresa', async () => {
  const { whatsapp } = servico
  whatsapp.vincular(0, { numero: '5511940000000' })
  const relay = new WebSocket(`${servico.enderecoDoRelay}?token=${chave}`)
  onTestFinished(() => relay.close())
  const eventos: unknown[] = []
  // Listening starts before the page opens, so the events caused by the steps below are collected.
  relay.on('message', (quadro) => eventos.push(JSON.parse(String(quadro))))
  await whatsapp.relay.ligado()
  const pagina = await abrir()
  await pagina.getByText('Outra pessoa').click()
  await pagina.getByLabel('Nome no WhatsApp').fill('Rita')
  // Typed without a country code, the number gets 55 in front: `41 99876-5432` is later found as
  // `5541998765432`.
  await pagina.getByLabel('Telefone').fill('41 99876-5432')
  await pagina.getByRole('button', { name: 'Acrescentar' }).click()
  await pagina.getByRole('radio', { name: 'Rita +55 41 99876-5432', checked: true }).waitFor()

  // O telefone da própria empresa não vira mais um cliente.
  await pagina.getByLabel('Telefone').fill('11 94000-0000')
  // With 55 in front this is `5511940000000`, the number linked to slot 0 above, so the page
  // selects the company's phone writing to Rita.
  await pagina.getByRole('button', { name: 'Acrescentar' }).click()
  await pagina.getByRole('radio', { name: 'Celular da empresa para Rita', checked: true }).waitFor()
  await pagina.getByRole('textbox', { name: 'Mensagem' }).fill('Aqui é a Marta, da padaria.')
  await pagina.keyboard.press('Enter')
  await pagina.getByRole('radio', { name: /Rita \+55/ }).check()
  await pagina.getByRole('region', { name: 'Celular de Rita' }).getByText('Aqui é a Marta').waitFor()
  expect(whatsapp.contato('5541998765432').recebidas()).toEqual(['Aqui é a Marta, da padaria.'])
  // The event arrives by socket at its own pace, hence the polling. `from` holds the customer's
  // chat even though the company wrote, and `fromMe` is what tells them apart.
  await expect
    .poll(() => eventos.at(-1))
    .toMatchObject({ event: 'message', payload: { from: '5541998765432@c.us', fromMe: true } })
})

test('um texto, um nome ou um arquivo hostil é só mostrado ou baixado', async () => {
  // Used both as name and as caption. Parsed as HTML it would create an `img` element, so a count
  // of zero shows it stayed text.
  const veneno = '<img src=x onerror="document.title=1">'
  servico.whatsapp.vincular()
  const ana = servico.whatsapp.contato('5511990000001', veneno)
  ana.mandarArquivo({ nome: 'foto.svg', tipo: 'image/svg+xml', conteudo: '<svg/>', legenda: veneno })
  const pagina = await abrir()
  await pagina.getByRole('log').getByText(veneno).waitFor()
  expect(await pagina.locator('img').count()).toBe(0)

  const endereco = await pagina.getByRole('link', { name: /foto\.svg/ }).getAttribute('href')
  const { headers } = await fetch(servico.enderecoDosCelulares + endereco)
  // An SVG opened as a document can run script, so the header must make the browser download it.
  expect(headers.get('content-disposition')).toBe('attachment')
  expect(await (await fetch(`${servico.enderecoDosCelulares}retrato`)).text()).not.toContain(chave)
})

const deFora: [caso: string, caminho: string, cabecalhos: OutgoingHttpHeaders][] = [
  ['outro site fazendo um gesto', '/celulares/gesto', { origin: 'https://mau.example' }],
  ['outra porta deste computador', '/celulares/gesto', { origin: 'http://127.0.0.1:9' }],
  ['um nome de fora apontado para cá', '/celulares/retrato', { host: 'mau.example' }],
  ['uma página sem endereço', '/contas', { origin: 'null' }],
]
// The tests are registered while the module loads, before `servico` has a value, so its address is
// read only inside the test body.
for (const [caso, caminho, headers] of deFora) {
  test(`recusa ${caso}`, async () => {
    const pedido = request(servico.endereco + caminho, { method: 'POST', headers, agent: false })
    const [resposta] = await once(pedido.end('{}'), 'response')
    // `resume` discards the body so that the connection can finish, and returns the response
    // itself.
    expect(resposta.resume().statusCode).toBe(403)
  })
}

async function abrir(): Promise<Page> {
  const pagina = await navegador.newPage()
  // Registered right after the page opens, so it is closed even when the test fails halfway.
  onTestFinished(() => pagina.close())
  await pagina.goto(servico.enderecoDosCelulares)
  return pagina
}

async function comoOAplicativo(caminho: string, corpo?: object): Promise<unknown> {
  const resposta = await fetch(`${servico.endereco}/whatsapp/${caminho}`, {
    headers: { Authorization: `Bearer ${chave}` },
    ...(corpo && { method: 'POST', body: JSON.stringify(corpo) }),
  })
  return resposta.json()
}
