import { comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { colunasCheias, type Linha, textoDa } from './grade'
import { numeroDa } from './numeros'
import type { ForaDaLista } from './totais'

export type EmVolta = {
  /** Das escolhidas, as que parecem de total, ou só têm uma célula, como o nome de uma seção. */
  totais: Set<Linha>
  /** As que vêm logo depois de uma delas sem dizer de quem são, e a posição da primeira. */
  abaixo: Linha[]
  primeiraAbaixo: number
  /** O que só está escrito acima de uma delas, como "Cliente: 1001 - Mercado Sol". */
  titulos: Map<Linha, Linha[]>
}

/** Em uma tabela estreita, uma linha com uma célula só é comum. */
const COLUNAS_DE_UMA_TABELA_LARGA = 3

/** Em uma tabela larga, só um nome. */
export function ehTitulo(linha: Linha, [de, ate]: Tabela, cheias = cheiasEm(linha, [de, ate])): boolean {
  const [coluna = 0, ...outras] = cheias
  const larga = ate - de >= COLUNAS_DE_UMA_TABELA_LARGA
  return larga && outras.length === 0 && numeroDa(linha[coluna] ?? '') === undefined
}

const cheiasEm = (linha: Linha, [de, ate]: Tabela): number[] =>
  colunasCheias(linha).filter((coluna) => coluna >= de && coluna < ate)

/**
 * Muito relatório só escreve o nome na primeira linha de cada um, ou em uma linha acima das dele. `ondeCasa`: a coluna do
 * nome em cada uma das `escolhidas`; -1, quando não se procurou ninguém.
 */
export async function olharEmVolta(
  { linhas }: Visao,
  tabela: Tabela,
  escolhidas: Linha[],
  { totais, anotacoes }: ForaDaLista,
  ondeCasa: (linha: Linha) => number,
): Promise<EmVolta> {
  const procuradas = new Set(escolhidas)
  const emVolta: EmVolta = { totais: new Set(), abaixo: [], primeiraAbaixo: 0, titulos: new Map() }
  let nome = { coluna: -1, sozinho: false }
  let acima: Linha[] = []
  let seguidos = false
  for await (const [posicao, linha] of comFolego(linhas.entries())) {
    const escolhida = procuradas.has(linha)
    const total = totais.has(linha)
    const cheias = cheiasEm(linha, tabela)
    const titulo = ehTitulo(linha, tabela, cheias)
    // "Cliente:" em uma célula, e o nome dele em outra.
    const rotulo = textoDa(linha, cheias[0] ?? 0).endsWith(':')
    if (escolhida && (total || titulo)) emVolta.totais.add(linha)

    if (escolhida || total) {
      if (escolhida) emVolta.titulos.set(linha, acima)
      acima = []
    } else if (titulo || rotulo) acima = seguidos ? [...acima, linha] : [linha]
    seguidos = titulo || rotulo

    const semNome = nome.sozinho ? !titulo : (cheias[0] ?? -1) > nome.coluna
    if (nome.coluna >= 0 && semNome && !total && !anotacoes.has(linha)) {
      emVolta.abaixo.push(linha)
      emVolta.primeiraAbaixo ||= posicao + 1
    } else nome = { coluna: escolhida ? ondeCasa(linha) : -1, sozinho: titulo }
  }
  return emVolta
}
