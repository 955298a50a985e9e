import { afterEach, beforeEach, expect, test } from 'vitest'
import { guardarAudio } from '#apoio/mandou'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { daColega, doContato, NA_TELA, noCelular, tarefaPara } from '#apoio/servidos'
import type { Servido } from '#main/agents/origens/servido'
import { novaColeta } from '#main/agents/runtime/coleta'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { run } from './execucao'
import { ganchosDaExecucao } from './ganchos'

const GESTOR = '5541977770000@c.us'
const CODIGO = '1a2b3c4d'
const DIVIDA = 'A Rita deve R$ 2.480,00'

let ziva: ObrelaDeTeste
beforeEach(async () => {
  ziva = await montarObrela()
  ziva.runtime.start()
  store.setContatoDoGestor({ ativo: true, nome: 'Ana', numero: '41977770000' })
})
afterEach(() => ziva.desmontar())

const dizer = (mudanca: Partial<HillMessage> = {}) =>
  store.appendMessage(
    novaMensagem({
      id: `${CODIGO}-5e6f`,
      channelId: 'ziva',
      from: { kind: 'ant', id: 'ziva', name: 'Ziva' },
      text: DIVIDA,
      semMemoria: true,
      leu: { especies: ['arquivo-da-empresa'] },
      ...mudanca,
    }),
  )

/** A execução inteira: o que o modelo viu, e a trava com que ela acabou. */
async function reler(codigo: string, servido: Servido = NA_TELA) {
  const ferramentas = [{ nome: 'reler_o_que_eu_disse', entrada: { codigo } }]
  ziva.servico.roteirizar('Faz sim', [{ ferramentas }, { texto: 'Feito.' }])
  const execucao = await run(ziva.runtime, 'Faz sim', servido)
  const viu = ziva.servico.pedidos('Faz sim').map(({ corpo }) => JSON.stringify(corpo.messages))
  return { execucao, pedido: viu[0] ?? '', releu: viu.at(-1)?.includes(DIVIDA) }
}

const haOitoDias = new Date(Date.now() - 8 * 86_400_000).toISOString()
const tevo = { kind: 'ant', id: 'tevo', name: 'Tevo' } as const
test.each<[caso: string, dita: Partial<HillMessage>, rele: boolean]>([
  ['a da conversa dele com ela', {}, true],
  ['a dela em um grupo', { channelId: 'grupo:tevo+ziva' }, true],
  ['a de uma colega no grupo', { channelId: 'grupo:tevo+ziva', from: tevo }, false],
  ['a da conversa dele com outra', { channelId: 'tevo', from: tevo }, false],
  ['a que saiu dos dias da memória dela', { createdAt: haOitoDias }, false],
  ['a que não diz o que ela tinha lido', { leu: undefined }, false],
  ['a de um áudio guardado', { conteudoDeAudio: [1] }, true],
  ['a de um áudio que ele apagou', { conteudoDeAudio: [1, 2] }, false],
])('com ele, ela relê só o que disse: %s', async (_caso, dita, rele) => {
  await guardarAudio('ziva', 'quanto a Rita deve?')
  dizer(dita)
  const { execucao, releu } = await reler(CODIGO)
  expect(releu).toBe(rele)
  // Relida, vale como lida; e o áudio de que ela saiu marca a resposta nova.
  expect(execucao.leuDeSistema).toBe(rele)
  expect(execucao.conteudoDeAudio).toEqual(rele ? dita.conteudoDeAudio : undefined)
})

test.each<[string, Servido]>([
  ['de um cliente', doContato('5541988880001@c.us')],
  ['agendada', tarefaPara('')],
  ['de uma colega, mesmo atendendo o gestor', daColega(noCelular(GESTOR))],
])('a execução %s não tem o código, nem com que usá-lo', async (_caso, servido) => {
  dizer()
  const { pedido, releu } = await reler(CODIGO, servido)
  expect([releu, pedido.includes('[reler')]).toEqual([false, false])
})

test('sem guardar a conversa do celular, o que ela lhe disse de um arquivo também só volta relido', async () => {
  store.setGuardarWhatsAppDoGestor('ziva', false)
  const servido = noCelular(GESTOR, { comAutenticador: true })
  const coleta = novaColeta(servido)
  const leituras = [{ especie: 'arquivo-da-empresa' }] as const
  coleta.ferrolho = { chat: GESTOR, recebe: 'com-autenticador', leituras }
  ganchosDaExecucao(ziva.runtime, coleta, { catalogo: [] }).aoEnviarWhatsApp(GESTOR, DIVIDA)
  expect(store.listMessages('ziva')).toEqual([])

  const { pedido } = await reler('outro', servido)
  expect(pedido).not.toContain(DIVIDA)
  const [, codigo = ''] = /eu respondi: \[reler: (\w{8})\]/.exec(pedido) ?? []
  const { execucao, releu } = await reler(codigo, servido)
  expect([releu, execucao.leuDeSistema]).toEqual([true, true])
})
