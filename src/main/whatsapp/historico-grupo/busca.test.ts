import { expect, test } from 'vitest'
import { parecePergunta, procurar } from './busca'
import type { LinhaDoHistoricoDoGrupo } from './linhas'

const mensagens: [texto: string, pergunta: boolean][] = [
  ['qual o horário da entrega amanhã?', true],
  ['Alguém sabe se o cliente confirmou', true],
  ['pessoal, cadê a nota do material', true],
  ['cadê a', false],
  ['é isso aqui, pessoal?', false],
  ['obrigado pessoal', false],
  ['[Áudio] qual o horário da entrega?', false],
]
test.each(mensagens)('"%s" vale uma execução: %s', (texto, pergunta) =>
  expect(parecePergunta(texto)).toBe(pergunta),
)

const agora = Date.parse('2025-06-01T12:00:00Z')
const PERGUNTA = 'Qual o horário da entrega?'
const linha = (mais: Partial<LinhaDoHistoricoDoGrupo>): LinhaDoHistoricoDoGrupo => ({
  at: '2025-06-01T12:00:00Z',
  quem: 'Ana',
  texto: 'HORARIO de entrega: 8h',
  ...mais,
})

const notas: [caso: string, linha: Partial<LinhaDoHistoricoDoGrupo>, nota: number | undefined][] = [
  ['duas palavras de hoje', {}, 2.5],
  ['duas palavras de 45 dias atrás', { at: '2025-04-17T12:00:00Z' }, 2.25],
  ['a data que não se lê não pesa', { at: 'ontem' }, 2],
  ['a data do futuro pesa como a de hoje', { at: '2030-01-01' }, 2.5],
  ['uma palavra só, mesmo repetida, não basta', { texto: 'entrega, entrega!' }, undefined],
  ['a palavra do gestor pesa mais', { doPatrao: true }, 4],
  ['o gestor falando de outra coisa não entra', { texto: 'bom dia', doPatrao: true }, undefined],
  ['a resposta dela perde um ponto antes do corte', { dela: true }, undefined],
]
test.each(notas)('%s', async (_caso, mais, nota) =>
  expect((await procurar([linha(mais)], PERGUNTA, { agora }))[0]?.nota).toBe(nota),
)

test('vêm as seis melhores: a do gestor e, no empate, as mais novas', async () => {
  const antigas = [1, 2, 3, 4, 5, 6, 7].map((dia) => linha({ at: `2020-01-0${dia}`, quem: `dia ${dia}` }))
  const doGestor = linha({ at: '2019-01-01', quem: 'gestor', doPatrao: true })
  const achadas = await procurar([...antigas, doGestor], PERGUNTA, { agora })
  expect(achadas.map(({ quem }) => quem)).toEqual(['gestor', 'dia 7', 'dia 6', 'dia 5', 'dia 4', 'dia 3'])
})
