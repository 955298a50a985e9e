import { listaDe, primeirosCaracteres, registroDe } from '#main/base/texto'

export type LinkDaPagina = { n: number; texto: string; url: string }
export type Extraido = { titulo: string; texto: string; cortado: boolean; links: LinkDaPagina[] }

const TETO_DE_TEXTO = 6_000
const TETO_DE_LINKS = 30
const TETO_DO_TITULO = 200
const TETO_DO_ROTULO = 90
/** Um endereço pode ter megabytes, e cada um vai inteiro para o modelo. */
export const TETO_DO_ENDERECO = 2_000

/** Corta lá dentro, com uma letra de sobra: o texto de uma página pode ser maior que a memória do aplicativo. */
export const EXTRATOR = String.raw`(() => {
  const limpar = (texto) => String(texto ?? '').replace(/[ \t]+/g, ' ').replace(/\n{3,}/g, '\n\n').trim()
  for (const elemento of document.querySelectorAll('script, style, noscript, svg')) elemento.remove()

  const vistos = new Set()
  const links = []
  for (const ancora of document.querySelectorAll('a[href]')) {
    if (links.length === ${TETO_DE_LINKS}) break
    const url = String(ancora.href).split('#')[0]
    if (!/^https?:$/.test(ancora.protocol) || url.length > ${TETO_DO_ENDERECO} || vistos.has(url)) continue
    vistos.add(url)
    const texto = limpar(ancora.innerText).slice(0, ${TETO_DO_ROTULO + 1})
    if (texto) links.push({ texto, url })
  }
  return {
    titulo: document.title.slice(0, ${TETO_DO_TITULO + 1}),
    texto: limpar(document.body?.innerText).slice(0, ${TETO_DE_TEXTO + 1}),
    links,
  }
})()`

export function lerExtraido(bruto: unknown): Extraido {
  const { titulo, texto, links } = registroDe(bruto)
  return {
    titulo: ate(titulo, TETO_DO_TITULO),
    texto: ate(texto, TETO_DE_TEXTO),
    cortado: typeof texto === 'string' && texto.length > TETO_DE_TEXTO,
    links: listaDe(links)
      .slice(0, TETO_DE_LINKS)
      .map(registroDe)
      .map((link, i) => ({
        n: i + 1,
        texto: ate(link.texto, TETO_DO_ROTULO),
        url: ate(link.url, TETO_DO_ENDERECO),
      })),
  }
}

const ate = (valor: unknown, teto: number): string =>
  typeof valor === 'string' ? primeirosCaracteres(valor, teto) : ''
