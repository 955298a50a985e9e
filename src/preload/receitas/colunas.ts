import { ehCampo, emVolta, perto, TITULOS } from './elementos'
import { lembrar } from './memoria'
import { type Coisa, naMesmaLinha, type Pedaco, pedacosDe, retanguloDe } from './pagina'
import { especieDe } from './palavras'

const MARCADO = 'th, th *, [role="columnheader"], [role="columnheader"] *'

/** O que está escrito no alto da coluna dela, em uma linha ou em duas. */
export function colunaDe({ elemento, faixa }: Coisa): string {
  for (const caixa of emVolta(elemento)) {
    const titulos = altoDe(caixa)
    if (titulos.length === 0 || titulos.some((titulo) => elemento.contains(titulo.elemento))) continue
    if (faixa[0] <= (titulos.at(-1)?.lugar ?? 0)) continue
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

/** As linhas só de palavras acima do primeiro valor, se cada palavra está em cima de uma coisa da linha seguinte. */
export const altoDe = (caixa: Element): Pedaco[] =>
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
    const primeira = marcadas > 0 ? marcadas : linhas.findIndex((linha) => linha.some(temValor))
    const deCima = linhas.slice(0, Math.max(primeira, 0))
    const semTitulos = ({ length }: Pedaco[], i: number) => length < 2 || (deCima[i] ?? []).some(naoDaTitulo)
    const alto = deCima.slice(deCima.findLastIndex(semTitulos) + 1)
    // O nome de um grupo pode ocupar a linha seguinte inteira.
    const abaixo = linhas.slice(primeira).find(({ length }) => length >= (alto.at(-1)?.length ?? 0)) ?? []
    const emOrdem =
      // Acima de uma linha só, palavras são o nome dela.
      (marcadas > 0 || linhas.length > primeira + 1) &&
      abaixo.length >= (alto.at(-1)?.length ?? 0) &&
      alto.at(-1)?.every((titulo) => abaixo.some(({ elemento }) => emCima(titulo.elemento, elemento)))
    return emOrdem ? alto.flat() : []
  })

const naoDaTitulo = ({ texto, elemento }: Pedaco): boolean =>
  !texto || ehCampo(elemento) || perto(elemento, TITULOS) !== undefined

/** Um dia pode dar nome a uma coluna; uma hora já é um valor. */
const temValor = ({ texto }: Pedaco): boolean =>
  ['dinheiro', 'número'].includes(especieDe(texto)) || /\d:\d/.test(texto)

const estaoNaMesmaLinha = (um: Pedaco | undefined, outro: Pedaco): boolean =>
  um !== undefined && naMesmaLinha(um.elemento, outro.elemento)

function emCima(titulo: Element, elemento: Element): boolean {
  const [a, b] = [retanguloDe(titulo), retanguloDe(elemento)]
  return Math.min(a.right, b.right) - Math.max(a.left, b.left) > Math.min(a.width, b.width) / 2
}
