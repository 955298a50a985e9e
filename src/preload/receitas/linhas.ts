import { colunaDe } from './colunas'
import { emVolta, filhosDe, paiDe } from './elementos'
import { lembrar } from './memoria'
import { type Coisa, estaEm, pagina, pedacosDe, type Uso } from './pagina'
import { ehContador } from './palavras'

/** O bloco que se repete em volta de uma coisa, e os outros iguais a ele. */
export type Linha = { elemento: Element; irmas: Element[] }

const LINHAS = 'li, tr, article, [role="row"], [role="listitem"]'

/** As caixas em que um elemento está, dentro de outra. */
export const caminhoEm = (caixa: Element, elemento: Element): string =>
  emVolta(elemento, caixa)
    .slice(0, -1)
    .map(({ localName }) => localName)
    .join('/')

/** Onde há um texto em uma caixa. */
export const lugaresDe = (caixa: Element): Set<string> =>
  lembrar('lugares', caixa, () => new Set(pedacosDe(caixa).map(({ elemento }) => caminhoEm(caixa, elemento))))

export const dentroDe = (caixa: Element, coisas: Coisa[]): Coisa[] =>
  coisas.filter(({ faixa }) => estaEm(faixa[0], pagina().faixaDe(caixa)))

/** As irmãs também têm uma das coisas ou, se só ela tem, são do mesmo feitio. */
export function linhaEm(ela: Coisa, iguais: Coisa[], uso: Uso): Linha | undefined {
  // Os horários de uma agenda são botões, e cada um é uma linha.
  const saoLinhas = uso === 'clicar' && iguais.some((outra) => outra.texto !== ela.texto)
  for (const elemento of emVolta(ela.elemento)) {
    if (pedacosDe(elemento).length === 1 && !saoLinhas) continue
    const irmas = irmasDe(elemento).filter((irma) =>
      iguais.length > 1
        ? dentroDe(irma, iguais).length > 0
        : irma === elemento || saoDoMesmoFeitio(irma, elemento),
    )
    if (irmas.length > 1 || (elemento.matches(LINHAS) && temColunas(elemento))) return { elemento, irmas }
  }
  return undefined
}

/** Uma linha de títulos e uma de valores não são da mesma lista. */
const saoDoMesmoFeitio = (uma: Element, outra: Element): boolean =>
  uma.className === outra.className &&
  (uma.className !== '' || uma.matches(LINHAS)) &&
  pedacosDe(uma).length > 1 &&
  temColunas(uma) === temColunas(outra)

const temColunas = (linha: Element): boolean => new Set(pedacosDe(linha).map(colunaDe)).size > 1

/** Sem nenhuma coisa para comparar: outra caixa igual também tem um texto no lugar deste. */
export function ehLinha(caixa: Element, elemento: Element): boolean {
  const outras = irmasDe(caixa).filter((irma) => irma !== caixa && pedacosDe(irma).length > 1)
  const caminho = caminhoEm(caixa, elemento)
  const repete = pedacosDe(caixa).length > 1 && outras.some((irma) => lugaresDe(irma).has(caminho))
  return repete || caixa.matches(LINHAS)
}

/** O que está escrito em uma linha não dá nome ao que está fora dela. */
export const estaEmOutraLinha = (elemento: Element, ela: Element): boolean =>
  emVolta(elemento).some((nivel) => !emVolta(ela).includes(nivel) && ehLinha(nivel, elemento))

/** O lugar de um texto na linha dele. */
export function caminhoNaLinha(elemento: Element): string {
  const temMais = (nivel: Element) => pedacosDe(nivel).filter(({ texto }) => !ehContador(texto)).length > 1
  const linha = emVolta(elemento).find((nivel) => temMais(nivel) && ehLinha(nivel, elemento))
  return linha ? caminhoEm(linha, elemento) : `${elemento.localName}, fora de uma linha`
}

export const irmasDe = (elemento: Element): Element[] =>
  [...filhosDe(paiDe(elemento) ?? elemento)].filter(
    (irma): irma is Element => irma instanceof Element && irma.localName === elemento.localName,
  )
