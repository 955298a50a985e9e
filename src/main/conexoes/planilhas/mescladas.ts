import { posicaoDoCabecalho } from './cabecalho'
import { colunaDaReferencia, colunasCheias, type Linha } from './grade'
import { numeroDa } from './numeros'
import { temTelefone } from './telefones'

const INTERVALO = /^([a-z]+\d+):[a-z]+(\d+)$/i
/** Em um arquivo torto elas se cruzam, e cada uma percorreria a aba inteira. */
const TETO_DE_CELULAS = 1_000_000

/**
 * O Excel só grava na primeira linha o que uma célula mesclada mostra em várias, como o dia ao lado das consultas dele.
 * Um número fica só lá, porque repetido seria somado de novo; um telefone ninguém soma.
 */
export function repetirMescladas(intervalos: string[], porNumero: Map<number, Linha>, linhas: Linha[]): void {
  const cabecalho = posicaoDoCabecalho(linhas)
  const [primeiraColuna] = colunasCheias(linhas[cabecalho] ?? [])
  const dados = new Set(linhas.slice(cabecalho + 1))
  let restam = TETO_DE_CELULAS
  for (const intervalo of intervalos) {
    const [, comeco = '', fim] = INTERVALO.exec(intervalo) ?? []
    const [coluna, numero] = [colunaDaReferencia(comeco) ?? 0, Number(comeco.replace(/\D/g, ''))]
    const linha = porNumero.get(numero)
    const celula = linha?.[coluna]
    if (!linha || !celula || !dados.has(linha)) continue
    if (coluna !== primeiraColuna && numeroDa(celula) !== undefined && !temTelefone(celula)) continue
    for (let outra = numero + 1; outra <= Number(fim) && restam > 0; outra++, restam--) {
      const abaixo = porNumero.get(outra)
      if (abaixo && !abaixo[coluna]) abaixo[coluna] = celula
    }
  }
}
