import { assinaturaDe, comecoDe, limpar, TETO_DO_TEXTO } from './elementos'

/** Um trecho que se vê separado dos outros: uma célula, um título, um selo. */
export type Pedaco = { texto: string; nome: string; dono: Element }

const PRECO = /R\$\s*\d|\d[.,]\d{2}(?!\d)/i
/** O que muda de um dia para o outro ao lado do nome, como em "Açaí: R$ 18,90". Uma medida é do nome. */
const VALORES =
  /R\$\s*[\d.,]+|\d{2}\/\d{2}\/\d{2,4}|\d[\d.]*,\d+(?!\d|\s*(?:kg|g|mg|l|lt|ml|m|cm|mm)\b)|(?<=:)\s*\d[\d.,]*$/gi
const FORMA_DE_PRECO = 'preço'

export function pedacosDe(partes: Element[], fora: Element[] = []): Pedaco[] {
  const textos = new Map<Element, string>()
  const juntar = (no: Node, dono: Element): void => {
    const texto = no instanceof Text ? no.data : no.nodeName.toLowerCase() === 'br' ? ' ' : undefined
    if (texto !== undefined) {
      if (textos.has(dono) || limpar(texto)) textos.set(dono, (textos.get(dono) ?? '') + texto)
    } else if (no instanceof Element && !fora.includes(no) && aVista(no)) {
      const noTexto = /^(inline|contents)$/.test(getComputedStyle(no).display)
      for (const filho of no.childNodes) juntar(filho, noTexto ? dono : no)
    }
  }
  for (const parte of partes) juntar(parte, parte)
  return [...textos].map(([dono, texto]) => ({ dono, texto: limpar(texto), nome: semValores(texto) }))
}

/** Sem o preço antigo, riscado ao lado do novo. */
export const textoQueVale = (elemento: Element): string =>
  pedacosDe([elemento])
    .map(({ texto }) => texto)
    .join(' ')

/** Um preço é um preço, com a classe que tiver no dia; o resto se reconhece pela etiqueta e pelos preços dentro. */
export function formaDe(elemento: Element): string {
  const precos = precosEm(elemento)
  return precos[0] === elemento ? FORMA_DE_PRECO : `${assinaturaDe(elemento)} ${precos.length}`
}

/** O que vem escrito junto de um preço, como "/cx" ou "a prazo": é o que o separa dos outros da mesma linha. */
export function rotuloDoPreco(elemento: Element, forma: string): string {
  if (forma !== FORMA_DE_PRECO) return ''
  const rotulo = semValores(textoQueVale(elemento)).replace(/[\d.,]+/g, '')
  return /\p{L}/u.test(rotulo) ? limpar(rotulo) : ''
}

export function osDaForma(raiz: Element, forma: string): Element[] {
  if (forma === FORMA_DE_PRECO) return precosEm(raiz)
  const [etiqueta = ''] = forma.split(/[. ]/)
  return [raiz, ...raiz.querySelectorAll(CSS.escape(etiqueta))].filter(
    (elemento) => formaDe(elemento) === forma && aVista(elemento),
  )
}

/** O número inteiro, quando a página o parte em pedaços e o clique caiu em um deles. */
export function valorInteiro(elemento: Element): Element {
  const acima = [elemento, elemento.parentElement, elemento.parentElement?.parentElement]
  const inteiro = acima.find((candidato) => candidato && precosEm(candidato)[0] === candidato)
  return inteiro && !temLetras(inteiro.textContent ?? '') ? inteiro : elemento
}

/** Um nome continua o mesmo com outra caixa, outro espaço ou sem o acento. */
export const chaveDoNome = (nome: string): string =>
  limpar(nome.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase())

export function semValores(texto: string | null): string {
  const nome = limpar(limpar(texto).replace(VALORES, '')).replace(/^[\s:–—-]+|[\s:–—-]+$/g, '')
  return comecoDe(nome, TETO_DO_TEXTO)
}

export const temLetras = (texto: string): boolean => /\p{L}{2}/u.test(texto)

/** Os menores elementos que têm um preço inteiro. */
function precosEm(raiz: Element): Element[] {
  if (!PRECO.test(raiz.textContent ?? '') || !aVista(raiz)) return []
  const filhos = [...raiz.children].filter((filho) => PRECO.test(filho.textContent ?? ''))
  const resto = [...raiz.childNodes].filter((no) => !filhos.some((filho) => filho === no))
  const ehEle = PRECO.test(resto.map((no) => no.textContent).join(''))
  return [...(ehEle ? [raiz] : []), ...filhos.flatMap(precosEm)]
}

function aVista(elemento: Element): boolean {
  const { display, visibility, textDecorationLine } = getComputedStyle(elemento)
  return display !== 'none' && visibility !== 'hidden' && !textDecorationLine.includes('line-through')
}
