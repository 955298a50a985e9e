/*
 * Follows answers back to the WhatsApp number through which the customer asked, with two numbers
 * connected and two Obrelas. `perguntar` leaves a customer with a promise and returns the code of
 * the open question; passing that code as `responde` ties a later message to it. `recebeu` then
 * shows each message with the slot it left from. The tests share the manager's phone, so they read
 * it from a remembered position.
 */
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { aindaEspera } from '#shared/decisoes'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Cada Obrela só responde em um número: a Lia no principal, a Dora no "Contas".
const loja = lojaDeTeste()
let gestor: Contato
let contas: number

beforeAll(async () => {
  loja.whatsapp.vincular()
  // The second number has to exist before Dora is hired, because its slot is part of her access.
  contas = await loja.adicionarNumero('Contas')
  await loja.contratar('lia', { numeros: [{ slot: 0, ler: true, responder: true }] })
  await loja.contratar('dora', { numeros: [{ slot: contas, ler: true, responder: true }] })
  gestor = await loja.cadastrarGestor()
})

/**
 * Without a code the spread adds nothing, so the `responde` field is absent from the call, not
 * present as undefined.
 */
const escrever = (para: Contato, texto: string, responde?: string) =>
  usar('whatsapp_enviar', { para: para.chatId, texto, ...(responde && { responde }) })
const recebeu = ({ chatId }: Contato) =>
  loja.whatsapp.enviadas(chatId).map(({ slot, texto }) => [slot, texto])
const quemEspera = async () =>
  Object.values(await loja.talvim.whatsapp.semResposta())
    .flat()
    .map(({ chatId }) => chatId)
const leu = (texto: string) => JSON.stringify(loja.servico.pedidos(texto)[0]?.corpo.messages[0])

/** Ela não sabe, promete uma resposta e pergunta ao gestor. Responde o código da pergunta. */
async function perguntar(cliente: Contato, texto: string): Promise<string> {
  const respostas = loja.roteiro(`| ${texto}`, [
    usar('pedir_aprovacao', { assunto: texto, mensagem: `${texto} Pode?` }),
    escrever(cliente, 'Vou confirmar.'),
  ])
  cliente.escrever(texto)
  await esperar(respostas).toHaveLength(2)
  await loja.sossegar()
  // The open question is looked up in the saved state and must have its promise recorded, which
  // may come after the tool's reply, hence the polling. The eight-character prefix of its id is
  // the code the tools accept.
  const espera = () =>
    loja.estado().emAberto.find(({ chatId, promessa }) => chatId === cliente.chatId && promessa)
  await esperar(espera).toBeDefined()
  return espera()?.id.slice(0, 8) ?? ''
}
async function noCelular(trecho: string | RegExp, antes = 0): Promise<string> {
  const novas = () => gestor.recebidas().slice(antes).join('\n\n')
  await esperar(novas).toMatch(trecho)
  return novas()
}
/**
 * Takes the last number in the text. After a warning the same conversation holds an earlier number
 * too, and the latest is the one to answer.
 */
const numeroEm = (pergunta: string) => [...pergunta.matchAll(/"sim (\d{3})"/g)].at(-1)?.[1]

async function pedir(
  quem: string,
  texto: string,
  turnos: Parameters<typeof loja.roteiro>[1],
): Promise<string[]> {
  const respostas = loja.roteiro(texto, turnos)
  await loja.talvim.chat.send(quem, texto)
  await esperar(respostas).toHaveLength(turnos.length)
  await loja.sossegar()
  return respostas()
}

test('o que ele responde do celular chega a quem perguntou, pelo número em que perguntou, também no dia seguinte', async () => {
  const bia = loja.cliente('Bia', contas)
  const codigo = await perguntar(bia, 'Posso pagar dia 10?')
  expect(await noCelular('Posso pagar dia 10')).toContain('escreva "Dora," e a resposta.')
  // The application is killed between question and answer. The code taken before is used after the
  // restart, so the promise must have survived on disk.
  await loja.app.matar()
  await loja.usarPagina(await loja.app.abrir())

  const { length } = gestor.recebidas()
  const respostas = loja.roteiro('Dora, pode sim', [escrever(bia, 'Bia, pode pagar dia 10.', codigo)])
  gestor.escrever('Dora, pode sim')
  await esperar(respostas).toHaveLength(1)
  await loja.sossegar()
  gestor.escrever('pendentes')
  const numero = numeroEm(await noCelular(/> Bia, pode pagar/, length))

  // Enquanto a resposta espera o sim dele, quem a atende sabe disso, e não o que ela diz.
  bia.escrever('E aí?')
  await esperar(() => loja.servico.pedidos('| E aí?').length).toBeGreaterThan(0)
  await loja.sossegar()
  expect(leu('| E aí?')).toContain('já há uma resposta escrita')
  expect(leu('| E aí?')).toContain('«Posso pagar dia 10?»')
  expect(leu('| E aí?')).not.toContain('pode pagar dia 10.')

  gestor.escrever(`sim ${numero}`)
  // The first "sim" does not send. The warning brings a number of its own, and that second "sim"
  // lets the answer go, through the slot where Bia asked.
  const deNovo = await noCelular(/escreveu de novo/, length)
  gestor.escrever(`sim ${numeroEm(deNovo)}`)
  await esperar(() => recebeu(bia).at(-1)).toEqual([contas, 'Bia, pode pagar dia 10.'])
  await esperar(quemEspera).not.toContain(bia.chatId)
  expect(new Set(recebeu(bia).map(([slot]) => slot))).toEqual(new Set([contas]))
})

test('quem escreve nos dois recebe a resposta em cada um, e o resto por onde escreveu por último', async () => {
  // Lia can now answer on both numbers, so the slot of each reply is a real choice and not the
  // only one she has.
  await loja.talvim.ants.setAcesso('lia', {
    numeros: [0, contas].map((slot) => ({ slot, ler: true, responder: true })),
  })
  const caio = loja.cliente('Caio')
  const chama = `o ${caio.chatId.split('@')[0]}`
  const codigo = await perguntar(caio, 'Fazem barra?')
  caio.escrever('E o boleto?', { slot: contas })
  await esperar(() => recebeu(caio).filter(([slot]) => slot === contas).length).toBeGreaterThan(0)
  await loja.sossegar()
  const antes = recebeu(caio).length
  // Caio asked about the hem on slot 0 and then wrote on `contas`. The message without a code
  // follows his latest one to `contas`; the one with the code returns to slot 0, where that
  // question was asked.
  await pedir('lia', `Avise ${chama}`, [
    escrever(caio, 'O boleto saiu.'),
    escrever(caio, 'Fazemos barra.', codigo),
  ])
  expect(recebeu(caio).slice(antes)).toEqual([
    [contas, 'O boleto saiu.'],
    [0, 'Fazemos barra.'],
  ])
  await esperar(quemEspera).not.toContain(caio.chatId)

  // Desconectado pelo celular, aquele número já não serve.
  loja.whatsapp.numeros.desvincular(contas)
  // Waits until the application itself has noticed the logout. Only then does a message that would
  // have gone through `contas` fall back to slot 0.
  await esperar(async () => (await loja.talvim.whatsapp.info(contas)).saiu).toBeDefined()
  await pedir('lia', `Diga mais a ${chama}`, [escrever(caio, 'Até amanhã.')])
  expect(recebeu(caio).at(-1)).toEqual([0, 'Até amanhã.'])
  // Connects the number again, so the next test does not start with it logged out.
  loja.whatsapp.vincular(contas)
})

test('o cartão que ele pediu na tela, e deixou lá, vai ao celular dele', async () => {
  const eva = loja.cliente('Eva')
  const { length } = gestor.recebidas()
  await pedir('lia', 'Diga à Eva que está pronto', [escrever(eva, 'Eva, está pronto!')])
  // At five minutes the phone is still quiet; after another five the card has gone there. It
  // remains open on the screen as well, as the last check shows.
  await loja.passarCincoMinutos()
  expect(gestor.recebidas()).toHaveLength(length)
  await loja.passarCincoMinutos()
  await noCelular(/> Eva, está pronto!/, length)
  const cartoes = await loja.talvim.chat.history('lia')
  expect(cartoes.filter(({ decisao }) => aindaEspera(decisao))).toHaveLength(1)
})
