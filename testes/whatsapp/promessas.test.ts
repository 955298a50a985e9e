/*
 * Goes through what customers hear when no immediate answer is possible, and checks that what they
 * wrote ends up before a person. The texts come from the factory menu, the queue, the hourly
 * limit, opening hours, or an answer that awaits the manager. Each test sets the configuration it
 * depends on, brings in a new customer and compares the exact list of messages received, so an
 * extra reply fails as surely as a lacking one. The clock, the page and the application are
 * shared, and tests that lower a limit raise it again at the end.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste, usar } from '#apoio/loja'
import { TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { VOU_CONFIRMAR } from '#main/agents/entradas/whatsapp/sem-silencio'
import { TEXTO_DO_FREIO } from '#main/agents/fila/freio'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { TEXTO_SEM_PREVISAO } from '#main/store/atendimento/quem-atende'
import { aindaEspera } from '#shared/decisoes'

// O que o aplicativo diz a um cliente, e o que acontece depois.
const loja = lojaDeTeste()

const DE_DIA = { days: [0, 1, 2, 3, 4, 5, 6], start: '08:00', end: '18:00', timezone: '' }
const DE_FABRICA = { ...roteiroDeExemplo(), ativo: true, obrelaId: 'lia' }
const [, ORCAMENTO] = DE_FABRICA.opcoes
/**
 * The check on `tipo` narrows the option to the kind that has a text. If the second factory option
 * were of another kind, the value would not be a text and the comparisons with it would fail.
 */
const PEDIDO_DE_RECADO = ORCAMENTO?.acao.tipo === 'responder' && ORCAMENTO.acao.texto
const JA_PEDI = 'Já pedi para uma pessoa da nossa equipe continuar com você neste mesmo WhatsApp.'
const RECADO_REGISTRADO = `Registrei o seu recado. ${JA_PEDI}`
/**
 * Three paragraphs in a fixed order: the greeting, what is kept about the customer, and the menu.
 * `.+` does not cross line breaks, so nothing can slip in between.
 */
const COM_SAUDACAO = expect.stringMatching(
  /^Olá! Sou .+\n\nPara te atender, guardo.+\n\n1 - Pedir um orçamento/,
)

const comVoce = () => loja.abrirComVoce()
const naConversaComALia = async (trecho: string) => {
  await loja.abrirCanal('Lia')
  return loja.pagina.getByText(trecho).last().waitFor()
}

/**
 * Returns the open subjects of one customer. The match is on the end of the name, because the list
 * shows it after the number, as in `… · Ana`.
 */
const oQueEspera = async (quem: string) =>
  (await loja.talvim.whatsapp.semResposta()).flatMap(({ nome, assunto }) =>
    nome.endsWith(quem) ? [assunto] : [],
  )
/**
 * Polls until Lia has an open card and approves the first one found. Call it when a single card is
 * expected, since it does not look at the card's content.
 */
async function soltarOCartao(): Promise<void> {
  const cartao = async () =>
    (await loja.talvim.chat.history('lia')).find(({ decisao }) => aindaEspera(decisao))?.id ?? ''
  await esperar(cartao).not.toBe('')
  await loja.talvim.decisoes.responder(await cartao(), true)
}

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
})

test('quem pede um orçamento no menu de fábrica conta o que quer à equipe, e o menu continua com ele', async () => {
  await loja.configurar({ roteiros: [DE_FABRICA] })
  const ana = loja.cliente('Ana')
  // "oi" opens the menu, "1" picks the quote, and the third text is taken as the message for the
  // team. One reply is expected for each, in that order.
  for (const texto of ['oi', '1', '2 bolos de cenoura']) ana.escrever(texto)
  const ateORecado = [COM_SAUDACAO, PEDIDO_DE_RECADO, TEXTO_DA_EQUIPE]
  await esperar(ana.recebidas).toEqual(ateORecado)
  await esperar(() => loja.talvim.whatsapp.semResposta()).toMatchObject([
    { escreveu: ['2 bolos de cenoura'] },
  ])
  const feed = await loja.abrirFeed()
  const recado = feed.getByRole('listitem').filter({ hasText: '2 bolos de cenoura' })
  await recado.getByText('Já sabe que a equipe vai ler').waitFor()

  // The audio shows up in the feed, but Ana gets no reply to it: the list below adds just the
  // answers to "menu" and "1".
  ana.mandarAudio('e uma torta de limão')
  await feed.getByText('e uma torta de limão').waitFor()
  for (const texto of ['menu', '1']) ana.escrever(texto)
  // On the second round the menu begins directly with "1 - ", without the greeting or the privacy
  // notice she has already read.
  await esperar(ana.recebidas).toEqual([...ateORecado, expect.stringMatching(/^1 - /), PEDIDO_DE_RECADO])
  expect(await loja.talvim.whatsapp.semResposta()).toMatchObject([{ nome: expect.stringMatching(/ · Ana$/) }])
})

test('quem confirma o preço que o gestor mandou dizer é entendido, com o que pediu antes no recado', async () => {
  await loja.configurar({ roteiros: [DE_FABRICA] })
  const ester = loja.cliente('Ester')
  for (const texto of ['oi', '1', 'Um bolo de nozes']) ester.escrever(texto)
  await esperar(ester.recebidas).toHaveLength(3)
  // Turns the menu off, so that "Confirmo sim!" reaches Lia instead of being read as a menu
  // choice.
  await loja.configurar({ roteiros: [] })

  // Como o recado o mostra, e não como o WhatsApp o escreve.
  const [numero] = ester.chatId.split('@')
  loja.roteiro('Diz pra Ester', [
    usar('whatsapp_enviar', { para: `+${numero}`, texto: 'Fazemos por R$ 160.' }),
  ])
  await loja.talvim.chat.send('lia', 'Diz pra Ester que fazemos por R$ 160')
  await soltarOCartao()
  // Index 3 follows the three menu replies: greeting, request for details and the team's
  // confirmation.
  await esperar(() => ester.recebidas()[3]).toBe('Fazemos por R$ 160.')
  ester.escrever('Confirmo sim!')
  await esperar(() => ester.recebidas()[4]).toBe(eco('Confirmo sim!'))
  const lido = JSON.stringify(loja.servico.pedidos('| Confirmo sim!').at(-1)?.corpo.messages)
  // The prompt for her confirmation must contain both the order given to the menu and the price
  // sent afterwards, in that order; otherwise "Confirmo" would refer to nothing.
  expect(lido).toMatch(/«Um bolo de nozes».*eu respondi: «Fazemos por R\$ 160\.»/)
})

test('a quem pergunta o que ela só sabe por uma pasta da empresa, a equipe responde, e lê a pergunta', async () => {
  const pasta = join(loja.pasta, 'padaria')
  mkdirSync(pasta)
  writeFileSync(join(pasta, 'precos.txt'), 'bolo de fubá: R$ 38')
  const numeros = [{ slot: 0, ler: true, responder: true }]
  await loja.talvim.ants.setAcesso('lia', { numeros, pastas: [{ caminho: pasta, modo: 'ler' }] })
  await loja.configurar({ roteiros: [] })
  const bete = loja.cliente('Bete')
  // The price comes from a company folder, so sending it waits for the manager. Bete receives the
  // standard promise in its place, and her question appears in Lia's conversation.
  loja.roteiro('| Quanto é o bolo de fubá?', [
    usar('Read', { file_path: join(pasta, 'precos.txt') }),
    usar('whatsapp_enviar', { para: bete.chatId, texto: 'R$ 38' }),
  ])
  bete.escrever('Quanto é o bolo de fubá?')
  await esperar(bete.recebidas).toEqual([VOU_CONFIRMAR])
  await naConversaComALia('Quanto é o bolo de fubá?')

  // O que ela pergunta enquanto o preço espera o sim do gestor, o preço não responde.
  loja.roteiro('| E entregam no sábado?', [
    usar('avisar_gestor', { assunto: 'Entrega no sábado', mensagem: 'Entregamos no sábado?' }),
    usar('whatsapp_enviar', { para: bete.chatId, texto: 'Vou ver.' }),
  ])
  bete.escrever('E entregam no sábado?')
  await esperar(bete.recebidas).toEqual([VOU_CONFIRMAR, 'Vou ver.'])
  // Approving the price sends "R$ 38", but the question about Saturday must stay open: the answer
  // was written before it and does not cover it. It closes after the next approved message.
  await soltarOCartao()
  await esperar(bete.recebidas).toEqual([VOU_CONFIRMAR, 'Vou ver.', 'R$ 38'])
  // The subject and the message of `avisar_gestor` are joined by a line break.
  await esperar(() => oQueEspera('Bete')).toEqual(['Entrega no sábado\nEntregamos no sábado?'])

  loja.roteiro('Diga à Bete', [usar('whatsapp_enviar', { para: bete.chatId, texto: 'Entregamos, sim.' })])
  await loja.talvim.chat.send('lia', 'Diga à Bete que entregamos')
  await soltarOCartao()
  await esperar(() => oQueEspera('Bete')).toEqual([])
})

test('a emergência digitada avisa na hora quem o gestor escolheu; a contada por voz espera o sim dele', async () => {
  const helena = loja.cliente('Dra. Helena')
  await loja.talvim.ants.setAvisado('lia', { chatId: helena.chatId, slot: 0, nome: 'Dra. Helena' }, true)
  const avisar = (texto: string) => usar('whatsapp_enviar', { para: helena.chatId, texto })
  const aviso = (texto: string) => `Aviso automático, por causa da mensagem de um cliente:\n> ${texto}`
  // A typed emergency goes straight to the contact he marked, with a header and the text quoted,
  // so that she can tell it was not written by a person.
  loja.roteiro('O Rui caiu', [avisar('Digitada')])
  loja.cliente('Rui').escrever('O Rui caiu')
  await esperar(helena.recebidas).toEqual([aviso('Digitada')])

  const ivo = loja.cliente('Ivo')
  const responder = usar('whatsapp_enviar', { para: ivo.chatId, texto: 'Ligue já para (41) 3333-0000.' })
  // The same call after a voice message is held and answered with a refusal, while the reply to
  // Ivo himself still goes out. Helena keeps one message until the button is clicked.
  const recusas = loja.roteiro('O Ivo caiu', [avisar('Falada'), responder])
  ivo.mandarAudio('O Ivo caiu')
  await esperar(ivo.recebidas).toEqual(['Ligue já para (41) 3333-0000.'])
  expect(recusas()[0]).toContain('PARA OS CLIENTES')
  await naConversaComALia('Lia quer avisar outra pessoa.')
  expect(helena.recebidas()).toHaveLength(1)
  await loja.pagina
    .getByRole('article', { name: 'Lia quer avisar outra pessoa.' })
    .getByRole('button', { name: 'Mandar' })
    .click()
  await esperar(helena.recebidas).toEqual([aviso('Digitada'), aviso('Falada')])
})

test('com a fila cheia, o que o cliente conta em seguida chega a uma pessoa, também o que já estava escrevendo', async () => {
  // One conversation at a time and no places in the queue: while Cida's request is held open,
  // anyone else finds it full.
  await loja.configurar({ atendimentosSimultaneos: 1, tetoDaFila: 0 })
  await loja.passarCincoMinutos()
  const modelo = await loja.deixarNoMeio(loja.cliente('Cida'), 'Um pedido demorado')
  const davi = loja.cliente('Davi')
  davi.escrever('Tem sonho?')
  await esperar(davi.recebidas).toEqual([TEXTOS_DA_FILA.filaCheia])
  davi.escrever('Vinte sonhos para sábado')
  // The first message gets the full-queue notice. The next one, with the actual order, is
  // registered for the team instead of meeting the same notice again.
  await esperar(davi.recebidas).toEqual([TEXTOS_DA_FILA.filaCheia, RECADO_REGISTRADO])
  await naConversaComALia('Vinte sonhos para sábado')

  const duda = loja.cliente('Duda')
  // Duda's second message is sent without waiting for the notice, and the outcome must match
  // Davi's.
  for (const texto of ['Oi', 'Uma torta para hoje']) duda.escrever(texto)
  await esperar(duda.recebidas).toEqual([TEXTOS_DA_FILA.filaCheia, RECADO_REGISTRADO])
  await naConversaComALia('Uma torta para hoje')
  // Cida's run is released before the limits go up, so the following tests start with free places.
  modelo.soltar()
  await loja.configurar({ atendimentosSimultaneos: 8, tetoDaFila: 20 })
})

test('passado o limite por hora, a mensagem que o aviso pede chega a uma pessoa', async () => {
  await loja.configurar({ limiteMensagensPorHora: 1 })
  await loja.passarCincoMinutos()
  const eva = loja.cliente('Eva')
  eva.escrever('alô')
  await esperar(eva.recebidas).toEqual([eco('alô')])
  eva.escrever('alô?')
  // Waits until the second message has been counted before sending the third. With a limit of 1,
  // "alô" is answered, "alô?" goes over it, and the request that follows is registered for a
  // person.
  await loja.pagina.getByText('2 mensagens na última hora').waitFor()
  eva.escrever('Preciso cancelar o bolo de hoje')
  await esperar(() => eva.recebidas().slice(1)).toEqual([TEXTO_DO_FREIO, RECADO_REGISTRADO])
  await naConversaComALia('Preciso cancelar o bolo de hoje')
  await loja.configurar({ limiteMensagensPorHora: 30 })
  await loja.passarCincoMinutos()
})

test('a saudação e o aviso de privacidade vêm até um menu sair, e quem agradece não está em nenhuma lista', async () => {
  await loja.configurar({ roteiros: [DE_FABRICA] })
  const fabio = loja.cliente('Fábio')
  // Makes the first send to Fábio fail. The greeting was not delivered, so "oi?" has to bring it
  // again.
  loja.whatsapp.falhar('enviar', { alvo: fabio.chatId })
  fabio.escrever('oi')
  await loja.registrou('Não consegui enviar a mensagem no WhatsApp')
  for (const texto of ['oi?', '1', 'obrigado']) fabio.escrever(texto)
  // Three messages after the failure, two replies: "obrigado" gets none.
  await esperar(fabio.recebidas).toEqual([COM_SAUDACAO, PEDIDO_DE_RECADO])
})

test('onde nunca há gente, ninguém promete um próximo horário', async () => {
  // Opening hours exist but no day is selected, so there is no next opening to announce and the
  // text without a forecast is used.
  await loja.configurar({ roteiros: [DE_FABRICA], horarioHumano: { ...DE_DIA, days: [] } })
  const gina = loja.cliente('Gina')
  gina.escrever('quero um atendente')
  await esperar(gina.recebidas).toEqual([TEXTO_SEM_PREVISAO])
  await (await comVoce()).getByText('Gina').waitFor()
})

test('quem pediu uma pessoa à noite ainda está com ela de manhã, mesmo que o aplicativo tenha sido fechado', async () => {
  await loja.configurar({ roteiros: [DE_FABRICA], horarioHumano: DE_DIA })
  // Counts from tomorrow: `as(18, 30)` is tomorrow at 18:30, half an hour after closing, and
  // `as(8, 5, 1)` is the day after that at 08:05.
  const as = (hora: number, minuto: number, dias = 0) => {
    const data = new Date()
    data.setDate(data.getDate() + 1 + dias)
    data.setHours(hora, minuto, 0, 0)
    return data
  }
  await loja.acertarRelogio(as(18, 30))
  const hugo = loja.cliente('Hugo')
  for (const texto of ['oi', '2']) hugo.escrever(texto)
  const foraDoHorario =
    'Nosso atendimento com uma pessoa funciona todos os dias, 08:00 às 18:00. Alguém da nossa equipe responde no próximo horário.'
  const daNoite = [COM_SAUDACAO, foraDoHorario]
  await esperar(hugo.recebidas).toEqual(daNoite)
  const iara = loja.cliente('Iara')
  for (const texto of ['oi', '1', 'Um bolo para sábado']) iara.escrever(texto)
  await esperar(() => iara.recebidas()[2]).toContain(`Registrei a sua mensagem. ${foraDoHorario}`)
  // Closing the page and waiting for the process to end makes this a normal exit, unlike a kill.
  // The new time is set before reopening, so the application starts already in the morning.
  await loja.pagina.close()
  await loja.app.terminou()

  loja.deixarRelogioEm(as(8, 5, 1))
  await loja.usarPagina(await loja.app.abrir())
  await (await comVoce()).getByText(hugo.chatId.slice(-9, -5)).waitFor()
  // Hugo is still with a person, so this message appears in the feed but gets no automatic reply,
  // as the exact list at the end confirms.
  hugo.escrever('Bom dia, alguém aí?')
  await (await loja.abrirFeed()).getByText('Bom dia, alguém aí?').waitFor()

  // Almost six hours after the 08:05 start, "oi" brings the menu back. The reply first says that
  // the message was registered, then greets him, all in one message.
  await loja.acertarRelogio(as(14, 1, 1))
  hugo.escrever('oi')
  // A pessoa pode lhe ter escrito pelo celular, e é a isso que ele responderia.
  const registrado = expect.stringMatching(/^Registrei .+\n\nOlá! Sou .+\n\nPara te atender/)
  await esperar(hugo.recebidas).toEqual([...daNoite, registrado])
})

test('a quem só responde no dia seguinte ao que a empresa lhe perguntou o menu dá bom-dia, e o gestor lê a quê ele respondeu', async () => {
  const pergunta = 'Qual o seu nome, e que dia fica bom?'
  const [marcar] = [{ id: 'marcar', rotulo: 'Marcar', acao: { tipo: 'responder' as const, texto: pergunta } }]
  // The new option is placed first, so "1" selects it and the customer is left with an open
  // question from the company.
  await loja.configurar({ roteiros: [{ ...DE_FABRICA, opcoes: [marcar, ...DE_FABRICA.opcoes] }] })
  const [joana, kelly] = [loja.cliente('Joana'), loja.cliente('Kelly')]
  for (const cliente of [joana, kelly]) {
    for (const texto of ['oi', '1']) cliente.escrever(texto)
    await esperar(() => cliente.recebidas()[1]).toBe(pergunta)
  }
  await loja.app.mandarSair()
  // Moves the clock 16 hours ahead of the shop's current time, while the application is closed.
  loja.deixarRelogioEm(new Date(loja.agora() + 16 * 3_600_000))
  await loja.usarPagina(await loja.app.abrir())

  // Joana's three messages get a single reply, which registers what she wrote and shows the
  // greeting.
  for (const texto of ['Bom dia!', 'Joana', 'sexta de manhã']) joana.escrever(texto)
  kelly.escrever('obrigada!')
  await esperar(() => joana.recebidas().slice(2)).toEqual([
    expect.stringMatching(/^Registrei a sua mensagem.+\n\nOlá!/),
  ])
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  const semResposta = loja.pagina.getByRole('region', { name: 'Quem espera por você' })
  // Playwright's `waitFor` fails if the locator matches more than one element, so the question
  // must appear once in this region: beside Joana's answer, and not also for Kelly, who merely
  // said thanks.
  await semResposta.getByText(pergunta).waitFor()
})
