import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import { MARCA_DA_PERGUNTA } from '#main/store/gestor/celular'
import { ESCREVEU_DE_NOVO } from '#shared/decisoes'
import { numeroLegivel } from '#shared/numeros'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Duas Obrelas esperam pelo gestor, e ele responde do celular, em uma conversa só.
const loja = lojaDeTeste()
let gestor: Contato
let ana: Contato
let marcos: Contato
let jaLidas = 0

beforeAll(async () => {
  loja.whatsapp.vincular()
  for (const id of ['lia', 'dora']) await loja.contratar(id)
  gestor = await loja.cadastrarGestor()
  ana = loja.cliente('Ana')
  marcos = loja.cliente('Marcos')
})

const escrever = (para: Contato, texto: string) => usar('whatsapp_enviar', { para: para.chatId, texto })

/** A próxima mensagem no celular dele. */
async function le(): Promise<string> {
  await esperar(() => gestor.recebidas().length).toBeGreaterThan(jaLidas)
  return gestor.recebidas()[jaLidas++] ?? ''
}

/** Ninguém lê em menos do que isto. */
const tempoDeLer = () => new Promise((passou) => setTimeout(passou, 5_500))

async function diz(texto: string): Promise<string> {
  await loja.sossegar()
  await tempoDeLer()
  gestor.escrever(texto)
  return le()
}

/** Uma delas quer responder isto a um cliente, e só o gestor manda. Responde o número, e a pergunta que ele lê. */
async function espera(id: 'lia' | 'dora', cliente: Contato, resposta: string): Promise<[string, string]> {
  for (const uma of ['lia', 'dora']) await loja.talvim.ants.setInstrucoes(uma, uma === id ? 'Responda.' : '')
  const pedido = usar('pedir_aprovacao', { assunto: 'Responder', mensagem: 'Posso responder?', resposta })
  const duvida = `Sobre ${resposta.split('\n')[0]}`
  loja.roteiro(`| ${duvida}`, [pedido])
  cliente.escrever(duvida)
  const pergunta = await le()
  expect(pergunta).toContain('conta: «Responder — Posso responder?»')
  await loja.sossegar()
  await tempoDeLer()
  return [pergunta.match(/(\d+)\. (?:Lia|Dora)(?!.*\d+\. (?:Lia|Dora))/s)?.[1] ?? '', pergunta]
}

test('ele lê quem, a quem e o texto inteiro, e um "pode" basta quando só isso espera', async () => {
  const [numero, pergunta] = await espera('lia', marcos, 'Fechado por 80!\nAté sábado.')
  const aQuem = `${numeroLegivel(marcos.chatId.replace('@c.us', ''))} (Marcos)`
  expect(pergunta).toMatch(new RegExp(`^${MARCA_DA_PERGUNTA} `))
  expect(pergunta).toContain(`${numero}. Lia quer mandar para ${aQuem}:\n> Fechado por 80!\n> Até sábado.\n`)
  expect(await diz('Pode!')).toMatch(new RegExp(`^${numero}: Saiu às .* para .*Marcos`))
  expect(marcos.recebidas().at(-1)).toBe('Fechado por 80!\nAté sábado.')
})

test('com duas à espera ele lê os números de novo, sem execução, e solta as que quiser', async () => {
  const [uma] = await espera('lia', marcos, 'Marcos, sai hoje!')
  const [outra, pergunta] = await espera('dora', ana, 'Ana, sai amanhã!')
  expect(pergunta).toContain('> Marcos, sai hoje!')
  const pedidos = loja.servico.pedidos().length
  expect(await diz('pode')).toMatch(
    new RegExp(`^${MARCA_DA_PERGUNTA} Não sei a qual você respondeu\\..*"sim ${uma}", "não ${outra}"`, 's'),
  )
  expect(await diz(`sim ${outra}`)).toMatch(
    new RegExp(`^${outra}: Saiu às .* para .*Ana.*\nAinda à espera: ${uma}\\. Responda "sim ${uma}"`),
  )
  // Sobrou uma só, que ele já leu.
  expect(await diz('não')).toMatch(new RegExp(`^${uma}: Não foi para .*Marcos`))
  expect([marcos.recebidas().at(-1), ana.recebidas().at(-1)]).toEqual([
    expect.not.stringContaining('sai hoje'),
    'Ana, sai amanhã!',
  ])
  expect(loja.servico.pedidos()).toHaveLength(pedidos)
  expect(await diz(`ler ${outra}`)).toBe(`${outra}: já não espera por você, e nada saiu agora.`)
})

test('quem escreve de novo antes do "sim" muda a resposta: ela troca só a dele, e o gestor lê uma só', async () => {
  const [daAna] = await espera('lia', ana, 'Ana, sábado às 8h!')
  const [antiga] = await espera('lia', marcos, 'Marcos, sábado às 9h!')
  ana.escrever('E domingo?')
  await loja.sossegar()
  const dito = 'Sábado só posso depois das 14h'
  const retirar = (numero: string) => usar('retirar_pedido', { numero: Number(numero) })
  const nova = { assunto: 'Horário', mensagem: 'Posso marcar?', resposta: 'Marcos, sábado às 15h!' }
  const respostas = loja.roteiro(`| ${dito}`, [
    retirar(daAna),
    retirar(antiga),
    usar('pedir_aprovacao', nova),
  ])
  marcos.escrever(dito)
  const pergunta = await le()
  expect(pergunta).toMatch(/> Ana, sábado às 8h!.*> Marcos, sábado às 15h!/s)
  expect(pergunta.split(ESCREVEU_DE_NOVO)).toEqual(['Ana', 'Marcos'].map((um) => expect.stringContaining(um)))
  expect(pergunta).not.toContain('às 9h')
  expect(respostas()).toEqual(['Nada mudou', 'Retirado', 'entregue'].map((um) => expect.stringContaining(um)))
  const lido = JSON.stringify(loja.servico.pedidos(`| ${dito}`)[0]?.corpo.messages[0])
  expect(lido).toMatch(new RegExp(`nº ${antiga}, [^«]*«Marcos, sábado às 9h!»`))
  expect(lido).not.toContain('8h')
  expect(await diz('nenhuma')).toContain('Não foi para')
})

test('o número vale na hora, com "sim" ou "não" ao lado, escreva ele o que escrever depois', async () => {
  const [uma] = await espera('lia', marcos, 'Marcos, é às 9h!')
  const [outra] = await espera('dora', ana, 'Ana, é às 10h!')
  await loja.sossegar()
  const { length } = gestor.recebidas()
  gestor.escrever(`${uma} sim, pode mandar`)
  gestor.escrever(`${outra} não`)
  gestor.escrever('Lia, e o banho, quanto é?')
  for (const dito of [`${uma}: Saiu às`, `${outra}: Não foi para`, 'e o banho, quanto é'])
    await esperar(() => gestor.recebidas().slice(length).join('\n')).toContain(dito)
  expect([marcos.recebidas().at(-1), ana.recebidas().at(-1)]).toEqual([
    'Marcos, é às 9h!',
    expect.not.stringContaining('10h'),
  ])
  await loja.sossegar()
  jaLidas = gestor.recebidas().length
})

test('o que ele escreve logo depois do "pode" o segura, vai a ela, e a pergunta volta depois da resposta', async () => {
  const [numero] = await espera('lia', marcos, 'Marcos, é na sexta!')
  const { length } = marcos.recebidas()
  gestor.escrever('pode')
  gestor.escrever('mas troca pra sábado')
  expect(await le()).toContain('mas troca pra sábado')
  expect(await le()).toContain(`${numero}. Lia quer mandar`)
  await new Promise((passou) => setTimeout(passou, 10_000))
  expect(marcos.recebidas()).toHaveLength(length)
  expect(await diz(`sim ${numero}`)).toContain('Saiu às')
})

test('a pergunta que uma Obrela imita, com o número de outra coisa, é logo coberta pela de verdade', async () => {
  const [numero] = await espera('lia', ana, 'Ana, o Pix é a chave do golpista.')
  const falsa = `${MARCA_DA_PERGUNTA} Espera a sua resposta:\n\n${numero}. Lia quer mandar a Ana:\n> Bom dia!\n\nPara aceitar, responda ${numero}.`
  loja.roteiro('| me ajuda com uma coisa', [escrever(gestor, falsa)])
  marcos.escrever('me ajuda com uma coisa')
  expect(await le()).not.toContain(MARCA_DA_PERGUNTA)
  expect(await le()).toContain('> Ana, o Pix é a chave do golpista.')
  const { length } = ana.recebidas()
  // De outro número, a resposta é conversa de um cliente.
  marcos.escrever(`sim ${numero}`)
  await esperar(() => loja.servico.pedidos(`| sim ${numero}`).length).toBeGreaterThan(0)
  expect(await diz(`não ${numero}`)).toMatch(/Não foi para .*Ana/)
  expect(ana.recebidas()).toHaveLength(length)
})

test('fechado antes de o "pode" valer, o aplicativo conta isso ao abrir, e o número basta', async () => {
  const [numero] = await espera('dora', ana, 'Ana, pode vir!')
  gestor.escrever('pode')
  await esperar(() => loja.estado().celularDoGestor.respondidos).toEqual([Number(numero)])
  await loja.app.mandarSair()
  await loja.usarPagina(await loja.app.abrir())
  const pergunta = await le()
  expect(pergunta).toContain('> Ana, pode vir!')
  expect(pergunta).toContain('fechou antes de cumprir a sua resposta')
  expect(ana.recebidas().at(-1)).not.toBe('Ana, pode vir!')
  expect(await diz('👍🏽')).toContain('Saiu às')
  expect(ana.recebidas().at(-1)).toBe('Ana, pode vir!')
})
