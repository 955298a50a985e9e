import { z } from 'zod'
import { talvez, texto, textoOuNada } from '#main/base/formas'
import type { AlvoDoPasso, Qual } from '#shared/receitas'

/** O nome que já se deu à linha com a última data de uma tabela. */
const MAIS_RECENTE = 'a data mais recente'
const FORMA_DE_TABELA = 'tabela'

/** Antes de o gestor escolher a linha, o Talvim a guardava pelos nomes dela. */
const DE_ANTES = z.object({
  linha: talvez(z.array(z.string()).min(1)),
  dado: talvez(
    z.object({
      linhas: z.array(z.array(z.string())).min(1),
      tambem: textoOuNada,
      coluna: texto,
      forma: texto,
      vizinho: textoOuNada,
      secao: textoOuNada,
    }),
  ),
  tabela: talvez(z.object({ linha: z.number() })),
})

/** Uma automação salva continua na linha em que foi gravada. */
export function comALinhaDeAntes(alvo: unknown): unknown {
  const { data } = DE_ANTES.safeParse(alvo)
  const { linha, dado, tabela } = data ?? {}
  if (!dado) return linha ? { ...(alvo as object), qual: { linha } } : alvo
  const { linhas, tambem, coluna, forma, vizinho, secao } = dado
  const nomes = [...(linhas[0] ?? []), tambem ?? ''].filter(Boolean)
  const comum = { ...(alvo as object), secao } satisfies AlvoDoPasso
  if (forma === FORMA_DE_TABELA) return { ...comum, colunas: nomes }
  const naPonta: Qual = { ponta: (tabela?.linha ?? 1) <= 2 ? 'primeira' : 'ultima' }
  const qual = nomes.includes(MAIS_RECENTE) ? naPonta : nomes.length > 0 ? { linha: nomes } : undefined
  return { ...comum, qual, colunas: coluna ? [coluna] : undefined, ...(vizinho && { rotulo: vizinho }) }
}
