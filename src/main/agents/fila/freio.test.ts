import { expect, test } from 'vitest'
import { FreioPorContato, TETO_DE_CONTATOS } from './freio'

function montar(limite: number) {
  const relogio = { agora: 0 }
  const freio = new FreioPorContato({ limite, janelaMs: 60_000 }, () => relogio.agora)
  const aos = (segundos: number, chatId = 'a') => {
    relogio.agora = segundos * 1000
    return freio.registrar(chatId).tipo
  }
  return { freio, relogio, aos }
}

test.each([
  ['passou do limite: um aviso só', 2, [0, 0, 0, 0, 59], 'liberado liberado estourou calado calado'],
  ['a janela desliza', 2, [0, 40, 70, 80], 'liberado liberado liberado estourou'],
  ['a mensagem no corte exato já não conta', 1, [0, 60], 'liberado liberado'],
  ['outra janela, outro aviso', 1, [0, 1, 100, 101], 'liberado estourou liberado estourou'],
  ['quem não para é avisado uma vez por janela', 1, [0, 1, 60, 61], 'liberado estourou calado estourou'],
  ['limite zero desliga', 0, [0, 0], 'liberado liberado'],
  ['limite que não é número desliga', Number.NaN, [0, 0], 'liberado liberado'],
])('%s', (_caso, limite, segundos, esperado) => {
  const { aos } = montar(limite)
  expect(segundos.map((quando) => aos(quando)).join(' ')).toBe(esperado)
})

test('cada contato tem a sua conta, que o limite novo aproveita', () => {
  const { freio, relogio, aos } = montar(5)
  for (const segundos of [0, 30, 31]) aos(segundos)
  freio.ajustar({ limite: 2, janelaMs: 60_000 })
  relogio.agora = 70_000
  expect(freio.registrar('a')).toEqual({ tipo: 'estourou', quantas: 3 })
  expect(freio.registrar('b')).toEqual({ tipo: 'liberado', quantas: 1 })
})

test('uma multidão não enche a memória, nem faz esquecer quem continua escrevendo', () => {
  const { freio, aos } = montar(1)
  for (let n = 0; n < 900; n++) {
    if (n % 300 === 0) aos(1, 'insistente')
    aos(1, `c${n}`)
  }
  expect(freio.observados).toBe(TETO_DE_CONTATOS)
  expect(freio.registrar('insistente').quantas).toBe(4)
  aos(61)
  expect(freio.observados).toBe(1)
})

test('com a loja parada, o ajuste de cada minuto esquece quem já saiu da janela', () => {
  const { freio, relogio, aos } = montar(1)
  aos(0, 'antigo')
  aos(30, 'recente')
  relogio.agora = 60_000
  freio.ajustar({ limite: 1, janelaMs: 60_000 })
  expect(freio.observados).toBe(1)
  expect(aos(61, 'recente')).toBe('estourou')
})
