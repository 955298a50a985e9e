import { afterAll, beforeEach, expect, test } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { montarKit } from '#apoio/kit'
import { daColega, doContato, NA_TELA, noCelular, quemLeu, tarefaPara } from '#apoio/servidos'
import type { Servido } from '#main/agents/origens/servido'
import { novaColeta } from '#main/agents/runtime/coleta'
import { store } from '#main/store/store'
import type { Ant } from '#shared/obrelas'
import { elaEscreveu, eleEscreveu, esquecerNovidades } from './novidades'

const ANA = '5541988880001@c.us'
const GESTOR = '5531999998888@c.us'
const LIDO = 'AINDA NÃO fiz isto'
const computador = computadorDeTeste()
equipeNova(computador.raiz)
// Ninguém atende ali: nada do que sai chega a algum lugar.
usarConta('http://127.0.0.1:9', 'CHAVE')
store.setContatoDoGestor({ ativo: true, numero: GESTOR })
beforeEach(() => esquecerNovidades())
afterAll(() => {
  store.gravarAgora()
  computador.apagar()
})

let mensagens = 0
const escrever = (texto: string, para: string[], semNome = false): string => {
  const id = `mensagem-${++mensagens}`
  eleEscreveu({ id, texto, comMais: false, para, semNome, slot: 1 })
  return id
}
const deZiva = (servido: Servido) =>
  montarKit({ servido, acesso: { agenda: true, numeros: [{ slot: 0, responder: true }] } })

const casos: [caso: string, servido: Servido, para: string[], segura: boolean, semNome?: true][] = [
  ['no chat dela', NA_TELA, ['ziva'], true],
  ['em um grupo em que ela está', NA_TELA, ['tevo', 'ziva'], true],
  ['sem dizer a qual', noCelular(GESTOR), [], true, true],
  ['a outra', NA_TELA, ['tevo'], false],
  ['a outra, com quem já falava', NA_TELA, ['tevo'], true, true],
  ['na tarefa que ele agendou', tarefaPara(''), ['ziva'], true],
  ['à colega que a chamou por ele', daColega(NA_TELA, 'sula'), ['sula'], true],
  ['enquanto ela atende um cliente', doContato(ANA), ['ziva'], false],
  ['à colega que a chamou por um cliente', daColega(doContato(ANA), 'sula'), ['sula'], false],
]
test.each(casos)('o que ele escreve no meio, %s', async (_caso, servido, para, segura, semNome) => {
  const { usar } = deZiva(servido)
  escrever('errei', para, semNome)
  const pdf = () => usar('gerar_pdf', { caminho: 'nada.html' })
  expect((await pdf()).startsWith(LIDO)).toBe(segura)
  expect(await pdf()).not.toContain(LIDO)
  escrever('é a Ivone', para, semNome)
  expect((await pdf()).includes('é a Ivone')).toBe(segura)
  escrever('pelo número desconectado', para, semNome)
  esquecerNovidades(1)
  expect(await pdf()).not.toContain(LIDO)
})

test('a correção que esperava a vez atrás do pedido vale para ele; a resposta ao gestor sai na hora', async () => {
  const [mensagem] = [escrever('Marque com a Neide', ['ziva']), escrever('errei, é a Ivone', ['ziva'])]
  const { usar } = deZiva({ tipo: 'gestor-na-tela', dito: '', mensagem })
  expect(await usar('whatsapp_enviar', { para: GESTOR, texto: 'Já vou' })).not.toContain(LIDO)
  const marcar = () => usar('agenda_criar', { titulo: 'Neide', inicio: '', fim: '' })
  expect(await marcar()).toMatch(new RegExp(`^${LIDO}(?!.*Marque).*errei, é a Ivone`, 's'))
  expect(await marcar()).not.toContain(LIDO)
})

test('o que um cliente ouviu de outra execução, só lê quem escreve a ele, que fica marcada por isso', async () => {
  const [doGestor, deAna, deOutro] = [NA_TELA, doContato(ANA), doContato('5541988880002@c.us')].map(deZiva)
  const coleta = { ...novaColeta(doContato(ANA)), ferrolho: quemLeu({ especie: 'de-passagem' }) }
  const tevo = { runtime: { ant: { id: 'tevo', name: 'Tevo' } as Ant }, coleta, doGestor: {} }
  elaEscreveu(tevo, { chatId: ANA, slot: 0 }, 'Custa R$ 90')
  const leu = async (quem = doGestor) =>
    (await quem?.usar('whatsapp_enviar', { para: ANA, texto: 'Oi' }))?.includes('«Custa R$ 90»')
  expect([await leu(), await leu(deAna), await leu(deOutro)]).toEqual([true, true, false])
  expect(doGestor?.kit.ferrolho.leituras).toEqual([{ especie: 'lembranca' }])
  expect(await leu()).toBe(false)
})
