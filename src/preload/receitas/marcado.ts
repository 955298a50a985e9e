import { temLetras } from './nomes'
import { ehOMesmoTrecho, type Trecho, textoAVista, trechosDe } from './trechos'
import { FORMAS, type Forma, type Valor, valoresDe } from './valores'

/** A linha digitável de um boleto, ou "10233-7": um pedaço dele não serve para nada. */
const CODIGO_COMPRIDO = /^\d[\d.\s/]*-\d[\d.\s-]*$|^[\d.\s-]{20,}$/

export type Ponto = { x: number; y: number }

/** O que o gestor quis marcar: o número mais perto do clique ou, onde não há um, o texto. */
export function valorMarcado(elemento: Element, ponto: Ponto): Valor | undefined {
  const dele = trechosDe([document.body]).filter(({ nos }) => nos.some(({ no }) => elemento.contains(no)))
  const { trecho = dele[0], altura = 0 } = ondeCaiu(dele, elemento, ponto)
  if (!trecho) return undefined
  const noTrecho = (forma: Forma) =>
    valoresDe([document.body], forma).filter((valor) => ehOMesmoTrecho(valor.trecho, trecho))
  const distancia = ({ inicio, fim }: Valor) => Math.max(inicio - altura, altura - fim, 0)
  const maisPerto = (valores: Valor[]) => valores.toSorted((um, outro) => distancia(um) - distancia(outro))[0]

  const numeros = FORMAS.filter((forma) => forma !== 'texto').flatMap(noTrecho)
  const dePreco = numeros.filter(({ forma }) => forma === 'preço' || forma === 'decimal')
  const soNumero = !temLetras(textoAVista(elemento))
  const numero = maisPerto(soNumero ? numeros : dePreco)
  if (numero && !CODIGO_COMPRIDO.test(textoAVista(elemento))) return numero
  const textos = noTrecho('texto').filter((valor) => distancia(valor) === 0)
  return textos.toSorted((um, outro) => um.texto.length - outro.texto.length)[0]
}

function ondeCaiu(
  trechos: Trecho[],
  elemento: Element,
  { x, y }: Ponto,
): { trecho?: Trecho; altura?: number } {
  const lugar = document.caretPositionFromPoint(x, y)
  const doClique = lugar && elemento.contains(lugar.offsetNode) ? lugar.offsetNode : undefined
  for (const trecho of trechos) {
    const achado = trecho.nos.find(({ no }) => (doClique ? no === doClique : elemento.contains(no)))
    if (!achado) continue
    const antes = doClique instanceof Text ? doClique.data.slice(0, lugar?.offset) : ''
    return { trecho, altura: achado.inicio + antes.replace(/\s+/g, ' ').trimStart().length }
  }
  return {}
}
