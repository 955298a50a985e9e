import type { TetosDaExtracao } from '#shared/scripts-das-paginas'
import {
  casasDe,
  comCasas,
  ehNumeroPartido,
  escritoPeloEstilo,
  estaAfastado,
  estaRiscado,
} from './numeros-partidos'

/** O que não mostra texto, ou só o mostraria em um navegador que não o conhecesse. */
const SEM_TEXTO = 'script, style, noscript, template, svg, canvas, video, audio, object, textarea'
const EMBUTIDO = 'iframe, embed, object'
const PRINCIPAL = 'main, [role=main]:not(form)'
const NAVEGACAO = 'nav, [role=navigation], [role=dialog]'

/** Um menu tem muitos rótulos curtos, quase nada entre eles e preço nenhum. */
const LINKS_DE_UM_MENU = 20
const LETRAS_NO_ROTULO = 30
const LETRAS_ENTRE_LINKS = 5
const PRECO = /\d[.,]\d\d(?!\d)/

const SEPARADORES = ['', ' ', '\n', '\n\n']
const [JUNTO, ESPACO, LINHA, PARAGRAFO] = [0, 1, 2, 3] as const

/**
 * O que se vê, sem mexer na página: os scripts dela ainda trabalham. O assunto vem antes dos menus e dos avisos,
 * porque o fim é cortado. O corte é aqui, com uma letra de sobra: o texto pode ser maior que a memória do aplicativo.
 */
export function extrair(tetos: TetosDaExtracao) {
  const texto = new Texto(tetos.texto + 1)
  const ancoras = lerTudo(texto)
  // As que estão em um menu fechado entram no fim, se couberem.
  const links = escolherLinks([...ancoras, ...document.querySelectorAll<HTMLAnchorElement>('a[href]')], tetos)
  const titulo = document.title.slice(0, tetos.titulo + 1)
  return { tipo: document.contentType, titulo, texto: texto.escrito, links }
}

/** Com os espaços e as linhas como se veem, e no máximo uma linha vazia entre dois trechos. */
class Texto {
  escrito = ''
  private separador: number = JUNTO

  constructor(private readonly teto: number) {}

  escrever(trecho: string): void {
    if (trecho.startsWith(' ')) this.separar(ESPACO)
    const miolo = trecho.replace(/^ | $/g, '')
    if (!miolo || this.escrito.length === this.teto) return
    const antes = this.escrito && this.escrito + SEPARADORES[this.separador]
    this.escrito = (antes + miolo).slice(0, this.teto)
    this.separador = trecho.endsWith(' ') ? ESPACO : JUNTO
  }

  /** O que completa o número que acaba de ser escrito. */
  completar(casas: string): void {
    this.separador = JUNTO
    this.escrever(casas)
  }

  get ateAqui(): string {
    return this.escrito + SEPARADORES[this.separador]
  }

  separar(com: number): void {
    this.separador = Math.max(this.separador, com)
  }

  quebrar(): void {
    this.separar(this.separador < LINHA ? LINHA : PARAGRAFO)
  }
}

/** Responde os links, na ordem em que os leu. */
function lerTudo(texto: Texto): HTMLAnchorElement[] {
  const ancoras: HTMLAnchorElement[] = []
  const lidos = new Set<Node>()
  const paraDepois = new Set<Node>()

  const lerFilhos = (filhos: Iterable<Node>, margem: number, riscado = false) => {
    texto.separar(margem)
    for (const filho of filhos) ler(filho)
    // Sem isto, o preço antigo pareceria valer tanto quanto o novo.
    if (riscado) texto.escrever(' (riscado) ')
    texto.separar(margem)
  }
  const ler = (no: Node): void => {
    const doFormulario = filhosDoFormulario(no)
    if (doFormulario) lerFilhos(doFormulario, LINHA)
    // Pelo tipo, e não pela classe: as de um quadro são outras.
    else if (no.nodeType === Node.TEXT_NODE) escreverNo(no as Text, texto)
    else if (no.nodeType === Node.ELEMENT_NODE && !lidos.has(no)) lerElemento(no as HTMLElement)
  }
  const lerElemento = (elemento: HTMLElement) => {
    const estilo = getComputedStyle(elemento)
    if (estilo.display === 'none') return
    if (elemento.matches(EMBUTIDO)) ancoras.push(...linkDoEmbutido(elemento))
    if (elemento.matches(SEM_TEXTO)) return
    if (!paraDepois.has(elemento) && (estilo.position === 'fixed' || ehMenu(elemento))) {
      paraDepois.add(elemento)
      return
    }
    lidos.add(elemento)
    if (elemento.matches('a[href]')) ancoras.push(elemento as HTMLAnchorElement)
    if (elemento.localName === 'br') texto.quebrar()
    // Uma célula vazia também conta: sem ela, o preço de uma coluna passaria para a do lado.
    if (estilo.display === 'table-cell' && elemento.previousElementSibling) texto.escrever(' | ')
    texto.escrever(escritoPeloEstilo(elemento, '::before'))
    lerFilhos(filhosNaTela(elemento), margemDe(elemento, estilo), estaRiscado(elemento, estilo))
  }

  const lerAParte = (parte: Node | null | undefined) => {
    texto.separar(PARAGRAFO)
    if (parte) ler(parte)
  }
  lerAParte(partePrincipal())
  lerAParte(document.body)
  // A lista cresce enquanto é lida: um aviso pode ter um menu dentro.
  for (const parte of paraDepois) lerAParte(parte)
  return ancoras
}

function escreverNo(no: Text, texto: Texto): void {
  const { visibility, whiteSpace } = getComputedStyle(
    no.parentElement ?? (no.getRootNode() as ShadowRoot).host,
  )
  if (visibility !== 'visible') return
  const casas = casasDe(texto.ateAqui, no)
  if (casas) {
    texto.completar(casas)
    return
  }
  const linhas = /^(pre|break)/.test(whiteSpace) ? no.data.split('\n') : [no.data]
  for (const [i, linha] of linhas.entries()) {
    if (i > 0) texto.quebrar()
    texto.escrever(comCasas(linha.replace(/[ \t\r\n\f]+/g, ' ')))
  }
}

function partePrincipal(): Element | undefined {
  const artigos = document.querySelectorAll('article')
  const marcada = [...document.querySelectorAll(PRINCIPAL)].find((parte) => parte.checkVisibility())
  return marcada ?? (artigos.length === 1 ? artigos[0] : undefined)
}

function ehMenu(elemento: HTMLElement): boolean {
  if (elemento.matches(NAVEGACAO)) return true
  const links = [...elemento.querySelectorAll('a')]
  if (links.length < LINKS_DE_UM_MENU) return false
  const nosLinks = links.reduce((soma, { textContent }) => soma + (textContent ?? '').trim().length, 0)
  if (nosLinks > links.length * LETRAS_NO_ROTULO) return false
  const texto = textoEmLinhas(elemento)
  return texto.length - nosLinks < links.length * LETRAS_ENTRE_LINKS && !PRECO.test(texto)
}

function margemDe({ localName, parentElement }: Element, estilo: CSSStyleDeclaration): number {
  if (parentElement && ehNumeroPartido(parentElement)) return JUNTO
  if (localName === 'p') return PARAGRAFO
  if (estilo.display === 'table-cell') return ESPACO
  if (!/^(inline|contents|ruby)/.test(estilo.display)) return LINHA
  return estaAfastado(estilo) ? ESPACO : JUNTO
}

/** Um componente mostra o que ele montou, com o que a página lhe deu encaixado no lugar. */
function filhosNaTela(elemento: HTMLElement): Iterable<Node> {
  if (elemento.matches('iframe, frame')) {
    // O de outro site não mostra o documento, e é quase sempre propaganda.
    const corpo = (elemento as HTMLIFrameElement).contentDocument?.body
    return corpo ? [corpo] : []
  }
  const encaixados = elemento.localName === 'slot' ? (elemento as HTMLSlotElement).assignedNodes() : []
  return encaixados.length > 0 ? encaixados : (elemento.shadowRoot ?? elemento).childNodes
}

/** Os campos respondem no lugar das propriedades: um de nome "childNodes" esconderia tudo o que há nele. */
function filhosDoFormulario(no: Node): Iterable<Node> | undefined {
  if (Object.prototype.toString.call(no) !== '[object HTMLFormElement]') return undefined
  return getComputedStyle(no as Element).display === 'none'
    ? []
    : Reflect.get(Node.prototype, 'childNodes', no)
}

/** Um PDF no meio da página, ou um quadro de outro endereço do mesmo site: daqui não se leem, mas se abrem. */
function linkDoEmbutido(elemento: HTMLElement): HTMLAnchorElement[] {
  const link = document.createElement('a')
  link.href = elemento.getAttribute('src') ?? elemento.getAttribute('data') ?? ''
  const tipo = (elemento as HTMLIFrameElement).contentDocument?.contentType ?? elemento.getAttribute('type')
  const ehPdf = tipo === 'application/pdf' || /\.pdf$/i.test(link.pathname)
  const [daqui, dele] = [semWww(location.hostname), semWww(link.hostname)]
  const ehDoSite = link.origin !== location.origin && (daqui.endsWith(dele) || dele.endsWith(daqui))
  link.textContent = elemento.title || link.pathname.split('/').at(-1) || link.hostname
  return ehPdf || ehDoSite ? [link] : []
}

const semWww = (host: string): string => `.${host.replace(/^www\./, '')}`

function escolherLinks(ancoras: HTMLAnchorElement[], tetos: TetosDaExtracao) {
  const links = new Map<string, { texto: string; url: string }>()
  for (const ancora of ancoras) {
    if (links.size === tetos.links) break
    // Em um link de SVG, `href` não é texto.
    const [url = ''] = String(ancora.href).split('#')
    if (!/^https?:$/.test(ancora.protocol) || url.length > tetos.endereco || links.has(url)) continue
    const texto = textoEmLinhas(ancora).slice(0, tetos.rotulo + 1)
    if (texto) links.set(url, { texto, url })
  }
  return [...links.values()]
}

function textoEmLinhas(elemento: HTMLElement): string {
  // biome-ignore lint/performance/useDomNodeTextContent: o escondido não conta, e as linhas são as que se veem.
  const texto = elemento.innerText
  return String(texto ?? '')
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
