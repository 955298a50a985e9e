import { chaveDeComparacao } from './comparacao'
import { type Celula, colunasCheias, type Linha, Numero, textoDa } from './grade'

/** As letras das palavras de `TOTAL`: quase toda célula para aqui. */
const TALVEZ_TOTAL = /tota|^\s*(?:soma|saldo|qtd|quant)/i
const TOTAL = /^(?:sub[ -]?)?(?:total|totais|soma|saldo|qtde?|quantidade)\b|\btotal$/
const NUMERO_SOLTO = /^\s*(?:r\$\s?)?-?\d[\d.,]*\s*$/i
const NOME = /^\D*\p{L}\D*$/u
/** "SUM(D4:D9)": as células de cima, na mesma coluna. */
const SOMA_DA_COLUNA = /\b(?:SUM|SUBTOTAL)\(.*?\$?([A-Z]+)\$?\d+:\$?\1\$?\d/i

/**
 * A linha que repete as de cima, ou o que veio de antes: contada com as outras, dobraria a conta. Um produto também pode
 * se chamar "Total", e por isso quem a deixa de fora diz qual é.
 */
export function pareceTotal(linha: Linha, acima: Linha[] = []): boolean {
  const cheias = colunasCheias(linha)
  const celulas = cheias.map((coluna) => linha[coluna] ?? '')
  const rotulo = celulas.findIndex(ehRotuloDeTotal)
  // O plano "Total" de um aluno está ao lado do nome dele; um subtotal, ao do grupo que vem de cima.
  if (rotulo >= 0)
    return cheias.every(
      (coluna, posicao) =>
        posicao === rotulo ||
        !NOME.test(textoDa(linha, coluna)) ||
        textoDa(linha, coluna) ===
          textoDa(
            acima.findLast((uma) => textoDa(uma, coluna)),
            coluna,
          ),
    )
  const numeros = celulas.filter((celula) => celula instanceof Numero)
  // O saldo de cada linha também soma as de cima, mas ao lado de um número digitado.
  if (numeros.some(({ formula = '' }) => SOMA_DA_COLUNA.test(formula)))
    return numeros.every(({ formula }) => formula !== undefined)
  // Sem nada que diga de que são, os números são os do pé da tabela.
  return cheias[0] !== 0 && celulas.every((celula) => celula instanceof Numero || NUMERO_SOLTO.test(celula))
}

const ehRotuloDeTotal = (celula: Celula): boolean =>
  TALVEZ_TOTAL.test(String(celula)) && TOTAL.test(chaveDeComparacao(String(celula)))
