import { digitosDoNumero, formasDoMesmoNumero, numeroDoPiloto } from '#main/base/chats'
import type { Visao } from './colunas'
import { TRACO } from './comparacao'

/** O nome de uma coluna, ou de um campo, em que há telefones. */
export const DE_TELEFONE = /fone|tel|cel|whats|zap/i
const CELULAS_DA_AMOSTRA = 50_000
/** Só o que faz parte de um telefone; outra coisa no meio, e são dois. */
const TRECHO = /\+?[^\S\n]?[\d(][\d().\-\t\u00a0 ]*/g
const SO_DIGITOS = /^\s*\d+\s*$/
/** De um celular, os três grupos de três: "41 988 000 203". */
const ASSINANTE = String.raw`(?:(?:9[\s.-]?)?\d{4}[\s.-]*\d{4}|9\d\d[\s.]\d{3}[\s.]\d{3})(?!\d)`
const COM_DDD = new RegExp(
  String.raw`(?<![\d+])(?:\+?\s?55[\s.-]*)?\(?\s?0?[1-9]\d\s?\)?[\s.-]*${ASSINANTE}`,
  'g',
)
const SEM_DDD = /(?<!\d)(?:9[\s.-]?)?\d{4}[\s.-]*\d{4}(?!\d)/g
const SEM_O_NONO_DIGITO = -8
const RAMAL = /\b(?:ramal|rm|r|ext)\b[\s.:]*(\d+)/i

/** Os telefones de uma célula, com país e DDD. O que veio sem DDD não é de ninguém. */
export function telefonesDa(celula: string): string[] {
  if (!/\d{3}/.test(celula)) return []
  const trechos =
    celula
      .replace(/\p{Cf}+/gu, '')
      .replace(TRACO, '-')
      .match(TRECHO) ?? []
  return trechos.flatMap((trecho) => {
    const inteiro = lerTelefone(trecho)
    return inteiro ? [inteiro] : (trecho.match(COM_DDD) ?? []).map(numeroDoPiloto)
  })
}

/** O que há de telefone sem DDD: cada um pode ser de qualquer cidade. */
export const locaisDa = (celula: string): string[] =>
  (celula.replace(COM_DDD, ' ').match(SEM_DDD) ?? []).map(localDe)

/** O número dentro da cidade, igual com e sem o nono dígito. */
export const localDe = (telefone: string): string => digitosDoNumero(telefone).slice(SEM_O_NONO_DIGITO)

/** As colunas em que há um telefone sem DDD, pelas primeiras linhas. */
export function colunasSemDDD({ colunas, linhas }: Visao): string[] {
  const amostra = linhas.slice(0, Math.ceil(CELULAS_DA_AMOSTRA / colunas.length))
  return colunas.filter((_, coluna) => amostra.some((linha) => temTelefoneSemDDD(linha.at(coluna) ?? '')))
}

/** Em uma linha com vários ramais, cada um é de uma pessoa. */
export const ramalDa = (celula: string): string => RAMAL.exec(celula)?.[1] ?? ''

export const mesmoTelefone = (um: string, outro: string): boolean => formasDoMesmoNumero(um).includes(outro)

const temTelefoneSemDDD = (celula: string): boolean =>
  locaisDa(celula).length > 0 && telefonesDa(celula).length === 0

function lerTelefone(escrito: string): string {
  const numero = numeroDoPiloto(escrito)
  // O "+" diz que o país já está ali: "+55 99000-0001" não tem DDD, e não é de quem mora no DDD 55.
  if (escrito.includes('+')) return numero && digitosDoNumero(escrito).replace(/^550+/, '55')
  // Um CPF e um telefone com ramal têm a conta de dígitos de outro telefone, mas não acabam em quatro juntos.
  if (!/\d{4}\D*$/.test(escrito)) return ''
  // Com espaços, os dígitos a mais são de outra coisa, como o número de uma casa.
  return numero.length > 13 || !numero.startsWith('55') ? (SO_DIGITOS.test(escrito) ? numero : '') : numero
}
