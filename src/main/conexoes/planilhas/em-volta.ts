import { comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { colunasCheias, type Linha, textoDa } from './grade'
import { leitorDeNumeros } from './numeros'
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
const lerNumero = leitorDeNumeros([])

/** Em uma tabela larga, só um nome. */
export function ehTitulo(linha: Linha, [de, ate]: Tabela): boolean {
  const [coluna = 0, ...outras] = colunasCheias(linha).filter((uma) => uma >= de && uma < ate)
  const larga = ate - de >= COLUNAS_DE_UMA_TABELA_LARGA
  return larga && outras.length === 0 && lerNumero(linha[coluna] ?? '') === undefined
}

/** "Cliente:" em uma célula, e o nome dele em outra. */
const ehRotulo = (linha: Linha): boolean =>
  textoDa(linha, colunasCheias(linha)[0] ?? 0)
    .trim()
    .endsWith(':')

/**
 * Muito relatório só escreve o nome na primeira linha de cada um, ou em uma linha acima das dele. `ondeCasa`: a coluna do
 * nome em cada uma das `escolhidas`; -1, quando não se procurou ninguém.
 */
export async function olharEmVolta(
  { linhas }: Visao,
  [de, ate]: Tabela,
  escolhidas: Linha[],
  { totais, anotacoes }: ForaDaLista,
  ondeCasa: (linha: Linha) => number,
): Promise<EmVolta> {
  const procuradas = new Set(escolhidas)
  const larga = ate - de >= COLUNAS_DE_UMA_TABELA_LARGA
  const emVolta: EmVolta = { totais: new Set(), abaixo: [], primeiraAbaixo: 0, titulos: new Map() }
  let nome = { coluna: -1, sozinho: false }
  let acima: Linha[] = []
  let seguidos = false
  for await (const [posicao, linha] of comFolego(linhas.entries())) {
    const escolhida = procuradas.has(linha)
    const titulo = ehTitulo(linha, [de, ate]) || ehRotulo(linha)
    if (totais.has(linha)) acima = []
    else if (titulo && !escolhida) acima = seguidos ? [...acima, linha] : [linha]
    else if (escolhida) {
      emVolta.titulos.set(linha, acima)
      acima = []
    }
    seguidos = titulo
    if (escolhida || nome.coluna >= 0) {
      const cheias = colunasCheias(linha).filter((coluna) => coluna >= de && coluna < ate)
      const sozinha = larga && cheias.length === 1
      const total = totais.has(linha)
      if (escolhida && (total || (titulo && sozinha))) emVolta.totais.add(linha)
      const semNome = nome.sozinho ? !sozinha : (cheias[0] ?? -1) > nome.coluna
      if (nome.coluna >= 0 && semNome && !total && !anotacoes.has(linha)) {
        emVolta.abaixo.push(linha)
        emVolta.primeiraAbaixo ||= posicao + 1
      } else nome = { coluna: escolhida ? ondeCasa(linha) : -1, sozinho: sozinha }
    }
  }
  return emVolta
}
