/**
 * Finds a page's text and boxes, measures them and overrides their styles, walking text lazily in
 * document order.
 */
export function* textos(): Generator<Text> {
  const caminho = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let no = caminho.nextNode(); no; no = caminho.nextNode())
    if (no instanceof Text && no.data.trim()) yield no
}

/**
 * Tests computed style, so stylesheet rules count; `body` itself is left out.
 */
export const comEstilo = (serve: (estilo: CSSStyleDeclaration) => boolean): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('body *')].filter((caixa) => serve(getComputedStyle(caixa)))

/**
 * Equal offsets give a collapsed range, which `palavraCortada` measures as a cursor.
 */
export function trechoDe(texto: Text, comeco = 0, fim = texto.length): Range {
  const trecho = document.createRange()
  trecho.setStart(texto, comeco)
  trecho.setEnd(texto, fim)
  return trecho
}

/**
 * Names must be hyphenated: `setProperty` ignores camelCase ones.
 */
export function vestirElemento({ style }: HTMLElement, estilo: Record<string, string>): void {
  for (const [nome, valor] of Object.entries(estilo)) style.setProperty(nome, valor, 'important')
}

/**
 * A sticky box still counts, since it keeps its space in the flow.
 */
export const ocupaLugar = (elemento: Element): boolean =>
  elemento.getBoundingClientRect().height > 0 && !/absolute|fixed/.test(getComputedStyle(elemento).position)
