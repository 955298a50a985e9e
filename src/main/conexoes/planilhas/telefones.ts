import { digitosDoNumero } from '#main/base/chats'
import type { Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import type { Celula } from './grade'

export const SO_UM_TELEFONE = /^[\d\s+().-]+$/
const CELULAS_DA_AMOSTRA = 50_000
const DO_BRASIL = /^55(\d\d)(\d{8,9})$/
/** O zero do interurbano, também em "(0xx41)"; "98800-0203", "9 8800 0203" ou "988 000 203". */
const TELEFONE =
  /(?<!\d)(?:(?<!\+|\+\d{1,3}[ .-]?)(?:\+?55[ .-]*)?\(?(?:0(?:xx)?)?(\d\d)\)?[ .-]*)?((?:9[ .-]?)?\d{4}[ .-]*\d{4}|9\d\d \d{3} \d{3})(?!\d)/g

/**
 * O número verificado de quem escreve, em qualquer lugar da célula: com ou sem o país e o nono dígito. Sem o DDD, pode
 * ser o de alguém de outra cidade.
 */
export function procurarTelefone(numero: string): Record<'ehDele' | 'semDDD', (celula: Celula) => boolean> {
  const [, ddd, local = ''] = DO_BRASIL.exec(numero) ?? []
  if (!ddd) {
    const deFora = new RegExp(String.raw`\+${[...digitosDoNumero(numero)].join('[ ().-]*')}(?!\d)`)
    return { ehDele: (celula) => deFora.test(String(celula)), semDDD: () => false }
  }
  const dele = semNono(local)
  return {
    ehDele: (celula) => telefonesDe(celula).includes(ddd + dele),
    semDDD: (celula) => telefonesDe(celula).join() === dele && digitosDoNumero(String(celula)).length < 10,
  }
}

/** Duas células só com telefones, e os de uma estão todos na outra. */
export function saoOsMesmosTelefones(uma: Celula, outra: Celula): boolean {
  const [menos = [], mais = []] = [uma, outra]
    .map((celula) => (/\p{L}/u.test(String(celula)) ? [] : telefonesDe(celula)))
    .sort((um, outro) => um.length - outro.length)
  return menos.length > 0 && menos.every((telefone) => telefone.length > 9 && mais.includes(telefone))
}

/** Com o DDD: sem ele, pode ser uma quantia. */
export const temTelefone = (celula: Celula): boolean => telefonesDe(celula).some(({ length }) => length > 9)

/** Sempre escritos do mesmo jeito. Em "(31) 3222-0202 / 98701-0202", o DDD do primeiro vale para os seguintes. */
function telefonesDe(celula: Celula): string[] {
  let ddd = ''
  return [...chaveDeComparacao(String(celula)).matchAll(TELEFONE)].map(([, dele = ddd, local = '']) => {
    ddd = dele
    return ddd + semNono(digitosDoNumero(local))
  })
}

/** Só um celular tem o nono dígito. */
const semNono = (local: string): string => local.replace(/^9(?=[6-9]\d{7}$)/, '')

/** As colunas em que há um telefone sem DDD, pelas primeiras linhas. */
export function colunasSemDDD({ colunas, linhas }: Visao): string[] {
  const amostra = linhas.slice(0, Math.ceil(CELULAS_DA_AMOSTRA / colunas.length))
  const semDDD = (celula: Celula = '') =>
    typeof celula === 'string' && /^\D*(?:9[ .-]?)?\d{4}[ .-]?\d{4}\D*$/.test(celula)
  return colunas.filter((_, coluna) => amostra.some((linha) => semDDD(linha[coluna])))
}
