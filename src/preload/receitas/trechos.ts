import {
  casasDe,
  comCasas,
  ehNumeroPartido,
  escritoPeloEstilo,
  estaAfastado,
  estaRiscado,
} from '../numeros-partidos'
import { conteudoDe, ehCampo, ehClicavel, filhosDe, limpar } from './elementos'

/** Uma linha de texto como se vê: uma célula, um título, um selo, o que há entre duas quebras. */
export type Trecho = {
  texto: string
  /** De onde veio cada pedaço dele, em que altura do texto e em que lugar da página. */
  nos: { no: Node; inicio: number; lugar: number }[]
}

export type Lida = {
  trechos: Trecho[]
  clicaveis: Element[]
  /** Entre que lugares da página está tudo o que se vê em cada elemento. */
  lugares: Map<Element, [de: number, ate: number]>
}

const SEM_TEXTO = 'script, style, noscript, template, title, desc, datalist'
const NO_TEXTO = /^(inline|contents)$/

/** De uma vez só, na ordem em que se vê. */
export function lerPagina(): Lida {
  const lida: Lida = { trechos: [], clicaveis: [], lugares: new Map() }
  let atual: Trecho | undefined
  let lugar = 0
  const quebrar = () => {
    const texto = limpar(atual?.texto)
    if (atual && texto) lida.trechos.push({ ...atual, texto })
    atual = undefined
  }
  const escrever = (no: Node, bruto: string) => {
    const texto = bruto.replace(/\s+/g, ' ')
    if (!atual && texto.trim() === '') return
    atual ??= { texto: '', nos: [] }
    const antes = atual.texto
    const casas = no instanceof Text ? casasDe(antes, no) : undefined
    const aSeguir = antes === '' || antes.endsWith(' ') ? texto.trimStart() : texto
    atual.texto = casas ? antes.trimEnd() + casas : comCasas(antes + aSeguir)
    if (texto.trim()) atual.nos.push({ no, inicio: antes.length, lugar: lugar++ })
  }
  /** Uma figura, uma caixa de marcar ou um campo vazio também têm o seu lugar. */
  const escreverSozinho = (elemento: Element, texto: string) => {
    quebrar()
    lida.trechos.push({ texto, nos: [{ no: elemento, inicio: 0, lugar: lugar++ }] })
  }
  const ler = (no: Node, emCaixas: boolean): void => {
    if (no instanceof Text) escrever(no, no.data)
    else if (no.nodeName.toLowerCase() === 'br') quebrar()
    else if (no instanceof Element) lerElemento(no, emCaixas)
  }
  const lerElemento = (elemento: Element, emCaixas: boolean) => {
    const estilo = getComputedStyle(elemento)
    if (!estaAVista(elemento, estilo)) return
    const de = lugar
    const seClica = ehClicavel(elemento, estilo)
    if (ehCampo(elemento)) escreverSozinho(elemento, conteudoDe(elemento))
    else lerDentro(elemento, estilo, emCaixas)
    if (seClica && lugar === de) escreverSozinho(elemento, '')
    if (seClica) lida.clicaveis.push(elemento)
    lida.lugares.set(elemento, [de, lugar])
  }
  const lerDentro = (elemento: Element, estilo: CSSStyleDeclaration, emCaixas: boolean) => {
    const noTexto = emCaixas || (elemento !== document.body && NO_TEXTO.test(estilo.display))
    const afastado = noTexto && estaAfastado(estilo)
    if (!noTexto) quebrar()
    const partido = emCaixas || ehNumeroPartido(elemento)
    if (afastado) escrever(elemento, ' ')
    escrever(elemento, escritoPeloEstilo(elemento, '::before'))
    for (const filho of filhosDe(elemento)) ler(filho, partido)
    escrever(elemento, escritoPeloEstilo(elemento, '::after'))
    if (afastado) escrever(elemento, ' ')
    if (!noTexto) quebrar()
  }
  lerElemento(document.body, false)
  quebrar()
  return lida
}

function estaAVista(elemento: Element, estilo: CSSStyleDeclaration): boolean {
  const { display, visibility, opacity, position, overflow, overflowY } = estilo
  if (display === 'none' || visibility !== 'visible' || opacity === '0') return false
  if (estaRiscado(elemento, estilo) || elemento.matches(SEM_TEXTO)) return false
  const recolhido = overflowY === 'hidden' && elemento.clientHeight === 0 && !NO_TEXTO.test(display)
  if (position !== 'absolute') return !recolhido
  // O que só um leitor de tela ouve repete o preço, ou traz o antigo.
  const { width, height, right } = elemento.getBoundingClientRect()
  return right + scrollX > 0 && ((width > 1 && height > 1) || overflow === 'visible')
}
