import { limpar } from './elementos'
import { lembrar } from './memoria'
import { ehSoNumero } from './palavras'
import { textoAVista } from './pedacos'

export const TABELAS = 'table, [role="table"], [role="grid"], [role="treegrid"]'
export const LINHAS_DE_TABELA = 'tr, [role="row"]'
export const CELULAS = 'td, th, [role="cell"], [role="gridcell"], [role="rowheader"], [role="columnheader"]'
const TITULO_DE_COLUNA = 'th, [role="columnheader"]'

type Tabela = {
  linhas: LinhaDeTabela[]
  /** O que está escrito no alto de cada coluna, em uma linha ou em duas. */
  titulos: string[]
}
export type LinhaDeTabela = {
  elemento: Element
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
    let grupo = ''
    return {
      titulos: (cabecalho.at(-1) ?? []).map((_celula, coluna) =>
        limpar(
          [...new Set(cabecalho.map((celulas) => celulas[coluna]))]
            .map((celula) => celula && textoAVista(celula))
            .join(' '),
        ),
      ),
      linhas: linhas.flatMap((linha, i) => {
        const celulas = grade[i] ?? []
        const ocupaTudo = celulas.length > 1 && new Set(celulas).size === 1
        if (ocupaTudo) grupo = textoAVista(linha)
        return i < doAlto || ocupaTudo ? [] : [{ elemento: linha, celulas, grupo }]
      }),
    }
  })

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
  const temNumero = (celulas: Element[]) => celulas.some((celula) => ehSoNumero(textoAVista(celula)))
  return new Set(primeira).size > 1 && !temNumero(primeira) && outras.length > 1 && outras.every(temNumero)
}
