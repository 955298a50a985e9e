import { emVolta } from './elementos'
import { lembrar } from './memoria'
import { naMesmaLinha, type Pedaco, pagina, pedacosDe, retanguloDe } from './pagina'
import { especieDe } from './palavras'

const MARCADO = 'th, th *, [role="columnheader"], [role="columnheader"] *'

/** O que está escrito no alto da coluna dela, em uma linha ou em duas. */
export const colunaDe = ({ elemento }: { elemento: Element }): string =>
  lembrar('coluna', elemento, () => lerColuna(elemento))

function lerColuna(elemento: Element): string {
  for (const caixa of emVolta(elemento)) {
    const titulos = altoDe(caixa)
    if (titulos.length === 0 || titulos.some((titulo) => elemento.contains(titulo.elemento))) continue
    if (pagina().faixaDe(elemento)[0] <= (titulos.at(-1)?.lugar ?? 0)) continue
    const acima = titulos.filter((titulo) => emCima(titulo.elemento, elemento))
    // O que está sob a tabela inteira, ou fora dela, não é de coluna nenhuma.
    const deNenhuma = acima.some(
      (titulo, i) =>
        (i > 0 && estaoNaMesmaLinha(acima[i - 1], titulo)) ||
        titulo.elemento.closest('table')?.contains(elemento) === false,
    )
    return deNenhuma ? '' : acima.map(({ texto }) => texto).join(' ')
  }
  return ''
}

/** As linhas que a página marca como títulos ou, sem nenhuma, as só de palavras, se logo abaixo há vários valores em uma linha. */
const altoDe = (caixa: Element): Pedaco[] =>
  lembrar('alto', caixa, () => {
    const linhas: Pedaco[][] = []
    for (const pedaco of pedacosDe(caixa)) {
      const ultima = linhas.at(-1)
      // Ao lado de um título de dois andares há duas linhas.
      if (ultima?.every((outro) => estaoNaMesmaLinha(outro, pedaco))) ultima.push(pedaco)
      else if (linhas.at(-2)?.some(temValor)) break
      else linhas.push([pedaco])
    }
    const ehMarcada = (linha: Pedaco[]) =>
      linha.length > 1 && linha.every(({ elemento }) => elemento.matches(MARCADO))
    const marcadas = linhas.findIndex((linha) => !ehMarcada(linha))
    if (marcadas > 0) return linhas.slice(0, marcadas).flat()
    const primeira = linhas.findIndex((linha) => linha.some(temValor))
    const titulos = linhas[primeira - 1] ?? []
    const deBaixo = linhas[primeira] ?? []
    const valem =
      titulos.length > 1 &&
      !titulos.some(({ elemento }) => elemento.matches(MARCADO)) &&
      deBaixo.filter(temValor).length > 1 &&
      titulos.every((titulo) => deBaixo.some(({ elemento }) => emCima(titulo.elemento, elemento)))
    return valem ? titulos : []
  })

/** Um dia pode dar nome a uma coluna; uma hora já é um valor. */
const temValor = ({ texto }: Pedaco): boolean =>
  ['dinheiro', 'número'].includes(especieDe(texto)) || /\d:\d/.test(texto)

const estaoNaMesmaLinha = (um: Pedaco | undefined, outro: Pedaco): boolean =>
  um !== undefined && naMesmaLinha(um.elemento, outro.elemento)

function emCima(titulo: Element, elemento: Element): boolean {
  const [a, b] = [retanguloDe(titulo), retanguloDe(elemento)]
  return Math.min(a.right, b.right) - Math.max(a.left, b.left) > Math.min(a.width, b.width) / 2
}
