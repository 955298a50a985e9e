import { afterAll, beforeAll, expect, test } from 'vitest'
import { abrirLinha } from '#apoio/linha'
import { ecoAoGestor, esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

const linha = await abrirLinha(() => loja.servico.endereco)
const loja = lojaDeTeste({ TZ: 'America/Sao_Paulo', TALVIM_API_URL: linha.endereco })
afterAll(linha.fechar)

const TAREFA = { obrelaId: 'lia', dias: [0, 1, 2, 3, 4, 5, 6], ativa: true, noWhatsApp: true }
const VENDAS = { ...TAREFA, nome: 'Vendas', pedido: 'Some as vendas de ontem', hora: '08:00' }
const CAIXA = { ...TAREFA, nome: 'Caixa', pedido: 'Confira o caixa', hora: '08:00' }
let gestor: Contato

const em = (dia: number, hora: string) => new Date(`2033-03-${String(dia).padStart(2, '0')}T${hora}-03:00`)
const resultado = ({ nome, pedido }: typeof VENDAS) =>
  `*${nome}* (tarefa agendada de Lia)\n\n${ecoAoGestor(pedido)}`

beforeAll(async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  gestor = await loja.cadastrarGestor()
  await loja.acertarRelogio(em(7, '07:00'))
  for (const tarefa of [VENDAS, CAIXA]) await loja.talvim.tarefas.salvar(tarefa)
})

test('duas tarefas do mesmo minuto esperam a internet, e cada uma chega uma vez ao celular dele', async () => {
  linha.cair()
  await loja.acertarRelogio(em(7, '08:00'))
  await esperar(async () => (await loja.talvim.tarefas.listar()).map((um) => um.diaSemInternet)).toEqual([
    '2033-03-07',
    '2033-03-07',
  ])
  await loja.acertarRelogio(em(7, '08:40'))
  linha.voltar()
  await loja.acertarRelogio(em(7, '08:41'))
  await esperar(() => gestor.recebidas().toSorted()).toEqual([resultado(CAIXA), resultado(VENDAS)])
  expect(JSON.stringify(loja.servico.pedidos(VENDAS.pedido).at(-1))).toContain('estava sem internet')
  await loja.acertarRelogio(em(7, '08:42'))
  await loja.sossegar()
  expect(gestor.recebidas()).toHaveLength(2)
})

/** Até o aplicativo desistir de esperar o modelo. */
async function cairAte(oQueHouve: () => Promise<boolean>): Promise<void> {
  linha.cair()
  await esperar(async () => {
    loja.app.sinalizar('SIGUSR2')
    return oQueHouve()
  }).toBe(true)
}
const deVendas = async () => (await loja.talvim.tarefas.listar())[0]

test('a que caiu antes de o modelo responder é feita de novo; a outra, que podia ter feito algo, não', async () => {
  await loja.talvim.tarefas.apagar('caixa')
  const semResposta = loja.servico.segurarModelo(VENDAS.pedido)
  await loja.acertarRelogio(em(8, '08:00'))
  await semResposta.chegou
  await cairAte(async () => (await deVendas())?.diaSemInternet === '2033-03-08')
  semResposta.soltar()
  linha.voltar()
  await loja.acertarRelogio(em(8, '08:20'))
  await esperar(() => gestor.recebidas().slice(2)).toEqual([resultado(VENDAS)])

  loja.roteiro(VENDAS.pedido, [usar('avisar_gestor', { assunto: 'Vendas', mensagem: 'Comecei.' })])
  const noMeio = loja.servico.segurarModelo('Recado entregue ao gestor')
  await loja.acertarRelogio(em(9, '08:00'))
  await noMeio.chegou
  await cairAte(async () => (await deVendas())?.ultima?.porContar === true)
  noMeio.soltar()
  linha.voltar()
  await loja.acertarRelogio(em(9, '08:20'))
  await esperar(() => gestor.recebidas().slice(3)).toEqual([expect.stringContaining('não ficou pronta')])
  await loja.acertarRelogio(em(9, '08:21'))
  await loja.sossegar()
  expect(gestor.recebidas()).toHaveLength(4)
})

test('a que não teve internet até o dia acabar é contada na manhã seguinte, com o Talvim fechado no meio', async () => {
  linha.cair()
  await loja.acertarRelogio(em(10, '08:00'))
  await esperar(async () => (await deVendas())?.diaSemInternet).toBe('2033-03-10')
  await loja.app.mandarSair()
  linha.voltar()
  loja.deixarRelogioEm(em(11, '07:30'))
  await loja.usarPagina(await loja.app.abrir())
  await esperar(() => gestor.recebidas().slice(4)).toEqual([
    expect.stringMatching(/não ficou pronta.*do dia 10\/03, às 08:00. Faltou internet/s),
  ])
})
