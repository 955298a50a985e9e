import type { PlanilhaAberta } from './abertura'
import type { Visao } from './colunas'
import { citarFaixa } from './faixa'
import { citarColunas, type Filtro } from './filtro'

/** `semLer`: em quantas linhas não se sabe se está o que se procura. */
export function descreverBuscaVazia(
  { visao: { colunas, linhas }, abas }: PlanilhaAberta,
  filtro: Filtro,
  semLer: number,
): string {
  const { coluna, igualA, procurar, desde, comoTelefone } = filtro
  const oQueHa =
    coluna && igualA && desde ? `; para ver o que há nessa coluna, peça por: "${coluna}", sem igual_a` : ''
  const ressalvas = [
    /\s/.test(igualA) && /\d/.test(igualA) && 'Se é um código, ele precisa vir inteiro e sem outras palavras',
    /\s/.test(procurar.trim()) && 'Estas palavras podem estar separadas: procure só pela que mais diz',
    semLer > 0 && oQueNaoSeLeu(semLer, comoTelefone),
    // Muita loja tem uma aba por mês.
    abas && `Só li a aba "${abas.lida}", e o que falta pode estar em outra: diga isso, e não que não existe`,
  ]
  const achado = `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${citarColunas(colunas)}${oQueHa})`
  return [achado, ...ressalvas].filter(Boolean).join('. ')
}

/** Não ter achado não quer dizer que não há. */
export const oQueNaoSeLeu = (linhas: number, comoTelefone = false): string =>
  comoTelefone
    ? `Em ${linhas} linha(s) há este mesmo telefone sem o DDD, e não se sabe se é o dela: quem confirma é uma pessoa da empresa`
    : `Em ${linhas} linha(s) essa coluna tem algo que não se compara com o pedido, e elas ficaram de fora: diga isso`

/** Quem só leu um pedaço não pode dizer que a linha não está no arquivo. */
export const buscaVaziaEmUmPedaco = (nome: string, { linhas }: Visao, filtro: Filtro): string =>
  `A planilha "${nome}" é maior do que eu consigo ler, e só procurei em uma PARTE dela (${linhas.length} linha(s)). Nela, ${oQueNaoHa(filtro)}. O dado pode estar no que eu não li: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele divida a planilha ou confira no arquivo.`

function oQueNaoHa({ coluna, igualA, procurar, faixa }: Filtro): string {
  const partes = [
    coluna && igualA && `nenhuma linha com ${coluna} = "${igualA}"`,
    faixa && `nenhuma linha com ${coluna} ${citarFaixa(faixa)}`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
