import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { atendenteDeTeste, enviarAoChat } from '#apoio/atendente'
import { garantirPastasDoCanal, pastaDoCanal } from '#main/entregas/pastas-de-entrega'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import type { Turno } from '../../../servico-local/roteiros'
import { canaisDaConversa } from './conversa'

const RITA = '5541988880000@c.us'
const EQUIPE = ['sula', 'tevo', 'ziva'] as const
const PRAZO = 50_000
const GRUPO = `grupo:${EQUIPE.join('+')}`
const loja = atendenteDeTeste()

beforeEach(() => {
  for (const id of EQUIPE) {
    store.setHired(id, true)
    podeResponder(id, true)
    getRuntime(id).start()
  }
})

const podeResponder = (id: string, responder: boolean) =>
  store.setAcesso(id, { numeros: [{ slot: 0, ler: true, responder }] })

const avisar = (nome: string) => enviarAoChat(RITA, `${nome}: o bolo está pronto`)
const gravar = (nome: string) => ({
  ferramentas: [
    { nome: 'Write', entrada: { file_path: join(pastaDoCanal(GRUPO) ?? '', `${nome}.md`), content: 'Pão' } },
  ],
})

/** Cada uma tenta fazer o que ele pediu, e depois responde. */
async function dizerAoGrupo(
  texto: string,
  turnos: (nome: string) => Turno[],
  quem: readonly string[] = EQUIPE,
): Promise<void> {
  for (const nome of EQUIPE.map((id) => store.nomeDe(id)))
    if (quem.includes(nome.toLowerCase()))
      loja.servico().roteirizar(`Você é ${nome},`, [...turnos(nome), { texto: 'Pronto.' }])
  canaisDaConversa['chat:send'](GRUPO, texto)
  await vi.waitFor(() => expect(store.listMessages(GRUPO)).toHaveLength(1 + EQUIPE.length), PRAZO)
}

const quemAvisou = () => loja.enviadas(RITA).map((enviada) => enviada.match(/(?<=: )\w+(?=:)/)?.[0])
const oQueAsFerramentasDisseram = (nome: string) =>
  JSON.stringify(loja.servico().pedidos(`Você é ${nome},`).at(-1)?.corpo.messages.slice(1) ?? [])

test('o que ele pede a três se faz uma vez, e as outras sabem quem fez', { timeout: PRAZO }, async () => {
  await dizerAoGrupo('Avisem a Rita (41 98888-0000) que o bolo está pronto', (nome) => [
    avisar(nome),
    avisar(nome),
  ])
  const [quemFez, ...outras] = new Set(quemAvisou())
  expect([quemFez, outras]).toEqual([expect.any(String), []])
  for (const nome of ['Ziva', 'Tevo', 'Sula'].filter((nome) => nome !== quemFez)) {
    const respostas = oQueAsFerramentasDisseram(nome)
    expect(respostas).toContain(`- ${quemFez}, sua colega: escrevi a ${RITA}: «${quemFez}: o bolo`)
    // Insistir não adianta: a Rita receberia duas vezes.
    expect(respostas).toContain(`${quemFez} já escreveu a ${RITA}`)
  }
})

const casos: [caso: string, preparar: () => void, quem: string[]][] = [
  ['quem ele chamou faz, mesmo sendo a mais lenta', () => {}, ['Ziva']],
  ['sem acesso, outra faz', () => podeResponder('ziva', false), ['Tevo']],
  ['pausada, outra faz', () => getRuntime('ziva').stop(), ['Tevo']],
]
test.each(casos)('chamada pelo nome: %s', { timeout: PRAZO }, async (_caso, preparar, quem) => {
  preparar()
  const lenta = (nome: string) => [{ ...avisar(nome), espera: nome === 'Ziva' ? 1_000 : 0 }]
  await dizerAoGrupo('Ziva, avise a Rita (41 98888-0000) que o bolo está pronto', lenta, ['ziva', 'tevo'])
  expect(quemAvisou()).toEqual(quem)
})

test('ninguém conta com a pausada, que não leu o pedido', { timeout: PRAZO }, async () => {
  getRuntime('ziva').stop()
  await dizerAoGrupo('Avisem a Rita que o bolo está pronto', () => [], ['tevo'])
  const [pedido] = loja.servico().pedidos('Você é Tevo,')
  expect(JSON.stringify(pedido?.corpo.messages)).toContain('foi também a Sula.')
})

test('um arquivo também se faz uma vez', { timeout: PRAZO }, async () => {
  await garantirPastasDoCanal(GRUPO)
  await dizerAoGrupo('Façam a lista de compras', (nome) => [gravar(nome)])
  expect(readdirSync(pastaDoCanal(GRUPO) ?? '')).toHaveLength(1)
})

test('a parte que ele pediu a cada uma continua sendo dela', { timeout: PRAZO }, async () => {
  const texto = 'Ziva, mande o preço à Rita (41 98888-0000). Tevo, mande a ela o cardápio.'
  await dizerAoGrupo(texto, (nome) => [avisar(nome), avisar(nome)], ['ziva', 'tevo'])
  expect(quemAvisou()).toEqual(['Ziva', 'Ziva', 'Tevo'])
})
