import type { PlanilhaAberta } from './abertura'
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
    abas && `Só li a aba "${abas.lida}", e o arquivo tem outras`,
  ]
  const achado = `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${citarColunas(colunas)}${oQueHa})`
  return [achado, ...ressalvas].filter(Boolean).join('. ')
}

/** Não ter achado não quer dizer que não há. */
export const oQueNaoSeLeu = (linhas: number, comoTelefone = false): string =>
  comoTelefone
    ? `Em ${linhas} linha(s) há este mesmo telefone sem o DDD, e não se sabe se é o dela: quem confirma é uma pessoa da empresa`
    : `Em ${linhas} linha(s) essa coluna tem algo que não se compara com o pedido, e elas ficaram de fora: diga isso`

/** Quem só leu uma parte não pode dizer que a linha não está no arquivo; muita loja tem uma aba por mês. */
export function buscaVaziaEmUmaParte(
  nome: string,
  { visao, truncado, abas }: PlanilhaAberta,
  filtro: Filtro,
): string | undefined {
  const lidas = `${visao.linhas.length} linha(s)`
  const [porque, remedio] = truncado
    ? [
        `é maior do que eu consigo ler, e só procurei em uma PARTE dela (${lidas})`,
        'divida a planilha ou confira no arquivo',
      ]
    : [
        `tem várias abas, e eu só alcanço a "${abas?.lida}" (${lidas})`,
        'escreva, no cadastro da planilha, o nome da aba certa, ou cadastre cada aba',
      ]
  if (!truncado && !abas?.continua) return undefined
  return `A planilha "${nome}" ${porque}. Nela, ${oQueNaoHa(filtro)}. O dado pode estar no que eu não li: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele ${remedio}.`
}

function oQueNaoHa({ coluna, igualA, procurar, faixa }: Filtro): string {
  const partes = [
    coluna && igualA && `nenhuma linha com ${coluna} = "${igualA}"`,
    faixa && `nenhuma linha com ${coluna} ${citarFaixa(faixa)}`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
