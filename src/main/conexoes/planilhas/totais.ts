import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { semOAviso } from './datas'
import { colunasCheias, type Linha, textoDa } from './grade'
import { quantidadeDa } from './numeros'

const ROTULO = /^\s*(?:sub[ -]?)?(?:total|totais|soma|saldo|qtde?|quantidade)\b|\btotal\s*$/i
/** Nenhuma conta o confere: nada acima soma o que veio de antes. */
const DE_ANTES = /^\s*saldo (?:anterior|inicial)\b/i
/** Em um dia ou em um número não há letras juntas. */
const NOME = /\p{L}{2}/u
const MEIO_CENTAVO = 0.005

type Tipo = '' | 'nome' | 'dado'
type Lida = { linha: Linha; numeros: Numeros; tipos: Tipo[] }
type Preenchida = { linha: Linha; cheias: number[]; chamaTotal: boolean }
/** O que cada célula preenchida soma; nada, a que não é um número. */
type Numeros = (readonly [coluna: number, numero: number | undefined])[]
/** O que já se somou de cada coluna, e o que todas as linhas têm nela. */
type Soma = { linhas: number; porColuna: number[]; tipos: (Tipo | undefined)[] }
const doZero = (): Soma => ({ linhas: 0, porColuna: [], tipos: [] })

export type ForaDaLista = {
  totais: Set<Linha>
  /** O que vem abaixo do total que fecha a lista; sem ele, a "Média" do fim, em que falta o que as linhas têm. */
  anotacoes: Set<Linha>
  /** As do fim que também podem ser de quem está acima delas, sem o nome repetido. */
  emDuvida: Set<Linha>
}

/**
 * As linhas que repetem as de cima, ou o que veio de antes: contadas com as outras, dobrariam a conta. São as que têm dois
 * destes sinais: falta nelas o que quase todas dizem, são a soma exata das de cima, ou se chamam total. Uma
 * anotação, como "Média", também tem dois de três: vem depois de um total, é diferente das linhas da lista, ou é só um nome
 * e os números dele. Ela ainda é da lista se outra linha dela vier depois, ou se outro total a somar.
 */
export async function acharTotais({ colunas, linhas }: Visao, [de, ate]: Tabela): Promise<ForaDaLista> {
  const [totais, anotacoes] = [new Set<Linha>(), new Set<Linha>()]
  const preenchidas = colunas.map(() => 0)
  const lidas = await aosPoucos(linhas, (linha): Preenchida[] => {
    const cheias = colunasCheias(linha).filter((coluna) => coluna < ate)
    const daTabela = cheias.filter((coluna) => coluna >= de)
    for (const coluna of daTabela) preenchidas[coluna] = (preenchidas[coluna] ?? 0) + 1
    const chamaTotal = cheias.some((coluna) => ROTULO.test(textoDa(linha, coluna)))
    if (daTabela.length > 0) return [{ linha, cheias: daTabela, chamaTotal }]
    // Só há algo na tabela ao lado.
    anotacoes.add(linha)
    return []
  })
  // Ler os números custa tanto quanto a busca, e a soma sozinha não basta. Em duas colunas nada falta.
  const inteira = ({ cheias, chamaTotal }: Preenchida) => !chamaTotal && cheias.length === ate - de
  if (ate - de !== 2 && lidas.every(inteira)) return { totais, anotacoes, emDuvida: new Set() }

  const daTabela = [...colunas.keys()].slice(de, ate)
  const comuns = daTabela.filter((coluna) => (preenchidas[coluna] ?? 0) * 2 > lidas.length)
  const daLista = doZero()
  let doGrupo = doZero()
  let fechada = false
  let emDuvida: Lida[] = []
  /** O que um total no alto soma ainda está por vir. */
  let noAlto: Lida | undefined

  for await (const { linha, cheias, chamaTotal } of comFolego(lidas)) {
    const numeros = cheias.map((coluna) => [coluna, quantidadeDa(linha[coluna] ?? '')] as const)
    // Só com um nome assim se soma uma linha só.
    const parcelas = chamaTotal ? 1 : 2
    const soma = (uma: Soma) => uma.linhas >= parcelas && ehASoma(numeros, uma, chamaTotal)
    const tipos = daTabela.map((coluna) => tipoDe(linha, coluna))
    const lida = { linha, numeros, tipos }
    const ultima = tipos.findLastIndex(Boolean)
    // Falta nela o que todas têm, ou há um nome onde elas têm um dia ou um número. O fim, as mais novas ainda não preencheram.
    const diferente = daLista.tipos.some(
      (comum, posicao) => comum && comum !== tipos[posicao] && posicao <= ultima,
    )
    const incompleta = comuns.some((coluna) => !cheias.includes(coluna))
    const deAntes = chamaTotal && cheias.some((coluna) => DE_ANTES.test(textoDa(linha, coluna)))
    if (deAntes || [chamaTotal, soma(daLista) || soma(doGrupo), incompleta].filter(Boolean).length > 1) {
      const somaAsDuvidas = soma(doGrupo)
      for (const uma of emDuvida)
        if (somaAsDuvidas) somar(uma, daLista)
        else anotacoes.add(uma.linha)
      totais.add(linha)
      // O saldo do fim soma também o do começo.
      if (deAntes) somar(lida, daLista)
      else fechada = daLista.linhas > 0
      emDuvida = []
      doGrupo = doZero()
      continue
    }

    const deAnotacao = [fechada, diferente, ehUmaAnotacao(lida)].filter(Boolean).length
    if (deAnotacao === 3) anotacoes.add(linha)
    else if (chamaTotal && linha === lidas[0]?.linha) noAlto = lida
    else {
      emDuvida.push(lida)
      somar(lida, doGrupo)
      if (deAnotacao === 2) continue
      for (const uma of emDuvida) somar(uma, daLista)
      emDuvida = []
      fechada = false
    }
  }

  const doFim = emDuvida.map(({ linha }) => linha)
  // Abaixo de um total, ou sozinha, ela não é de quem está acima.
  if (fechada || doFim.length === 1) for (const linha of doFim) anotacoes.add(linha)
  if (noAlto && ehASoma(noAlto.numeros, daLista, true)) totais.add(noAlto.linha)
  return { totais, anotacoes, emDuvida: new Set(doFim.length <= daLista.linhas ? doFim : []) }
}

/** "Média: 66" e "Comissão: 33": o que se anota embaixo de uma lista é um nome e os números dele. */
const ehUmaAnotacao = ({ numeros: [, ...outros], tipos }: Lida): boolean =>
  outros.length === 0 ||
  (tipos.find(Boolean) === 'nome' && outros.every(([, numero]) => numero !== undefined))

/** Ao lado do total pode haver um saldo, que não soma nada. */
function ehASoma(numeros: Numeros, { porColuna }: Soma, chamaTotal: boolean): boolean {
  const somam = numeros.filter(([, numero]) => numero)
  const confere = ([coluna, numero = 0]: Numeros[number]) =>
    Math.abs(numero - (porColuna[coluna] ?? 0)) < MEIO_CENTAVO
  return chamaTotal ? somam.some(confere) : somam.length > 0 && somam.every(confere)
}

function somar({ numeros, tipos }: Lida, soma: Soma): void {
  for (const [coluna, numero = 0] of numeros) soma.porColuna[coluna] = (soma.porColuna[coluna] ?? 0) + numero
  soma.tipos =
    soma.linhas === 0 ? tipos : soma.tipos.map((comum, i) => (comum === tipos[i] ? comum : undefined))
  soma.linhas++
}

const tipoDe = (linha: Linha, coluna: number): Tipo => {
  const texto = semOAviso(textoDa(linha, coluna)).trim()
  return texto && (NOME.test(texto) ? 'nome' : 'dado')
}
