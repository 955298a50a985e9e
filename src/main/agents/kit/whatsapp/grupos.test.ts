import { expect, test } from 'vitest'
import { palavrasDoNome } from '#main/agents/terceiros/nomes'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { O_GESTOR } from '#shared/mensagens'
import { acharGrupo, gruposNomeados, nomesDosGrupos } from './grupos'

const LIA = { kind: 'ant', id: 'lia', name: 'Lia' } as const
const [SOL, MAR, CAIXA] = ['Cozinha Padaria Sol 🍞', 'Cozinha Padaria Mar', 'Caixa'].map((nome, i) => ({
  chatId: `12036300000000${i}@g.us`,
  nome,
})) as [{ chatId: string; nome: string }, { chatId: string; nome: string }, { chatId: string; nome: string }]

const SO_COZINHA = { chatId: '120363000000009@g.us', nome: 'Cozinha' }

/** Ele e ela, um de cada vez, e ele primeiro. */
const conversa = (...falas: string[]) =>
  falas.map((text, i) => novaMensagem({ channelId: 'lia', from: i % 2 === 0 ? O_GESTOR : LIA, text }))
const pergunta = (...grupos: (typeof SOL)[]) => `É o ${nomesDosGrupos(grupos)}?`
const PEDIDO = 'Avise o grupo da cozinha que a farinha chegou'

test.each([
  ['só um cabe, e ele ainda não leu o nome', [SOL, CAIXA], [PEDIDO], { confirmar: [SOL] }],
  [
    'ele leu e disse que sim',
    [SOL, CAIXA],
    [PEDIDO, pergunta(SOL), 'Isso, pode mandar, Lia'],
    { grupo: SOL },
  ],
  [
    'dias depois, ela não pergunta de novo',
    [SOL, CAIXA],
    ['x', pergunta(SOL), 'sim', 'Feito.', PEDIDO],
    { grupo: SOL },
  ],
  ['ele leu e disse outra coisa', [SOL], [PEDIDO, pergunta(SOL), 'não, é outro'], { confirmar: [SOL] }],
  [
    'o sim dele era para outra pergunta',
    [SOL],
    ['x', pergunta(SOL), 'Quem?', 'Posso?', 'sim'],
    { confirmar: [SOL] },
  ],
  ['dois cabem', [SOL, MAR], [PEDIDO], { confirmar: [SOL, MAR] }],
  [
    'um sim não escolhe entre dois',
    [SOL, MAR],
    [PEDIDO, pergunta(SOL, MAR), 'sim'],
    { confirmar: [SOL, MAR] },
  ],
  ['ele disse qual', [SOL, MAR], [PEDIDO, pergunta(SOL, MAR), 'o da Padaria Mar'], { grupo: MAR }],
  ['ele já escreveu o nome inteiro', [SOL, MAR], ['Avise o grupo Cozinha Padaria Sol'], { grupo: SOL }],
  [
    'dois com o mesmo nome',
    [SOL, { ...MAR, nome: SOL.nome }],
    ['Avise o grupo Cozinha Padaria Sol'],
    { repetido: SOL },
  ],
  [
    'o de um estranho, mostrado sozinho, não tira o lugar do outro',
    [SOL, MAR],
    ['x', `Ana escreveu: ${pergunta(MAR)}`, 'ok', 'Certo.', PEDIDO],
    { confirmar: [SOL, MAR] },
  ],
  [
    'o nome inteiro de um é um pedaço do outro',
    [SO_COZINHA, SOL],
    [PEDIDO],
    { confirmar: [SO_COZINHA, SOL] },
  ],
  [
    'e ele diz que é o mais curto',
    [SO_COZINHA, SOL],
    [PEDIDO, pergunta(SO_COZINHA, SOL), 'O Cozinha'],
    { grupo: SO_COZINHA },
  ],
  ['nenhum cabe', [CAIXA], [PEDIDO], undefined],
])('o grupo da cozinha: %s', (_, grupos, falas, esperado) => {
  expect(acharGrupo('grupo da cozinha', grupos, '', conversa(...falas))).toEqual(esperado)
})

const nomeados: [caso: string, palavras: string, nomes: string[], citados: string[]][] = [
  ['com aspas e emoji', 'Avise no grupo "Entregas" na hora.', ['Entregas 🚚', 'Caixa'], ['Entregas 🚚']],
  [
    'vários',
    'Avise os grupos Entregas, Caixa e Cozinha.',
    ['Entregas', 'Caixa', 'Cozinha'],
    ['Entregas', 'Caixa', 'Cozinha'],
  ],
  ['o nome inteiro', 'Avise o grupo da Loja Centro.', ['Loja', 'Loja Centro'], ['Loja Centro']],
  ['dois com o mesmo nome', 'Avise o grupo Entregas.', ['Entregas', 'ENTREGAS!'], []],
  ['uma palavra das ordens', 'No grupo Entregas, trate bem os clientes.', ['Clientes', 'de', 'os'], []],
  ['um nome só de desenhos', 'Avise o grupo Entregas.', ['🚚'], []],
]
test.each(nomeados)('grupos que o gestor cita: %s', (_caso, palavras, nomes, citados) => {
  const todos = nomes.map((nome, i) => ({ chatId: `${i}`, nome }))
  expect(gruposNomeados(palavrasDoNome(palavras), todos).map(({ nome }) => nome)).toEqual(citados)
})

test('o que as ordens dizem vale como dito por ele, se não deixa dúvida', () => {
  const achar = (ordens: string, grupos = [SOL, CAIXA]) =>
    acharGrupo('Cozinha Padaria Sol', grupos, ordens, [])
  expect(achar('Avise o grupo Cozinha Padaria Sol.')).toEqual({ grupo: SOL })
  expect(achar('Avise o grupo da cozinha.')).toEqual({ confirmar: [SOL] })
})
