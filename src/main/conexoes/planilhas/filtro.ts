import { umaLinha } from '#main/base/texto'
import { saoDeVariasPessoas } from '#main/conexoes/pessoas'
import { posicaoDaColuna, type Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import { type Escolha, escolherPelaColuna, escolherPeloTelefone, escolherPeloTexto } from './escolha'
import { citarFaixa, type Faixa } from './faixa'
import type { Abas, Linha } from './grade'
import { linhasDoGrupo, type PedidoDeResumo } from './resumo'

export type Filtro = {
  /** Em qualquer célula visível; vazio não filtra. */
  procurar: string
  /** Vazia não filtra; senão, a célula dela tem de ser `igualA`. */
  coluna: string
  igualA: string
  /** `igualA` é o telefone verificado de quem escreve: um ramal ou um nono dígito pode ser de outro cadastro. */
  comoTelefone?: boolean
  /** `igualA` diz quem pergunta: linhas de várias pessoas não são de ninguém. */
  deUmaPessoa?: boolean
  /** Quem pede é o gestor, e não um contato: ele vê também o que é só parecido com o que pediu. */
  doGestor?: boolean
  /** Zero ou menos: o teto da própria planilha. */
  linhas: number
  /** A posição da primeira, entre as que casam. Só o gestor folheia, e o teto da planilha não encurta a página dele. */
  desde?: number
  /** De `coluna`, no lugar de `igualA`. */
  faixa?: Faixa | undefined
  /** Uma conta com as que casam, no lugar delas. */
  resumo?: PedidoDeResumo | undefined
}

type Recusada = { ok: false; motivo: 'parametro' | 'mais-de-um' | 'dois-cadastros'; recusa: string }
/** `variosValores`: a coluna tem mais do que se pediu, como "Não pago" para quem disse "pagos". */
export type Filtradas =
  { ok: true; linhas: Linha[]; aviso?: string | undefined; variosValores?: boolean | undefined } | Recusada

const TETO_LISTA_DE_COLUNAS = 4_000
const TETO_DE_FORMAS = 10
const SO_CODIGO = /^(?:[a-z]{1,9}[ -]?)?[\d ./,:-]{1,30}[a-z]{0,3}[\d ./,:-]{0,10}$/

/** Todas as que casam. */
export async function filtrarLinhas(visao: Visao, filtro: Filtro): Promise<Filtradas> {
  const { coluna, igualA, procurar, comoTelefone, deUmaPessoa, doGestor = false } = filtro
  const indice = posicaoDaColuna(visao.colunas, coluna)
  if (coluna && indice < 0) return recusar('parametro', colunaQueNaoExiste(coluna, visao))
  // Pela chave: um acento solto também é vazio, e traria toda linha com essa célula em branco.
  if (coluna && !chaveDeComparacao(igualA))
    return recusar('parametro', `você informou a coluna "${coluna}" e não o valor`)

  let { linhas } = visao
  let aviso: string | undefined
  let variosValores: boolean | undefined
  const doGrupo = coluna && doGestor ? await linhasDoGrupo(linhas, indice, igualA.trim()) : []
  if (doGrupo.length > 0) linhas = doGrupo
  else if (coluna) {
    const escolha = await (comoTelefone
      ? escolherPeloTelefone(linhas, indice, igualA)
      : escolherPelaColuna(linhas, indice, igualA, doGestor))
    if (comoTelefone && saoVarias(escolha)) return recusar('dois-cadastros')
    if (saoVarias(escolha)) return recusar('mais-de-um', qualDelas(igualA, escolha, doGestor))
    linhas = escolha.linhas
    aviso = oQueMaisHa(igualA, escolha)
    variosValores = escolha.emPedacos
    const celulas = () => linhas.map((linha) => visao.colunas.map((_, posicao) => linha.at(posicao)))
    if ((comoTelefone || deUmaPessoa) && saoDeVariasPessoas(visao.colunas, celulas(), coluna))
      return recusar(comoTelefone ? 'dois-cadastros' : 'mais-de-um', deVariasPessoas(coluna, igualA))
  }
  if (chaveDeComparacao(procurar)) {
    const escolha = await escolherPeloTexto(linhas, procurar, doGestor)
    if (saoVarias(escolha)) return recusar('mais-de-um', qualDelas(procurar, escolha, doGestor))
    linhas = escolha.linhas
    aviso ??= oQueMaisHa(procurar, escolha)
  }
  return { ok: true, linhas, aviso, variosValores }
}

export function descreverBuscaVazia({ colunas, linhas }: Visao, filtro: Filtro): string {
  const { coluna, igualA, desde } = filtro
  const oQueHa =
    coluna && igualA && desde ? `; para ver o que há nessa coluna, peça por: "${coluna}", sem igual_a` : ''
  return `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${citarColunas(colunas)}${oQueHa})`
}

/** Quem leu só um pedaço não pode dizer que a linha não está no arquivo. */
export function buscaVaziaEmUmPedaco(nome: string, { colunas, linhas }: Visao, filtro: Filtro): string {
  return `A planilha "${nome}" é maior do que eu consigo ler, então só procurei em uma PARTE dela (${linhas.length} linha(s), com as colunas: ${citarColunas(colunas)}). Nessa parte: ${oQueNaoHa(filtro)}. O dado pode estar no que eu não li: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele divida a planilha ou confira no arquivo.`
}

/** Muita loja tem uma aba por mês, e o que falta em uma pode estar na outra. */
export function buscaVaziaEmUmaAba(nome: string, { lida }: Abas, { linhas }: Visao, filtro: Filtro): string {
  return `A planilha "${nome}" tem várias abas, e eu só alcanço a "${lida}" (${linhas.length} linha(s)). Nela: ${oQueNaoHa(filtro)}. O dado pode estar em outra aba: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele escreva, no cadastro da planilha, o nome da aba certa, ou cadastre cada aba.`
}

/** O arquivo escolhe quantas são, e um nome não tem tamanho. */
export const citarColunas = (colunas: string[]): string => umaLinha(colunas.join(', '), TETO_LISTA_DE_COLUNAS)

export const colunaQueNaoExiste = (coluna: string, { colunas }: Visao): string =>
  `a coluna "${coluna}" não existe nesta planilha (as que você pode usar são: ${citarColunas(colunas)})`

const recusar = (motivo: Recusada['motivo'], recusa = ''): Recusada => ({ ok: false, motivo, recusa })

const saoVarias = ({ linhas, outras }: Escolha): boolean => linhas.length === 0 && outras.length > 0

/** As formas são códigos de outras pessoas: só o gestor as vê. */
const qualDelas = (procurado: string, { outras }: Escolha, doGestor: boolean): string =>
  doGestor
    ? `"${procurado}" pode ser ${citarFormas(outras)}. Procure de novo pela coluna, com o valor exato; se não souber qual é, pergunte a ele`
    : `o que há de parecido com "${procurado}" pode ser de outra pessoa. Isso não quer dizer que o dela não existe. Peça a ela o valor exato, com todos os números, letras e traços. Se você escolhe a coluna, procure só na coluna certa`

const deVariasPessoas = (coluna: string, igualA: string): string =>
  `mais de uma pessoa tem ${coluna} = "${igualA}", e isso não diz qual delas escreve. Não conte nada de nenhuma, e não diga que não há nada: só uma pessoa da empresa pode responder. Em uma opção do menu, responda PASSAR`

function oQueMaisHa(procurado: string, { outras, emPedacos, linhas }: Escolha): string | undefined {
  if (emPedacos && linhas.length > 0)
    return `Nenhuma linha tem "${procurado}" exatamente assim: nestas ele é parte de algo maior, ou as palavras estão separadas. Confira se é isso antes de afirmar.`
  return outras.length > 0
    ? `Há também linhas com ${citarFormas(outras)}, que não estão aqui e podem ser outra coisa. Se for o mesmo, procure por esse valor também.`
    : undefined
}

/** Fora da cerca dos dados só entra o que é mesmo um código: uma célula pode trazer uma frase com ele dentro. */
function citarFormas(formas: string[]): string {
  const codigos = formas.filter((forma) => SO_CODIGO.test(forma)).slice(0, TETO_DE_FORMAS)
  return codigos.map((forma) => `"${forma}"`).join(' ou ') || 'algo parecido'
}

function oQueNaoHa({ coluna, igualA, procurar, faixa }: Filtro): string {
  const partes = [
    coluna && igualA && `nenhuma linha com ${coluna} = "${igualA}"`,
    faixa && `nenhuma linha com ${coluna} ${citarFaixa(faixa)}`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
