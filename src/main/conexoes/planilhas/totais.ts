import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import type { Visao } from './colunas'
import { colunasCheias, type Linha, textoDa } from './grade'
import { leitorDeNumeros } from './numeros'

const ROTULO = /^\s*(?:sub[ -]?)?(?:total|totais|soma|saldo|qtde?|quantidade)\b|\btotal\s*$/i
/** Nenhuma conta o confere: nada acima soma o que veio de antes. */
const DE_ANTES = /^\s*saldo (?:anterior|inicial)\b/i
const MEIO_CENTAVO = 0.005

type Numeros = (readonly [coluna: number, numero: number])[]
/** O que já se somou de cada coluna. */
type Soma = { linhas: number; porColuna: number[] }
const doZero = (): Soma => ({ linhas: 0, porColuna: [] })

/**
 * As linhas que repetem as de cima, ou o que veio de antes: contadas com as outras, dobrariam a conta. São as que têm dois
 * destes sinais: falta nelas o que quase todas dizem, são a soma exata das de cima, ou se chamam total.
 */
export async function acharTotais({ colunas, linhas }: Visao): Promise<Set<Linha>> {
  const totais = new Set<Linha>()
  const preenchidas = colunas.map(() => 0)
  const lidas = await aosPoucos(linhas, (linha) => {
    const cheias = colunasCheias(linha)
    for (const coluna of cheias) preenchidas[coluna] = (preenchidas[coluna] ?? 0) + 1
    return [{ linha, cheias, chamaTotal: cheias.some((coluna) => ROTULO.test(textoDa(linha, coluna))) }]
  })
  const comuns = [...colunas.keys()].filter((coluna) => (preenchidas[coluna] ?? 0) * 2 > linhas.length)
  // Em duas colunas nada falta.
  const fechaALista = (linha: Linha) => colunas.length === 2 && linha === linhas.at(-1)
  const falta = ({ linha, cheias }: (typeof lidas)[number]) =>
    fechaALista(linha) || comuns.some((coluna) => !cheias.includes(coluna))
  // Ler os números custa tanto quanto a busca, e a soma sozinha não basta.
  if (!lidas.some((lida) => lida.chamaTotal || falta(lida))) return totais

  const leitores: ReturnType<typeof leitorDeNumeros>[] = []
  for await (const coluna of comFolego(colunas.keys()))
    leitores.push(leitorDeNumeros(linhas.map((linha) => linha[coluna] ?? '')))
  const daPlanilha = doZero()
  let doGrupo = doZero()
  await aosPoucos(lidas, (lida) => {
    const { linha, cheias, chamaTotal } = lida
    const numeros = cheias.map((coluna) => [coluna, leitores[coluna]?.(linha[coluna] ?? '') ?? 0] as const)
    // Só com um nome assim se soma uma linha só.
    const parcelas = chamaTotal ? 1 : 2
    const soma = [daPlanilha, doGrupo].some(
      (uma) => uma.linhas >= parcelas && ehASoma(numeros, uma, chamaTotal),
    )
    const deAntes = chamaTotal && cheias.some((coluna) => DE_ANTES.test(textoDa(linha, coluna)))
    if (deAntes || [chamaTotal, soma, falta(lida)].filter(Boolean).length > 1) {
      totais.add(linha)
      // O saldo do fim soma também o do começo.
      if (deAntes) somar(numeros, daPlanilha)
      doGrupo = doZero()
    } else for (const uma of [daPlanilha, doGrupo]) somar(numeros, uma)
    return []
  })
  return totais
}

/** Ao lado do total pode haver um saldo, que não soma nada. */
function ehASoma(numeros: Numeros, { porColuna }: Soma, chamaTotal: boolean): boolean {
  const somam = numeros.filter(([, numero]) => numero !== 0)
  const confere = ([coluna, numero]: Numeros[number]) =>
    Math.abs(numero - (porColuna[coluna] ?? 0)) < MEIO_CENTAVO
  return chamaTotal ? somam.some(confere) : somam.length > 0 && somam.every(confere)
}

function somar(numeros: Numeros, soma: Soma): void {
  soma.linhas++
  for (const [coluna, numero] of numeros) soma.porColuna[coluna] = (soma.porColuna[coluna] ?? 0) + numero
}
