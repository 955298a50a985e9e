import { semValores, temLetras } from './a-vista'
import { limpar } from './elementos'

const ALTURA_DE_UMA_MESCLADA = 50

/** O que está escrito no alto da coluna; vazio, se não há um cabeçalho. */
export function colunaDe(elemento: Element, partes: Element[]): string {
  const celulas = celulasDe(partes)
  const cabecalho = cabecalhoDe(partes)
  if (cabecalho.length < 2 || larguraDe(cabecalho) !== larguraDe(celulas)) return ''
  const aqui = celulas.findIndex((celula) => celula.contains(elemento))
  const antes = larguraDe(celulas.slice(0, Math.max(aqui, 0)))
  const doAlto = cabecalho.find((_celula, i) => larguraDe(cabecalho.slice(0, i + 1)) > antes)
  return semValores(doAlto?.textContent ?? '')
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
export function mescladasSobre(linha: Element): Element[] {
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

function cabecalhoDe(partes: Element[]): Element[] {
  const [linha] = partes
  const pai = linha?.parentElement
  if (!pai || linha.matches('li, dt, dd, article')) return []
  const tabela = linha.matches('tr') ? linha.closest('table') : null
  if (tabela) {
    const doAlto = [...(tabela.tHead?.rows ?? [])].at(-1)
    if (doAlto) return celulasDe([doAlto])
    // Antes dela pode haver um título, em uma célula só.
    const primeira = tabela.querySelector('tr:has(> :nth-child(2))')
    const celulas = primeira && primeira !== linha ? [...primeira.children] : []
    return celulas.every(soTemTitulo) ? celulas : []
  }
  const [primeira] = pai.children
  if (!primeira || partes.includes(primeira)) return []
  const celulas = partes.length > 1 ? naMesmaAltura(primeira) : [...primeira.children]
  return celulas.every((celula) => !/\d/.test(celula.textContent ?? '')) ? celulas : []
}

/** "30 dias" é o título de uma coluna de preços; "30,00", um deles. */
function soTemTitulo(celula: Element): boolean {
  const texto = limpar(celula.textContent)
  return !/\d/.test(texto) || (temLetras(texto) && semValores(texto) === texto)
}
