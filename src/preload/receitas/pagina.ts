import { limpar, paiDe } from './elementos'
import { lembrar } from './memoria'
import { lerPagina, type Trecho } from './trechos'

/** O que se lê de uma vez: o texto de um elemento só, em uma linha. Um número nunca se parte em dois. */
export type Pedaco = {
  texto: string
  /** O menor que o tem inteiro. */
  elemento: Element
  nos: Node[]
  /** O trecho de que ele veio. */
  trecho: Trecho
  /** Quantos há antes dele. */
  lugar: number
}

const NUMERO = /(?:[-−–+(]\s?)?(?:(?:R\$|US\$|€|\$)\s?)?(?:[-−–]\s?)?\d[\d.,]*(?:\s?%)?/g
/** "1,2 mil" e "350,00 D" são um valor só; "300 Pix" não. */
const UNIDADE = /^(?:\p{Ll}{1,4}|\p{Lu})\.?$/u

export type Faixa = readonly [de: number, ate: number]
export const estaEm = (lugar: number, [de, ate]: Faixa): boolean => lugar >= de && lugar < ate

/** Um valor, um botão ou um campo, e os pedaços da página que há nele. */
export type Coisa = { elemento: Element; texto: string; faixa: Faixa }

export type Uso = 'ler' | 'clicar' | 'digitar'

/** Vale até o fim do passo. */
export const pagina = () =>
  lembrar('página', document.body, () => {
    const { trechos, clicaveis, lugares } = lerPagina()
    const pedacos: Pedaco[] = []
    const doLugar: number[] = []
    for (const trecho of trechos)
      for (const { pedaco, onde } of partir(trecho)) {
        for (const lugar of onde) doLugar[lugar] = pedacos.length
        pedacos.push({ ...pedaco, lugar: pedacos.length })
      }
    // Os pedaços que há em um elemento: do primeiro até antes do segundo.
    const faixaDe = (elemento: Element): Faixa => {
      const [de, ate] = lugares.get(elemento) ?? [0, 0]
      const dentro = doLugar.slice(de, ate).filter((i) => i !== undefined)
      return [dentro[0] ?? 0, (dentro.at(-1) ?? -1) + 1]
    }
    return {
      pedacos,
      clicaveis,
      elementos: [...lugares.keys()],
      faixaDe: (elemento: Element) => lembrar('faixa', elemento, () => faixaDe(elemento)),
    }
  })

/** Os que estão à vista, também dentro de componentes. */
export const todos = (seletor: string): Element[] =>
  lembrar(seletor, document.body, () => pagina().elementos.filter((elemento) => elemento.matches(seletor)))

export const retanguloDe = (elemento: Element): DOMRect =>
  lembrar('retângulo', elemento, () => elemento.getBoundingClientRect())

export function naMesmaLinha(um: Element, outro: Element): boolean {
  const [a, b] = [retanguloDe(um), retanguloDe(outro)]
  return Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > Math.min(a.height, b.height) / 2
}

export const pedacosDe = (elemento: Element): Pedaco[] =>
  pagina().pedacos.slice(...pagina().faixaDe(elemento))

export const textoAVista = (elemento: Element): string =>
  pedacosDe(elemento)
    .map(({ texto }) => texto)
    .filter(Boolean)
    .join(' ')

function partir(trecho: Trecho): { pedaco: Omit<Pedaco, 'lugar'>; onde: number[] }[] {
  const { texto, nos } = trecho
  const numeros = [...texto.matchAll(NUMERO)].map(({ 0: numero, index }) => ({
    index,
    fim: index + numero.length,
  }))
  // "18,90" e "3x" em dois elementos colados são dois números.
  const parteUmNumero = (lugar: number) =>
    numeros.some(({ index, fim }) => index < lugar && lugar < fim) && !/^\d\d/.test(texto.slice(lugar - 1))
  const ehUnidade = (i: number) =>
    UNIDADE.test(texto.slice(nos[i]?.inicio, nos[i + 1]?.inicio).trim()) &&
    numeros.some(({ fim }) => texto.slice(fim, nos[i]?.inicio).trim() === '' && fim <= (nos[i]?.inicio ?? 0))
  const grupos: Trecho['nos'][] = []
  for (const [i, no] of nos.entries()) {
    const grupo = grupos.at(-1)
    const juntos = donoDe(grupo?.at(-1)?.no) === donoDe(no.no) || parteUmNumero(no.inicio) || ehUnidade(i)
    if (grupo && juntos) grupo.push(no)
    else grupos.push([no])
  }
  return grupos.map((grupo, i) => ({
    pedaco: {
      texto: limpar(texto.slice(grupo[0]?.inicio, grupos[i + 1]?.[0]?.inicio)),
      elemento: emComum(grupo.map(({ no }) => no)),
      nos: grupo.map(({ no }) => no),
      trecho,
    },
    onde: grupo.map(({ lugar }) => lugar),
  }))
}

/** O que a folha de estilo escreve é do próprio elemento. */
const donoDe = (no: Node | undefined): Element | null | undefined =>
  no instanceof Element ? no : no && paiDe(no)

function emComum(nos: Node[]): Element {
  let elemento = donoDe(nos[0])
  while (elemento && !nos.every((no) => elemento?.contains(no))) elemento = elemento.parentElement
  return elemento ?? document.body
}
