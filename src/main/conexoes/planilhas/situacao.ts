import type { EmVolta } from './em-volta'
import { citarColunas } from './filtro'

/** De tudo o que casa com o pedido, o que está na resposta. */
export type Situacao = {
  /** Quantas linhas a resposta inteira teria, e a posição da primeira e da última que vieram. */
  total: number
  de: number
  ate: number
  /** As últimas, que não couberam. */
  colunasDeFora: number
  /** Ela pode pedir as seguintes. */
  folheia: boolean
  /** O que veio é uma conta com estas linhas da planilha. */
  conta: { linhas: number; fora: number; semNumero: number } | undefined
  emVolta: EmVolta
  /** Um contato procurou algo com números, que pode ser o começo do código de outra pessoa. */
  comCodigo: boolean
  /** O que não se comparou com o pedido. */
  semLer: string
  /** As colunas com um número como "4.599", que no Excel é quatro e pouco. */
  comPontoDecimal: string[]
  /** O arquivo tem outras abas, e só se procurou nesta. */
  aba: string | undefined
  /** O arquivo é maior, e só se procurou nestas linhas. */
  lidas: number | undefined
}

/** Sem isto ela tomaria o que veio pela planilha inteira. */
export function descreverSituacao(situacao: Situacao): string {
  const { conta, total, comCodigo, colunasDeFora, emVolta, semLer, comPontoDecimal, aba, lidas } = situacao
  const frases = [
    conta ? oQueSeContou(conta.linhas, situacao) : oQueVeio(situacao),
    colunasDeFora > 0 && oQueNaoCoube(situacao),
    comCodigo && total > 1 && 'Se o que ela procura é um código só dela, peça-o inteiro antes de responder.',
    conta?.fora &&
      `Fora da conta: ${conta.fora} linha(s) que parecem de total, ou de um saldo. Estão escritas acima da conta: diga quais são, e some a que não for.`,
    !conta &&
      emVolta.totais.size > 0 &&
      `Entre elas, ${emVolta.totais.size} linha(s) parecem de total: não as conte nem as some com as outras.`,
    emVolta.soltas > 0 &&
      `${emVolta.soltas} linha(s) com uma célula só: pode ser um título ou uma observação. Olhe antes de dizer quantas há.`,
    emVolta.abaixo.length > 0 && oQueVemAbaixo(situacao),
    conta?.semNumero && `Fora da soma: ${conta.semNumero} linha(s) sem um número. Diga isso.`,
    semLer && `${semLer}.`,
    comPontoDecimal.length > 0 &&
      `Em ${citarColunas(comPontoDecimal)}, o ponto separa os centavos: 4.599 é quatro e pouco, e não quatro mil.`,
    aba && `Só li a aba "${aba}": o arquivo tem outras, que eu não alcanço.`,
    lidas && soUmaParte(lidas),
  ]
  return frases.filter(Boolean).join(' ')
}

function oQueVeio({ total, de, ate, folheia }: Situacao): string {
  if (total === 1) return 'Só há esta.'
  if (de === 1 && ate === total) return `São ${total} ao todo, e aqui estão todas.`
  const vieram = `São ${total} ao todo, e aqui só estão as de ${de} a ${ate}: não complete de cabeça o que não veio.`
  if (ate === total) return vieram
  return folheia
    ? `${vieram} Para ler as seguintes, chame de novo com a_partir_de: ${ate + 1}; para um total, use somar ou por.`
    : `${vieram} Se falta alguma, filtre melhor.`
}

const oQueNaoCoube = ({ colunasDeFora, folheia }: Situacao): string =>
  `Faltam aqui ${colunasDeFora} coluna(s) do fim da planilha: não diga que o que há nelas não existe.${folheia ? ' Para ler uma, ponha o nome dela em por.' : ''}`

const oQueSeContou = (linhas: number, { total, ate }: Situacao): string =>
  `É a conta de ${linhas} linha(s) da planilha.${ate < total ? ` São ${total} valores diferentes, e aqui só estão os ${ate} primeiros.` : ''}`

const oQueVemAbaixo = ({ emVolta: { abaixo, primeiraAbaixo }, folheia }: Situacao): string =>
  `ATENÇÃO: logo abaixo há ${abaixo.length} linha(s) que não dizem de quem são, e podem ser da mesma pessoa ou coisa. ${folheia ? `Antes de responder, leia-as: sem filtro, com a_partir_de: ${primeiraAbaixo}.` : 'Não afirme um total.'}`

const soUmaParte = (lidas: number): string =>
  `ATENÇÃO: a planilha é maior do que eu consigo ler, e só procurei nas primeiras ${lidas} linhas. Pode haver mais no fim dela, onde costumam estar as mais novas: diga isso, e não afirme um total.`
