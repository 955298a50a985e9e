import { semValores } from './a-vista'

/** O que está escrito no alto da coluna; vazio, se não há um cabeçalho. */
export function colunaDe(elemento: Element, partes: Element[]): string {
  const celulas = partes.length > 1 ? partes : [...(partes[0]?.children ?? [])]
  const cabecalho = cabecalhoDe(partes)
  if (cabecalho.length < 2 || larguraDe(cabecalho) !== larguraDe(celulas)) return ''
  const antes = larguraDe(
    celulas.slice(
      0,
      celulas.findIndex((celula) => celula.contains(elemento)),
    ),
  )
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

const larguraDe = (celulas: Element[]): number =>
  celulas.reduce((soma, celula) => soma + (celula instanceof HTMLTableCellElement ? celula.colSpan : 1), 0)

function cabecalhoDe(partes: Element[]): Element[] {
  const [linha] = partes
  const pai = linha?.parentElement
  if (!pai || linha.matches('li, dt, dd, article')) return []
  const tabela = linha.matches('tr') ? linha.closest('table') : null
  const doAlto = [...(tabela?.tHead?.rows ?? [])].at(-1)
  if (doAlto) return [...doAlto.children]

  const [primeira] = tabela?.rows ?? pai.children
  if (!primeira) return []
  const celulas = partes.length > 1 ? naMesmaAltura(primeira) : [...primeira.children]
  const semNumeros = celulas.every((celula) => !/\d/.test(celula.textContent ?? ''))
  return semNumeros && !partes.includes(primeira) ? celulas : []
}
