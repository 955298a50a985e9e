import { aosPoucos } from '#main/base/aos-poucos'
import type { Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import type { Linha } from './grade'

/** Em uma tabela estreita, uma linha com uma célula só é comum. */
const COLUNAS_DE_UMA_TABELA_LARGA = 3
const COMECA_POR_TOTAL = /^\s*(?:sub|tota|soma|qtd|quant)/i
/** Sozinho na linha, não é o valor de nada. */
const VALOR_SOLTO = /^\s*(?:r\$ ?)?-?[\d.,]*\d[.,]\d\d?\s*$/i
const TOTAL = /^(?:sub ?-?)?(?:total|totais|soma)(?: geral)?:?$/
const TOTAL_DE_ALGO = /^(?:sub ?-?)?(?:total|totais|soma|qtde?|quantidade)\b/

type SemTotais = {
  linhas: Linha[]
  deTotal: number
  /** Com uma célula só: o nome de uma seção, uma observação no fim, ou um cadastro incompleto. */
  soltas: number
}

/** A linha de total repete as de cima: contada ou somada com elas, dobraria a conta. */
export async function separarTotais({ colunas, linhas }: Visao): Promise<SemTotais> {
  const larga = colunas.length >= COLUNAS_DE_UMA_TABELA_LARGA
  let soltas = 0
  const semTotais = await aosPoucos(linhas, (linha) => {
    const cheias = primeirasCheias(linha, colunas.length)
    if (ehTotal(cheias, colunas.length)) return []
    if (larga && cheias.length === 1) soltas++
    return [linha]
  })
  return { linhas: semTotais, deTotal: linhas.length - semTotais.length, soltas }
}

export function comecaPorTotal(linha: Linha): boolean {
  for (const texto of linha.values()) if (texto.trim()) return COMECA_POR_TOTAL.test(texto)
  return false
}

/** Duas bastam para a linha que não parece de total. */
function primeirasCheias(linha: Linha, colunas: number): string[] {
  const cheias: string[] = []
  for (const texto of linha.values()) {
    if (texto.trim()) cheias.push(texto)
    if (cheias.length === (COMECA_POR_TOTAL.test(cheias[0] ?? '') ? colunas : 2)) break
  }
  return cheias
}

function ehTotal(cheias: string[], colunas: number): boolean {
  if (cheias.length === 1 && colunas > 1 && VALOR_SOLTO.test(cheias[0] ?? '')) return true
  if (!COMECA_POR_TOTAL.test(cheias[0] ?? '')) return false
  const chave = chaveDeComparacao(cheias[0] ?? '')
  // Um produto pode se chamar "Total Flex", e então tem também o código e o preço.
  return TOTAL.test(chave) || (TOTAL_DE_ALGO.test(chave) && cheias.length < colunas)
}
