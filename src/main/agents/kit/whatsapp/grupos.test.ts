import { expect, test } from 'vitest'
import { grupoComONome } from './grupos'

type Caso = [caso: string, escrito: string, nomes: string[], achado: number, escolhido?: number]
const casos: Caso[] = [
  ['com o desenho que ela não escreveu', 'grupo entregas', ['Caixa', 'Entregas 🚚'], 1],
  ['que é o começo do nome de outro', 'Turma A', ['Turma A Manhã', 'Turma A'], 1],
  ['por um pedaço do nome', 'Cozinha', ['Cozinha Padaria Sol'], -1],
  ['quase igual a outro', 'Turma A', ['TURMA A!', 'Turma A'], 1],
  ['com o nome de outro', 'Entregas', ['Entregas', 'Entregas'], -1],
  ['com o nome do que um estranho criou', 'Entregas', ['Entregas', 'Entregas'], 1, 1],
]
test.each(casos)('ela acha o grupo %s', (_caso, escrito, nomes, achado, escolhido) => {
  const grupos = nomes.map((nome, i) => ({ chatId: `${i}`, slot: 0, nome }))
  const escolhidos = grupos.filter((_grupo, i) => i === escolhido)
  expect(grupoComONome(escrito, grupos, escolhidos)).toBe(grupos[achado])
})
