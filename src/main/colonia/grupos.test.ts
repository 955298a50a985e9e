import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { carregarConfiguracao } from '#main/conta/configuracao'
import { arquivoDoCliente } from '#main/conta/conta'
import { store } from '#main/store/store'
import { gruposVigiados, pararDeVigiar } from '#main/whatsapp/historico-grupo/indice'
import { registrarNoHistoricoDoGrupo } from '#main/whatsapp/historico-grupo/linhas'
import { guardarHistoricoDoGrupo, listarGruposDoWhatsApp } from './grupos'

const computador = computadorDeTeste()
const LOJA = '120363000000000001@g.us'
const OBRA = '120363000000000002@g.us'

const GRUPOS_DE: Record<string, unknown[]> = {
  '/whatsapp/grupos': [{ id: LOJA, nome: 'Loja' }, { nome: 'Sem id' }, null],
  '/whatsapp/grupos?slot=2': [
    { id: OBRA, nome: '' },
    { id: LOJA, nome: 'Loja de novo' },
  ],
}
const servico = createServer(({ url = '' }, resposta) => {
  const grupos = GRUPOS_DE[url]
  resposta.writeHead(grupos ? 200 : 502).end(JSON.stringify({ grupos }))
})

beforeAll(async () => {
  await once(servico.listen(0, '127.0.0.1'), 'listening')
  process.env.TALVIM_API_URL = `http://127.0.0.1:${(servico.address() as AddressInfo).port}`
  carregarConfiguracao()
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
})
beforeEach(() => {
  equipeNova(computador.raiz)
  for (const { chatId } of gruposVigiados()) pararDeVigiar(chatId)
})
afterAll(() => {
  servico.close()
  computador.apagar()
})

const noIndice = () => JSON.parse(readFileSync(arquivoDoCliente('grupos-vigiados.json'), 'utf8')).grupos

test('cada grupo aparece uma vez, e um número fora do ar não esconde os dos outros', async () => {
  expect(await listarGruposDoWhatsApp([])).toEqual([{ chatId: LOJA, slot: 0, nome: 'Loja' }])
  await guardarHistoricoDoGrupo('ziva', OBRA, 'Obra', true)
  expect(await listarGruposDoWhatsApp([0, 1, 2])).toEqual([
    { chatId: LOJA, slot: 0, nome: 'Loja' },
    { chatId: OBRA, slot: 2, nome: '(grupo sem nome)', desde: noIndice()[0].desde },
  ])
})

test('guardar tira o grupo do atendimento humano, e guardar de novo só troca quem guarda', async () => {
  store.passarParaHumano(LOJA, { por: 'gestor' })
  expect(await guardarHistoricoDoGrupo('ziva', LOJA, 'Loja', true)).toBe('ligado')
  expect(store.conversasComHumano()).toEqual([])

  const [{ desde }] = noIndice()
  expect(await guardarHistoricoDoGrupo('tevo', LOJA, 'Loja 2', true)).toBe('ja-ligado')
  expect(await guardarHistoricoDoGrupo('ze', LOJA, 'Loja', false)).toBe('nao-estava')
  expect(noIndice()).toEqual([{ chatId: LOJA, nome: 'Loja 2', obrelaId: 'tevo', desde }])
})

test('só o grupo guardado ganha histórico, que fica no disco quando ela para', async () => {
  await guardarHistoricoDoGrupo('ziva', LOJA, 'Loja', true)
  const disse = (chatId: string, texto: string) =>
    registrarNoHistoricoDoGrupo(chatId, { quem: 'Ziva', texto, dela: true })
  disse(OBRA, 'Ninguém guarda este.')
  disse(LOJA, 'Abre às 8h.\r\nFecha às 18h.')
  const pasta = arquivoDoCliente('historico-grupos')
  const historicos = () =>
    readdirSync(pasta).map((nome) => JSON.parse(readFileSync(join(pasta, nome), 'utf8')))
  const linha = { at: expect.any(String), quem: 'Ziva', texto: 'Abre às 8h. Fecha às 18h.', dela: true }
  await vi.waitFor(() => expect(historicos()).toEqual([linha]), 60_000)

  expect(await guardarHistoricoDoGrupo('ziva', LOJA, 'Loja', false)).toBe('desligado')
  expect(await guardarHistoricoDoGrupo('ziva', LOJA, 'Loja', false)).toBe('nao-estava')
  expect([noIndice(), historicos()]).toEqual([[], [linha]])
})

test('com o disco recusando a lista, ela não diz que passou a guardar', async () => {
  const obstaculo = arquivoDoCliente('grupos-vigiados.json.tmp')
  mkdirSync(obstaculo)
  await expect(guardarHistoricoDoGrupo('ziva', LOJA, 'Loja', true)).rejects.toThrow('Nada mudou')
  expect(gruposVigiados()).toEqual([])
  rmSync(obstaculo, { recursive: true })
})
