/** Mais comprido do que qualquer valor de uma tabela: um link, ou uma frase que não quebra. */
const TEXTO_COMPRIDO = 40
/** Em uma linha apertada, as letras passam um pouco da caixa sem que nada se perca. */
const FOLGA_DA_LINHA = 8

/** No papel nada rola: o que a tela cortaria aparece inteiro. Responde a largura de que a página precisa. */
export function encaixar(alturaDoPapel: number): number {
  // Sem `<!doctype>`, quem sabe a largura da página é o `<body>`.
  const raiz = document.scrollingElement ?? document.documentElement
  for (const tabela of document.querySelectorAll('table')) repetirCabecalho(tabela)
  for (const caixa of caixasQueCortamTexto()) mostrarInteira(caixa)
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
  const trecho = document.createRange()
  for (const texto of textos()) {
    trecho.selectNodeContents(texto)
    const letras = trecho.getBoundingClientRect()
    for (let caixa = texto.parentElement; caixa; caixa = caixa.parentElement)
      if (!caixas.has(caixa) && corta(caixa, letras)) caixas.add(caixa)
  }
  return caixas
}

function corta(caixa: HTMLElement, letras: DOMRect): boolean {
  // Um gráfico em SVG também chega aqui, e esse tem o tamanho que tem.
  if (!(caixa instanceof HTMLElement)) return false
  const { overflow, display } = getComputedStyle(caixa)
  if (overflow === 'visible' || display === 'inline') return false
  const { width, height, right, bottom } = caixa.getBoundingClientRect()
  // O texto que só um leitor de tela encontra mora em uma caixa de um ponto.
  if (width <= 1 || height <= 1) return false
  return letras.right > right + 1 || letras.bottom > bottom + FOLGA_DA_LINHA
}

/** Ela só cresce: a que tem texto solto por cima encolheria até sumir. */
function mostrarInteira(caixa: HTMLElement): void {
  const inteira = {
    'min-height': getComputedStyle(caixa).height,
    height: 'auto',
    'max-height': 'none',
    overflow: 'visible',
    '-webkit-line-clamp': 'none',
  }
  for (const [nome, valor] of Object.entries(inteira)) caixa.style.setProperty(nome, valor, 'important')
}

function caberNaLinha({ style, offsetWidth }: HTMLImageElement): void {
  if (offsetWidth <= innerWidth) return
  style.setProperty('max-width', '100%', 'important')
  style.setProperty('height', 'auto', 'important')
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

function* textos(): Generator<Text> {
  const caminho = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  for (let no = caminho.nextNode(); no; no = caminho.nextNode())
    if (no instanceof Text && no.data.trim()) yield no
}
