import { limpar } from './elementos'
import { lembrar } from './memoria'
import { ehSoNumero } from './palavras'
import { pedacosDe, textoAVista } from './pedacos'

export const TABELAS = 'table, [role="table"], [role="grid"], [role="treegrid"]'
export const LINHAS_DE_TABELA = 'tr, [role="row"]'
export const CELULAS = 'td, th, [role="cell"], [role="gridcell"], [role="rowheader"], [role="columnheader"]'
const TITULO_DE_COLUNA = 'th, [role="columnheader"]'

type Tabela = { linhas: LinhaDeTabela[]; titulos: string[] }
export type LinhaDeTabela = {
  elemento: Element
  /** O que está escrito no alto de cada coluna, em uma linha ou em duas. */
  titulos: string[]
  /** Uma por coluna: a mesclada está em todos os lugares que ocupa. */
  celulas: Element[]
  /** O título que ocupa a linha toda, acima desta, como o nome de uma categoria. */
  grupo: string
}

export const tabelaEm = (elemento: Element): Tabela =>
  lembrar('tabela', elemento, () => {
    const linhas = [...elemento.querySelectorAll(LINHAS_DE_TABELA)].filter(
      (linha) => linha.closest(TABELAS) === elemento && textoAVista(linha) !== '',
    )
    const grade = emGrade(linhas)
    const marcadas = grade.findIndex((celulas, i) => !ehTitulo(celulas, linhas[i]))
    const doAlto = marcadas || Number(soTemPalavras(grade))
    const cabecalho = grade.slice(0, Math.max(doAlto, 0)).filter((celulas) => new Set(celulas).size > 1)
    const titulos = (cabecalho.at(-1) ?? []).map((_celula, coluna) =>
      limpar(
        [...new Set(cabecalho.map((celulas) => celulas[coluna]))]
          .map((celula) => celula && textoAVista(celula))
          .join(' '),
      ),
    )
    let grupo = ''
    return {
      titulos,
      linhas: linhas.flatMap((linha, i) => {
        const celulas = grade[i] ?? []
        const ocupaTudo = celulas.length > 1 && new Set(celulas).size === 1
        if (ocupaTudo) grupo = textoAVista(linha)
        return i < doAlto || ocupaTudo ? [] : [{ elemento: linha, titulos, celulas, grupo }]
      }),
    }
  })

/** Uma lista de caixas também é uma tabela, se logo acima dela há outra com as mesmas partes e sem números. */
export function comoTabela(linha: Element, [primeira]: Element[]): LinhaDeTabela | undefined {
  const celulas = partesDe(linha)
  const acima = [primeira, primeira?.parentElement].map((caixa) => caixa?.previousElementSibling)
  for (const titulos of acima.flatMap((caixa) => (caixa ? [partesDe(caixa)] : [])))
    if (
      celulas.length > 1 &&
      etiquetas(titulos) === etiquetas(celulas) &&
      comTexto(titulos) > 1 &&
      !temNumero(titulos)
    )
      return { elemento: linha, titulos: titulos.map(textoAVista), celulas, grupo: '' }
  return undefined
}

/**
 * Em uma grade em que todas as células são irmãs, uma linha começa onde a célula volta para a esquerda. Com duas colunas,
 * o nome ao lado já diz qual é o valor. Entre cartões, o primeiro de cada linha também tem um preço.
 */
export const gradeSemLinhas = (caixa: Element): LinhaDeTabela[] =>
  lembrar('grade sem linhas', caixa, () => {
    const grade: Element[][] = []
    let fim = Number.POSITIVE_INFINITY
    for (const celula of caixa.children) {
      if (celula.getClientRects().length === 0) continue
      const { left, right } = celula.getBoundingClientRect()
      if (left < fim - 1) grade.push([])
      grade.at(-1)?.push(celula)
      fim = right
    }
    const [alto = []] = grade
    const temTitulos = soTemPalavras(grade) && alto.every((celula) => pedacosDe(celula).length < 2)
    const temNomes = grade.every((celulas) => celulas.every((celula, i) => temNumero([celula]) === i > 0))
    const mesmasColunas = grade.every(({ length }) => length === alto.length)
    if (alto.length < 3 || grade.length < 2 || !mesmasColunas || !(temTitulos || temNomes)) return []
    const titulos = temTitulos ? alto.map(textoAVista) : []
    return grade
      .slice(Number(temTitulos))
      .map((celulas) => ({ elemento: celulas[0] as Element, titulos, celulas, grupo: '' }))
  })

const partesDe = (caixa: Element): Element[] => {
  const [unica, outra] = caixa.children
  return unica && !outra ? partesDe(unica) : [...caixa.children]
}

const comTexto = (partes: Element[]): number => partes.filter((parte) => textoAVista(parte) !== '').length

const etiquetas = (partes: Element[]): string => partes.map(({ localName }) => localName).join()

export const temNumero = (celulas: Element[]): boolean =>
  celulas.some((celula) => pedacosDe(celula).some(({ texto }) => ehSoNumero(texto)))

function emGrade(linhas: Element[]): Element[][] {
  const grade: Element[][] = linhas.map(() => [])
  for (const [i, linha] of linhas.entries()) {
    let coluna = 0
    for (const celula of linha.children) {
      while (grade[i]?.[coluna]) coluna++
      const { rowSpan = 1, colSpan = 1 } = celula as Partial<HTMLTableCellElement>
      for (const abaixo of grade.slice(i, i + (rowSpan || linhas.length)))
        for (let lado = 0; lado < colSpan; lado++) abaixo[coluna + lado] = celula
    }
  }
  return grade
}

const ehTitulo = (celulas: Element[], linha: Element | undefined): boolean =>
  Boolean(linha?.closest('thead')) || celulas.every((celula) => celula.matches(TITULO_DE_COLUNA))

/** Sem nada que a marque, a primeira linha é de títulos se só ela não tem número nenhum. */
function soTemPalavras([primeira = [], ...outras]: Element[][]): boolean {
  return new Set(primeira).size > 1 && !temNumero(primeira) && outras.length > 1 && outras.every(temNumero)
}
