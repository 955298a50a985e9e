/*
 * Runs acheGrupo's cases through one table: each row gives the groups that exist, the lines spoken
 * so far and the expected result. The lines become messages that alternate between the gestor and
 * Lia, so a line's position decides who said it, and whether a "sim" counts depends on the
 * question just before it.
 */
import { expect, test } from 'vitest'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { O_GESTOR } from '#shared/mensagens'
import { acharGrupo, nomesDosGrupos } from './grupo-pela-metade'

const LIA = { kind: 'ant', id: 'lia', name: 'Lia' } as const
/**
 * CAIXA shares no word with "cozinha", so it shows that a group that does not fit never enters the
 * answer.
 */
const [SOL, MAR, CAIXA] = ['Cozinha Padaria Sol 🍞', 'Cozinha Padaria Mar', 'Caixa'].map((nome, i) => ({
  chatId: `12036300000000${i}@g.us`,
  nome,
})) as [{ chatId: string; nome: string }, { chatId: string; nome: string }, { chatId: string; nome: string }]

/** Ele e ela, um de cada vez, e ele primeiro. */
const conversa = (...falas: string[]) =>
  falas.map((text, i) => novaMensagem({ channelId: 'lia', from: i % 2 === 0 ? O_GESTOR : LIA, text }))
/**
 * Built with the same nomesDosGrupos the tool uses, because a "sim" is only accepted if the
 * question's text still reads as the word "grupo" followed by the full name.
 */
const pergunta = (...grupos: (typeof SOL)[]) => `É o ${nomesDosGrupos(grupos)}?`
const PEDIDO = 'Avise o grupo da cozinha que a farinha chegou'

// An "x" only fills the gestor's first turn, so that the question falls to Lia. In "o da Padaria
// Mar", "padaria" belongs to both groups and decides nothing; "mar" belongs to one, and picks it.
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
  ['nenhum cabe', [CAIXA], [PEDIDO], undefined],
])('o grupo da cozinha: %s', (_, grupos, falas, esperado) => {
  expect(acharGrupo('grupo da cozinha', grupos, conversa(...falas))).toEqual(esperado)
})
