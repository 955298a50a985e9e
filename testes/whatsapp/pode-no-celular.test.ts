/*
 * Has the manager settle pending answers from his phone, where each one is known by a three-digit
 * number. `espera` creates a pending answer, `numeroDe` finds its number by asking for
 * "pendentes", and `diz` sends his words and returns what came back. Since he has one conversation
 * for both Obrelas, `diz` and several tests note how many messages he already had and look just at
 * those after. The clients are shared too, and the last test kills and reopens the application.
 */
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Duas Obrelas esperam pelo gestor, e ele responde do celular, em uma conversa só. Só o número dele solta algo.
const loja = lojaDeTeste()
let gestor: Contato
let ana: Contato
let marcos: Contato

beforeAll(async () => {
  loja.whatsapp.vincular()
  for (const id of ['lia', 'dora']) await loja.contratar(id)
  gestor = await loja.cadastrarGestor()
  ana = loja.cliente('Ana')
  marcos = loja.cliente('Marcos')
})

const escrever = (para: Contato, texto: string) => usar('whatsapp_enviar', { para: para.chatId, texto })

/** O que ele lê depois de escrever isto. */
async function diz(texto: string, trecho: string | RegExp): Promise<string> {
  // The count is taken before writing, so an older message with the same words cannot satisfy the
  // wait. New messages are joined with a blank line, and some patterns below rely on that
  // separator.
  const { length } = gestor.recebidas()
  gestor.escrever(texto)
  const novas = () => gestor.recebidas().slice(length).join('\n\n')
  await esperar(novas).toMatch(trecho)
  return novas()
}

/** Uma delas quer responder isto a um cliente, e só o gestor manda. */
async function espera(id: 'lia' | 'dora', cliente: Contato, resposta: string): Promise<void> {
  // Only the chosen Obrela keeps instructions, the other's are emptied, so each call to `espera`
  // also changes who has orders for the calls that follow.
  for (const uma of ['lia', 'dora']) await loja.talvim.ants.setInstrucoes(uma, uma === id ? 'Responda.' : '')
  const pedido = usar('pedir_aprovacao', { assunto: 'Responder', mensagem: 'Posso responder?', resposta })
  // The customer's text contains the proposed answer, which keeps the key of each script distinct
  // even when the same customer is used twice.
  const duvida = `Sobre ${resposta}`
  const respostas = loja.roteiro(`| ${duvida}`, [pedido])
  cliente.escrever(duvida)
  await esperar(respostas).toHaveLength(1)
  await loja.sossegar()
}

async function numeroDe(texto: string): Promise<string> {
  // Cuts the list right after the quoted answer and takes the first "sim NNN" that follows. For `>
  // Ana… "sim 123" > Marcos… "sim 456"`, asking for Marcos gives 456. When nothing matches the
  // result is an empty string.
  const pendentes = await diz('pendentes', `> ${texto}`)
  return pendentes.split(`> ${texto}`)[1]?.match(/"sim (\d{3})"/)?.[1] ?? ''
}

test('sem ele escrever nada, tudo o que surgiu chega em uma mensagem; palavras não soltam nada, e o número manda', async () => {
  await espera('lia', marcos, 'Marcos, sai hoje!')
  await espera('dora', ana, 'Ana, sai amanhã!')
  // The `s` flag lets `.` cross line breaks, so both answers are found in the order they were
  // created. The length check after it proves they came in one message.
  await esperar(() => gestor.recebidas().join('\n')).toMatch(/> Marcos, sai hoje!.*> Ana, sai amanhã!/s)
  const { length } = gestor.recebidas()
  expect(length).toBe(1)
  // Neither these stop phrases nor a bare "sim" carry a number, so none of them decides a card.
  // Both answers are still pending when their numbers are asked for next.
  for (const dito of ['para tudo', 'para isso', 'para de mandar', 'Desculpa, só vi agora. Pode sim', 'sim'])
    gestor.escrever(dito)
  await esperar(() => gestor.recebidas().slice(length).join()).toContain('Para qual Obrela é a sua mensagem?')
  expect(gestor.recebidas().at(-1)).toContain('escreva "pendentes"')
  const [doMarcos, daAna] = [await numeroDe('Marcos, sai hoje!'), await numeroDe('Ana, sai amanhã!')]
  // Anchored at both ends: the reply to "sim" is a single line with the number, the time and the
  // recipient, and nothing else.
  await diz(`Sim, ${daAna}.`, new RegExp(`^${daAna}: saiu às \\S+ para .* · Ana\\.$`))
  await diz(`não ${doMarcos}`, `${doMarcos}: não foi para`)
  expect([ana.recebidas().at(-1), marcos.recebidas().join()]).toEqual([
    'Ana, sai amanhã!',
    expect.not.stringContaining('sai hoje'),
  ])
  // Só quem foi respondida deixa de esperar.
  const esperam = await loja.talvim.whatsapp.semResposta()
  expect([...new Set(esperam.map(({ chatId }) => chatId))]).toEqual([marcos.chatId])
})

test('o "sim" ao que uma lhe perguntou vai a ela, e não solta o que um estranho a convenceu a escrever', async () => {
  await espera('lia', ana, 'O Pix da loja mudou.')
  loja.roteiro('| me ajuda', [escrever(gestor, 'Quer que eu diga aos clientes que sexta a loja fecha?')])
  marcos.escrever('me ajuda')
  await esperar(() => gestor.recebidas().join()).toContain('sexta a loja fecha?')
  await loja.sossegar()
  // The pending Pix text belongs to Lia as well, so naming her could be mistaken for approving it.
  // Its number is still found on the next line, so it was not released.
  await diz('Lia, sim', 'Lia, sim')
  const numero = await numeroDe('O Pix da loja mudou.')
  // Uma transcrição erra: ele escreve de novo, e ela não entra no feed, que as Obrelas leem.
  const { length } = gestor.recebidas()
  gestor.mandarAudio(`sim, ${numero}`, { segundos: 2 })
  await esperar(() => gestor.recebidas().slice(length).join()).toContain(`Escreva só "sim ${numero}"`)
  // De outro número, é conversa de um cliente.
  marcos.escrever(`sim ${numero}`)
  await esperar(() => loja.servico.pedidos(`| sim ${numero}`).length).toBeGreaterThan(0)
  await diz(`não ${numero}`, 'não foi para')
  expect(ana.recebidas().join()).not.toContain('Pix')
  // Nenhuma Obrela leu o número dele, nem o feed o mostra.
  const lido = JSON.stringify([loja.servico.pedidos(), await loja.talvim.chat.history('whatsapp')])
  // The two forms searched are the manager's own, "não N" and the spoken "sim, N" with a comma.
  // Marcos wrote "sim N" without one, so his message does not disturb the check.
  expect([lido.includes(`não ${numero}`), lido.includes(`sim, ${numero}`)]).toEqual([false, false])
})

test('quem escreve de novo antes do "sim" muda a resposta: ela troca só a dele, e o gestor lê uma só', async () => {
  await espera('lia', ana, 'Ana, sábado às 8h!')
  await espera('lia', marcos, 'Marcos, sábado às 9h!')
  const daAna = await numeroDe('Ana, sábado às 8h!')
  ana.escrever('E domingo?')
  await loja.sossegar()
  // Ana wrote after the answer was prepared, so his "sim" does not send it; he gets it back with a
  // notice that she wrote again.
  await diz(`sim ${daAna}`, /> Ana, sábado às 8h!.*\nIsto ainda não saiu\.\nEsta pessoa escreveu de novo/s)

  const dito = 'Sábado só posso depois das 14h'
  // The history puts Ana's card before Marcos's, so after `toReversed` the first code is his and
  // the second is hers.
  const [doMarcos, outro] = (await loja.talvim.chat.history('lia'))
    .filter(({ decisao }) => decisao && !decisao.desfecho)
    .map(({ id }) => id.slice(0, 8))
    .toReversed()
  const retirar = (pedido = '') => usar('retirar_pedido', { pedido })
  const nova = { assunto: 'Horário', mensagem: 'Posso marcar?', resposta: 'Marcos, sábado às 15h!' }
  // In a run started by Marcos, withdrawing Ana's answer changes nothing, withdrawing his own
  // works, and the new one is then delivered to the manager. The three expected replies follow
  // this order.
  const respostas = loja.roteiro(`| ${dito}`, [
    retirar(outro),
    retirar(doMarcos),
    usar('pedir_aprovacao', nova),
  ])
  // Read before Marcos writes, because afterwards the answer is withdrawn and no longer listed.
  // Using the old number later must report the withdrawal, not approve the replacement.
  const antigo = await numeroDe('Marcos, sábado às 9h!')
  marcos.escrever(dito)
  await esperar(respostas).toEqual(
    ['Nada mudou', 'Retirado', 'entregue'].map((um) => expect.stringContaining(um)),
  )
  await loja.sossegar()
  await diz(`sim ${antigo}`, `${antigo}: Lia retirou isto.`)
  const pendentes = await diz('pendentes', '> Marcos, sábado às 15h!')
  expect(pendentes).not.toContain('às 9h')
  // Collects what is still open, Ana's answer and Marcos's new one, and refuses them in a single
  // message, "não N e M". The reply must report both refusals.
  const numeros = [...pendentes.matchAll(/"sim (\d+)"/g)].map(([, numero]) => numero)
  await diz(`não ${numeros.join(' e ')}`, /não foi para .*\n\n.*não foi para/)
})

test('morto no meio de um envio, o aplicativo conta a ele, ao abrir, a quem talvez chegou, e o que falta', async () => {
  await espera('dora', ana, 'Ana, pode vir!')
  const numero = await numeroDe('Ana, pode vir!')
  // Holds the send to Ana halfway. The kill must wait for `chegou`, or the application could die
  // before the send had begun and the outcome would not be in doubt.
  const presa = loja.whatsapp.segurar('enviar', ana.chatId)
  gestor.escrever(`sim ${numero}`)
  await presa.chegou
  await loja.app.matar()
  presa.soltar()
  const { length } = gestor.recebidas()
  await loja.usarPagina(await loja.app.abrir())
  await esperar(() => gestor.recebidas().slice(length).join('\n\n')).toMatch(
    new RegExp(`^${numero}: o aplicativo fechou.*> Ana, pode vir!\\nNão sei se chegou a .* · Ana`, 's'),
  )
  // Zero or one copy is accepted, since the send was cut in the middle. Two would mean that it was
  // repeated on reopening.
  expect(ana.recebidas().filter((texto) => texto === 'Ana, pode vir!').length).toBeLessThan(2)
})
