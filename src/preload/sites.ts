import type { ScriptsDasPaginas, TetosDaExtracao } from '#shared/scripts-das-paginas'

// O que roda nas páginas de fora, em um mundo à parte: os scripts delas não veem nem trocam nada daqui.
export default { extrair, ficarNaWeb, manterTitulo, fixarPapel } satisfies ScriptsDasPaginas['sites']

/** Corta aqui, com uma letra de sobra: o texto de uma página pode ser maior que a memória do aplicativo. */
function extrair(tetos: TetosDaExtracao) {
  for (const elemento of document.querySelectorAll('script, style, noscript, svg')) elemento.remove()

  const vistos = new Set<string>()
  const links: { texto: string; url: string }[] = []
  for (const ancora of document.querySelectorAll<HTMLAnchorElement>('a[href]')) {
    if (links.length === tetos.links) break
    // Em um link de SVG, `href` não é texto.
    const [url = ''] = String(ancora.href).split('#')
    if (!/^https?:$/.test(ancora.protocol) || url.length > tetos.endereco || vistos.has(url)) continue
    vistos.add(url)
    const texto = textoAVista(ancora).slice(0, tetos.rotulo + 1)
    if (texto) links.push({ texto, url })
  }
  return {
    titulo: document.title.slice(0, tetos.titulo + 1),
    texto: textoAVista(document.body).slice(0, tetos.texto + 1),
    links,
  }
}

function textoAVista(elemento: HTMLElement | null): string {
  // biome-ignore lint/performance/useDomNodeTextContent: o escondido não conta, e as linhas são as que se veem.
  const texto = elemento?.innerText
  return String(texto ?? '')
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** O navegador já barra um "whatsapp:" ou um "mailto:", mas poria a página de erro no lugar da que está aberta. */
function ficarNaWeb(esquemas: string[]): void {
  navigation.addEventListener('navigate', (evento) => {
    if (!esquemas.includes(evento.destination.url.split(':')[0] ?? '')) evento.preventDefault()
  })
}

/** O título de uma janela de site é sempre o da página: não há opção que o fixe. */
function manterTitulo(titulo: string): void {
  if (window !== top) return
  document.addEventListener('readystatechange', () => {
    document.title = titulo
  })
}

/** O `@page` da própria página venceria o papel pedido. */
function fixarPapel(margem: string): void {
  const papel = new CSSStyleSheet()
  papel.replaceSync(`@page { size: A4 !important; margin: ${margem} !important }`)
  document.adoptedStyleSheets = [papel]
}
