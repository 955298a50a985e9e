import { ehCampo, limpar, vemAntes } from './elementos'
import { lembrar } from './memoria'
import { soPalavras } from './palavras'
import { type Trecho, trechosDe } from './trechos'

/** O que se lê de uma vez: o texto de um elemento só, em uma linha. Um número nunca se parte em dois. */
export type Pedaco = {
  texto: string
  /** O menor que o tem inteiro. */
  elemento: Element
  nos: Node[]
}

const NUMERO = /(?:[-−–+(]\s?)?(?:(?:R\$|US\$|€|\$)\s?)?(?:[-−–]\s?)?\d[\d.,]*(?:\s?%)?/g

/** Os que estão à vista, na ordem da página. */
export const pedacosDe = (raiz: Element): Pedaco[] =>
  lembrar('pedaços', raiz, () => {
    const emVolta = raiz === document.body ? null : raiz.parentElement
    if (!emVolta) return trechosDe(document.body).flatMap(partir)
    return pedacosDe(emVolta).filter(({ nos: [no] }) => no && raiz.contains(no))
  })

export const textoAVista = (elemento: Element): string =>
  pedacosDe(elemento)
    .map(({ texto }) => texto)
    .join(' ')

/** O que está escrito junto dele: o que vem antes na menor caixa que diz algo mais ou, sem nada antes, o que vem depois. */
export function rotuloDoLado({ elemento, nos }: Pick<Pedaco, 'elemento' | 'nos'>, soDepois = false): string {
  const [primeiro] = nos
  for (let nivel: Element | null = elemento; nivel && primeiro; nivel = nivel.parentElement) {
    const rotulos = pedacosDe(nivel).filter(
      (outro) => !outro.nos.some((no) => nos.includes(no)) && daNome(outro),
    )
    const seguinte = rotulos.findIndex(({ nos: [no] }) => no && vemAntes(primeiro, no))
    const antes = soDepois ? undefined : rotulos[(seguinte < 0 ? rotulos.length : seguinte) - 1]
    const achado = antes ?? rotulos[seguinte]
    if (achado) return achado.texto
  }
  return ''
}

/** Nem um preço, nem um botão ao que está ao lado dele. */
const daNome = ({ texto, elemento }: Pedaco): boolean =>
  soPalavras(texto) !== '' && !ehCampo(elemento) && !elemento.closest('button, [role="button"]')

function partir({ texto, nos }: Trecho): Pedaco[] {
  const numeros = [...texto.matchAll(NUMERO)].map(({ 0: numero, index }) => ({
    index,
    fim: index + numero.length,
  }))
  // "18,90" e "3x" em dois elementos colados são dois números.
  const parteUmNumero = (lugar: number) =>
    numeros.some(({ index, fim }) => index < lugar && lugar < fim) && !/^\d\d/.test(texto.slice(lugar - 1))
  const grupos: { inicio: number; nos: Node[] }[] = []
  for (const { no, inicio } of nos) {
    const grupo = grupos.at(-1)
    const juntos = parteUmNumero(inicio) || donoDe(grupo?.nos.at(-1)) === donoDe(no)
    if (grupo && juntos) grupo.nos.push(no)
    else grupos.push({ inicio, nos: [no] })
  }
  return grupos.flatMap((grupo, i) => {
    const deste = limpar(texto.slice(grupo.inicio, grupos[i + 1]?.inicio))
    const elemento = emComum(grupo.nos)
    return deste && elemento ? [{ texto: deste, elemento, nos: grupo.nos }] : []
  })
}

/** O que a folha de estilo escreve é do próprio elemento. */
const donoDe = (no: Node | undefined): Element | null | undefined =>
  no instanceof Element ? no : no?.parentElement

function emComum(nos: Node[]): Element | null | undefined {
  let elemento = donoDe(nos[0])
  while (elemento && !nos.every((no) => elemento?.contains(no))) elemento = elemento.parentElement
  return elemento
}
