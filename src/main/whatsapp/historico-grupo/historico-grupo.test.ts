import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { arquivoDoCliente } from '#main/conta/conta'
import type { Janela } from '#main/plataforma/janela/janela'
import * as perguntas from '#main/plataforma/perguntas/perguntas'
import { store } from '#main/store/store'
import * as janela from '#main/tela/janela-principal'
import * as notificacoes from '#main/tela/notificacoes'
import { gruposVigiados, grupoVigiado, pararDeVigiar, vigiarGrupo } from './indice'
import { lerHistorico, registrar } from './linhas'
import { canaisDosGrupos } from './tela'

const LOJA = { chatId: '120363000000000001@g.us', nome: 'Loja', obrelaId: 'ziva' }
const { 'grupos:listar': listar, 'grupos:parar': parar } = canaisDosGrupos

let computador: ReturnType<typeof computadorDeTeste>
beforeEach(() => {
  computador = computadorDeTeste()
  equipeNova(computador.raiz)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  store.gravarAgora()
  computador.apagar()
  vi.restoreAllMocks()
})

const dita = (texto: string, quem = 'Ana') => ({ at: '2025-03-10T12:00:00.000Z', quem, texto })
const textos = async () => (await lerHistorico(LOJA.chatId)).map(({ texto }) => texto)

function arquivoDaLoja(): string {
  const pasta = arquivoDoCliente('historico-grupos')
  return join(pasta, readdirSync(pasta)[0] ?? 'nenhum')
}

function oGestorResponde(botao: string): void {
  vi.spyOn(janela, 'win', 'get').mockReturnValue({} as Janela)
  vi.spyOn(perguntas, 'perguntar').mockImplementation(async ({ botoes }) => botoes.indexOf(botao))
}

test('as linhas voltam na ordem em que chegaram, mesmo sem ninguém esperar a gravação', async () => {
  const linhas = [
    { ...dita('Entrega às 8h, "sem falta" 🚚'), doPatrao: true },
    ...Array.from({ length: 40 }, (_, n) => dita(`recado ${n}`)),
    { ...dita('Anotado.'), dela: true },
  ]
  for (const linha of [dita(' \n '), ...linhas]) registrar(LOJA.chatId, linha)
  expect(await lerHistorico(LOJA.chatId)).toEqual(linhas)
})

test('só a linha da pergunta fica de fora, ainda que outras tenham chegado depois dela', async () => {
  const pergunta = dita('Qual o horário\r\nda entrega?', 'B'.repeat(200))
  const igualDeOutra = dita('Qual o horário da entrega?')
  for (const linha of [dita('antes'), pergunta, igualDeOutra]) registrar(LOJA.chatId, linha)
  expect(await lerHistorico(LOJA.chatId, pergunta)).toEqual([dita('antes'), igualDeOutra])
  expect(await lerHistorico(LOJA.chatId, dita('a que o disco recusou'))).toHaveLength(3)
})

test('uma gravação interrompida não leva a linha seguinte junto', async () => {
  await registrar(LOJA.chatId, dita('primeira'))
  appendFileSync(arquivoDaLoja(), '{"quem":"sem texto"}\nnull\n{"at":"2025-03-10","texto":"me')
  await registrar(LOJA.chatId, dita('segunda'))
  expect(await textos()).toEqual(['primeira', 'segunda'])
})

test('de um histórico enorme só vêm as linhas inteiras do fim', async () => {
  await registrar(LOJA.chatId, dita('a mais velha'))
  const comprida = 'ã'.repeat(2_000)
  appendFileSync(arquivoDaLoja(), `${JSON.stringify(dita(comprida))}\n`.repeat(1_100))
  await registrar(LOJA.chatId, dita('a mais nova'))
  expect([...new Set(await textos())]).toEqual([comprida, 'a mais nova'])
})

test.each(['{"grupos": [', '{"grupos": 3}'])('o índice %s não vira vazio nem é substituído', (estragado) => {
  const indice = arquivoDoCliente('grupos-vigiados.json')
  writeFileSync(indice, estragado)
  expect(grupoVigiado(LOJA.chatId)).toBeUndefined()
  expect(() => vigiarGrupo({ ...LOJA, chatId: '120363000000000002@g.us' })).toThrow('Nada mudou')
  expect(() => pararDeVigiar(LOJA.chatId)).toThrow('Nada mudou')
  expect(readFileSync(indice, 'utf8')).toBe(estragado)

  writeFileSync(indice, JSON.stringify({ grupos: [LOJA] }))
  expect(grupoVigiado(LOJA.chatId)).toMatchObject(LOJA)
})

test('parar deixa o histórico para a próxima vez; apagar, só depois de o gestor confirmar', async () => {
  vigiarGrupo(LOJA)
  await registrar(LOJA.chatId, dita('combinado'))
  expect(await parar(LOJA.chatId, false)).toEqual({ ok: true, apagou: false })
  vigiarGrupo({ ...LOJA, obrelaId: 'saiu' })
  const bytes = readFileSync(arquivoDaLoja()).length
  expect(await listar()).toMatchObject([{ obrela: '(Obrela que não está mais na equipe)', linhas: 1, bytes }])

  expect(await parar(LOJA.chatId, true)).toEqual({ ok: false, apagou: false })
  oGestorResponde('Cancelar')
  expect(await parar(LOJA.chatId, true)).toEqual({ ok: false, apagou: false })
  expect(gruposVigiados()).toHaveLength(1)

  oGestorResponde('Parar e apagar')
  registrar(LOJA.chatId, dita('ainda a caminho do disco'))
  expect(await parar(LOJA.chatId, true)).toEqual({ ok: true, apagou: true })
  expect([await listar(), readdirSync(arquivoDoCliente('historico-grupos'))]).toEqual([[], []])
})

test('o histórico que o disco não soltou não é dado por apagado', async () => {
  vigiarGrupo(LOJA)
  await registrar(LOJA.chatId, dita('combinado'))
  const arquivo = arquivoDaLoja()
  rmSync(arquivo)
  mkdirSync(arquivo)
  oGestorResponde('Parar e apagar')
  const avisar = vi.spyOn(notificacoes, 'notify').mockReturnValue(() => {})
  expect(await parar(LOJA.chatId, true)).toEqual({ ok: true, apagou: false })
  expect(avisar).toHaveBeenCalledOnce()
})
