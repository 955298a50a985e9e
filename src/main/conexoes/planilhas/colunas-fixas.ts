import { aosPoucos } from '#main/base/aos-poucos'
import { oMaisComum } from './separador'

const ENTRE_COLUNAS = / {2,}/
const MENOS_COLUNAS = 3
/** Em um relatório, o resto são os títulos de cada página e os subtotais. */
const PARTE_DA_TABELA = 0.6
/** "-----  -----" */
const REGUA = /^[\s=_*+|-]*$/

/**
 * O relatório que um sistema antigo fez para a impressora: nada separa as células, e só o alinhamento diz de que coluna
 * cada uma é. `undefined` quando ele não diz.
 */
export async function separarColunasFixas(textos: string[]): Promise<string[][] | undefined> {
  const linhas = textos.filter((texto) => !REGUA.test(texto))
  const contadas = await aosPoucos(linhas, (linha) => [linha.trim().split(ENTRE_COLUNAS).length])
  const [quantas, daTabela] = oMaisComum(contadas)
  if (quantas < MENOS_COLUNAS || daTabela < 2 || daTabela < linhas.length * PARTE_DA_TABELA) return undefined

  const ocupadas = new Set<number>()
  const inteiras = linhas.filter((_, i) => contadas[i] === quantas)
  await aosPoucos(inteiras, (linha) => {
    for (let posicao = 0; posicao < linha.length; posicao++) if (linha[posicao] !== ' ') ocupadas.add(posicao)
    return []
  })
  const comecos = [...ocupadas].filter((posicao) => !ocupadas.has(posicao - 1)).sort((a, b) => a - b)
  // Um espaço que por acaso todas têm no mesmo lugar partiria um nome em dois.
  return comecos.length === quantas ? aosPoucos(linhas, (linha) => [cortar(linha, comecos)]) : undefined
}

/** A que não cabe nas colunas, como a do título, fica inteira. */
function cortar(linha: string, comecos: number[]): string[] {
  if (comecos.some((comeco) => /\S/.test(linha[comeco - 1] ?? ' '))) return [linha.trim()]
  return comecos.map((comeco, coluna) => linha.slice(comeco, comecos[coluna + 1]).trim())
}
