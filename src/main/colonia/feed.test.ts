import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { store } from '#main/store/store'
import { canalDoNumero } from '#shared/numeros'
import { ultimasWhatsApp } from './feed'

const computador = computadorDeTeste()
const RITA = '5541999990000@c.us'
const CAIO = '5541988880000@c.us'
const LEDA = '5541977770000@c.us'

function chegar(slot: number, minuto: number, chatId: string, text: string): void {
  store.appendMessage({
    id: text,
    channelId: canalDoNumero(slot),
    from: { kind: 'sistema', id: chatId, name: 'Contato' },
    text,
    createdAt: new Date(2026, 2, 13, 10, minuto).toISOString(),
  })
}

function ler(quantidade: number, slots: number[], obrelaId?: string) {
  const [aviso, ...linhas] = ultimasWhatsApp(quantidade, slots, obrelaId)
  return { aviso: aviso?.texto, textos: linhas.map(({ texto }) => texto) }
}

beforeEach(() => {
  equipeNova(computador.raiz)
  chegar(0, 1, RITA, 'primeira')
  chegar(0, 3, CAIO, 'terceira')
  chegar(1, 2, CAIO, 'segunda')
  chegar(1, 4, LEDA.toUpperCase(), 'quarta')
})
afterEach(() => vi.restoreAllMocks())
afterAll(computador.apagar)

test('ela lê as últimas dos números dela, pela ordem em que chegaram', () => {
  expect(ler(3, [0, 1]).textos).toEqual(['segunda', 'terceira', 'quarta'])
  expect(ler(50, [])).toEqual({ aviso: expect.stringContaining('agora está vazio'), textos: [] })

  store.anexarArquivoNoFeed('terceira', '/srv/recebidos/nota.pdf')
  expect(ultimasWhatsApp(1, [0]).at(-1)).toEqual({
    de: 'Contato',
    chatId: CAIO,
    texto: 'terceira',
    quando: '13/03/2026, 10:03:00',
    arquivo: '/srv/recebidos/nota.pdf',
  })
})

test('some a conversa que está com uma pessoa e a que o piloto segura naquele número', () => {
  store.passarParaHumano(LEDA, { por: 'gestor' })
  store.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '41999990000', apelido: 'Rita' }] })
  expect(ler(2, [0, 1])).toEqual({
    aviso: expect.stringContaining('ATENÇÃO: 2 mensagem(ns) NÃO estão nesta lista'),
    textos: ['primeira', 'segunda'],
  })
})

test.each(['conversasComHumano', 'getConfigPiloto'] as const)('sem %s, nada é mostrado', (leitura) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(store, leitura).mockImplementation(() => {
    throw new Error('estado ilegível')
  })
  const { aviso, textos } = ler(50, [0, 1])
  expect(textos).toEqual([])
  expect(aviso).toContain('diga ao gestor que a verificação falhou')
  expect(aviso).not.toContain('vazio')
})

test('só quem guarda o que o gestor manda ouve por quantos dias', () => {
  store.setMemoriaDias('ziva', 12)
  store.setGuardarWhatsAppDoGestor('tevo', false)
  expect(ler(1, [0], 'ziva').aviso).toContain('fica guardado com você por 12 dia(s)')
  expect(ler(1, [0], 'tevo').aviso).not.toContain('fica guardado com você')
})
