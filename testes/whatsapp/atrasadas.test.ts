import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

const loja = lojaDeTeste({ TZ: 'America/Sao_Paulo' })
const ONTEM = Date.parse('2033-03-07T23:41:00-03:00')
const HOJE = new Date('2033-03-08T18:10:00-03:00')

let gestor: Contato
beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  gestor = await loja.cadastrarGestor()
  await loja.acertarRelogio(HOJE)
})

/** O que ela leu por último com este texto: a memória e o pedido. */
function pedidoCom(texto: string): string {
  const { content = '' } = loja.servico.pedidos(texto).at(-1)?.corpo.messages[0] ?? {}
  return typeof content === 'string' ? content : content.map(({ text = '' }) => text).join('\n')
}

test('o pedido de ontem à noite é lido com a hora dele, separado do que o cliente escreve agora', async () => {
  const rita = loja.cliente('Rita')
  loja.whatsapp.relay.derrubar()
  rita.escrever('Uma calabresa', { escritaEm: ONTEM })
  rita.escrever('pode mandar agora?', { escritaEm: ONTEM + 60_000 })
  rita.escrever('Oi, vocês abriram?')
  await esperar(() => rita.recebidas().join()).toContain('Oi, vocês abriram?')
  await loja.sossegar()

  const lido = loja.servico.pedidos('| Uma calabresa').map(() => pedidoCom('| Uma calabresa'))[0] ?? ''
  expect(lido).toMatch(/Escrita há 18 horas \(ontem 23:4\d\): só chegou agora\.\n.*\n\| Uma calabresa/)
  expect(lido).toContain('não é um pedido de agora')

  rita.escrever('Cancela a de ontem')
  await esperar(() => rita.recebidas().join()).toContain(eco('Cancela a de ontem'))
  const depois = pedidoCom('| Cancela a de ontem')
  expect(depois).toMatch(/pode mandar agora\?»\n\(de ontem 23:42 a hoje 18:1\d, nada que você tenha lido\)\n/)
  expect(depois).not.toContain('não é um pedido de agora')

  const feed = await loja.abrirFeed()
  const linha = feed.getByRole('listitem').filter({ hasText: 'Uma calabresa' })
  await linha.getByText(/^escrita 07\/03,? 23:41 · só chegou às 18:1\d/).waitFor()
})

test('a ordem que o gestor deu ontem não é cumprida hoje sem perguntar', async () => {
  gestor.escrever('Lia, manda agora a lista ao Rui', { escritaEm: ONTEM })
  await esperar(gestor.recebidas).toHaveLength(1)
  const lido = pedidoCom('| Lia, manda agora')
  expect(lido).toMatch(/Escrita há 18 horas \(ontem 23:41\): só chegou agora\.\n.*\n\| Lia, manda/)
  expect(lido).toContain('pergunte a ele se ainda quer')
  await loja.sossegar()
  const [dele] = (await loja.talvim.chat.history('lia')).filter(({ via }) => via)
  expect(dele).toMatchObject({ escritaEm: new Date(ONTEM).toISOString() })
})

test('o que um cliente escreveu durante a noite inteira não é abuso de agora', async () => {
  await loja.configurar({ limiteMensagensPorHora: 5 })
  const nina = loja.cliente('Nina')
  for (let n = 0; n < 9; n++) nina.escrever(`Recado ${n}`, { escritaEm: ONTEM + n * 3_600_000 })
  await esperar(() => nina.recebidas().join()).toContain('Recado 8')
  await loja.sossegar()
  expect(nina.recebidas().join()).not.toContain('Recebi bastante coisa sua')
})

test('de quem ficou sem resposta, o gestor lê quando a pessoa escreveu, e não quando o computador acordou', async () => {
  await loja.talvim.ants.stop('lia')
  loja.cliente('Sara').escrever('Abrem no almoço?', { escritaEm: ONTEM })
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await loja.pagina.getByText(/^desde 07\/03,? 23:41$/).waitFor()
})
