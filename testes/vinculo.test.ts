import { renderSVG } from 'uqr'
import { expect, test, vi } from 'vitest'
import { defeitosDaTela, emCadaAparencia } from '#apoio/aparencia'
import { demorada } from '#apoio/demorada'
import { lerQr } from '#apoio/qr'
import { bancadaDeTelas } from '#apoio/telas'
import type { Atendentes } from '#shared/canais'
import type { EstadoDoRelay, InfoDoWhatsApp } from '#shared/numeros'

const abrirTela = bancadaDeTelas()

const AO_VIVO: EstadoDoRelay = {
  aoVivo: true,
  desde: null,
  ultimaMensagem: '2025-03-10T09:30:00',
  tentativas: 0,
}
const LIGADO = { status: 'WORKING', conta: { id: '5541999990000@c.us', nome: 'Padaria Sol' } }
const semConta = (status: string): InfoDoWhatsApp => ({ status, conta: null })

/** O pior que o serviço pode mandar: sem margem e sem fundo. */
const qrDe = (texto: string) =>
  `data:image/svg+xml;base64,${btoa(renderSVG(texto, { border: 0, whiteColor: 'transparent' }))}`

async function abrirFeed(principal: Atendentes) {
  const aberta = await abrirTela('Obreleiro (Chat)', {
    'chat:history': () => [],
    'chat:marcadas': () => [],
    'whatsapp:numeros': () => ['Empresa', 'Leads'].map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' })),
    'whatsapp:passes': () => ({ sabemos: true, passes: [] }),
    'whatsapp:monitor': () => AO_VIVO,
    ...principal,
  })
  const abrirNumero = (rotulo: string) => aberta.pagina.locator('.canais').getByText(rotulo).click()
  await abrirNumero('Empresa')
  return {
    ...aberta,
    abrirNumero,
    painel: aberta.pagina.getByRole('region', { name: 'Conexão do WhatsApp' }),
  }
}

test('uma câmera lê o código em qualquer tema e largura, mesmo comprido como o do WhatsApp', async () => {
  const codigo = `2@${'aB3+/xYz9'.repeat(26)}`
  const { pagina, painel } = await abrirFeed({
    'whatsapp:info': () => semConta('SCAN_QR_CODE'),
    'whatsapp:qr': () => qrDe(codigo),
  })
  await painel.getByText('Aguardando você escanear...').waitFor()
  await emCadaAparencia(pagina, async (qual) => expect(await lerQr(painel), qual).toBe(codigo))
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('trocar de número tira na hora o código do anterior, e a resposta atrasada dele não o traz de volta', async () => {
  const atrasado = demorada<string>()
  const doLeads = demorada<InfoDoWhatsApp>()
  const qr = vi.fn().mockReturnValueOnce(qrDe('empresa')).mockReturnValue(atrasado.resposta)
  const { painel, abrirNumero } = await abrirFeed({
    'whatsapp:info': (slot) => (slot === 0 ? semConta('SCAN_QR_CODE') : doLeads.resposta),
    'whatsapp:qr': qr,
  })
  await painel.getByAltText('QR Code do WhatsApp').waitFor()
  await vi.waitUntil(() => qr.mock.calls.length > 1, 30_000)

  await abrirNumero('Leads')
  expect(await painel.locator('img').count()).toBe(0)
  atrasado.responder(qrDe('empresa'))
  // Sem resposta, ninguém sabe ainda se há o que conectar.
  await painel.getByText('Vendo como está a conexão...').waitFor()
  expect(await painel.getByRole('img').or(painel.getByRole('button')).count()).toBe(0)
})

const semCodigo: [caso: string, status: string, qr: string, texto: string][] = [
  ['o código curto demais', 'SCAN_QR_CODE', 'data:image/png;base64,'.padEnd(100, 'A'), 'pode bloquear'],
  ['o endereço no lugar do código', 'SCAN_QR_CODE', 'https://a.example/'.padEnd(200, 'a'), 'pode bloquear'],
  ['a conexão que começa', 'STARTING', qrDe('a'), 'Preparando a conexão...'],
  ['a tentativa que falhou', 'FAILED', qrDe('a'), 'A última tentativa falhou.'],
  ['o serviço fora do ar', 'OFFLINE', qrDe('a'), 'Verifique sua internet.'],
  ['o serviço de um número só', 'SEM_MULTINUMERO', qrDe('a'), 'ainda não aceita um segundo número'],
]
for (const [caso, status, qr, texto] of semCodigo) {
  test(`${caso} não mostra código nenhum`, async () => {
    const { painel } = await abrirFeed({ 'whatsapp:info': () => semConta(status), 'whatsapp:qr': () => qr })
    await painel.getByText(texto).waitFor()
    expect(await painel.locator('img').count()).toBe(0)
  })
}

test('sem internet, o canal não convida a conectar quem talvez já esteja conectado, e se acerta sozinho', async () => {
  let info = semConta('OFFLINE')
  const { pagina, painel } = await abrirFeed({
    'whatsapp:statusDosNumeros': () => [{ slot: 0, status: 'OFFLINE' }],
    'whatsapp:info': () => info,
  })
  await painel.getByRole('alert').getByText('Não sei como está este WhatsApp').waitFor()
  expect(await painel.getByText('Conectar WhatsApp').count()).toBe(0)
  await pagina.getByTitle('Não consegui saber como está este número').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  info = LIGADO
  await painel.getByText('WhatsApp conectado').waitFor()
})

test('o número que acaba de ser conectado tem a mesma palavra no painel e no ponto da lista', async () => {
  const info = vi.fn().mockReturnValueOnce(semConta('SCAN_QR_CODE')).mockReturnValue(LIGADO)
  const { pagina, painel } = await abrirFeed({
    'whatsapp:statusDosNumeros': () => [0, 1].map((slot) => ({ slot, status: 'SCAN_QR_CODE' })),
    'whatsapp:info': info,
    'whatsapp:qr': () => qrDe('a'),
  })
  await painel.getByText('WhatsApp conectado').waitFor()
  const canais = pagina.getByRole('navigation', { name: 'Canais' })
  expect(await canais.getByTitle('WhatsApp conectado · ao vivo').count()).toBe(1)
  expect(await canais.getByTitle('leia o QR Code').count()).toBe(1)
})

test('a conexão que falhou é dita, e o teclado acha o botão de novo', async () => {
  const conectar = vi.fn().mockRejectedValue(new Error('recusado'))
  const { pagina, painel } = await abrirFeed({
    'whatsapp:info': () => semConta('FAILED'),
    'whatsapp:connect': conectar,
  })
  await painel.getByText('A última tentativa falhou.').waitFor()
  await painel.getByRole('button').press('Enter')
  await pagina.getByRole('alert').getByText('Não consegui iniciar a conexão').waitFor()
  await painel.getByRole('button').waitFor()
  await pagina.keyboard.press('Tab')
  await pagina.keyboard.press('Enter')
  await expect.poll(() => conectar.mock.calls).toEqual([[0], [0]])
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a barra acompanha a ligação ao vivo, e só desconecta o número aberto depois do sim', async () => {
  const confirmar = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const desconectar = vi.fn().mockRejectedValue(new Error('recusado'))
  let monitor = AO_VIVO
  const { pagina, painel, avisar, abrirNumero } = await abrirFeed({
    'whatsapp:info': () => LIGADO,
    'whatsapp:monitor': () => monitor,
    'whatsapp:disconnect': desconectar,
    'ui:confirmar': confirmar,
  })
  // A hora é a deste feed: a do relay pode ser a de outro número.
  await pagina.getByText('Nenhuma mensagem agora.').waitFor()
  await avisar('talvim:message', {
    id: 'oi',
    channelId: 'whatsapp',
    from: { kind: 'sistema', id: '5541988880000@c.us', name: 'Marina' },
    text: 'Oi',
    createdAt: '2025-03-10T09:05:00',
  })
  await painel
    .getByText('WhatsApp conectado · +55 41 99999-0000 (Padaria Sol) · ao vivo · última mensagem 09:05')
    .waitFor()
  monitor = { ...AO_VIVO, aoVivo: false, tentativas: 3 }
  await avisar('talvim:monitor', monitor)
  await painel.getByText('· sem conexão ao vivo — reconectando (tentativa 3)').waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])

  await painel.getByRole('button', { name: 'Desconectar' }).click()
  await abrirNumero('Leads')
  await painel.getByRole('button', { name: 'Desconectar' }).click()
  await pagina.getByRole('alert').getByText('Não consegui desconectar este WhatsApp.').waitFor()
  expect(desconectar.mock.calls).toEqual([[1]])
  // Só a desconexão do principal mexe na memória delas.
  expect(confirmar.mock.calls.map(([, detalhe]) => detalhe.includes('é reescrito'))).toEqual([true, false])
})
