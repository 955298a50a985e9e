/*
 * Exercises the rules for notes kept on a contact: how one note is applied, when a record expires,
 * and what survives being read back from disk. The calls are pure functions fed with a fixed
 * instant, `AGORA`, so ages are exact to the millisecond. `contato` builds a valid record and
 * `numerados` fills its data, and the tests then bend one detail at a time. The first table runs
 * `anotar` through key and value handling, and later tests cover size, renewal, eviction, sweeping
 * and repair.
 */
import { expect, test } from 'vitest'
import type { EstadoDeContato } from '#shared/contatos'
import {
  type AnotacaoNoContato,
  anotar,
  estadoVivo,
  PRAZO_ESTADO_CONTATO_MS,
  sanearEstado,
  sanearEstados,
  semContatosVencidos,
  TETO_CONTATOS_POR_OBRELA,
  tamanhoDoEstado,
} from './contatos'

const CHAT = '5541999998888@c.us'
const AGORA = Date.parse('2026-03-10T12:00:00.000Z')
const emIso = (hora: number) => new Date(hora).toISOString()

/**
 * `resto` is spread last, so a test can overwrite any default, including dates and `chatId`.
 */
const contato = (dados: Record<string, string> = {}, resto: Partial<EstadoDeContato> = {}) => ({
  chatId: CHAT,
  dados,
  criadoEm: emIso(AGORA),
  atualizadoEm: emIso(AGORA),
  expiraEm: emIso(AGORA + PRAZO_ESTADO_CONTATO_MS),
  ...resto,
})
/**
 * The keys run from `chave_0` upwards. With fewer than ten of them each key has 7 characters,
 * which the size arithmetic further down relies on.
 */
const numerados = (quantos: number, valor = 'x') =>
  Object.fromEntries(Array.from({ length: quantos }, (_, i) => [`chave_${i}`, valor]))

/**
 * Each row holds the case name, the data already stored, the note, the data expected afterwards
 * and the complaints expected as one string. An empty complaint string means everything was
 * written whole.
 */
const casos: [
  caso: string,
  antes: Record<string, string>,
  AnotacaoNoContato,
  Record<string, string>,
  string,
][] = [
  [
    'arruma chave e valor',
    {},
    { dados: { 'Nome do Convênio': 'Plano   Ouro' } },
    { nome_do_convenio: 'Plano Ouro' },
    '',
  ],
  ['160 caracteres cabem', {}, { dados: { a: 'x'.repeat(160) } }, { a: 'x'.repeat(160) }, ''],
  [
    '161 são cortados',
    {},
    { dados: { a: 'x'.repeat(161) } },
    { a: `${'x'.repeat(150)}…[cortado]` },
    'cortada a',
  ],
  ['a 13ª chave é recusada', numerados(12), { dados: { nova: 'x' } }, numerados(12), 'nova teto-de-chaves'],
  [
    'com 12 chaves, mudar uma vale',
    numerados(12),
    { dados: { chave_0: 'y' } },
    { ...numerados(12), chave_0: 'y' },
    '',
  ],
  ['chave com nome de membro de objeto', {}, { dados: { constructor: 'x' } }, { constructor: 'x' }, ''],
  [
    'com 12 chaves, "constructor" não passa por existente',
    numerados(12),
    { dados: { constructor: 'x' } },
    numerados(12),
    'constructor teto-de-chaves',
  ],
  ['número não é valor', { a: 'x' }, { dados: { a: 5 } }, { a: 'x' }, 'a valor-vazio'],
  [
    'só símbolos não é chave',
    {},
    { dados: { ' ?! ': 'x', ' ': 'x' } },
    {},
    '?! chave-invalida (vazio) chave-invalida',
  ],
  [
    'apagar vem antes de escrever',
    numerados(12),
    { apagar: ['Chave 0'], dados: { nova: 'x' } },
    { ...numerados(12), chave_0: undefined as never, nova: 'x' },
    '',
  ],
]

test.each(casos)('anotação: %s', (_, antes, anotacao, dados, queixas) => {
  const { estado, recusadas, cortadas } = anotar({ [CHAT]: contato(antes) }, CHAT, anotacao, emIso(AGORA))
  // `toEqual` treats an undefined property as absent, which is how the last row states that
  // `chave_0` is gone.
  expect({ ...estado.dados }).toEqual(dados)
  // Refusals come before cuts, so the expected strings follow that order and not the order of the
  // keys in the note.
  const ditas = [
    ...recusadas.map(({ chave, motivo }) => `${chave} ${motivo}`),
    ...cortadas.map((chave) => `cortada ${chave}`),
  ]
  expect(ditas.join(' ')).toBe(queixas)
})

test('o registro para em 1.200 caracteres e o valor anterior fica', () => {
  // Seven entries of 7 + 153 characters make 1120, and `sobra` adds 5 + 75, so the record sits
  // exactly on 1200.
  const cheio = { ...numerados(7, 'x'.repeat(153)), sobra: 'x'.repeat(75) }
  const antes = { [CHAT]: contato(cheio) }
  expect(tamanhoDoEstado({ dados: cheio })).toBe(7 * 160 + 80)

  // Replacing a value by one of equal length must pass at the limit: the old value is not counted
  // beside the new one.
  const noTeto = anotar(antes, CHAT, { dados: { sobra: 'y'.repeat(75) } }, emIso(AGORA))
  expect(tamanhoDoEstado(noTeto.estado)).toBe(1200)
  expect(noTeto.recusadas).toEqual([])

  // Both writes go over: the stage would give 1203 and the longer `sobra` 1201. Each is refused
  // separately and leaves what was there.
  const alem = anotar(antes, CHAT, { etapa: 'fim', dados: { sobra: 'y'.repeat(76) } }, emIso(AGORA))
  expect(alem.estado.dados.sobra).toBe('x'.repeat(75))
  expect(alem.estado.etapa).toBeUndefined()
  expect(alem.recusadas).toEqual([
    { chave: 'etapa', motivo: 'teto-de-tamanho' },
    { chave: 'sobra', motivo: 'teto-de-tamanho' },
  ])
})

test('uma anotação toda recusada renova as 72 horas, e não muda o registro que estava guardado', () => {
  const guardado = contato({ a: 'x' }, { etapa: 'plano' })
  const depois = emIso(AGORA + 1000)
  // An empty value is refused and does not erase `a`; erasing takes `apagar`. The write time still
  // moves while the creation time stays.
  const { estado, saiuDado } = anotar({ [CHAT]: guardado }, CHAT, { dados: { a: '' } }, depois)
  expect(estado).toMatchObject({ etapa: 'plano', atualizadoEm: depois, criadoEm: emIso(AGORA) })
  expect(saiuDado).toBe(false)

  // A blank stage, unlike a blank value, is an erasure, so `saiuDado` turns true.
  expect(anotar({ [CHAT]: guardado }, CHAT, { etapa: ' ' }, depois)).toMatchObject({ saiuDado: true })
  // Proves that `anotar` worked on a copy, since the same `guardado` went through two calls.
  expect(guardado).toEqual(contato({ a: 'x' }, { etapa: 'plano' }))
})

test('o contato 151 tira o sem data, e só ele', () => {
  // Fills the Obrela to the limit with rising dates, except contact 70, whose date cannot be read.
  // It must go before the oldest readable one, `10000@lid`.
  const cheia = Object.fromEntries(
    Array.from({ length: TETO_CONTATOS_POR_OBRELA }, (_, i) => {
      const chatId = `${10_000 + i}@lid`
      return [chatId, contato({}, { chatId, atualizadoEm: i === 70 ? '?' : emIso(AGORA + i) })]
    }),
  )
  expect(anotar(cheia, CHAT, {}, emIso(AGORA)).cedemVaga).toEqual(['10070@lid'])
  // Writing to a contact that is already stored takes no new place, so nobody is evicted even at
  // the limit.
  expect(anotar(cheia, '10000@lid', {}, emIso(AGORA)).cedemVaga).toEqual([])
  // With 149 left, the new contact is the 150th and fits.
  delete cheia['10000@lid']
  expect(anotar(cheia, CHAT, {}, emIso(AGORA)).cedemVaga).toEqual([])
})

// The limit is exclusive: a record aged exactly 72 hours is already expired. One dated 61 seconds
// ahead is dropped as well.
test.each([
  ['1 ms antes das 72 horas', AGORA - PRAZO_ESTADO_CONTATO_MS + 1, 'ana', true],
  ['nas 72 horas exatas', AGORA - PRAZO_ESTADO_CONTATO_MS, 'ana', false],
  ['do futuro', AGORA + 61_000, 'ana', false],
  ['Obrela que saiu da equipe', AGORA, 'bia', false],
])('varredura: %s', (_, escritoEm, obrelaId, fica) => {
  const estado = contato({}, { atualizadoEm: emIso(escritoEm) })
  const varrido = semContatosVencidos({ [obrelaId]: { [CHAT]: estado } }, new Set(['ana']), AGORA)
  expect(varrido.mapa).toEqual(fica ? { [obrelaId]: { [CHAT]: estado } } : {})
  expect(varrido.removidos).toBe(fica ? 0 : 1)
  // A leitura responde o mesmo antes e depois da varredura.
  if (obrelaId === 'ana') expect(estadoVivo(estado, AGORA) !== null).toBe(fica)
})

test('do disco volta o que dá para ler, com os tetos e com os campos que ninguém conhece', () => {
  // Mixes repairable damage: a numeric value, a chat id in capitals with a leading space,
  // unreadable dates, a stage of the wrong type and an unknown field.
  const bruto = {
    ...contato({ ...numerados(20), chave_0: 7 as never }),
    chatId: ` ${CHAT.toUpperCase()}`,
    criadoEm: 'ontem',
    expiraEm: null,
    etapa: ['x'],
    cor: 'azul',
  }
  const estado = sanearEstado(CHAT, bruto)
  // The numeric `chave_0` is skipped without using a place, so `chave_1` to `chave_12` fill the
  // twelve and the rest are left out.
  expect(Object.keys(estado?.dados ?? {})).toEqual(Object.keys(numerados(13)).slice(1))
  // The unreadable creation date falls back to the write date, and the expiry is worked out again
  // from it.
  expect(estado).toMatchObject({ ...contato({}), dados: {}, cor: 'azul' })
  expect(estado).not.toHaveProperty('etapa')
})

test.each([
  ['conversa de grupo', '554199998888-16@g.us', contato({}, { chatId: '554199998888-16@g.us' })],
  ['chave de outra conversa', '5541911112222@c.us', contato()],
  ['sem data', CHAT, contato({}, { atualizadoEm: '' })],
  ['lista', CHAT, []],
  ['texto', CHAT, 'x'],
  ['null', CHAT, null],
])('do disco sai: %s', (_, chave, bruto) => {
  expect(sanearEstado(chave, bruto)).toBeNull()
  // Three removals are expected: the bad record, the blank Obrela id and `bia`, whose content is
  // not a record. The good neighbour under `ana` must survive.
  const lidos = sanearEstados({
    ana: { [chave]: bruto, '12345@lid': contato({}, { chatId: '12345@lid' }) },
    ' ': {},
    bia: 3,
  })
  expect(Object.keys(lidos.mapa.ana ?? {})).toEqual(['12345@lid'])
  expect(lidos.removidos).toBe(3)
})
