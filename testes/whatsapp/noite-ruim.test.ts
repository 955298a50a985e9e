import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste, usar } from '#apoio/loja'

// Quem só olha as telas precisa saber, no fim da noite, quem ficou sem resposta e por quê.
const loja = lojaDeTeste()
const FALHA = Array(5).fill({ erro: { status: 400, mensagem: 'não' } })

const recados = async () =>
  (await loja.talvim.chat.history('lia')).flatMap(({ text }) =>
    text.includes('Confira estes clientes') ? [text] : [],
  )
const naLinhaDela = async () => (await loja.talvim.whatsapp.semResposta()).lia ?? []
const esperam = async () => (await naLinhaDela()).map(({ nome }) => nome.split(' · ').at(-1))
const porques = async () => (await naLinhaDela()).map(({ porque }) => porque).join()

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
    expect.stringMatching(
      /quem diz ser "Rita" \(.*\), hoje \d\d:\d\d: Lia tentou e não conseguiu responder.*assuma a conversa \(🙋\) e responda pelo celular da empresa/,
    ),
  ])
  beto?.escrever('Abre hoje?')
  await esperar(() => beto?.recebidas()).toEqual([eco('Abre hoje?')])
  expect(await naLinhaDela()).toMatchObject([
    {
      nome: expect.stringMatching(/^\+55 .* · Rita$/),
      porque: expect.stringContaining('Lia tentou e não conseguiu responder'),
    },
  ])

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
  const aviso = loja.pagina.getByText('Há clientes à sua espera')
  await aviso.waitFor()
  expect((await recados()).join()).not.toMatch(/torta|pudim|quindim/)

  for (const cliente of [rita, caio, davi]) cliente?.escrever('E agora?')
  await esperar(naLinhaDela).toEqual([])
  await aviso.waitFor({ state: 'detached' })
})

test('o envio que o serviço não confirma não passa por resposta nem por falha, e não é repetido', async () => {
  const [nina, raul] = [loja.cliente('Nina'), loja.cliente('Raul')]
  const envios = [nina, raul].map(({ chatId }) => loja.whatsapp.segurar('enviar', chatId))
  loja.roteiro('| Fazem torta salgada?', [
    usar('whatsapp_enviar', { para: raul.chatId, texto: 'Fazemos.' }),
    ...FALHA,
  ])
  nina.escrever('Entrega no centro?')
  raul.escrever('Fazem torta salgada?')
  const feed = await loja.abrirFeed()
  for (const texto of ['Entrega no centro?', 'Fazem torta salgada?'])
    await feed
      .getByRole('listitem')
      .filter({ hasText: texto })
      .getByText('Resposta sem confirmação.')
      .waitFor()
  expect(await porques()).toMatch(/Não sei se a resposta de Lia chegou.* Confira no celular da empresa/)
  for (const envio of envios) envio.soltar()
  await esperar(nina.recebidas).toEqual([eco('Entrega no centro?')])
  await esperar(raul.recebidas).toEqual(['Fazemos.'])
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

test('limpar o feed não esconde quem ficou sem resposta e ainda não tinha sido contado', async () => {
  const antes = (await recados()).length
  const feed = await loja.abrirFeed()
  for (const nome of ['Ana', 'Bia']) {
    const texto = `Tem broa, pergunta a ${nome}?`
    loja.servico.roteirizar(`| ${texto}`, FALHA)
    loja.cliente(nome).escrever(texto)
    await feed
      .getByRole('listitem')
      .filter({ hasText: texto })
      .getByText(/Sem resposta\. Lia tentou/)
      .waitFor()
  }
  const modelo = await loja.deixarNoMeio(loja.cliente('Cora'), 'Fazem pão?')
  await loja.pagina.getByRole('button', { name: /Limpar feed da tela/ }).click()
  await loja.app.responder('Confirmar')
  await esperar(async () => (await recados()).slice(antes).join('\n')).toMatch(
    /Ana.*Lia tentou.*Bia.*Lia tentou.*Cora.*Você limpou o feed/s,
  )
  expect(await esperam()).toEqual(expect.arrayContaining(['Ana', 'Bia', 'Cora']))
  modelo.soltar()
})

test('de quem a fila cheia mandou deixar um recado, o gestor sabe uma vez: pelo recado ou, sem ele, depois', async () => {
  await loja.configurar({ atendimentosSimultaneos: 1, tetoDaFila: 0 })
  // A fila relê os ajustes a cada minuto.
  await loja.acertarRelogio(new Date())
  const modelo = await loja.deixarNoMeio(loja.cliente('Duda'), 'Abrem cedo?')
  const antes = (await recados()).length
  const [comRecado, calada] = [loja.cliente('Elza'), loja.cliente('Fani')]
  for (const cliente of [comRecado, calada]) {
    cliente.escrever('Entregam?')
    await esperar(cliente.recebidas).toHaveLength(1)
  }
  comRecado.escrever('Três bolos no centro.')
  await esperar(comRecado.recebidas).toHaveLength(2)
  await esperar(async () => {
    loja.app.sinalizar('SIGUSR2')
    return (await recados()).slice(antes).join('\n')
  }).toMatch(/Fani.*A fila de Lia estava cheia/)
  expect((await recados()).join()).not.toContain('Elza')
  modelo.soltar()
  await loja.configurar({ tetoDaFila: 20 })
  await loja.acertarRelogio(new Date())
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
    expect(await esperam()).toEqual(expect.arrayContaining(['Ivo', 'Lara']))
    expect(await porques()).toContain('O aplicativo fechou, ou o computador desligou')
    const comUmaPessoa = loja.cliente('Nara')
    comUmaPessoa.escrever('Quero falar com o dono')
    await esperar(comUmaPessoa.recebidas).toHaveLength(1)
    await loja.talvim.whatsapp.assumirConversa(comUmaPessoa.chatId, 0)
    // O gestor pode mandá-la responder a eles: ela precisa saber quem são, e o feed de ontem já se foi.
    const lidas = loja.roteiro(`Quem espera (${sinal})?`, [usar('whatsapp_ultimas')])
    await loja.abrirCanal('Lia')
    await loja.escrever(`Quem espera (${sinal})?`)
    await esperar(() => lidas().join()).toMatch(
      /só aparece no celular da empresa.*O aplicativo fechou.*55\d+@c\.us \\+"Ivo\\+", (?:hoje|ontem) .*esperam por uma pessoa.*Nara/,
    )
    if (!amanha)
      await (await loja.abrirFeed())
        .getByText(/Sem resposta\. O aplicativo fechou/)
        .first()
        .waitFor()

    loja.app.sinalizar('SIGKILL')
    await loja.app.terminou()
    await loja.usarPagina(await loja.app.abrir())
    await loja.pagina.getByText('Há clientes à sua espera').waitFor()
    expect(await recados()).toHaveLength(antes + 1)
  },
)

test('com mais de um número, o recado diz em qual deles a pessoa escreveu', async () => {
  const slot = await loja.adicionarNumero('Encomendas')
  await loja.talvim.ants.setAcesso('lia', { numeros: [{ slot, ler: true, responder: true }] })
  loja.servico.roteirizar('| Fazem cento?', FALHA)
  loja.cliente('Gil', slot).escrever('Fazem cento?')
  await esperar(async () => {
    loja.app.sinalizar('SIGUSR2')
    return (await recados()).join('\n')
  }).toMatch(/"Gil" \(.*\), no número "Encomendas", hoje \d\d:\d\d: Lia /)
})
