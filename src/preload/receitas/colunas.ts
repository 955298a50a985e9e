import { limpar } from './elementos'
import { lembrar } from './memoria'
import { semValores, temLetras } from './nomes'

const ALTURA_DE_UMA_MESCLADA = 50

/** O que está escrito no alto da coluna, em uma linha ou em duas; vazio, se não há um cabeçalho. */
export function colunaDe(elemento: Element, partes: Element[]): string {
  const celulas = celulasDe(partes)
  const aqui = celulas.findIndex((celula) => celula.contains(elemento))
  const antes = larguraDe(celulas.slice(0, Math.max(aqui, 0)))
  const doAlto = cabecalhosDe(partes)
    .filter((cabecalho) => cabecalho.length > 1 && larguraDe(cabecalho) === larguraDe(celulas))
    .map((cabecalho) => cabecalho.find((_celula, i) => larguraDe(cabecalho.slice(0, i + 1)) > antes))
  return [...new Set(doAlto)]
    .map((celula) => semValores(celula?.textContent ?? ''))
    .filter(Boolean)
    .join(' ')
}

export function naMesmaAltura(celula: Element): Element[] {
  const { top, bottom } = celula.getBoundingClientRect()
  return [...(celula.parentElement?.children ?? [])].filter((vizinha) => {
    const caixa = vizinha.getBoundingClientRect()
    const meio = (caixa.top + caixa.bottom) / 2
    return meio > top && meio < bottom
  })
}

/** As células mescladas que começam em uma linha de cima e chegam a esta. */
export const mescladasSobre = (linha: Element): Element[] =>
  lembrar('mescladas', linha, () => lerMescladas(linha))

function lerMescladas(linha: Element): Element[] {
  const mescladas: Element[] = []
  let acima = linha.previousElementSibling
  for (let distancia = 1; acima && distancia <= ALTURA_DE_UMA_MESCLADA; distancia++) {
    for (const celula of acima.children)
      if (celula instanceof HTMLTableCellElement && celula.rowSpan > distancia) mescladas.push(celula)
    acima = acima.previousElementSibling
  }
  return mescladas
}

function celulasDe(partes: Element[]): Element[] {
  const [linha] = partes
  if (!linha?.matches('tr')) return partes.length > 1 ? partes : [...(linha?.children ?? [])]
  const mescladas = mescladasSobre(linha)
  if (mescladas.length === 0) return [...linha.children]
  const lado = (celula: Element) => celula.getBoundingClientRect().left
  return [...linha.children, ...mescladas].sort((uma, outra) => lado(uma) - lado(outra))
}

const larguraDe = (celulas: Element[]): number =>
  celulas.reduce((soma, celula) => soma + (celula instanceof HTMLTableCellElement ? celula.colSpan : 1), 0)

function cabecalhosDe(partes: Element[]): Element[][] {
  const [linha] = partes
  const pai = linha?.parentElement
  if (!pai || linha.matches('li, dt, dd, article')) return []
  const tabela = linha.matches('tr') ? linha.closest('table') : null
  if (tabela)
    return lembrar('cabeçalho', tabela, () => cabecalhosDaTabela(tabela))
      .filter((alto) => alto !== linha)
      .map((alto) => celulasDe([alto]))
  const [primeira] = pai.children
  if (!primeira || partes.includes(primeira)) return []
  const celulas = partes.length > 1 ? naMesmaAltura(primeira) : [...primeira.children]
  return celulas.every((celula) => !/\d/.test(celula.textContent ?? '')) ? [celulas] : []
}

function cabecalhosDaTabela(tabela: HTMLTableElement): Element[] {
  const doTopo = [...(tabela.tHead?.rows ?? [])]
  if (doTopo.length > 0) return doTopo
  // Antes dela pode haver um título, em uma célula só.
  const [primeira, segunda] = [...tabela.rows].filter(({ cells }) => cells.length > 1)
  const soTitulos = (linha: HTMLTableRowElement | undefined): linha is HTMLTableRowElement =>
    linha !== undefined && [...linha.cells].every(soTemTitulo)
  if (!soTitulos(primeira)) return []
  const emDuas = [...primeira.cells].some(({ colSpan }) => colSpan > 1) && soTitulos(segunda)
  return emDuas ? [primeira, segunda] : [primeira]
}

/** "30 dias" é o título de uma coluna de preços; "30,00", um deles. */
function soTemTitulo(celula: Element): boolean {
  const texto = limpar(celula.textContent)
  return !/\d/.test(texto) || (temLetras(texto) && semValores(texto) === texto)
}
