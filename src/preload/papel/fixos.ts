import { comEstilo, ocupaLugar, textos, vestirElemento } from './elementos'

/** O navegador não repete um cabeçalho de tabela mais alto do que isto. */
const PARTE_DA_FOLHA = 1 / 4

/** O que a página prende no alto ou no pé da tela: no papel, sai em todas as folhas. */
export function barrasFixas(): { barra: HTMLElement; noAlto: boolean; altura: number }[] {
  return comEstilo(({ position }) => position === 'fixed').flatMap((barra) => {
    const { top, bottom, height } = barra.getBoundingClientRect()
    const teto = innerHeight * PARTE_DA_FOLHA
    if (height === 0) return []
    if (bottom <= teto) return { barra, noAlto: true, altura: bottom }
    return innerHeight - top <= teto ? { barra, noAlto: false, altura: innerHeight - top } : []
  })
}

/**
 * Uma barra fixa cobriria linhas de cada folha. A página vira uma tabela, e o cabeçalho e o rodapé dela, que se
 * repetem vazios, guardam o lugar das barras. Responde quanto de cada folha elas ocupam.
 */
export function guardarLugarDasBarras(): number {
  const barras = barrasFixas()
  if (barras.length === 0) return 0
  const maior = (noAlto: boolean) =>
    Math.ceil(Math.max(0, ...barras.filter((barra) => barra.noAlto === noAlto).map(({ altura }) => altura)))
  const [alto, pe] = [maior(true), maior(false)]
  const livre = espacoNoAlto(barras.map(({ barra }) => barra))

  const lugar = new CSSStyleSheet()
  lugar.replaceSync(`
    html { display: table !important; table-layout: fixed; width: 100% !important }
    html::before, html::after { content: ''; break-inside: avoid }
    html::before { display: table-header-group; height: ${alto}px }
    html::after { display: table-footer-group; height: ${pe}px }`)
  document.adoptedStyleSheets.push(lugar)
  // O lugar que a página já deixava vale só na primeira folha e na última: ali ele não se soma ao novo.
  const { marginTop, paddingBottom } = getComputedStyle(document.body)
  vestirElemento(document.body, {
    'margin-top': `${Number.parseFloat(marginTop) - Math.min(alto, livre)}px`,
    'padding-bottom': `${Math.max(0, Number.parseFloat(paddingBottom) - pe)}px`,
  })
  // Depois do último pedaço ainda vem o rodapé da tabela: uma quebra ali daria uma folha vazia.
  for (let fim = ultimo(document.body); fim; fim = ultimo(fim)) vestirElemento(fim, { 'break-after': 'auto' })
  return alto + pe
}

const ultimo = (caixa: HTMLElement): HTMLElement | undefined =>
  [...caixa.querySelectorAll<HTMLElement>(':scope > *')].findLast(ocupaLugar)

/** Entre o alto da página e o primeiro conteúdo dela. */
function espacoNoAlto(barras: HTMLElement[]): number {
  const trecho = document.createRange()
  const altos = [...textos(), ...document.images].flatMap((no) => {
    trecho.selectNode(no)
    const { top, height } = trecho.getBoundingClientRect()
    return height > 0 && !barras.some((barra) => barra.contains(no)) ? top : []
  })
  const primeiro = altos.reduce((menor, alto) => Math.min(menor, alto), innerHeight)
  return Math.max(0, primeiro)
}
