import { type Celula, Numero } from './grade'
import { escritaDaColuna } from './leitura'

type Leitor = (celula: Celula) => number | undefined

const BRASILEIRO = /^-?(?:[1-9]\d{0,2}(?:\.\d{3})+|\d*)(?:,\d+)?$/
const AMERICANO = /^-?(?:[1-9]\d{0,2}(?:,\d{3})+|\d*)(?:\.\d+)?$/
/** A de "8 pessoas", de "30,5 m²" e de "15%", e o "D" de um saldo devedor. */
const UNIDADE = /(?<=^\D{0,4}[\d.,]+) ?(\p{L}{1,15}?[²³]?|%)s?$/iu

/** O que cada célula de uma coluna soma e compara; `undefined`, quando ela não diz um número. */
export function leitorDeNumeros(celulas: Celula[]): Leitor {
  const textos = celulas.filter((celula) => typeof celula === 'string' && /\d/.test(celula)).map(String)
  const unidades = new Set(textos.flatMap((texto) => UNIDADE.exec(texto.trim())?.[1]?.toLowerCase() ?? []))
  // Com duas, como em "500 g" e "2 kg", a soma não diria nada.
  const soONumero = (texto: string) =>
    semSinais(unidades.size === 1 ? texto.trim().replace(UNIDADE, '') : texto)
  const numeros = textos.map(soONumero).filter((texto) => !/[^\d.,-]/.test(texto))
  const ler = escritaDaColuna(numeros, [lerBrasileiro, lerAmericano])
  return (celula) => {
    if (celula instanceof Numero) return celula.valor
    const numero = soONumero(celula)
    return ler(numero) ?? lerBrasileiro(numero) ?? lerAmericano(numero)
  }
}

const lerBrasileiro = (texto: string): number | undefined =>
  BRASILEIRO.test(texto) && /\d/.test(texto) ? Number(texto.replaceAll('.', '').replace(',', '.')) : undefined

const lerAmericano = (texto: string): number | undefined =>
  AMERICANO.test(texto) && /\d/.test(texto) ? Number(texto.replaceAll(',', '')) : undefined

/** "(10,00)" e "10,00-" são o que se deve. */
function semSinais(celula: string): string {
  const texto = celula.replace(/r\$|\s|^\s*\+/gi, '')
  return /^\(.+\)$|^[^-].*-$/.test(texto) ? `-${texto.replace(/[()-]/g, '')}` : texto
}
