import { semAcentos } from '#shared/comparar'
import { semDatas } from './datas'
import { comecoDe, limpar, TETO_DO_TEXTO } from './elementos'

/** Um contador entre parênteses também muda sozinho. */
const PRECO =
  /(?:[-−–+]\s?)?(?:R\$|US\$|€|\$)\s?[-−–]?\s?\d[\d.,]*|[-−–+]?\d[\d.]*,\d+(?!\s?(?:\p{L}|\d))|[-−–+]?\d[\d.,]*\s?%|[([]\s*\d+\s*[)\]]/giu

/** Um texto continua o mesmo com outra caixa, outro espaço ou sem o acento. */
export const chaveDe = (texto: string): string => limpar(semAcentos(texto))

/** Só as palavras: um número, com o que ele conta, uma data ou um preço não fazem de um texto outro texto. */
export const soPalavras = (texto: string): string =>
  limpar(
    chaveDe(semDatas(texto).replace(/R\$/g, ' '))
      .replace(/\d[\d.,]*\s?\p{L}*/gu, ' ')
      .replace(/[^\p{L}]+/gu, ' '),
  )

/** De "2º bimestre", "Loja 2" ou "Parcela 3", o número que é parte do nome; "4 itens" é uma contagem. */
const NUMERO_DO_NOME = /(?<![\p{L}\d.,/-])\d{1,2}(?:[ºª°]|(?![\d.,/:%]|\s?\p{L}))/gu

/** De "(38 avaliações)" não sobraria nada: aí a contagem é o próprio nome. */
const comparavel = (texto: string): string =>
  [
    soPalavras(texto) || limpar(chaveDe(texto).replace(/[^\p{L}]+/gu, ' ')),
    ...(semPreco(semDatas(texto)).match(NUMERO_DO_NOME) ?? []),
  ].join(' ')

const SAUDACAO = /(?<!\p{L})(?:bom dia|boa (?:tarde|noite)|ol[áa]|oi)(?!\p{L})/giu
/** Com o que ele conta: "4 itens", "2º", "(3)", "R$ 5,00". */
const CONTAGEM = /([#(]\s*|r\$\s*)?(\d[\d.,]*)(?:([ºª°%])|\s?(\p{L}{1,3})\p{L}*)?/gu

/** Uma data, uma contagem ou uma saudação não fazem de um texto outro; "parcela 2" e um código sozinho fazem. */
export const mesmasPalavras = (um: string, outro: string): boolean => semOQueMuda(um) === semOQueMuda(outro)

export function semOQueMuda(texto: string): string {
  const fixo = semAcentos(semDatas(texto.replace(SAUDACAO, '…')))
  const semContagens = fixo.replace(CONTAGEM, (_tudo, marca, numero, depois, contado) => {
    // Do que se conta basta o começo: "1 item", "4 itens".
    if (contado) return contado
    return !marca && depois !== '%' && /^\d\d?$/.test(numero) ? numero : ''
  })
  return (/\p{L}/u.test(fixo) ? semContagens : fixo).replace(/[^\p{L}\d…]+/gu, ' ').trim()
}

/** "Açaí 5 kg: R$ 18,90" é a linha "Açaí 5 kg"; de um preço sozinho não sobra nada. */
export const semPreco = (texto: string): string =>
  limpar(texto.replace(PRECO, '')).replace(/^[\s:–—-]+|[\s:–—-]+$/g, '')

export const ehSoNumero = (texto: string): boolean =>
  /\d/.test(texto) && !/\p{L}/u.test(texto.replace(/R\$/g, ''))

/** Os que têm este texto, ou o começo dele que ficou gravado; sem um igual, os que só diferem em números, datas e contagens. */
export function comOTexto<T>(itens: readonly T[], ler: (item: T) => string, texto: string): T[] {
  const doComeco = (chave: (texto: string) => string) => {
    const procurado = chave(comecoDe(texto, TETO_DO_TEXTO))
    return procurado ? itens.filter((item) => chave(comecoDe(ler(item), TETO_DO_TEXTO)) === procurado) : []
  }
  const iguais = doComeco(chaveDe)
  return iguais.length > 0 ? iguais : doComeco(comparavel)
}

export const temAsPalavras = (texto: string, procurado: string): boolean =>
  comOTexto([texto], (um) => um, procurado).length > 0

/** Cada regra só aperta: a que não deixaria nenhum não conta. */
export function afunilar<T>(itens: T[], ...regras: ((item: T) => boolean)[]): T[] {
  return regras.reduce((restam, regra) => {
    const melhores = restam.length > 1 ? restam.filter(regra) : []
    return melhores.length > 0 ? melhores : restam
  }, itens)
}
