import { comFolego } from '#main/base/aos-poucos'
import { colunaDaReferencia, type Linha, Numero } from './grade'

/** "C2" ou "C2:D9". Depois de um "!" é de outra aba, e antes de um "(", uma função. */
const REFERENCIA = /(?<![\w!.$:])(\$?[a-z]{1,3}\$?\d+)(?::(\$?[a-z]{1,3}\$?\d+))?(?![\w(])/gi

/** Um total, com as linhas da própria coluna que ele lê. */
export type Total = { celula: Numero; coluna: number; lidas: (readonly [de: number, ate: number])[] }

/** Uma fórmula que lê várias linhas da própria coluna; nada, se não lê. */
export function lerTotal(celula: Numero, coluna: number, formula: string): Total[] {
  const lidas = [...formula.replace(/"[^"]*"/g, '').matchAll(REFERENCIA)].flatMap(([, de = '', ate = de]) => {
    const daqui = (colunaDaReferencia(de) ?? 0) <= coluna && coluna <= (colunaDaReferencia(ate) ?? 0)
    const [primeira = 0, ultima = 0] = [de, ate].map((referencia) => Number(referencia.replace(/\D/g, '')))
    return daqui ? [[primeira, ultima] as const] : []
  })
  return lidas.reduce((soma, [de, ate]) => soma + ate - de + 1, 0) > 1 ? [{ celula, coluna, lidas }] : []
}

/** A fórmula diz o que o nome de uma linha só sugere. */
export async function marcarTotais(totais: Total[], porNumero: ReadonlyMap<number, Linha>): Promise<void> {
  for (const coluna of new Set(totais.map((total) => total.coluna))) {
    const daColuna = totais.filter((total) => total.coluna === coluna)
    const cheias = [...porNumero].filter(([, linha]) => linha[coluna])
    // Em uma numeração ou em um saldo, cada linha lê as de cima.
    if (daColuna.length * 2 > cheias.length) continue
    // Só um intervalo é a lista: "C9-C10" lê um total e o que se desconta dele.
    const lidas = daColuna.flatMap((total) => total.lidas.filter(([de, ate]) => de < ate))
    for await (const [numero, { [coluna]: celula }] of comFolego(cheias))
      if (celula instanceof Numero && lidas.some(([de, ate]) => de <= numero && numero <= ate))
        celula.naConta = 'parcela'
    for (const { celula } of daColuna) celula.naConta = 'total'
  }
}
