/*
 * Interrupts an agent who is serving one customer while another waits, and checks what each of
 * them hears afterwards. `ocupar` builds that scene, then each test dismisses, stops, closes,
 * kills or pauses, and compares the two lists of received messages. The model is held during the
 * interruption, so the cut always falls in the middle of a reply. The application is restarted
 * within the same store, so state survives from one test to the next.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste } from '#apoio/loja'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'

// Em todos os testes ela está no meio de um atendimento, com outro cliente esperando a vez.
const loja = lojaDeTeste()

const SO_O_MENU_DA_FILA = [TEXTOS_DA_FILA.entrouNaFila('Lia', 0)]
const NAO_VAI_SER_CHAMADO = `${TEXTOS_DA_FILA.naoVouChamar} Já pedi para uma pessoa da nossa equipe continuar com você neste mesmo WhatsApp.`

beforeAll(async () => {
  loja.whatsapp.vincular()
  // With a single simultaneous service, the second customer is certain to land in the queue.
  await loja.configurar({ atendimentosSimultaneos: 1, minutosParaResponderNaFila: 60 })
})
// Hiring before each test brings her back after a test that dismissed or paused her.
beforeEach(() => loja.contratar('lia'))

/**
 * Returns only when the second customer has the queue menu and nothing else, so both positions are
 * settled before the interruption. The first customer's model stays held, and the caller must
 * release it if a reply is expected.
 */
async function ocupar(assunto: string) {
  const [atendida, naFila] = [loja.cliente('Ana'), loja.cliente('Beto')]
  const modelo = await loja.deixarNoMeio(atendida, assunto)
  naFila.escrever('Tem pão?')
  await esperar(naFila.recebidas).toEqual(SO_O_MENU_DA_FILA)
  return { modelo, atendida, naFila, recebidas: () => [atendida.recebidas(), naFila.recebidas()] }
}

test('demitida, ela para na hora, e quem ela atendia ou a esperava fica com uma pessoa; contratada de novo, atende', async () => {
  const { modelo, atendida, recebidas } = await ocupar('Antes da demissão')
  await loja.talvim.ants.dispensar('lia')
  // Released after the dismissal, the model could still finish its reply; the customer must get
  // the handover text instead of that echo.
  modelo.soltar()
  const naFila = [...SO_O_MENU_DA_FILA, NAO_VAI_SER_CHAMADO]
  const comUmaPessoa = expect.stringMatching(/^Não consegui concluir isso .* Já pedi para uma pessoa/)
  await esperar(recebidas).toEqual([[comUmaPessoa], naFila])
  await loja.sossegar()

  await loja.contratar('lia')
  // The dismissal left this conversation with a person, so it has to be handed back before she may
  // answer in it.
  await loja.talvim.whatsapp.devolverConversa(atendida.chatId)
  atendida.escrever('E agora?')
  await esperar(recebidas).toEqual([[comUmaPessoa, eco('E agora?')], naFila])
})

test('"Parar" para o que o gestor pediu, e quem ela atende recebe a resposta', async () => {
  const { modelo, recebidas } = await ocupar('Antes do Parar')
  // A second model call is held for the manager's request. With two runs open at once, the test
  // can show that "Parar" ends his and spares the customer's.
  const dele = loja.servico.segurarModelo('Faça um resumo do dia')
  await loja.talvim.chat.send('lia', 'Faça um resumo do dia')
  await dele.chegou
  await loja.abrirCanal('Lia')
  await loja.pagina.getByRole('button', { name: 'Parar' }).click()
  await loja.pagina.getByText('Parei, como você pediu.').waitFor()
  modelo.soltar()
  await esperar(recebidas).toEqual([
    [eco('Antes do Parar')],
    [...SO_O_MENU_DA_FILA, TEXTOS_DA_FILA.suaVez, eco('Tem pão?')],
  ])
})

test('fechado pela janela, o aplicativo leva o agente junto, não chama o próximo e conta isso ao voltar', async () => {
  const { naFila, recebidas } = await ocupar('Antes de fechar')
  await loja.pagina.close()
  await loja.app.terminou()
  // The agent's process must end along with the window and not outlive the application.
  await esperar(loja.app.processos).toEqual([])

  await loja.usarPagina(await loja.app.abrir())
  await (await loja.abrirFeed()).getByText('Antes de fechar').waitFor()
  await loja.registrou('o app foi fechado durante a execução')
  naFila.escrever('Voltou?')
  // Nothing for the first customer, and no "your turn" for the second: he is answered only because
  // he writes again, and only for that message.
  await esperar(recebidas).toEqual([[], [...SO_O_MENU_DA_FILA, eco('Voltou?')]])
})

test.each(['SIGINT', 'SIGTERM'] as const)(
  'o %s que chega também aos agentes deixa um aviso só, e nenhum erro do que ele cortou',
  async (sinal) => {
    const { naFila } = await ocupar(`Cliente do ${sinal}`)
    const modelo = loja.servico.segurarModelo(`Gestor do ${sinal}`)
    await loja.talvim.chat.send('lia', `Gestor do ${sinal}`)
    await modelo.chegou
    // ISO timestamps in the same format sort as text in time order, so `>=` below leaves out logs
    // and messages from earlier tests.
    const agora = new Date(loja.agora()).toISOString()
    // The signal goes to the agents as well as the application, so their own exit could also be
    // reported as an error.
    loja.app.sinalizarTodos(sinal)
    await loja.app.terminou()
    await esperar(loja.app.processos).toEqual([])

    const { logs, messages } = loja.estado()
    const erros = logs.filter(({ kind, at }) => (kind === 'erro' || kind === 'falha') && at >= agora)
    const falas = messages.filter(({ from, createdAt }) => from.kind === 'ant' && createdAt >= agora)
    // Two runs were cut, the customer's and the manager's, yet exactly one log entry and one
    // message from an agent are allowed.
    expect([...erros.map(({ summary }) => summary), ...falas.map(({ text }) => text)]).toEqual([
      'Tarefa interrompida: o app foi fechado durante a execução.',
      expect.stringMatching(/^O app foi fechado enquanto eu trabalhava nesta tarefa/),
    ])
    await loja.usarPagina(await loja.app.abrir())
    naFila.escrever('Voltou?')
    await esperar(naFila.recebidas).toEqual([...SO_O_MENU_DA_FILA, eco('Voltou?')])
  },
)

test('morto sem aviso, ele não deixa agente trabalhando, e a conversa do gestor continua com ele', async () => {
  const comOGestor = loja.cliente('Cida')
  await loja.talvim.whatsapp.assumirConversa(comOGestor.chatId, 0)
  const { modelo, naFila, recebidas } = await ocupar('Antes de morrer')
  // The array form is needed because `toHaveProperty` splits a plain string at its dots, and chat
  // ids can contain them. Waiting here also puts the takeover in the state before the kill.
  await esperar(() => loja.estado().passesParaHumano).toHaveProperty([comOGestor.chatId])
  loja.app.sinalizar('SIGKILL')
  await loja.app.terminou()

  await loja.usarPagina(await loja.app.abrir())
  // Checked after reopening, since a killed process cannot clean up its agents by itself.
  await esperar(loja.app.agentes).toEqual([])
  modelo.soltar()
  comOGestor.escrever('Ainda está aí?')
  naFila.escrever('Reabriu?')
  await esperar(recebidas).toEqual([[], [...SO_O_MENU_DA_FILA, eco('Reabriu?')]])
  // The conversation stayed with the manager through the crash, so no model request may mention
  // it.
  expect(loja.servico.pedidos(comOGestor.chatId)).toEqual([])
})

test('pausada, ela termina o que começou, e chama quem esperava quando volta', async () => {
  const { modelo, naFila, recebidas } = await ocupar('Antes da pausa')
  await loja.talvim.ants.stop('lia')
  modelo.soltar()
  const comAPausa = [...SO_O_MENU_DA_FILA, TEXTOS_DA_FILA.pausa]
  await esperar(recebidas).toEqual([[eco('Antes da pausa')], comAPausa])
  naFila.escrever('De queijo')
  // The message must be in before she returns; otherwise it could be answered separately from "Tem
  // pão?".
  await (await loja.abrirFeed()).getByText('De queijo').waitFor()

  await loja.talvim.ants.start('lia')
  // Both waiting messages are answered together, in one echo, after the call.
  await esperar(() => naFila.recebidas().slice(2)).toEqual([
    TEXTOS_DA_FILA.suaVez,
    eco('Tem pão?', 'De queijo'),
  ])
})

test('se a pausa se estende, quem esperava ouve que não vai ser chamado e continua na lista do gestor', async () => {
  const { modelo, naFila } = await ocupar('Antes da pausa longa')
  await loja.talvim.ants.stop('lia')
  modelo.soltar()
  await esperar(naFila.recebidas).toHaveLength(2)
  // The customer picks option 1 of the menu and is told that he will wait; the longer pause then
  // overrides that.
  naFila.escrever('1')
  await esperar(naFila.recebidas).toHaveLength(3)
  for (const _ of [1, 2]) await loja.passarCincoMinutos()
  await esperar(() => naFila.recebidas().slice(1)).toEqual([
    TEXTOS_DA_FILA.pausa,
    TEXTOS_DA_FILA.vaiAguardar,
    NAO_VAI_SER_CHAMADO,
  ])
  // Being told that no call will come does not remove him from the unanswered list.
  expect(await loja.talvim.whatsapp.semResposta()).toContainEqual(
    expect.objectContaining({ chatId: naFila.chatId }),
  )
})
