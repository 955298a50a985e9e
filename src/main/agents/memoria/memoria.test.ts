/*
 * Pins down how the remembered messages and summaries become the text put in front of a request,
 * and what that text costs in tokens. Nearly everything goes through two helpers: one fills in a
 * message from its text, the other builds the memory at a fixed moment, so each test states only
 * what differs. The first tests cover layout and order, the next group the token budget, and the
 * table tests what stands in for a text that may not be reread.
 */
import { describe, expect, test } from 'vitest'
import type { HillMessage } from '#shared/mensagens'
import { montarMemoria, textoParaMemoria } from './memoria'
import { estimarTokens, truncar } from './tokens'

/**
 * Built from local time parts, like the dates in the tests, so the expected hours hold in any time
 * zone. Months count from zero: this is 1 March 2025, 09:30, which makes 28 February "ontem".
 */
const AGORA = new Date(2025, 2, 1, 9, 30).getTime()
const MARCA = ' […cortado por tamanho]'

/**
 * The date cannot be parsed on purpose: the line then starts at the name, and the length tests can
 * count exact letters. The id repeats the text, so two messages with equal text would share an id.
 */
const fala = (text: string, mudanca: Partial<HillMessage> = {}): HillMessage => ({
  id: text,
  channelId: 'ziva',
  from: { kind: 'ant', id: 'ziva', name: 'Ziva' },
  text,
  createdAt: 'sem data',
  ...mudanca,
})

const memoriaDe = (mensagens: HillMessage[], resto: Partial<Parameters<typeof montarMemoria>[0]> = {}) =>
  montarMemoria({ mensagens, resumo: null, resumoDoWhatsApp: null, agora: AGORA, ...resto })

test('sem nada a lembrar, nenhum texto', () => {
  // Blank text counts as absent, so it is neither included nor reported in sobraram.
  expect(memoriaDe([fala(' \n ')], { resumo: ' ' })).toEqual({
    texto: '',
    tokens: 0,
    mensagens: 0,
    temResumo: false,
    desde: null,
    sobraram: 0,
  })
})

test('os resumos vêm antes das linhas, e elas na ordem em que aconteceram', () => {
  const em = (dia: number) => new Date(2025, 1, dia, 8, 5).toISOString()
  const gestor = { kind: 'gestor', id: 'gestor', name: 'Ana' } as const
  const { texto, desde } = memoriaDe(
    [
      fala('Fechei\no caixa', { createdAt: em(27) }),
      fala('Obrigado', { createdAt: em(28), from: gestor, channelId: 'grupo:tevo+ziva' }),
      fala('De nada', { createdAt: new Date(AGORA).toISOString() }),
    ],
    { resumo: 'abrir aos\nsábados', resumoDoWhatsApp: 'nota da luz' },
  )
  // The slice drops the header line. Line breaks inside a message or summary become spaces,
  // keeping one entry per line.
  expect(texto.split('\n').slice(1)).toEqual([
    'Resumo do período anterior: abrir aos sábados',
    'Resumo da conversa do gestor com você pelo WhatsApp (período anterior): nota da luz',
    '27/02 08:05 Ziva: Fechei o caixa',
    'ontem 08:05 Gestor (grupo tevo+ziva): Obrigado',
    'hoje 09:30 Ziva: De nada',
    '',
    '---',
    '',
  ])
  expect(desde).toBe(em(27))
})

test('o documento que o gestor mandou pelo WhatsApp leva a regra de como abrir, que o resumo não recebe', () => {
  const dele = fala('📎 documento nº 3', {
    from: { kind: 'gestor', id: 'gestor', name: 'Ana' },
    via: { canal: 'whatsapp', slot: 0 },
    chegada: { digitada: false, documento: 3 },
  })
  expect(memoriaDe([dele]).texto).toContain(
    'Gestor (WhatsApp): 📎 documento nº 3 — enquanto estiver na sua lista',
  )
  // Once the text is replaced by its trace, the rule for opening the document goes too.
  expect(memoriaDe([{ ...dele, semMemoria: true }]).texto).not.toContain('na sua lista')
  expect(textoParaMemoria(dele)).toBe('📎 documento nº 3')
})

describe('o orçamento', () => {
  test('uma linha de 648 letras entra inteira; a de 649 é cortada', () => {
    // The name prefix counts towards the limit: 648 letters are 6 of "Ziva: " plus 642 of x.
    const comLetras = (letras: number) => memoriaDe([fala('x'.repeat(letras - 'Ziva: '.length))]).texto
    expect(comLetras(648)).not.toContain(MARCA)
    expect(comLetras(649)).toContain(MARCA)
  })

  test('a primeira linha que não cabe encerra: uma mais antiga e curta não fura a conversa', () => {
    const mensagens = [fala('curta'), fala('m'.repeat(200)), fala('a última')]
    // "Ziva: curta" would fit in 20 tokens by itself, but the 200-letter message after it stops
    // the walk from newest to oldest, so both are left over.
    const memoria = memoriaDe(mensagens, { teto: 20 })
    expect(memoria).toMatchObject({ mensagens: 1, sobraram: 2 })
    expect(memoria.texto).toContain('Ziva: a última\n')
  })

  test('a mais nova entra cortada quando nem ela cabe, mas só se ainda disser algo', () => {
    const memoria = (teto: number) => memoriaDe([fala('palavra '.repeat(30))], { teto })
    expect(memoria(12).texto).toContain(MARCA)
    expect(memoria(12).tokens).toBeLessThanOrEqual(12)
    expect(memoria(11).texto).toBe('')
  })

  test('o segundo resumo não entra nem cortado quando o primeiro deixou menos de 12 tokens', () => {
    const resumos = { resumo: 'r'.repeat(118), resumoDoWhatsApp: 'w'.repeat(118) }
    // The first summary costs 41 tokens: a ceiling of 52 leaves 11, one short of the minimum,
    // while 53 leaves exactly 12.
    expect(memoriaDe([], { ...resumos, teto: 52 })).toMatchObject({ tokens: 41, temResumo: true })
    expect(memoriaDe([], { ...resumos, teto: 53 }).texto).toContain('Resumo da conversa')
  })

  test('nenhum corte passa do teto nem parte um caractere', () => {
    for (let teto = 0; teto < 60; teto++) {
      // The leading "a" shifts every emoji by one UTF-16 unit, so a cut at either an odd or an
      // even position would split a pair in one of the two texts.
      for (const texto of ['🍞'.repeat(200), `a${'🍞'.repeat(200)}`]) {
        const cortado = truncar(texto, teto)
        expect(estimarTokens(cortado)).toBeLessThanOrEqual(teto)
        // With the u flag, this class matches only a surrogate without its partner.
        expect(cortado).not.toMatch(/\p{Cs}/u)
      }
    }
  })
})

const gestor = { kind: 'gestor', id: 'gestor', name: 'Ana' } as const
/**
 * An empty audio list still marks the message; only a missing one leaves the text readable.
 */
const rastros: [caso: string, mudanca: Partial<HillMessage>, esperado: string][] = [
  ['sem marca, o próprio texto', {}, 'segredo'],
  ['o que ela disse com um sistema à vista', { semMemoria: true }, '[respondi]'],
  ['o que saiu de um áudio dele', { conteudoDeAudio: [] }, '[respondi]'],
  ['do gestor', { semMemoria: true, from: gestor }, '[mensagem fora da memória]'],
]
test.each(rastros)('o que não pode ser relido deixa só o rastro: %s', (_, mudanca, esperado) => {
  expect(textoParaMemoria(fala('segredo', mudanca))).toBe(esperado)
})

const leu = { especies: ['sistema'] }
test.each<[caso: string, mudanca: Partial<HillMessage>, esperado: string | RegExp]>([
  ['a que tem dado da empresa', { semMemoria: true, leu }, 'Ziva: [respondi] [reler: 1a2b3c4d]'],
  [
    'a longa',
    { text: 'x'.repeat(700), leu: { especies: [] } },
    /^Ziva: x+ \[…cortado por tamanho] \[reler: 1a2b3c4d]$/,
  ],
  ['a que cabe', { leu }, 'Ziva: R$ 937'],
  ['a que não diz o que ela tinha lido', { semMemoria: true }, 'Ziva: [respondi]'],
  [
    'a de outra versão',
    { semMemoria: true, leu: { especies: ['sistema', 'telepatia'] } },
    'Ziva: [respondi]',
  ],
  [
    'a de uma colega',
    { semMemoria: true, leu, from: { kind: 'ant', id: 'tevo', name: 'Tevo' } },
    'Tevo: [respondi]',
  ],
])('só com o gestor, a fala dela que não está ali inteira tem um código: %s', (_, mudanca, esperado) => {
  // The code in the expected lines is the part of this id before the hyphen.
  const dita = fala('R$ 937', { id: '1a2b3c4d-5e6f', ...mudanca })
  const linha = (relidaPor?: string) => memoriaDe([dita], { relidaPor }).texto.split('\n')[1]
  expect(linha('ziva')).toEqual(typeof esperado === 'string' ? esperado : expect.stringMatching(esperado))
  // The code is paid for within the line's 180 tokens, so a long text is cut further to make room
  // for it.
  expect(estimarTokens(linha('ziva') ?? '')).toBeLessThanOrEqual(180)
  expect(linha()).not.toContain('[reler')
})
