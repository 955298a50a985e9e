import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste, usar } from '#apoio/loja'

// Quem só olha as telas precisa saber, no fim da noite, quem ficou sem resposta e por quê.
const loja = lojaDeTeste()
const FALHA = Array(5).fill({ erro: { status: 400, mensagem: 'não' } })

const naLista = () => loja.talvim.whatsapp.semResposta()
const esperam = async () => (await naLista()).map(({ nome }) => nome.split(' · ').at(-1))
const porques = async () => (await naLista()).map(({ porque }) => porque).join()
const aviso = () => loja.pagina.getByRole('region', { name: 'Avisos' }).getByText('Alguém espera por você')

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
})

test('o gestor ouve de cada cliente perdido na hora, e a resposta a outro não apaga a falta dele', async () => {
  const [rita, beto, caio] = ['Rita', 'Beto', 'Caio'].map((nome) => loja.cliente(nome))
  for (const assunto of ['Tem torta?', 'Tem pudim?']) loja.servico.roteirizar(`| ${assunto}`, FALHA)
  rita?.escrever('Tem torta?')
  await aviso().waitFor()
  beto?.escrever('Abre hoje?')
  await esperar(() => beto?.recebidas()).toEqual([eco('Abre hoje?')])
  const daRita = {
    nome: expect.stringMatching(/^\+55 .* · Rita$/),
    porque: expect.stringContaining('Lia tentou e não conseguiu responder'),
    escreveu: ['Tem torta?'],
  }
  expect(await naLista()).toMatchObject([daRita])

  await loja.pagina.getByRole('button', { name: 'Fechar o aviso' }).click()
  caio?.escrever('Tem pudim?')
  await aviso().waitFor()
  await loja.pagina.getByRole('navigation').getByRole('button', { name: 'Minha Equipe' }).click()
  await loja.pagina.getByText('2 pessoas esperam por você').waitFor()

  for (const cliente of [rita, caio]) cliente?.escrever('E agora?')
  await esperar(naLista).toEqual([])
  await aviso().waitFor({ state: 'detached' })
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

test('limpar o feed não esconde quem ficou sem resposta, nem quem ainda era atendido', async () => {
  loja.servico.roteirizar('| Tem broa?', FALHA)
  loja.cliente('Ana').escrever('Tem broa?')
  await aviso().waitFor()
  const modelo = await loja.deixarNoMeio(loja.cliente('Cora'), 'Fazem pão?')
  await loja.abrirFeed()
  await loja.pagina.getByRole('button', { name: /Limpar feed da tela/ }).click()
  await loja.app.responder('Confirmar')
  await esperar(esperam).toEqual(expect.arrayContaining(['Ana', 'Cora']))
  expect(await porques()).toContain('Você limpou o feed antes de alguém responder')
  expect((await naLista()).map(({ leiaNoCelular }) => leiaNoCelular)).not.toContain(undefined)
  await aviso().waitFor()
  modelo.soltar()
})

test('quem a fila cheia mandou deixar um recado está na lista até alguém lhe responder, com o que escreveu', async () => {
  await loja.configurar({ atendimentosSimultaneos: 1, tetoDaFila: 0 })
  // A fila relê os ajustes a cada minuto.
  await loja.acertarRelogio(new Date())
  const modelo = await loja.deixarNoMeio(loja.cliente('Duda'), 'Abrem cedo?')
  const [comRecado, calada] = [loja.cliente('Elza'), loja.cliente('Fani')]
  for (const cliente of [comRecado, calada]) {
    cliente.escrever('Entregam?')
    await esperar(cliente.recebidas).toHaveLength(1)
  }
  comRecado.escrever('Três bolos no centro.')
  await esperar(comRecado.recebidas).toHaveLength(2)
  await esperar(async () => (await naLista()).slice(-2)).toMatchObject([
    { escreveu: ['Entregam?'], porque: expect.stringContaining('A fila de Lia estava cheia') },
    { assunto: 'Deixou um recado.', escreveu: ['Três bolos no centro.'] },
  ])
  modelo.soltar()
  await loja.configurar({ tetoDaFila: 20 })
  await loja.acertarRelogio(new Date())
})

test.each(['SIGKILL', 'SIGTERM'] as const)(
  'quem era atendido, ou esperava, quando o aplicativo parou com %s é contado na abertura, um dia depois também',
  async (sinal) => {
    await loja.configurar({ atendimentosSimultaneos: 1, minutosParaResponderNaFila: 60 })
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
    await aviso().waitFor()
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
      /só aparece no celular da empresa.*O aplicativo fechou.*55\d+@c\.us \\+"Ivo\\+", (?:hoje|ontem) /,
    )
    expect(lidas().join()).toMatch(/estão com uma pessoa.*Nara/)
    if (!amanha)
      await (await loja.abrirFeed())
        .getByText(/Sem resposta\. O aplicativo fechou/)
        .first()
        .waitFor()

    loja.app.sinalizar('SIGKILL')
    await loja.app.terminou()
    await loja.usarPagina(await loja.app.abrir())
    await aviso().waitFor()
  },
)

test('com mais de um número, a lista diz em qual deles a pessoa escreveu', async () => {
  const slot = await loja.adicionarNumero('Encomendas')
  await loja.talvim.ants.setAcesso('lia', { numeros: [{ slot, ler: true, responder: true }] })
  loja.servico.roteirizar('| Fazem cento?', FALHA)
  loja.cliente('Gil', slot).escrever('Fazem cento?')
  await esperar(async () => (await naLista()).at(-1)).toMatchObject({ numero: 'Encomendas' })
})
