/*
 * Checks which group a written name reaches when names differ only in signs, or when the gestor
 * has marked one. Each row becomes a group list and a marked list, joined by chatId.
 */
import { expect, test } from 'vitest'
import { grupoComONome } from './grupos'

/** `eraAssim`: o nome do escolhido quando o gestor o marcou. */
type Caso = [
  caso: string,
  escrito: string,
  nomes: string[],
  achado: number,
  escolhido?: number,
  eraAssim?: string,
]
/**
 * An achado of -1 reads past the list and gives undefined, which is how a row says that no group
 * may be chosen.
 */
const casos: Caso[] = [
  ['com o desenho que ela não escreveu', 'grupo entregas', ['Caixa', 'Entregas 🚚'], 1],
  ['que é o começo do nome de outro', 'Turma A', ['Turma A Manhã', 'Turma A'], 1],
  ['por um pedaço do nome', 'Cozinha', ['Cozinha Padaria Sol'], -1],
  ['com o nome de outro, menos nos sinais', 'Vendas', ['Vendas ✅', 'Vendas'], -1],
  ['que ele marcou, e um estranho imitou', 'Vendas', ['Vendas ✅', 'Vendas'], 0, 0],
  ['que só tem um desenho no nome', '🚚', ['✅', '🚚'], 1],
  ['que ele marcou com outro nome', 'Vendas', ['Caixa', 'Loja'], 1, 1, 'Vendas'],
  ['que pode ser qualquer um dos dois', 'Vendas', ['Vendas', 'Loja'], -1, 1, 'Vendas'],
]
test.each(casos)('ela acha o grupo %s', (_caso, escrito, nomes, achado, escolhido, eraAssim) => {
  const grupos = nomes.map((nome, i) => ({ chatId: `${i}`, slot: 0, nome }))
  const escolhidos = grupos
    .filter((_grupo, i) => i === escolhido)
    .map((grupo) => ({ ...grupo, nome: eraAssim ?? grupo.nome }))
  // toBe compares identity: the result must be the entry from grupos with its current name, not
  // the marked copy, which may carry the old one.
  expect(grupoComONome(escrito, grupos, escolhidos)).toBe(grupos[achado])
})
