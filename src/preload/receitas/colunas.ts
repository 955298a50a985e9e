import { emVolta, paiDe, perto, TITULOS } from './elementos'
import { lembrar } from './memoria'
import type { Coisa } from './nomes'
import { naMesmaLinha, type Pedaco, pedacosDe, retanguloDe, soComEle } from './pagina'
import { especieDe } from './palavras'

const MARCADO = 'th, th *, [role="columnheader"], [role="columnheader"] *'

/** O que está escrito no alto da coluna dela, em uma linha ou em duas. */
export function colunaDe({ elemento, faixa }: Coisa): string {
  for (const caixa of emVolta(elemento)) {
    const titulos = altoDe(caixa)
    if (titulos.length === 0 || titulos.some((titulo) => elemento.contains(titulo.elemento))) continue
    if (faixa[0] <= (titulos.at(-1)?.lugar ?? 0)) continue
    return titulos
      .filter((titulo) => emCima(titulo.elemento, elemento))
      .map(({ texto }) => texto)
      .join(' ')
  }
  return ''
}

/** As linhas só de palavras acima do primeiro valor, se cada palavra está em cima de uma coisa da linha seguinte. */
const altoDe = (caixa: Element): Pedaco[] =>
  lembrar('alto', caixa, () => {
    const linhas: Pedaco[][] = []
    for (const pedaco of pedacosDe(caixa)) {
      const ultima = linhas.at(-1)
      if (ultima?.[0] && naMesmaLinha(celulaDe(ultima[0]), celulaDe(pedaco))) ultima.push(pedaco)
      else if (linhas.at(-2)?.some(temValor)) break
      else linhas.push([pedaco])
    }
    const marcadas = linhas.filter((linha) => linha.every(({ elemento }) => elemento.matches(MARCADO)))
    const comValor = linhas.findIndex((linha) => linha.some(temValor))
    const primeira = marcadas.length > 0 ? linhas.indexOf(marcadas.at(-1) as Pedaco[]) + 1 : comValor
    const alto = linhas
      .slice(0, Math.max(primeira, 0))
      .filter(
        (linha) =>
          linha.length > 1 && linha.every(({ texto, elemento }) => texto && !perto(elemento, TITULOS)),
      )
    const abaixo = linhas[primeira] ?? []
    const emOrdem = alto
      .at(-1)
      ?.every(
        (titulo, i, titulos) =>
          estaoJuntos(titulo, titulos[i === 0 ? 1 : i - 1]) &&
          abaixo.some(({ elemento }) => emCima(titulo.elemento, elemento)),
      )
    return emOrdem ? alto.flat() : []
  })

/** Em um cartão, o que está em cima de um valor só é dele. */
function estaoJuntos(titulo: Pedaco, vizinho: Pedaco | undefined): boolean {
  const emVoltaDele = paiDe(soComEle(titulo.elemento))
  return emVoltaDele !== null && vizinho !== undefined && pedacosDe(emVoltaDele).includes(vizinho)
}

const temValor = ({ texto }: Pedaco): boolean => ['dinheiro', 'número'].includes(especieDe(texto))

const celulaDe = ({ elemento }: Pedaco): Element => soComEle(elemento)

function emCima(titulo: Element, elemento: Element): boolean {
  const [a, b] = [retanguloDe(soComEle(titulo)), retanguloDe(soComEle(elemento))]
  return Math.min(a.right, b.right) - Math.max(a.left, b.left) > Math.min(a.width, b.width) / 2
}
