import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import type { Tabela, Visao } from './colunas'
import { colunasCheias, type Linha, type Numero, textoDa } from './grade'
import { numeroDa, quantidadeDa } from './numeros'

const ROTULO = /^\s*(?:sub[ -]?)?(?:total|totais|soma|saldo|m[ée]dia|qtde?|quantidade)\b|\btotal\s*$/i
const NOME = /\p{L}{2}/u
const MEIO_CENTAVO = 0.005

/** `fora`: não é da lista, sem nenhuma dúvida. `soma`: repete a soma das de cima. */
type Papel = 'fora' | 'soma' | 'outra'
export type Duvidas = ReadonlyMap<Linha, Papel>
export const ehTotal = (papel: Papel = 'outra'): boolean => papel !== 'outra'

export const cheiasEm = (linha: Linha, [de, ate]: Tabela, copiadas = 0): number[] =>
  colunasCheias(linha).filter((coluna) => coluna >= Math.max(de, copiadas) && coluna < ate)

/** Em uma tabela larga, só um nome. */
export const ehTitulo = (linha: Linha, [de, ate]: Tabela, [coluna = 0, ...outras]: number[]): boolean =>
  ate - de > 2 && outras.length === 0 && numeroDa(linha[coluna] ?? '') === undefined

/**
 * As linhas que podem não ser da lista. O aplicativo não decide o que é um total: mostra-as, e quem as lê diz quais ficam
 * fora. `somada`: a coluna dos valores. `soConta`: não se somam, só se contam as linhas.
 */
export async function acharDuvidas(visao: Visao, tabela: Tabela, somada: number, soConta: boolean) {
  const { linhas, deCima } = visao
  const duvidas = new Map<Linha, Papel>()
  const cheias = await aosPoucos(linhas, (linha) => [cheiasEm(linha, tabela, deCima?.get(linha))])
  const larguras = Uint16Array.from(cheias, ({ length }) => length).sort()
  // Das mais cheias: em um relatório, metade das linhas podem ser totais, e outras calam o nome que está acima.
  const comum = larguras[Math.floor(larguras.length * 0.75)] ?? 0
  let acima = { linhas: 0, soma: 0, comNome: false }
  const comecos = [acima, acima]
  for await (const [posicao, linha] of comFolego(linhas.entries())) {
    const colunas = cheias[posicao] ?? []
    const inteira = colunas.length >= comum && !deCima?.has(linha)
    const faltaMuito = colunas.length * 2 <= comum
    const nomes = colunas.map((coluna) => textoDa(linha, coluna)).filter((texto) => NOME.test(texto))
    // Em uma linha inteira, "Total" também pode ser como alguém pagou.
    const chamaTotal = nomes.slice(0, inteira ? 1 : undefined).some((nome) => ROTULO.test(nome))
    const comNome = NOME.test(textoDa(linha, tabela[0]))
    // "JANEIRO", onde as de cima têm um dia.
    const fechaMes = comNome && !acima.comNome
    const valor = quantidadeDa(linha[somada] ?? '') ?? 0
    // Todas, ou só as do grupo dela.
    const somaAsDeCima = comecos.some(
      ({ linhas: antes, soma }) =>
        valor &&
        acima.linhas - antes > (chamaTotal || fechaMes ? 0 : 1) &&
        Math.abs(acima.soma - soma - valor) < MEIO_CENTAVO,
    )
    const nasFormulas = colunas.map((coluna) => (linha[coluna] as Partial<Numero>).naConta)
    const papel = (): Papel | undefined => {
      if (ehTitulo(linha, tabela, colunas) || colunas.length === 0 || nasFormulas.includes('total'))
        return 'fora'
      if (chamaTotal && (faltaMuito || somaAsDeCima)) return 'fora'
      if (nasFormulas.includes('parcela')) return undefined
      // Em uma lista estreita, o que se anota embaixo ocupa tantas colunas quanto uma linha.
      if (somaAsDeCima && (!inteira || fechaMes || tabela[1] - tabela[0] < 4)) return 'soma'
      // O que não tem valor não muda a soma.
      return (chamaTotal || faltaMuito) && (valor || soConta) ? 'outra' : undefined
    }
    const dela = papel()
    if (dela) duvidas.set(linha, dela)
    if (ehTotal(dela)) comecos[1] = acima
    else acima = { linhas: acima.linhas + Number(valor !== 0), soma: acima.soma + valor, comNome }
  }
  return duvidas
}
