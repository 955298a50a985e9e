/** O que um site mostra de um número nem sempre está no texto dele: o risco, os centavos pequenos, o sinal no estilo. */

const SOBRESCRITOS = '⁰¹²³⁴⁵⁶⁷⁸⁹'
/** Um número que acaba aqui: a moeda, se tem, o inteiro e as casas. */
const NO_FIM = /((?:R\$|US\$|\$|€|£)\s*)?(\d[\d.]*)(,\d+)?([^\S\n]*)$/
const PARTIDO =
  /^\(?[-−–+]?\s*((R\$|US\$|€|\$)\s*[-−–+]?\s*\d[\d.]*\s*(,\s*\d+|\s\d\d)?|\d[\d.]*\s*,\s*\d+)\s*\)?$/
const CLASSE_DOS_CENTAVOS = /cent(s|avo)|decima(l|is)|fraction|fracao/i
/** O dos outros elementos vizinhos é o mesmo: só um menor que este é de centavos. */
const TAMANHO_DOS_CENTAVOS = 0.85
const ESPESSURA_DE_UM_RISCO = 4
const TEXTO_DE_UM_PRECO = 40
const PIXELS_DE_UM_ESPACO = 4

/** Um preço em caixas lado a lado: "R$", "18" e "90", ou o sinal e o número. */
export function ehNumeroPartido(elemento: Element): boolean {
  const { children } = elemento
  if (children.length < 2 || !mostraUmNumero(elemento)) return false
  if (!PARTIDO.test([...children].map(({ textContent }) => textContent?.trim()).join(' '))) return false
  const [primeira, ultima] = [children[0], children[children.length - 1]].map((caixa) =>
    caixa?.getBoundingClientRect(),
  )
  return (
    primeira !== undefined &&
    ultima !== undefined &&
    primeira.top < ultima.bottom &&
    ultima.top < primeira.bottom
  )
}

/** O preço que já não vale. Um componente risca com a folha de estilo, e outros, com um traço por cima. */
export function estaRiscado(elemento: Element, estilo = getComputedStyle(elemento)): boolean {
  if (estilo.textDecorationLine.includes('line-through') || elemento.matches('s, del, strike')) return true
  if (estilo.position === 'static' || !mostraUmNumero(elemento)) return false
  return ['::before', '::after'].some((qual) => ehUmRisco(elemento, qual))
}

/** "10" e "25,00" afastados só pela folha de estilo não são "1025,00". */
export const estaAfastado = ({
  marginLeft,
  marginRight,
  paddingLeft,
  paddingRight,
}: CSSStyleDeclaration): boolean =>
  [marginLeft, marginRight, paddingLeft, paddingRight].some(
    (medida) => Number.parseFloat(medida) >= PIXELS_DE_UM_ESPACO,
  )

/** O que a folha de estilo escreve antes do texto, como o "-" de um saldo negativo. */
export function escritoPeloEstilo(elemento: Element, qual: '::before' | '::after'): string {
  if (!mostraUmNumero(elemento)) return ''
  const { content, position, display } = getComputedStyle(elemento, qual)
  return position === 'absolute' || display === 'none' ? '' : (/^"(.*)"$/.exec(content)?.[1] ?? '')
}

/**
 * "R$ 18" seguido de um "90" pequeno é 18,90, e não 1890. Responde como escrever o texto colado ao que já foi lido,
 * ou nada, quando ele não completa um número.
 */
export function casasDe(antes: string, no: Text): string | undefined {
  const digitos = comuns(no.data.trim())
  if (!/^\d{1,2}$/.test(digitos)) return undefined
  const [, moeda, , casas, espaco] = NO_FIM.exec(antes) ?? []
  if (espaco === undefined) return undefined
  const afastado = espaco !== '' || /^\s/.test(no.data)
  const menor = ehMenor(no) && (moeda !== undefined || !afastado)
  if (digitos.length === 2 && !casas && (menor || (moeda && !afastado))) return `,${digitos}`
  // O terceiro algarismo de um combustível é um 9; qualquer outro, depois dos centavos, é a chamada de uma nota.
  if (digitos.length === 1 && casas?.length === 3 && menor)
    return digitos === '9' ? digitos : SOBRESCRITOS[Number(digitos)]
  return undefined
}

/** O mesmo, quando os centavos já vêm como "⁹⁰" no próprio texto. */
export const comCasas = (texto: string): string =>
  texto
    .replace(
      /(?<![\d,])(\d[\d.]*)([⁰¹²³⁴-⁹]{2})(?![⁰¹²³⁴-⁹])/g,
      (_, inteiro, casas) => `${inteiro},${comuns(casas)}`,
    )
    .replace(/(,\d\d)⁹/g, '$19')

const comuns = (texto: string): string =>
  texto.replace(/[⁰¹²³⁴-⁹]/g, (sobrescrito) => String(SOBRESCRITOS.indexOf(sobrescrito)))

function ehMenor(no: Text): boolean {
  const dele = no.parentElement
  const emVolta = dele?.parentElement
  if (!dele || !emVolta) return false
  if (dele.closest('sup') || CLASSE_DOS_CENTAVOS.test(dele.className)) return true
  const { fontSize, verticalAlign } = getComputedStyle(dele)
  const vizinho = dele.previousElementSibling ?? emVolta
  const tamanho = Number.parseFloat(getComputedStyle(vizinho).fontSize)
  return (
    /^(super|top|text-top)$/.test(verticalAlign) ||
    Number.parseFloat(fontSize) < tamanho * TAMANHO_DOS_CENTAVOS
  )
}

function ehUmRisco(elemento: Element, qual: string): boolean {
  const { content, position, height, width } = getComputedStyle(elemento, qual)
  if (content !== '""' || position !== 'absolute') return false
  const largura = elemento.getBoundingClientRect().width
  return Number.parseFloat(height) <= ESPESSURA_DE_UM_RISCO && Number.parseFloat(width) >= largura / 2
}

function mostraUmNumero({ textContent }: Element): boolean {
  return textContent !== null && textContent.trim().length <= TEXTO_DE_UM_PRECO && /\d/.test(textContent)
}
