import { textos } from './elementos'
import { barrasFixas } from './fixos'

const TETO_DO_TRECHO = 80
/** Abaixo disto é uma marca-d'água, que não se lê nem esconde o que está embaixo. */
const OPACO = 0.4
/** O texto que a página tira da vista de propósito vai para muito longe. */
const FORA_DE_PROPOSITO = -1000
/** Em partes da palavra: onde se olha se ela aparece. */
const PONTOS = [0.15, 0.85].flatMap((x) => [0.35, 0.7].map((y) => [x, y] as const))

/**
 * O começo do primeiro texto que não se lê, porque algo o corta ou cobre; vazio quando tudo se lê. No papel a
 * página continua na folha seguinte, e só o que está solto nela cobre um texto.
 */
export function textoPerdido(noPapel: boolean): string {
  for (const animacao of document.getAnimations()) terminar(animacao)
  const olhar = new CSSStyleSheet()
  olhar.replaceSync('* { pointer-events: auto !important }')
  document.adoptedStyleSheets.push(olhar)
  // As fixas já têm o seu lugar em cada folha, e as outras só grudam no alto quando a página rola.
  const barras = noPapel ? [...barrasFixas().map(({ barra }) => barra), ...queGrudam()] : []
  const soltos = noPapel ? caixasSoltas(barras) : []
  const trecho = document.createRange()
  try {
    for (const texto of textos()) {
      trecho.selectNodeContents(texto)
      const lugar = trecho.getBoundingClientRect()
      if (
        noPapel &&
        lugar.top + scrollY >= 0 &&
        lugar.left >= 0 &&
        !soltos.some((solto) => !solto.caixa.contains(texto) && cruzam(solto.lugar, lugar))
      )
        continue
      if (barras.some((barra) => barra.contains(texto)) || !eParaLer(texto)) continue
      for (const { 0: palavra, index } of texto.data.matchAll(/\S+/g)) {
        trecho.setStart(texto, index)
        trecho.setEnd(texto, index + palavra.length)
        if (!aparece(trecho, texto, noPapel, barras)) return comecoDoTrecho(texto, index)
      }
    }
    return ''
  } finally {
    scrollTo(0, 0)
    document.adoptedStyleSheets.pop()
  }
}

/** Senão o que ainda vai aparecer na tela faltaria na peça. */
function terminar(animacao: Animation): void {
  if (animacao.effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY) animacao.cancel()
  else animacao.finish()
}

const queGrudam = (): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('body *')].filter(
    (caixa) => getComputedStyle(caixa).position === 'sticky',
  )

/** Em relação ao começo da página; o que é fixo pode cobrir qualquer altura dela. */
function caixasSoltas(barras: HTMLElement[]): { caixa: Element; lugar: DOMRect }[] {
  const { scrollHeight } = document.documentElement
  return [...document.querySelectorAll('body *')].flatMap((caixa) => {
    const estilo = getComputedStyle(caixa)
    const { position, transform, translate, marginTop, marginBottom } = estilo
    const solta =
      /absolute|fixed/.test(position) ||
      [transform, translate].some((valor) => valor !== 'none') ||
      [marginTop, marginBottom].some((valor) => valor.startsWith('-'))
    if (!solta || barras.some((barra) => barra.contains(caixa))) return []
    if (opacidade(caixa) < OPACO) return []
    // A que não tem fundo, como uma moldura, só esconde com o que tem dentro.
    const conteudo = document.createRange()
    conteudo.selectNodeContents(caixa)
    const ehCheia = temFundo(estilo) || caixa instanceof HTMLImageElement
    const lugar = (ehCheia ? caixa : conteudo).getBoundingClientRect()
    const emTodaAltura = new DOMRect(lugar.left, 0, lugar.width, scrollHeight)
    return { caixa, lugar: position === 'fixed' ? emTodaAltura : lugar }
  })
}

const cruzam = (a: DOMRect, b: DOMRect): boolean =>
  a.left < b.right && b.left < a.right && a.top - scrollY < b.bottom && b.top < a.bottom - scrollY

function eParaLer({ parentElement }: Text): boolean {
  if (!parentElement || parentElement.closest('[aria-hidden="true"]')) return false
  const { visibility, fontSize, color } = getComputedStyle(parentElement)
  if (visibility !== 'visible' || fontSize === '0px' || opacidade(parentElement) < OPACO) return false
  // Sem cor nenhuma, as letras mostram o fundo delas.
  if (alfa(color) > 0 && alfa(color) < OPACO) return false
  for (let caixa: Element | null = parentElement; caixa; caixa = caixa.parentElement) {
    const { overflow, zIndex } = getComputedStyle(caixa)
    const { width, height } = caixa.getBoundingClientRect()
    // O texto que só um leitor de tela encontra mora em uma caixa de um ponto; o posto atrás de tudo é enfeite.
    if (((width <= 1 || height <= 1) && overflow !== 'visible') || Number(zIndex) < 0) return false
  }
  return true
}

function aparece(trecho: Range, texto: Text, noPapel: boolean, barras: HTMLElement[]): boolean {
  // Como na folha dele, para o que é fixo estar onde sairá.
  if (noPapel)
    scrollTo(0, innerHeight * Math.floor((trecho.getBoundingClientRect().top + scrollY) / innerHeight))
  const [lugar] = trecho.getClientRects()
  if (!lugar || lugar.width === 0 || lugar.right < FORA_DE_PROPOSITO) return true
  const pontos = estaGirado(texto.parentElement) ? [[0.5, 0.5] as const] : PONTOS
  const vistos = pontos.filter(([parteX, parteY]) => {
    const x = lugar.left + lugar.width * parteX
    const y = lugar.top + lugar.height * parteY
    return (noPapel && y >= innerHeight - 1) || seVe(x, y, texto, barras)
  })
  return vistos.length > pontos.length / 2
}

function seVe(x: number, y: number, texto: Text, barras: HTMLElement[]): boolean {
  const pilha = document.elementsFromPoint(x, y)
  const dono = texto.parentElement
  const altura = dono ? pilha.indexOf(dono) : -1
  if (!dono || altura < 0) return false
  return !pilha
    .slice(0, altura)
    .some((porCima) => !barras.some((barra) => barra.contains(porCima)) && esconde(porCima, dono, x, y))
}

function esconde(elemento: Element, dono: Element, x: number, y: number): boolean {
  if (opacidade(elemento) < OPACO) return false
  // De uma caixa em volta do texto, só os enfeites dela ficam por cima dele.
  if (elemento.contains(dono))
    return ['::before', '::after'].some((enfeite) => {
      const estilo = getComputedStyle(elemento, enfeite)
      return estilo.content !== 'none' && estilo.position === 'absolute' && temFundo(estilo)
    })
  if (elemento instanceof HTMLImageElement) return elemento.naturalWidth > 0
  if (elemento instanceof SVGElement) {
    const { fill, fillOpacity } = getComputedStyle(elemento)
    return !(elemento instanceof SVGSVGElement) && alfa(fill) * Number(fillOpacity) >= OPACO
  }
  return temFundo(getComputedStyle(elemento)) || temLetras(elemento, x, y)
}

function temFundo({ backgroundColor, backgroundImage }: CSSStyleDeclaration): boolean {
  if (backgroundImage.includes('url(')) return true
  if (backgroundImage !== 'none' && !/rgba|\/|transparent/.test(backgroundImage)) return true
  return alfa(backgroundColor) >= OPACO
}

const alfa = (cor: string): number => Number(/(?:^rgba.*,|\/)\s*([\d.]+)\)$/.exec(cor)?.[1] ?? 1)

function temLetras(elemento: Element, x: number, y: number): boolean {
  if (alfa(getComputedStyle(elemento).color) < OPACO) return false
  const letras = document.createRange()
  return [...elemento.childNodes].some((no) => {
    if (!(no instanceof Text) || !no.data.trim()) return false
    letras.selectNodeContents(no)
    return [...letras.getClientRects()].some(
      ({ left, right, top, bottom }) => left <= x && x <= right && top <= y && y <= bottom,
    )
  })
}

function opacidade(elemento: Element): number {
  let total = 1
  for (let caixa: Element | null = elemento; caixa; caixa = caixa.parentElement)
    total *= Number(getComputedStyle(caixa).opacity)
  return total
}

function estaGirado(elemento: Element | null): boolean {
  for (let caixa = elemento; caixa; caixa = caixa.parentElement) {
    const { transform, rotate } = getComputedStyle(caixa)
    if (rotate !== 'none' || (transform !== 'none' && new DOMMatrix(transform).b !== 0)) return true
  }
  return false
}

/** Até o fim do parágrafo: o preço costuma estar em pedaços. */
function comecoDoTrecho(texto: Text, indice: number): string {
  let paragrafo: Element = texto.parentElement ?? document.body
  while (paragrafo.parentElement && getComputedStyle(paragrafo).display === 'inline')
    paragrafo = paragrafo.parentElement
  const trecho = document.createRange()
  trecho.selectNodeContents(paragrafo)
  trecho.setStart(texto, indice)
  return String(trecho).replace(/\s+/g, ' ').trim().slice(0, TETO_DO_TRECHO)
}
