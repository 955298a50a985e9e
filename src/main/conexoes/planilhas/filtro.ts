import { aosPoucos } from '#main/base/aos-poucos'
import { numeroDoPiloto } from '#main/base/chats'
import { umaLinha } from '#main/base/texto'
import { posicaoDaColuna, type Tabela, tabelaDa, type Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import { contem, dizemOMesmo, igualA } from './comparar'
import { dataDa, ehUmMes, semOAviso } from './datas'
import { cabeEm, dentroDaFaixa, emQualquerAno, type Faixa, noAnoMaisPerto } from './faixa'
import { type Celula, type Linha, Numero, recusar, textoDa } from './grade'
import { procurarTelefone, SO_UM_TELEFONE } from './telefones'

/** `somar`: uma coluna de números. `por`: uma conta para cada valor dela. `fora`: as linhas que não são da lista. */
export type PedidoDeResumo = { somar: string; por: string; fora?: string }

export type Filtro = {
  /** Em qualquer célula visível; vazio não filtra. */
  procurar: string
  /** Vazia não filtra; senão, a célula dela tem de ser `igualA`. */
  coluna: string
  igualA: string
  /** `igualA` é o telefone verificado de quem escreve. */
  comoTelefone?: boolean
  /** Quem pede é o gestor, e não um contato. */
  doGestor?: boolean
  /** Também ele só recebe o que qualquer um pode ver: nem as colunas escondidas, nem o que está acima da tabela. */
  comoTodos?: boolean
  linhas: number
  /** A posição da primeira, entre as que casam. Só o gestor folheia, e o teto da planilha não encurta a página dele. */
  desde?: number
  /** De `coluna`, no lugar de `igualA`. */
  faixa?: Faixa | undefined
  /** Uma conta com as que casam, no lugar delas. */
  resumo?: PedidoDeResumo | undefined
}

export type Achadas = {
  ok: true
  linhas: Linha[]
  /** As que não têm na coluna algo que se compare com o pedido, com o texto procurado ou não. */
  semLer: Linha[]
  /** O que dizer do ano, quando o pedido não diz qual. */
  semAno: string[]
  /** A coluna em que a linha casa; nenhuma, sem filtro. */
  ondeCasa: (linha: Linha) => number
  /** A de que se pergunta, quando há outra ao lado. */
  tabela: Tabela
}
type Filtradas = Achadas | { ok: false; recusa: string }

/** O nome que uma conta dá às células vazias: o gestor pede as linhas por ele. */
export const EM_BRANCO = '(em branco)'

/** "0.5" não é um código. */
const COM_ZEROS = /^\D{0,3}0(?!\.).*[1-9]/

const TETO_LISTA_DE_COLUNAS = 4_000
const SEM_LIMITES =
  'de e ate precisam ser dois dias (2026-12-01, ou 2026-12-01 18:00), duas horas ou dois números'

/** Todas as que casam. */
export async function filtrarLinhas(visao: Visao, filtro: Filtro): Promise<Filtradas> {
  const { coluna, procurar, resumo, comoTelefone, doGestor } = filtro
  const falta = [coluna, resumo?.somar, resumo?.por].find(
    (nome) => nome && posicaoDaColuna(visao.colunas, nome) < 0,
  )
  if (falta) return recusar(colunaQueNaoExiste(falta, visao))
  // Pela chave: um acento solto também é vazio, e traria toda linha com essa célula em branco.
  const igual = chaveDeComparacao(filtro.igualA)
  if (coluna && !igual && !filtro.faixa) return recusar(`você informou a coluna "${coluna}" e não o valor`)

  if (igual && filtro.faixa) return recusar('igual_a não serve junto com de e ate')

  let { linhas } = visao
  const semLer: Linha[] = []
  const posicao = posicaoDaColuna(visao.colunas, coluna)
  const semAno: string[] = []
  const faixa = filtro.faixa && (await noAnoMaisPerto(filtro.faixa, linhas, posicao, semAno))
  const lerMes = (mes: string, onde: number) =>
    doGestor && ehUmMes(mes) ? noAnoMaisPerto({ de: mes, ate: mes }, visao.linhas, onde, semAno) : undefined
  // Quem pergunta por um dia ou uma semana quer saber quem vem; uma soma, ou um período maior, é do ano guardado.
  const doAnoGuardado = resumo?.somar || ehUmMes(igual) || (faixa && !cabeEm(7, faixa))
  const ler = (celula: Celula = '') =>
    doAnoGuardado && typeof celula === 'string' ? semOAviso(celula) : celula
  if (coluna) {
    const celulas = linhas.map((linha) => ler(linha[posicao]))
    const mes = await lerMes(filtro.igualA, posicao)
    const casa = faixa ? dentroDaFaixa(faixa, celulas) : comparador(filtro.igualA, igualA, filtro, mes)
    if (!casa) return recusar(SEM_LIMITES)
    linhas = await aosPoucos(linhas, (linha) => {
      const celula = linha[posicao] ?? ''
      // O mesmo dia, em outro ano que a planilha não mostra, não se sabe se é o pedido.
      const noAnoGuardado = casa(ler(celula))
      const casou = !noAnoGuardado && ler(celula) !== celula && casa(celula) ? undefined : noAnoGuardado
      if (casou === undefined) semLer.push(linha)
      return casou ? [linha] : []
    })
    if (linhas.length === 0 && igual && !comoTelefone) linhas = await comOsZeros(visao.linhas, posicao, igual)
    const noDia = faixa && !resumo && emQualquerAno(faixa)
    if (noDia && !linhas.some((linha) => dataDa(linha[posicao] ?? '')?.ano)) {
      const deAgora = linhas.length
      linhas = visao.linhas.filter((linha) => noDia(linha[posicao] ?? ''))
      if (linhas.length > deAgora)
        semAno.push('Só o dia e o mês são os pedidos: há linhas de outros anos. Diga isso')
    }
  }
  const somada = [resumo?.somar, resumo?.por].find(Boolean)
  const daConta = somada ? tabelaDa(visao, posicaoDaColuna(visao.colunas, somada)) : undefined
  const achadas = { ok: true, semLer, semAno } as const
  if (!chaveDeComparacao(procurar))
    return { ...achadas, linhas, ondeCasa: () => posicao, tabela: daConta ?? tabelaDa(visao, posicao) }

  // O nome de quem vendeu também pode estar nas metas, ao lado da venda de outro.
  const [de, ate] = daConta ?? [0, visao.colunas.length]
  const daTabela = [...visao.colunas.keys()].slice(de, ate)
  const casa = comparador(procurar, contem, filtro, await lerMes(procurar, -1))
  const ondeCasa = (linha: Linha) => daTabela.find((umaColuna) => casa(ler(linha[umaColuna]))) ?? -1
  let primeira = ate
  linhas = await aosPoucos(linhas, (linha) => {
    const onde = ondeCasa(linha)
    if (onde >= 0) primeira = Math.min(primeira, onde)
    return onde >= 0 ? [linha] : []
  })
  return { ...achadas, linhas, ondeCasa, tabela: daConta ?? tabelaDa(visao, primeira) }
}

/** Fora as `achadas`, em quantas linhas o telefone pedido está sem o DDD: pode ser o de alguém de outra cidade. */
export async function contarSemDDD(linhas: Linha[], achadas: Linha[], filtro: Filtro): Promise<number> {
  const valor = filtro.procurar || filtro.igualA
  const numero = SO_UM_TELEFONE.test(valor) && numeroDoPiloto(valor)
  if (!numero) return 0
  const { semDDD } = procurarTelefone(numero)
  const vieram = new Set(achadas)
  return (await aosPoucos(linhas, (linha) => (!vieram.has(linha) && linha.some(semDDD) ? [linha] : [])))
    .length
}

function comparador(valor: string, comparar: typeof igualA, filtro: Filtro, mes?: Faixa) {
  const { comoTelefone, doGestor } = filtro
  // Sem o "+", os mesmos dígitos são o telefone de um cliente daqui.
  const deOutroPais = !doGestor && SO_UM_TELEFONE.test(valor) && numeroDoPiloto(valor).startsWith('+')
  if (deOutroPais || (comoTelefone && valor === filtro.igualA)) return procurarTelefone(valor).ehDele
  if (doGestor && valor.trim() === EM_BRANCO) return (celula: Celula) => !String(celula).trim()
  const casa = comparar(valor)
  const doMes = mes && dentroDaFaixa(mes, [])
  return doMes ? (celula: Celula) => doMes(celula) === true || casa(celula) : casa
}

/** Quem é o "000123" diz "123": se um código só é esse, é o dele. */
async function comOsZeros(linhas: Linha[], coluna: number, valor: string): Promise<Linha[]> {
  const dito = new Numero(valor)
  const achadas = await aosPoucos(linhas, (linha) =>
    COM_ZEROS.test(textoDa(linha, coluna)) && dizemOMesmo(dito, linha[coluna] ?? '') ? [linha] : [],
  )
  return new Set(achadas.map((linha) => textoDa(linha, coluna))).size === 1 ? achadas : []
}

/** O arquivo escolhe quantas são, e um nome não tem tamanho. */
export const citarColunas = (colunas: string[]): string => umaLinha(colunas.join(', '), TETO_LISTA_DE_COLUNAS)

const colunaQueNaoExiste = (coluna: string, { colunas }: Visao): string =>
  `a coluna "${coluna}" não existe nesta planilha (as que você pode usar são: ${citarColunas(colunas)})`
