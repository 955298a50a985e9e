import { describe, expect, test } from 'vitest'
import { formatarDuracao } from '#main/base/tempo'
import type { Formato } from '#main/integrations/eventos-do-whatsapp'
import { alcanceDoPedido } from './alcance-do-pedido'
import { audiosCitados } from './audios-citados'
import { dentroDaJanela, type ItemDoGestor } from './itens'
import { marcadorDeArquivoNaoGuardado, marcadorDeAudio, textoComDocumento } from './marcadores'

test.each([
  ['no limite exato ainda vale', '2025-03-08T12:00:00.000Z', 2, true],
  ['1 ms antes já venceu', '2025-03-08T11:59:59.999Z', 2, false],
  ['o relógio adiantado não apaga nada', '2026-01-01T00:00:00.000Z', 2, true],
  ['nenhuma janela passa de 30 dias', '2025-02-07T12:00:00.000Z', 99, false],
  ['o que não é data venceu', 'ontem', 30, false],
])('a janela: %s', (_caso, em, dias, vale) => {
  expect(dentroDaJanela(em, dias, Date.parse('2025-03-10T12:00:00.000Z'))).toBe(vale)
})

test('a duração se lê como no WhatsApp', () => {
  expect([41, 59.6, 723, 0, Number.NaN].map(formatarDuracao)).toEqual(['0:41', '1:00', '12:03', '', ''])
  expect(marcadorDeAudio(14, 41)).toMatch(/^🎤 áudio nº 14 \(0:41\) — ÁUDIO TRANSCRITO/)
  expect(marcadorDeAudio(3)).toMatch(/^🎤 áudio nº 3 — ÁUDIO TRANSCRITO/)
})

test.each([
  ['[documento]', ''],
  [' contrato.pdf ', ''],
  [' guarda isso ', 'guarda isso\n'],
  ['[urgente] guarda', '[urgente] guarda\n'],
])('só a legenda que é dele fica antes do documento: "%s"', (texto, legenda) => {
  expect(textoComDocumento(texto, 7, 'contrato.pdf')).toBe(`${legenda}📎 documento nº 7: contrato.pdf`)
})

test.each<[texto: string, formato: Formato, marcador: string | null]>([
  ['[áudio]', 'áudio', '🎤 áudio que NÃO foi transcrito — o conteúdo não chegou até você'],
  ['a nota', 'imagem', '📎 imagem que NÃO ficou guardado — o conteúdo não está com você: a nota'],
  ['[localização]', 'localização', null],
])('o que não ficou guardado é dito: %s', (texto, tipo, marcador) => {
  expect(marcadorDeArquivoNaoGuardado(texto, tipo)).toBe(marcador)
})

describe('a fala que repete um áudio', () => {
  const itens = ['a reunião com o fornecedor ficou para quinta de manhã', 'paga o boleto', 'sim, pode'].map(
    (texto, i): ItemDoGestor => ({ tipo: 'audio', n: i + 1, em: '', slot: 0, texto }),
  )
  test.each([
    ['cinco palavras são coincidência', 'Sei que o fornecedor ficou para quinta.', []],
    ['seis, com outra grafia, são citação', 'O FORNECEDOR, FICOU PARA QUINTA DE MANHA', [1]],
    ['as mesmas palavras em outra ordem não', 'manhã de quinta para ficou fornecedor o com', []],
    ['o áudio curto vale inteiro', 'Ele disse: "paga o boleto".', [2]],
    ['pedaço de palavra não conta', 'apaga o boleto, paga', []],
    ['duas palavras nunca marcam', 'sim, pode', []],
    ['dois de uma vez', 'paga o boleto; a reunião com o fornecedor ficou', [1, 2]],
    ['sem texto', '', []],
  ])('%s', (_caso, fala, numeros) => expect(audiosCitados(fala, itens)).toEqual(numeros))
})

/** T é digitada, A12 um áudio, D um documento sem legenda, ? uma marca ilegível; o lote vem com asterisco. */
test.each([
  ['a rajada inteira, também o que já foi respondido', 'T A11 A12 A13 T*', [11, 12, 13], 13, []],
  ['a rajada que veio em parte com o pedido', 'T A11 A12* A13* T*', [11, 12, 13], 13, []],
  ['só desde a última digitada', 'T A1 A7* T* A8* T*', [8], 8, []],
  ['o pedido falado não é alvo de si mesmo', 'T A14 A15*', [14], 14, []],
  ['o que veio junto logo depois conta, o de outro lote não', 'T A1 T* A2* A3', [1, 2], 1, [2]],
  ['o documento não conta nem interrompe', 'T A1 D T*', [1], 1, []],
  ['"esse áudio" passa por cima do que foi digitado', 'T A1 T T*', [], 1, []],
  ['a marca ilegível encerra a conta', 'T A1 ? A2 T*', null, 2, []],
  ['e esconde o áudio de antes dela', 'T A1 ? T*', null, null, []],
  ['sem nada digitado antes não há conta', 'A1 A2 T*', null, 2, []],
  ['o lote que não está na conversa', 'T A1', null, null, []],
])('"transcreva": %s', (_caso, conversa, numeros, esseAudio, depoisDoPedido) => {
  const falasDele = conversa.split(' ').map((fala, i) => {
    const audio = Number(/\d+/.exec(fala)?.[0])
    const chegada = {
      T: { digitada: true },
      A: { audio, digitada: false },
      D: { documento: 9, digitada: false },
    }
    return { id: `${i}${fala}`, chegada: chegada[fala[0] as 'T'] ?? { audio: 3 } }
  })
  const idsDoLote = falasDele.map(({ id }) => id).filter((id) => id.endsWith('*'))
  expect(alcanceDoPedido({ falasDele, idsDoLote })).toEqual({ numeros, esseAudio, depoisDoPedido })
})
