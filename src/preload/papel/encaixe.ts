import { textos, trechoDe, vestirElemento } from './elementos'
import { guardarLugarDasBarras } from './fixos'
import { assentarFolhas } from './folhas'

/** Mais comprido do que qualquer valor de uma tabela: um link, ou uma frase que não quebra. */
const TEXTO_COMPRIDO = 40
/** Em uma linha apertada, as letras passam um pouco da caixa sem que nada se perca. */
const FOLGA_DA_LINHA = 8

/** No papel nada rola: o que a tela cortaria aparece inteiro. Responde a largura de que a página precisa. */
export function encaixar(alturaDoPapel: number): number {
  // Sem `<!doctype>`, quem sabe a largura da página é o `<body>`.
  const raiz = document.scrollingElement ?? document.documentElement
  for (const dobra of document.querySelectorAll('details')) dobra.open = true
  for (const tabela of document.querySelectorAll('table')) repetirCabecalho(tabela)
  for (const caixa of caixasQueCortamTexto()) mostrarInteira(caixa)
  assentarFolhas(alturaDoPapel, guardarLugarDasBarras())
  if (raiz.scrollWidth > innerWidth) {
    for (const imagem of document.images) caberNaLinha(imagem)
    for (const texto of textos()) quebrarSeComprido(texto)
  }
  for (const imagem of document.images) juntarAoTextoDela(imagem, alturaDoPapel / 2)
  return raiz.scrollWidth
}

/** O navegador só repete em cada folha o que está em um `<thead>`. */
function repetirCabecalho(tabela: HTMLTableElement): void {
  const [primeira, segunda] = tabela.rows
  if (tabela.tHead || !primeira || !segunda) return
  if ([...primeira.cells].every(({ tagName, rowSpan }) => tagName === 'TH' && rowSpan === 1))
    tabela.createTHead().append(primeira)
}

function caixasQueCortamTexto(): Set<HTMLElement> {
  const caixas = new Set<HTMLElement>()
  for (const texto of textos()) {
    const letras = trechoDe(texto).getBoundingClientRect()
    let noFluxo = true
    for (let caixa = texto.parentElement; caixa; caixa = caixa.parentElement) {
      const { overflow, display, position } = getComputedStyle(caixa)
      const { width, height, top, bottom, right } = caixa.getBoundingClientRect()
      const esconde = overflow !== 'visible'
      // Um gráfico em SVG também chega aqui, e esse tem o tamanho que tem. O texto que só um leitor de tela encontra
      // mora em uma caixa de um ponto.
      const cresce = caixa instanceof HTMLElement && display !== 'inline' && width > 1 && height > 1
      const sai = letras.bottom > bottom + FOLGA_DA_LINHA || letras.top < top - FOLGA_DA_LINHA
      // Da caixa que não esconde nada, o texto sai por cima do que vem depois, ou acima da primeira folha.
      if (cresce && ((sai && (esconde || noFluxo)) || (esconde && letras.right > right + 1)))
        caixas.add(caixa)
      noFluxo &&= !/absolute|fixed/.test(position)
    }
  }
  return caixas
}

/** Ela só cresce: a que tem texto solto por cima encolheria até sumir. */
function mostrarInteira(caixa: HTMLElement): void {
  const { height, textOverflow } = getComputedStyle(caixa)
  vestirElemento(caixa, {
    // O fim da frase, no lugar das reticências, sairia por cima da coluna seguinte.
    ...(textOverflow === 'ellipsis' && { 'white-space': 'normal' }),
    'min-height': height,
    height: 'auto',
    'max-height': 'none',
    overflow: 'visible',
    '-webkit-line-clamp': 'none',
  })
}

function caberNaLinha(imagem: HTMLImageElement): void {
  if (imagem.offsetWidth > innerWidth) vestirElemento(imagem, { 'max-width': '100%', height: 'auto' })
}

function quebrarSeComprido({ data, parentElement }: Text): void {
  if (!parentElement || data.trim().length < TEXTO_COMPRIDO) return
  const { whiteSpace } = getComputedStyle(parentElement)
  parentElement.style.whiteSpace = whiteSpace.startsWith('pre') ? 'pre-wrap' : 'normal'
  if (data.split(/\s/).some((palavra) => palavra.length >= TEXTO_COMPRIDO))
    parentElement.style.overflowWrap = 'anywhere'
}

/** A foto, o nome e o preço ficam na mesma folha: a maior caixa em volta dela que ainda é um pedaço. */
function juntarAoTextoDela(imagem: HTMLImageElement, teto: number): void {
  let pedaco: HTMLElement = imagem
  while (pedaco.parentElement && pedaco.parentElement.offsetHeight <= teto) pedaco = pedaco.parentElement
  pedaco.style.breakInside = 'avoid'
}
