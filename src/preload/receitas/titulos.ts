import type { AlvoDoPasso } from '#shared/receitas'
import { lerData } from './datas'
import { TITULOS, todos, vemAntes } from './elementos'
import { irmasDe } from './linhas'
import { chaveDe, soPalavras, temAsPalavras } from './palavras'
import { textoAVista } from './pedacos'

type Titulo = { titulo: Element; texto: string; nivel: number }

/** Os títulos sob os quais ele está, do mais perto para o mais longe. */
export function titulosAcimaDe(elemento: Element): Titulo[] {
  const titulos: Titulo[] = []
  // Um título que se clica não está sob o que vem antes dele, do mesmo nível.
  const proprio = elemento.closest(TITULOS)
  const teto = proprio ? nivelDe(proprio) : 8
  for (const titulo of todos(TITULOS).toReversed()) {
    const nivel = nivelDe(titulo)
    const texto = textoAVista(titulo)
    const serve = texto && nivel < (titulos.at(-1)?.nivel ?? teto) && vemAntes(titulo, elemento)
    if (serve && !titulo.contains(elemento) && !ehDeOutroCartao(titulo, elemento))
      titulos.push({ titulo, texto, nivel })
  }
  return titulos
}

const nivelDe = (titulo: Element): number =>
  Number(/^h(\d)$/.exec(titulo.localName)?.[1] ?? titulo.ariaLevel ?? 7)

/** O título da seção dele e, quando outros só diferem em números ou datas, o que o distingue deles. */
export function secaoDe(elemento: Element): Pick<AlvoDoPasso, 'secao' | 'secaoPor'> {
  const [acima] = titulosAcimaDe(elemento)
  if (!acima || ehDaPagina(acima.titulo)) return {}
  const { titulo, texto: secao } = acima
  const parecidos = parecidosCom(secao)
  if (!lerData(secao)) return { secao, secaoPor: parecidos.length > 1 ? 'nome' : undefined }
  const naPonta = parecidos[0] === titulo ? 'primeira' : parecidos.at(-1) === titulo && 'ultima'
  return { secao, secaoPor: naPonta || 'nome' }
}

/** O que está sob outro título é de outra lista, ou de outra conta, mesmo que só reste ele. */
export function estaNaSecao(elemento: Element, { secao, secaoPor, pagina }: AlvoDoPasso): boolean {
  if (pagina && paginaDe(elemento) !== pagina) return false
  if (!secao) return true
  const acima = titulosAcimaDe(elemento)
  if (secaoPor === 'nome') return acima.some(({ texto }) => chaveDe(texto) === chaveDe(secao))
  if (!secaoPor) return acima.some(({ texto }) => temAsPalavras(texto, secao))
  const daPonta = parecidosCom(secao).at(secaoPor === 'primeira' ? 0 : -1)
  return acima.some(({ titulo }) => titulo === daPonta)
}

/** As palavras do título da página toda. */
export function paginaDe(elemento: Element): string {
  const daPagina = titulosAcimaDe(elemento).find(({ titulo }) => ehDaPagina(titulo))
  return soPalavras(daPagina?.texto ?? '')
}

/** O título da página toda diz a situação de um pedido, e muda com ela. */
const ehDaPagina = (titulo: Element): boolean => titulo.matches('h1') && todos('h1').length === 1

const parecidosCom = (secao: string): Element[] =>
  todos(TITULOS).filter((titulo) => soPalavras(textoAVista(titulo)) === soPalavras(secao))

/** Ou de outra seção igual à dele. */
function ehDeOutroCartao(titulo: Element, elemento: Element): boolean {
  for (let nivel = titulo.parentElement; nivel && !nivel.contains(elemento); nivel = nivel.parentElement)
    if (irmasDe(nivel, titulo).length > 1) return true
  return false
}
