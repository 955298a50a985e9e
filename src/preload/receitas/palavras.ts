import { semAcentos } from '#shared/comparar'
import { semDatas } from './datas'
import { limpar } from './elementos'

/** O que se lê muda todo dia; a espécie dele, não. */
export type Especie = 'dinheiro' | 'número' | 'data' | 'texto' | 'frase' | 'nada'

const DINHEIRO = /(?:R\$|US\$|€|\$)\s?[-−–]?\s?\d/

export function especieDe(texto: string): Especie {
  const [antes, ...depois] = texto.split(DINHEIRO)
  if (depois.length > 0) return /\p{L}/u.test(antes ?? '') ? 'frase' : 'dinheiro'
  if (!/[\p{L}\d]/u.test(texto)) return 'nada'
  const semData = semDatas(texto)
  if (!/[\p{L}\d]/u.test(semData)) return 'data'
  // "41", "4,7 (198)", "402 kWh" e "3 pedidos"; "2º bimestre" é um nome.
  const ehNumero = !/\p{L}/u.test(texto) || /^[^\p{L}\d…]*\d[\d.,/-]*\s?%?\s?\p{L}*\.?$/u.test(semData)
  return ehNumero ? 'número' : 'texto'
}

/** Um texto continua o mesmo com outra caixa, outro espaço ou sem o acento. */
export const chaveDe = (texto: string): string => limpar(semAcentos(texto))

const PRECO =
  /(?:[-−–+]\s?)?(?:R\$|US\$|€|\$)\s?[-−–]?\s?\d[\d.,]*|[-−–+]?\d[\d.]*,\d+(?!\s?(?:\p{L}|\d))|[-−–+]?\d[\d.,]*\s?%|[([]\s*\d+[^)\]]*[)\]]/giu

/** "Açaí 5 kg: R$ 18,90" é a linha "Açaí 5 kg", e "Carrinho (4)", o "Carrinho"; de um preço sozinho não sobra nada. */
export const semPreco = (texto: string): string =>
  limpar(texto.replace(PRECO, '')).replace(/^[\s:–—-]+|[\s:–—-]+$/g, '')

const SAUDACAO = /(?<!\p{L})(?:bom dia|boa (?:tarde|noite)|ol[áa]|oi)(?!\p{L})/giu
/** Com o que ele conta: "4 itens", "2º", "(3)", "R$ 5,00". */
const CONTAGEM = /([#(]\s*|r\$\s*)?(\d[\d.,]*)(?:([ºª°%])|\s?(\p{L}{1,3})\p{L}*)?/gu

/** Uma data, uma contagem ou uma saudação não fazem de um texto outro; "parcela 2" e um código sozinho fazem. */
export const mesmasPalavras = (um: string, outro: string): boolean => semOQueMuda(um) === semOQueMuda(outro)

/** "Pedido 81" e "Pedido 112" são a mesma parte do site; "Loja 1" e "Loja 2", não. */
export const mesmoTitulo = (um: string, outro: string): boolean => semNumeracao(um) === semNumeracao(outro)

export const semNumeracao = (texto: string): string => semOQueMuda(texto.replace(/(\p{L}\s+)\d{2,}/gu, '$1'))

export function semOQueMuda(texto: string): string {
  const fixo = semAcentos(semDatas(texto.replace(SAUDACAO, '…')))
  const semContagens = fixo.replace(CONTAGEM, (_tudo, marca, numero, depois, contado) => {
    // Do que se conta basta o começo: "1 item", "4 itens".
    if (contado) return contado
    return !marca && depois !== '%' && /^\d\d?$/.test(numero) ? numero : ''
  })
  return (/\p{L}/u.test(fixo) ? semContagens : fixo).replace(/[^\p{L}\d…]+/gu, ' ').trim()
}
