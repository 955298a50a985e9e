import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import { lerData } from './datas'
import { colunasCheias, type Linha, textoDa } from './grade'
import { leitorDeNumeros } from './numeros'

const ROTULO = /^\s*(?:sub[ -]?)?(?:total|totais|soma|saldo|qtde?|quantidade)\b|\btotal\s*$/i
/** Nenhuma conta o confere: nada acima soma o que veio de antes. */
const DE_ANTES = /^\s*saldo (?:anterior|inicial)\b/i
const MEIO_CENTAVO = 0.005

/** O que cada célula preenchida soma; nada, a que não é um número. */
type Numeros = (readonly [coluna: number, numero: number | undefined])[]
type Preenchida = { linha: Linha; cheias: number[]; chamaTotal: boolean }
type Lida = { linha: Linha; numeros: Numeros }
/** O que já se somou de cada coluna, e em quantas linhas ela tem algo. */
type Soma = { linhas: number; porColuna: number[]; cheias: number[] }
const doZero = (): Soma => ({ linhas: 0, porColuna: [], cheias: [] })

export type ForaDaLista = {
  /** Os totais, e o que vem depois do que fecha a lista. */
  totais: Set<Linha>
  /** As do fim que não dizem o que todas as outras dizem: "Média", sem nenhum total. */
  soltas: Set<Linha>
}

/**
 * As linhas que repetem as de cima, ou o que veio de antes: contadas com as outras, dobrariam a conta. São as que têm dois
 * destes sinais: falta nelas o que quase todas dizem, são a soma exata das de cima, ou se chamam total. Depois de um total,
 * a lista só continua em uma linha como as outras, ou se outro total somar as que vieram.
 */
export async function acharTotais({ colunas, linhas }: Visao, [de, ate]: Tabela): Promise<ForaDaLista> {
  const totais = new Set<Linha>()
  const fora = { totais, soltas: new Set<Linha>() }
  const preenchidas = colunas.map(() => 0)
  const lidas = await aosPoucos(linhas, (linha) => {
    const cheias = colunasCheias(linha).filter((coluna) => coluna < ate)
    const daTabela = cheias.filter((coluna) => coluna >= de)
    // Só há algo na tabela ao lado.
    if (daTabela.length === 0) {
      totais.add(linha)
      return []
    }
    for (const coluna of daTabela) preenchidas[coluna] = (preenchidas[coluna] ?? 0) + 1
    const chamaTotal = cheias.some((coluna) => ROTULO.test(textoDa(linha, coluna)))
    return [{ linha, cheias: daTabela, chamaTotal }]
  })
  const preenchidasEm = (parte: number) =>
    [...colunas.keys()].filter((coluna) => (preenchidas[coluna] ?? 0) > lidas.length * parte)
  const comuns = preenchidasEm(1 / 2)
  // Em uma lista curta, as anotações de baixo podem ser mais que as linhas dela.
  const quaseComuns = preenchidasEm(1 / 4)
  // Em duas colunas nada falta.
  const fechaALista = (linha: Linha) => ate - de === 2 && linha === linhas.at(-1)
  const falta = ({ linha, cheias }: Preenchida) =>
    fechaALista(linha) || comuns.some((coluna) => !cheias.includes(coluna))
  // Ler os números custa tanto quanto a busca, e a soma sozinha não basta.
  const podeFaltar = ({ cheias }: Preenchida) => quaseComuns.some((coluna) => !cheias.includes(coluna))
  if (!lidas.some((lida) => lida.chamaTotal || fechaALista(lida.linha) || podeFaltar(lida))) return fora

  const leitores: ReturnType<typeof leitorDeNumeros>[] = []
  for await (const coluna of comFolego(colunas.keys()))
    leitores.push(leitorDeNumeros(linhas.map((linha) => linha[coluna] ?? '')))
  const numerosDe = ({ linha, cheias }: Preenchida): Numeros =>
    cheias.map((coluna) => [coluna, leitores[coluna]?.(linha[coluna] ?? '')])
  /** Falta nela, antes do que ela diz por último, o que toda linha da lista diz. O fim, muitas ainda não dizem. */
  const temBuracoSo = ({ cheias }: Preenchida) =>
    quaseComuns.some(
      (coluna) =>
        daLista.cheias[coluna] === daLista.linhas &&
        coluna < (cheias.at(-1) ?? 0) &&
        !cheias.includes(coluna),
    )
  const daLista = doZero()
  let doGrupo = doZero()
  let fechada = false
  /** Depois de um total, e no fim da lista. */
  let emDuvida: Lida[] = []
  let soltas: Lida[] = []
  const porNaLista = (umas: Lida[]) => {
    for (const { linha, numeros } of umas) {
      totais.delete(linha)
      somar(numeros, daLista)
    }
  }
  await aosPoucos(lidas, (lida) => {
    const { linha, cheias, chamaTotal } = lida
    const numeros = numerosDe(lida)
    const diferente = temBuracoSo(lida)
    // Só com um nome assim se soma uma linha só.
    const parcelas = chamaTotal ? 1 : 2
    const soma = (uma: Soma) => uma.linhas >= parcelas && ehASoma(numeros, uma, chamaTotal)
    const deAntes = chamaTotal && cheias.some((coluna) => DE_ANTES.test(textoDa(linha, coluna)))
    if (
      deAntes ||
      [chamaTotal, soma(daLista) || soma(doGrupo), falta(lida) || (diferente && soltas.length === 0)].filter(
        Boolean,
      ).length > 1
    ) {
      if (soma(doGrupo) && !soma(daLista)) porNaLista([...emDuvida, ...soltas])
      else for (const solta of soltas) totais.add(solta.linha)
      totais.add(linha)
      // O saldo do fim soma também o do começo.
      if (deAntes) somar(numeros, daLista)
      else fechada = daLista.linhas > 0
      ;[emDuvida, soltas, doGrupo] = [[], [], doZero()]
      return []
    }
    const anotacao = (fechada || diferente) && ehUmaAnotacao(lida, numeros)
    if (fechada && (anotacao || diferente)) {
      totais.add(linha)
      if (diferente) return []
      emDuvida.push({ linha, numeros })
    } else if (anotacao) soltas.push({ linha, numeros })
    else {
      fechada = false
      porNaLista([...soltas, { linha, numeros }])
      soltas = []
    }
    somar(numeros, doGrupo)
    return []
  })
  // No alto, o que ele soma ainda não veio: na conta, faz o dobro.
  const [primeira] = lidas
  const emDobro = primeira?.chamaTotal
    ? numerosDe(primeira).map(([coluna, numero]) => [coluna, (numero ?? 0) * 2] as const)
    : []
  if (primeira && ehASoma(emDobro, daLista, true)) totais.add(primeira.linha)
  // Duas que não têm o começo podem ser de quem está acima delas.
  for (const { linha, numeros } of soltas)
    if (soltas.length === 1 || numeros[0]?.[0] === de) fora.soltas.add(linha)
  return fora
}

/** "Média: 66" e "Comissão: 33": o que se anota embaixo de uma lista é um nome e os números dele. */
function ehUmaAnotacao({ linha }: Preenchida, [nome, ...numeros]: Numeros): boolean {
  if (!nome || numeros.length === 0) return true
  const dia = lerData(chaveDeComparacao(textoDa(linha, nome[0])))
  return nome[1] === undefined && !dia && numeros.every(([, numero]) => numero !== undefined)
}

/** Ao lado do total pode haver um saldo, que não soma nada. */
function ehASoma(numeros: Numeros, { porColuna }: Soma, chamaTotal: boolean): boolean {
  const somam = numeros.filter(([, numero]) => numero)
  const confere = ([coluna, numero = 0]: Numeros[number]) =>
    Math.abs(numero - (porColuna[coluna] ?? 0)) < MEIO_CENTAVO
  return chamaTotal ? somam.some(confere) : somam.length > 0 && somam.every(confere)
}

function somar(numeros: Numeros, soma: Soma): void {
  for (const [coluna, numero = 0] of numeros) soma.porColuna[coluna] = (soma.porColuna[coluna] ?? 0) + numero
  // O nome de uma seção não diz o que uma linha da lista tem.
  if (numeros.length < 2) return
  soma.linhas++
  for (const [coluna] of numeros) soma.cheias[coluna] = (soma.cheias[coluna] ?? 0) + 1
}
