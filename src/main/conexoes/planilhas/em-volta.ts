import { comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { cheiasEm, type Duvidas, ehTitulo, ehTotal } from './duvidas'
import { type Linha, textoDa } from './grade'

export type EmVolta = {
  /** As que vêm logo depois de uma delas sem dizer de quem são, e a posição da primeira. */
  abaixo: Linha[]
  primeiraAbaixo: number
  /** O que só está escrito acima de uma delas, como "Cliente: 1001 - Mercado Sol". */
  titulos: Map<Linha, Linha[]>
}

/**
 * Muito relatório só escreve o nome na primeira linha de cada um, ou em uma linha acima das dele. `ondeCasa`: a coluna do
 * nome em cada uma das `escolhidas`; -1, quando não se procurou ninguém.
 */
export async function olharEmVolta(
  { linhas }: Visao,
  tabela: Tabela,
  escolhidas: Linha[],
  duvidas: Duvidas,
  ondeCasa: (linha: Linha) => number,
): Promise<EmVolta> {
  const procuradas = new Set(escolhidas)
  const emVolta: EmVolta = { abaixo: [], primeiraAbaixo: 0, titulos: new Map() }
  let nome = { coluna: -1, sozinho: false }
  let acima: Linha[] = []
  let seguidos = false
  for await (const [posicao, linha] of comFolego(linhas.entries())) {
    const escolhida = procuradas.has(linha)
    const cheias = cheiasEm(linha, tabela)
    const titulo = ehTitulo(linha, tabela, cheias)
    const total = ehTotal(duvidas.get(linha)) && !titulo
    // "Cliente:" em uma célula, e o nome dele em outra.
    const rotulo = textoDa(linha, cheias[0] ?? 0).endsWith(':')

    if (escolhida || total) {
      if (escolhida) emVolta.titulos.set(linha, acima)
      acima = []
    } else if (titulo || rotulo) acima = seguidos ? [...acima, linha] : [linha]
    seguidos = titulo || rotulo

    const semNome = nome.sozinho ? !titulo : (cheias[0] ?? -1) > nome.coluna
    if (nome.coluna >= 0 && semNome && !total) {
      emVolta.abaixo.push(linha)
      emVolta.primeiraAbaixo ||= posicao + 1
    } else nome = { coluna: escolhida ? ondeCasa(linha) : -1, sozinho: titulo }
  }
  return emVolta
}
