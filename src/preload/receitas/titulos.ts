import { todos } from './elementos'
import { irmasDe, type Linha, textoDaLinha } from './linhas'
import { comOTexto } from './palavras'
import { type Pedaco, rotuloDoLado, textoAVista, vemAntes } from './pedacos'

const TITULOS = 'h1, h2, h3, h4, h5, h6, caption, legend, [role="heading"]'
const TETO_DO_LUGAR = 200

/** Os títulos sob os quais ele está, do mais perto para o mais longe. */
export function titulosAcimaDe(elemento: Element): string[] {
  const titulos: { texto: string; nivel: number }[] = []
  for (const titulo of todos(TITULOS).toReversed()) {
    const nivel = Number(/^h(\d)$/.exec(titulo.localName)?.[1] ?? titulo.ariaLevel ?? 7)
    const texto = textoAVista(titulo)
    const serve = texto && nivel < (titulos.at(-1)?.nivel ?? 8) && vemAntes(titulo, elemento)
    if (serve && !titulo.contains(elemento) && !ehDeOutroCartao(titulo, elemento))
      titulos.push({ texto, nivel })
  }
  return titulos.map(({ texto }) => texto)
}

export const estaSobOTitulo = (elemento: Element, titulo: string): boolean =>
  titulo !== '' && comOTexto(titulosAcimaDe(elemento), (acima) => acima, titulo).length > 0

/** Se o título gravado ainda está na página, o que está sob outro é de outra lista. */
export function soSobOTitulo<T>(itens: T[], elementoDe: (item: T) => Element, titulo = ''): T[] {
  const sobEle = itens.filter((item) => estaSobOTitulo(elementoDe(item), titulo))
  const aindaEsta = titulo !== '' && comOTexto(todos(TITULOS), textoAVista, titulo).length > 0
  return sobEle.length > 0 || aindaEsta ? sobEle : itens
}

/** Como o gestor o vê: o título de cima e o que há na linha dele ou, fora de uma, o rótulo. */
export function lugarDe(pedaco: Pedaco, linha: Linha | undefined): string {
  const [titulo = ''] = titulosAcimaDe(linha?.elemento ?? pedaco.elemento)
  const emVolta = linha ? textoDaLinha(linha) : rotuloDoLado(pedaco)
  const partes = emVolta.startsWith(titulo) ? [emVolta] : [titulo, emVolta]
  return partes.filter(Boolean).join(' › ').slice(0, TETO_DO_LUGAR) || document.title || location.hostname
}

/** Ou de outra seção igual à dele. */
function ehDeOutroCartao(titulo: Element, elemento: Element): boolean {
  for (let nivel = titulo.parentElement; nivel && !nivel.contains(elemento); nivel = nivel.parentElement)
    if (irmasDe(nivel, titulo).length > 1) return true
  return false
}
