import { comFolego } from '#main/base/aos-poucos'
import { colunasCheias, type Linha } from './grade'
import { pareceTotal } from './totais'

export type EmVolta = {
  /** Das `escolhidas`, as que parecem de total. */
  totais: Set<Linha>
  /** As que vêm logo depois de uma delas sem dizer de quem são, e a posição da primeira. */
  semNome: { linhas: number; primeira: number }
}

/**
 * Muito relatório só escreve o nome na primeira linha de cada um, ou em uma linha acima das dele. `ondeCasa`: a coluna do
 * nome em cada uma das `escolhidas`; -1, quando não se procurou ninguém.
 */
export async function olharEmVolta(
  todas: Linha[],
  escolhidas: Linha[],
  ondeCasa: (linha: Linha) => number,
): Promise<EmVolta> {
  const procuradas = new Set(escolhidas)
  const emVolta: EmVolta = { totais: new Set(), semNome: { linhas: 0, primeira: 0 } }
  let acima: Linha | undefined
  let nome = { coluna: -1, sozinho: false }
  for await (const [posicao, linha] of comFolego(todas.entries())) {
    const escolhida = procuradas.has(linha)
    const total = (escolhida || nome.coluna >= 0) && pareceTotal(linha, acima)
    if (escolhida && total) emVolta.totais.add(linha)
    const cheias = nome.coluna >= 0 || escolhida ? colunasCheias(linha) : []
    const semNome = nome.sozinho ? cheias.length > 2 : (cheias[0] ?? -1) > nome.coluna
    if (nome.coluna >= 0 && semNome && !total) {
      emVolta.semNome.linhas++
      emVolta.semNome.primeira ||= posicao + 1
    } else nome = { coluna: escolhida ? ondeCasa(linha) : -1, sozinho: cheias.length === 1 }
    acima = linha
  }
  return emVolta
}
