import { digitosDoNumero, formasDoMesmoNumero } from '#main/base/chats'
import type { Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import { type Celula, Numero } from './grade'

export const SO_UM_TELEFONE = /^[\d\s+().-]+$/
const CELULAS_DA_AMOSTRA = 50_000
const DO_BRASIL = /^55(\d\d)(9?)(\d{4})(\d{4})$/
/** O zero do interurbano, também em "(0xx41)". */
const ATE_O_DDD = String.raw`(?<![\d+]|\+\d{1,3}[ .-]?)(?:\+?55[ .-]*)?\(?(?:0(?:xx)?)?`

/** Em "(31) 3222-0202 / 98701-0202", o DDD do primeiro vale para os seguintes. */
const OUTROS_DA_CIDADE = String.raw`(?:(?:9[ .-]?)?\d{4}[ .-]?\d{4}(?!\d)[^\d+(]+)*`

/**
 * O número verificado de quem escreve, em qualquer lugar da célula: com ou sem o país e o nono dígito. Sem o DDD, pode
 * ser o de alguém de outra cidade.
 */
export function procurarTelefone(numero: string): Record<'ehDele' | 'semDDD', (celula: Celula) => boolean> {
  const [, ddd] = DO_BRASIL.exec(numero) ?? []
  if (!ddd) {
    const deFora = new RegExp(String.raw`\+${[...digitosDoNumero(numero)].join('[ ().-]*')}(?!\d)`)
    return { ehDele: (celula) => deFora.test(String(celula)), semDDD: () => false }
  }
  const local = `(?:${formasDoMesmoNumero(numero).map(dentroDaCidade).join('|')})`
  const completo = new RegExp(String.raw`${ATE_O_DDD}${ddd}\)?[ .-]*${OUTROS_DA_CIDADE}${local}(?!\d)`)
  const sozinho = new RegExp(`^\\D*${local}\\D*$`)
  return {
    ehDele: (celula) => completo.test(chaveDeComparacao(String(celula))),
    semDDD: (celula) => sozinho.test(chaveDeComparacao(String(celula))),
  }
}

/** "98800-0203", "9 8800 0203" ou "988 000 203". */
function dentroDaCidade(numero: string): string {
  const [, , nove, comeco = '', fim = ''] = DO_BRASIL.exec(numero) ?? []
  const emQuatro = `${comeco}[ .-]*${fim}`
  return nove ? `9[ .-]?${emQuatro}|${`9${comeco}${fim}`.replace(/(...)(...)/, '$1 $2 ')}` : emQuatro
}

const COM_DDD = new RegExp(
  String.raw`(?<!\d)(?:${ATE_O_DDD}(\d\d)\)?[ .-]*)?(9?)[ .-]?(\d{4})[ .-]?(\d{4})(?!\d)`,
  'g',
)

/** Duas células só com telefones, e os de uma estão todos na outra, escritos como forem. */
export function saoOsMesmosTelefones(uma: Celula, outra: Celula): boolean {
  const [dela, daOutra] = [telefonesDe(uma), telefonesDe(outra)]
  const [menos, mais] = dela.length < daOutra.length ? [dela, daOutra] : [daOutra, dela]
  return menos.length > 0 && menos.every((telefone) => mais.includes(telefone))
}

/** Com o DDD e sem o nono dígito de um celular; nenhum, se há um que não diz de que cidade é. */
function telefonesDe(celula: Celula): string[] {
  const chave = chaveDeComparacao(String(celula))
  let ddd = ''
  const telefones = [...chave.matchAll(COM_DDD)].map(([, dele = ddd, nove, comeco = '', fim]) => {
    ddd = dele
    return ddd && `${ddd}${/^[6-9]/.test(comeco) ? '' : nove}${comeco}${fim}`
  })
  return /\p{L}/u.test(chave) || telefones.includes('') ? [] : telefones
}

/** As colunas em que há um telefone sem DDD, pelas primeiras linhas. */
export function colunasSemDDD({ colunas, linhas }: Visao): string[] {
  const amostra = linhas.slice(0, Math.ceil(CELULAS_DA_AMOSTRA / colunas.length))
  return colunas.filter((_, coluna) => amostra.some((linha) => temTelefoneSemDDD(linha[coluna] ?? '')))
}

const temTelefoneSemDDD = (celula: Celula): boolean =>
  celula instanceof Numero ? false : /^\D*(?:9[ .-]?)?\d{4}[ .-]?\d{4}\D*$/.test(celula)
