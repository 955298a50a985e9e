import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste } from '#apoio/loja'

// Quem só olha as telas precisa saber, no fim da noite, quem ficou sem resposta e por quê.
const loja = lojaDeTeste()
const FALHA = Array(5).fill({ erro: { status: 400, mensagem: 'não' } })

const recados = async () =>
  (await loja.talvim.chat.history('lia')).flatMap(({ text }) =>
    text.includes('Confira estes clientes') ? [text] : [],
  )
const naLinhaDela = async () => (await loja.talvim.whatsapp.semResposta()).lia ?? ''

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
})

test('cada cliente perdido é contado, e a resposta a outro não apaga a falta dele', async () => {
  const [rita, beto, caio, davi] = ['Rita', 'Beto', 'Caio', 'Davi'].map((nome) => loja.cliente(nome))
  for (const assunto of ['Tem torta?', 'Tem pudim?', 'Tem quindim?'])
    loja.servico.roteirizar(`| ${assunto}`, FALHA)
  rita?.escrever('Tem torta?')
  await esperar(recados).toEqual([
    expect.stringMatching(/quem diz ser "Rita" \(.*\), hoje \d\d:\d\d: Lia tentou e não conseguiu responder/),
  ])
  beto?.escrever('Abre hoje?')
  await esperar(() => beto?.recebidas()).toEqual([eco('Abre hoje?')])
  expect(await naLinhaDela()).toContain('Lia tentou e não conseguiu responder')

  // Os seguintes vão juntos, dez minutos depois do primeiro.
  const feed = await loja.abrirFeed()
  for (const [cliente, texto] of [
    [caio, 'Tem pudim?'],
    [davi, 'Tem quindim?'],
  ] as const) {
    cliente?.escrever(texto)
    await feed
      .getByRole('listitem')
      .filter({ hasText: texto })
      .getByText(/Sem resposta\. Lia tentou/)
      .waitFor()
  }
  expect(await recados()).toHaveLength(1)
  await esperar(async () => {
    loja.app.sinalizar('SIGUSR2')
    return (await recados()).slice(1)
  }).toEqual([expect.stringMatching(/Caio.*\n.*Davi/)])
  await loja.pagina.getByText('2 clientes ficaram sem resposta').waitFor()
  expect((await recados()).join()).not.toMatch(/torta|pudim|quindim/)

  for (const cliente of [rita, caio, davi]) cliente?.escrever('E agora?')
  await esperar(naLinhaDela).toBe('')
})

test('o envio que o serviço não confirma não passa por resposta, nem é repetido', async () => {
  const nina = loja.cliente('Nina')
  const envio = loja.whatsapp.segurar('enviar', nina.chatId)
  nina.escrever('Entrega no centro?')
  const feed = await loja.abrirFeed()
  await feed.getByText(/Resposta sem confirmação\. Não sei se a resposta de Lia chegou/).waitFor()
  expect(await naLinhaDela()).toContain('Confira no celular da empresa')
  envio.soltar()
  await esperar(nina.recebidas).toEqual([eco('Entrega no centro?')])
})

test('antes de limpar o feed ele lê quantos ficariam sem resposta, e pode deixá-los terminar', async () => {
  const olga = loja.cliente('Olga')
  const modelo = await loja.deixarNoMeio(olga, 'Fazem bolo?')
  await loja.abrirFeed()
  await loja.pagina.getByRole('button', { name: /Limpar feed da tela/ }).click()
  expect(await loja.app.responder('Cancelar')).toContain('Um cliente está esperando resposta agora')
  modelo.soltar()
  await esperar(olga.recebidas).toEqual([eco('Fazem bolo?')])
  await esperar(() => loja.talvim.whatsapp.esperandoResposta()).toBe(0)
})

test.each(['SIGKILL', 'SIGTERM'] as const)(
  'quem era atendido, ou esperava, quando o aplicativo parou com %s é contado na abertura, um dia depois também',
  async (sinal) => {
    await loja.configurar({ atendimentosSimultaneos: 1, minutosParaResponderNaFila: 60 })
    const antes = (await recados()).length
    const [atendida, naFila] = [loja.cliente('Ivo'), loja.cliente('Lara')]
    const modelo = await loja.deixarNoMeio(atendida, `Segredo do Ivo ${sinal}`)
    naFila.escrever('Segredo da Lara')
    await esperar(naFila.recebidas).toHaveLength(1)
    await esperar(() =>
      loja
        .estado()
        .emAberto.map(({ nome }) => nome)
        .join(),
    ).toMatch(/Ivo.*Lara/)
    expect(JSON.stringify(loja.estado().emAberto)).not.toContain('Segredo')
    loja.app.sinalizar(sinal)
    await loja.app.terminou()
    modelo.soltar()

    const amanha = sinal === 'SIGTERM'
    if (amanha) loja.deixarRelogioEm(new Date(loja.agora() + 20 * 3_600_000))
    await loja.usarPagina(await loja.app.abrir())
    await esperar(async () => (await recados()).slice(antes)).toEqual([
      expect.stringMatching(/Ivo.*O aplicativo fechou.*\n.*Lara.*O aplicativo fechou/),
    ])
    expect(await naLinhaDela()).toContain('O aplicativo fechou, ou o computador desligou')
    if (!amanha)
      await (await loja.abrirFeed())
        .getByText(/Sem resposta\. O aplicativo fechou/)
        .first()
        .waitFor()

    loja.app.sinalizar('SIGKILL')
    await loja.app.terminou()
    await loja.usarPagina(await loja.app.abrir())
    expect(await recados()).toHaveLength(antes + 1)
  },
)
