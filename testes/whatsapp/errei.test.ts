import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

// O modelo faz o que lhe pediram primeiro. O gestor se corrige antes de ela enviar.
const loja = lojaDeTeste()
const RECADO = 'Não precisa vir sexta'
const LIDO = 'AINDA NÃO fiz isto'
const SAIU = 'Mensagem enviada'

let gestor: Contato
let pedidos = 0

beforeAll(async () => {
  loja.whatsapp.vincular()
  for (const id of ['lia', 'dora']) await loja.contratar(id)
  gestor = await loja.cadastrarGestor()
})

const numeroDe = ({ chatId }: Contato) => chatId.split('@')[0]
const com = (...trechos: string[]) => trechos.map((trecho) => expect.stringContaining(trecho))
const primeiro = (texto: string) =>
  loja.servico.pedidos(texto).map(({ corpo }) => JSON.stringify(corpo.messages[0]))

/** Ele pede no Obreleiro que ela escreva à primeira, e `corrigir` acontece enquanto ela pensa. */
async function pedirECorrigir(
  corrigir: (certa: Contato) => unknown,
  turnos: (errada: Contato, certa: Contato) => Contato[],
) {
  const [errada, certa] = [loja.cliente('Neide'), loja.cliente('Ivone')]
  const pedido = `Pedido ${++pedidos}: fala pro ${numeroDe(errada)} que não precisa vir sexta`
  const modelo = loja.servico.segurarModelo(pedido)
  const respostas = loja.roteiro(
    pedido,
    turnos(errada, certa).map(({ chatId: para }) => usar('whatsapp_enviar', { para, texto: RECADO })),
  )
  await loja.talvim.chat.send('lia', pedido)
  await modelo.chegou
  await corrigir(certa)
  modelo.soltar()
  return { respostas, errada, certa }
}

test('a correção dele muda o envio, e quem a atende em seguida sabe o que já foi feito', async () => {
  const { respostas, errada, certa } = await pedirECorrigir(
    async (certa) => {
      for (const texto of ['errei', `é o ${numeroDe(certa)}`, 'desculpa'])
        await loja.talvim.chat.send('lia', texto)
    },
    (errada, certa) => [errada, certa],
  )
  await esperar(respostas).toEqual(com(LIDO, SAIU))
  await loja.sossegar()
  expect(respostas()[0]).toMatch(/\| errei.*\| é o .*\| desculpa/)
  expect([errada.recebidas(), certa.recebidas()]).toEqual([[], [RECADO]])
  expect(primeiro('desculpa').at(-1)).toMatch(
    new RegExp(`já foi lida .*você, em outra tarefa: escrevi a .*«${RECADO}»`),
  )
})

test('do celular, sem dizer a qual delas, a correção também vale, e vai depois a quem ele disser', async () => {
  const { respostas, errada, certa } = await pedirECorrigir(
    async (certa) => {
      gestor.escrever(`errei, é o ${numeroDe(certa)}`)
      await esperar(gestor.recebidas).toEqual(com('Para qual Obrela é a sua mensagem?'))
    },
    (errada, certa) => [errada, certa],
  )
  await esperar(respostas).toEqual(com(LIDO, SAIU))
  expect(respostas()[0]).toContain('[sem dizer a qual Obrela] errei')
  // O nome com que ele responde não é outra correção.
  const depois = loja.roteiro('ela é DO GESTOR', [
    usar('whatsapp_enviar', { para: certa.chatId, texto: 'Até segunda!' }),
  ])
  gestor.escrever('Lia')
  await esperar(depois).toEqual(com(SAIU))
  await loja.sossegar()
  expect([errada.recebidas(), certa.recebidas()]).toEqual([[], [RECADO, 'Até segunda!']])
  expect(primeiro('ela é DO GESTOR').at(-1)).toMatch(
    new RegExp(`já foi lida .*você, em outra tarefa: .*«${RECADO}»`),
  )
})

test('um áudio dele, ainda virando texto, segura o envio; a resposta a um cliente não espera', async () => {
  const transcricao = loja.whatsapp.segurar('transcrever')
  const { respostas, errada, certa } = await pedirECorrigir(
    (certa) => gestor.mandarAudio(`Lia, errei, é o ${numeroDe(certa)}`),
    (errada, certa) => [errada, certa],
  )
  await transcricao.chegou
  const cliente = loja.cliente('Rita')
  cliente.escrever('Tem bolo?')
  await esperar(cliente.recebidas).toHaveLength(1)
  expect([respostas(), errada.recebidas()]).toEqual([[], []])
  transcricao.soltar()
  await esperar(respostas).toEqual(com(LIDO, SAIU))
  expect([errada.recebidas(), certa.recebidas()]).toEqual([[], [RECADO]])
})

test('o que ele escreve a outra não a segura', async () => {
  const { respostas } = await pedirECorrigir(
    async () => {
      gestor.escrever('Dora, que horas são?')
      await esperar(() => primeiro('| Dora, que horas são?')).not.toEqual([])
    },
    (errada) => [errada],
  )
  await esperar(respostas).toEqual(com(SAIU))
})

test('a correção sem nome, que vai à outra com quem ele já falava, também muda o envio dela', async () => {
  gestor.escrever('Dora, bom dia')
  await loja.sossegar()
  const { respostas, errada, certa } = await pedirECorrigir(
    async (certa) => {
      const correcao = `errei, é o ${numeroDe(certa)}`
      gestor.escrever(correcao)
      await esperar(() => primeiro(`| ${correcao}`)).not.toEqual([])
    },
    (errada, certa) => [errada, certa],
  )
  await esperar(respostas).toEqual(com(LIDO, SAIU))
  expect([errada.recebidas(), certa.recebidas()]).toEqual([[], [RECADO]])
})

test('de várias que ela manda de uma vez, nenhuma sai antes de ela ler a correção', async () => {
  const pedido = 'Avisa as duas que não precisam vir sábado'
  const duas = ['Nina', 'Olga'].map((nome) => loja.cliente(nome))
  const ferramentas = duas.flatMap(
    ({ chatId: para }) => usar('whatsapp_enviar', { para, texto: RECADO }).ferramentas ?? [],
  )
  const modelo = loja.servico.segurarModelo(pedido)
  const respostas = loja.roteiro(pedido, [{ ferramentas }])
  await loja.talvim.chat.send('lia', pedido)
  await modelo.chegou
  await loja.talvim.chat.send('lia', 'deixa, elas vêm')
  modelo.soltar()
  await esperar(respostas).toEqual(com(LIDO, LIDO))
})
