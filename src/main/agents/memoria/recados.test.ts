import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { NA_TELA } from '#apoio/servidos'
import type { GestorFalando } from '#main/agents/origens/servido'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { abrirStore, store } from '#main/store/store'
import { type HillMessage, MARCA_RECADO, O_GESTOR } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { blocoDosRecados, contadoDaPessoa, oQueEleResponde } from './recados'

let pasta: string
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'recados-'))
  abrirStore((nome) => join(pasta, nome))
})
afterEach(() => rmSync(pasta, { recursive: true, force: true }))

const chat = (n: number) => `55419888800${10 + n}@c.us`

/** Responde o id da espera. */
function perguntar(n: number, quem = 'ziva', marcas: Partial<HillMessage> = {}): string {
  const espera = store.deixarPrometido(
    { chatId: chat(n), slot: 0 },
    { promessa: 'gestor', porque: 'Perguntou' },
  )
  const from = { kind: 'ant', id: quem, name: quem } as const
  const text = `${MARCA_RECADO}**Preciso da sua aprovação**\nPergunta ${n}.`
  store.appendMessage(
    novaMensagem({ channelId: quem, from, text, sobre: chat(n), espera, pede: 'conversa', ...marcas }),
  )
  return espera ?? ''
}
const responder = (espera: string) => store.fecharEmAberto(({ id }) => id === espera)
const eleDiz = (text: string) =>
  store.appendMessage(novaMensagem({ channelId: 'ziva', from: O_GESTOR, text }))
const relidas = (mensagem?: string) =>
  blocoDosRecados(oQueEleResponde({ id: 'ziva' } as Ant, { ...NA_TELA, mensagem } as GestorFalando))
const numeros = (texto: string) => [...texto.matchAll(/Pergunta (\d+)/g)].map(([, n]) => Number(n))

test('a pergunta da manhã anterior continua à vista, por mais que venha depois; das respondidas, só as últimas', () => {
  perguntar(0)
  for (const n of [1, 2, 3, 4, 5, 6, 7]) responder(perguntar(n))
  for (const n of [8, 9, 10, 11, 12, 13]) perguntar(n)
  perguntar(14, 'tevo')
  expect(numeros(relidas())).toEqual([0, 8, 9, 10, 11, 12, 13, 3, 4, 5, 6, 7, 14])
  // Ele já falou de muitas outras coisas.
  for (const texto of ['Oi', 'Bom dia', 'Feche o caixa', 'Obrigado']) eleDiz(texto)
  expect(numeros(relidas())).toEqual([0, 8, 9, 10, 11, 12, 13, 14])
})

test('dez dias depois, o "pode" dele ainda responde ao que ela queria fazer', () => {
  store.setHired('ziva', true)
  const createdAt = new Date(Date.now() - 10 * 86_400_000).toISOString()
  perguntar(1, 'ziva', { espera: undefined, sobre: undefined, createdAt })
  const { id } = eleDiz('pode')
  expect(numeros(relidas(id))).toEqual([1])
  expect(numeros(relidas())).toEqual([])
})

test('do que não cabe, ela sabe quantas são e onde as lê', () => {
  for (let n = 0; n < 33; n++) perguntar(n)
  expect(numeros(relidas())).toHaveLength(30)
  expect(relidas()).toContain('- e mais 3 em aberto, suas ou de colegas: whatsapp_ultimas')
})

test('quem atende a pessoa outra vez sabe o que já foi perguntado sobre ela, e só sobre ela', () => {
  const espera = perguntar(1, 'tevo')
  perguntar(1, 'ziva', { semMemoria: true })
  perguntar(2)
  const depois = { chatId: chat(1), chegouEm: new Date(Date.now() + 1000).toISOString() }
  expect(contadoDaPessoa(depois)).toEqual([
    expect.stringMatching(/^Tevo: .*Pergunta 1\./),
    'Ziva: algo com dados da empresa, que você não relê',
  ])
  responder(espera)
  expect(contadoDaPessoa(depois)).toHaveLength(1)
})
