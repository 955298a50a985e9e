/*
 * Checks the reading of a reply that can accept some open questions, refuse others and leave the
 * rest open. Most cases use one question per person; the last ones put three people under one
 * question, where an exception for one still means yes to the others. Between them, the tables
 * separate a clear answer, an answer in doubt, an answer followed by another request, and a text
 * that is no answer at all.
 */
import { expect, test } from 'vitest'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { comecaRespondendo, dizOQueFaltava, lerResposta } from './resposta-dele'

/**
 * The number doubles as the question id, so each person starts with a question of their own. Tests
 * that need shared or older questions override `perguntaId`.
 */
const para = (nome: string, quem: string) => ({
  perguntaId: quem,
  quem,
  palavras: palavrasDoNome(nome),
})
const OLGA = para('Olga (+55 41 98888-0001)', '5541988880001')
const OUTRA_OLGA = para('Olga (+55 41 98888-0002)', '5541988880002')
const ANA = para('Ana Souza (+55 41 98888-0003)', '5541988880003')
const RUI = para('Rui (+55 41 98888-0004)', '5541988880004')
const TODAS = [OLGA, OUTRA_OLGA, ANA]

// A bare "pode" lists all three here and is also marked as doubtful, which this table does not
// look at.
test.each<[texto: string, sim: boolean, quais: (typeof OLGA)[]]>([
  ['Pode, responda a ela.', true, TODAS],
  ['Lia, sim, pode mandar por favor', true, TODAS],
  ['👍', true, TODAS],
  ['a da Ana', true, [ANA]],
  ['Manda pra Olga final 0002', true, [OUTRA_OLGA]],
  ['não manda pra Ana', false, [ANA]],
  ['todas', true, TODAS],
  ['deixa pra lá', false, TODAS],
  ['Para com isso!', false, TODAS],
])('%j responde', (texto, sim, quais) => {
  expect(lerResposta(texto, TODAS, ['Lia'])).toMatchObject(
    sim ? { sim: quais, nao: [] } : { sim: [], nao: quais },
  )
})

// "Não, só a da Olga" accepts Olga and refuses the others, because "só" settles what the "não" was
// about. "Todas menos a da Ana" is read as "todas, todas, não a da Ana", and a person named on her
// own is left out of "todas".
test.each<[texto: string, sim: (typeof OLGA)[], nao?: (typeof OLGA)[]]>([
  ['as três', [OLGA, ANA, RUI]],
  ['Pode mandar todas!', [OLGA, ANA, RUI]],
  ['não, nenhuma', [], [OLGA, ANA, RUI]],
  ['a da Olga e a da Ana', [OLGA, ANA]],
  ['pode, a da Olga e a do Rui', [OLGA, RUI]],
  ['só a da Olga', [OLGA], [ANA, RUI]],
  ['não, só a da Olga', [OLGA], [ANA, RUI]],
  ['a da Olga sim, a da Ana não', [OLGA], [ANA]],
  ['a da Olga, não. A da Ana, pode', [ANA], [OLGA]],
  ['primeiro a da Ana', [ANA]],
  ['a primeira sim, as outras não', [OLGA], [ANA, RUI]],
  ['manda a segunda e a última', [ANA, RUI]],
  ['todas menos a da Ana', [OLGA, RUI], [ANA]],
  ['pode mandar, menos pra Ana', [OLGA, RUI], [ANA]],
  ['ok, não manda pra Ana', [], [ANA]],
])('%j diz o que fazer com cada uma', (texto, sim, nao = []) => {
  // The order of this list matters: "a segunda e a última" are positions 1 and 2, Ana and Rui.
  const resposta = lerResposta(texto, [OLGA, ANA, RUI], ['Lia'])
  // Whoever he does not mention is in neither list and stays open: "ok, não manda pra Ana" refuses
  // Ana and accepts nobody.
  expect(resposta).toEqual({ sim, nao, forca: 'nome', duvida: false, resto: '' })
})

// "As duas" does not match three open, "a outra" leaves more than one candidate, and "a quinta"
// points past the end of the list. "Não, a da Ana" may refuse her or correct the "não".
test.each([
  ...[
    'pode',
    'as duas',
    'a outra',
    'não, a da Ana',
    'a da Olga e a da Ana não',
    'a primeira sim, a outra não',
  ],
  ...['não, pode mandar', 'a quinta'],
])('%j, com três abertas, não diz qual', (texto) => {
  expect(lerResposta(texto, [OLGA, ANA, RUI], ['Lia'])).toMatchObject({ duvida: true })
})

// The full stop lets a new request follow the answer; after a comma, as in "pode, anota aí que é
// até sexta", the whole text goes to the Obrela. A question mark is allowed only in the part left
// over.
test.each([
  ['pode. e anota a caminha aí de novo', 'anota a caminha aí de novo'],
  ['Bom dia! Manda ver. Quanto vendemos ontem?', 'Quanto vendemos ontem?'],
])('%j responde, e pede outra coisa', (texto, resto) => {
  expect(lerResposta(texto, [OLGA], ['Lia'])).toMatchObject({ sim: [OLGA], duvida: false, resto })
})

test('só o nome de alguém ainda não diz sim', () => {
  for (const texto of ['a Olga', 'pro Rui', 'Olga, Rui'])
    expect(lerResposta(texto, [OLGA, ANA, RUI], ['Lia'])).toMatchObject({ forca: 'so-o-nome' })
  // Each of these adds something to the bare name: "da", "só", a yes, the end of a number or a
  // verb.
  for (const texto of ['a da Olga', 'só a Olga', 'a Olga pode', 'final 0004', 'manda pro Rui'])
    expect(lerResposta(texto, [OLGA, ANA, RUI], ['Lia'])).toMatchObject({ forca: 'nome' })
})

// "Duas" is counted again after the name narrows the list: Olga has two open, so both go, the
// older included.
test('"as duas da Olga" são as dela', () => {
  const outra = { ...OLGA, perguntaId: 'de antes' }
  expect(lerResposta('as duas da Olga', [outra, ANA, OLGA], ['Lia'])).toMatchObject({
    sim: [outra, OLGA],
    duvida: false,
  })
})

// Without a count, only the latest question for each person is answered, and the older one stays
// open.
test('de duas para a mesma pessoa, só "as duas" solta a de antes', () => {
  const outra = { ...OLGA, perguntaId: 'de antes' }
  for (const texto of ['pode', 'manda pra Olga', 'todas'])
    expect(lerResposta(texto, [outra, OLGA], ['Lia'])).toMatchObject({ sim: [OLGA], duvida: false })
  expect(lerResposta('as duas', [outra, OLGA], ['Lia'])).toMatchObject({ sim: [outra, OLGA], duvida: false })
})

test('"tudo certo" é um "ok", e não "mande tudo"', () => {
  expect(lerResposta('Tudo certo', TODAS, ['Lia'])).toMatchObject({ forca: 'ok', duvida: true })
  expect(lerResposta('Manda tudo', TODAS, ['Lia'])).toMatchObject({ forca: 'nome', duvida: false })
})

// "Segunda" without an article is not taken as a position, and "caixas" names nobody, so neither
// text is an answer.
test.each([
  'pode, mas fala 20',
  'pode. diz que é até sexta',
  'pode, anota aí que é até sexta',
  'manda bom dia pra Olga',
  'pode gravar',
  'pode deixar',
  'Pode mandar?',
  'ok, pode abrir às 8h',
  'manda o relatório',
  'Diz pra Olga que acabou',
  'pode mandar segunda',
  'pode mandar as duas caixas',
  'obrigado',
  '',
])('%j é para a Obrela', (texto) => expect(lerResposta(texto, TODAS, ['Lia'])).toBeUndefined())

// A word right after "manda", "manda o" or "enviar o" is the thing to send, even if a contact has
// that name. "Pro" breaks that pattern, so there the name counts.
test('o nome que um estranho escolheu não faz de um pedido a resposta a ele', () => {
  const estranho = para('Relatório Hoje', '5541988880009')
  for (const pedido of ['manda o relatório', 'manda hoje', 'pode enviar o relatório hoje'])
    expect(lerResposta(pedido, [estranho], ['Lia'])).toBeUndefined()
  expect(lerResposta('manda pro Relatório', [estranho], ['Lia'])).toMatchObject({ sim: [estranho] })
})

test.each([
  ['pode, mas fala 20', true],
  ['Pode.', true],
  ['não, deixa pra amanhã', true],
  ['pode mandar pra Olga', true],
  ['manda o relatório de ontem', false],
  ['pode me dizer quanto vendemos?', false],
  ['bom dia', false],
  ['muito bom, Lia!', false],
  ['e troca o pneu hoje', false],
])('%j começa respondendo: %s', (texto, responde) => {
  expect(comecaRespondendo(texto, ['Olga'])).toBe(responde)
})

// The long message passes because it opens as something to tell her, whatever its length. The
// others need to be short and hold a number or a completing word, and "anota que a diária é 70"
// fails despite the 70 because it starts another request.
test.each<[texto: string, diz: boolean]>([
  ['180', true],
  ['só em janeiro', true],
  ['diz pra ela que sim, mas com a entrada paga no dia e o resto na entrega', true],
  ['Quanto vendemos ontem?', false],
  ['valeu, obrigado!', false],
  ['bom dia', false],
  ['anota que a diária é 70', false],
  ['muda a diária pra 70', false],
  ['avisa os fornecedores', false],
])('%j diz o que faltava a quem perguntou: %s', (texto, diz) => expect(dizOQueFaltava(texto)).toBe(diz))

// With one shared question, "mas pra Ana não" turns into yes to all except Ana. The reason he
// gives is kept together with her name, since "ela pega hoje" alone would not say who.
test.each<[texto: string, resto: string]>([
  ['pode mas pra Ana não', ''],
  ['pode, mas a Ana não precisa, ela pega hoje', 'a Ana não precisa, ela pega hoje'],
  ['pode, menos a Ana', ''],
])('%j vale para as outras pessoas da mesma pergunta', (texto, resto) => {
  const juntas = [OLGA, ANA, RUI].map((uma) => ({ ...uma, perguntaId: 'aviso' }))
  const [olga, ana, rui] = juntas
  expect(lerResposta(texto, juntas, ['Lia'])).toMatchObject({ sim: [olga, rui], nao: [ana], resto })
})

// A reason may follow the "não" only as a single clause: "ela paga 20, e o Rui 10" goes past a
// comma, so nothing is read as an answer.
test.each(['pode mas só amanhã', 'pode, mas não manda de noite', 'a Ana não, ela paga 20, e o Rui 10'])(
  '%j é para a Obrela',
  (texto) => {
    const juntas = [OLGA, ANA, RUI].map((uma) => ({ ...uma, perguntaId: 'aviso' }))
    expect(lerResposta(texto, juntas, ['Lia'])).toBeUndefined()
  },
)
