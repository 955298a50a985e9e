import { chaveDeComparacao } from './comparacao'
import { type Celula, colunasCheias, type Linha, Numero, textoDa } from './grade'
import { leitorDeNumeros } from './numeros'

/** As letras das palavras de `TOTAL`: quase toda célula para aqui. */
const TALVEZ_TOTAL = /tota|^\s*(?:soma|saldo|qtd|quant)/i
const TOTAL = /^(?:sub[ -]?)?(?:total|totais|soma|saldo|qtde?|quantidade)\b|\btotal$/
const NOME = /^\D*\p{L}\D*$/u
/** "SUM(D4:D9)": as células de cima, na mesma coluna. */
const SOMA_DA_COLUNA = /\b(?:SUM|SUBTOTAL)\(.*?\$?([A-Z]+)\$?\d+:\$?\1\$?\d/i
const MEIO_CENTAVO = 0.005

/**
 * A linha que diz repetir as de cima, ou o que veio de antes: contada com as outras, dobraria a conta. Um produto também
 * pode se chamar "Total", e por isso quem a deixa de fora diz qual é.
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
  return (
    numeros.some(({ formula = '' }) => SOMA_DA_COLUNA.test(formula)) &&
    numeros.every(({ formula }) => formula !== undefined)
  )
}

/** Sem nome, a última linha é o pé da tabela quando é a única assim e cada número dela soma os de cima. */
export function ehPeDaTabela(linha: Linha, acima: Linha[]): boolean {
  const semNome = (uma: Linha) => !textoDa(uma, 0).trim()
  if (!semNome(linha)) return false
  const parcelas = acima.filter((uma) => !pareceTotal(uma))
  if (parcelas.some(semNome)) return false
  return colunasCheias(linha).every((coluna) => {
    const celulas = [linha, ...parcelas].map((uma) => uma[coluna] ?? '')
    const [soma = 0, ...numeros] = celulas.map(leitorDeNumeros(celulas))
    const deCima = numeros.reduce<number>((ate, numero) => ate + (numero ?? 0), 0)
    return soma !== 0 && Math.abs(soma - deCima) < MEIO_CENTAVO
  })
}

const ehRotuloDeTotal = (celula: Celula): boolean =>
  TALVEZ_TOTAL.test(String(celula)) && TOTAL.test(chaveDeComparacao(String(celula)))
