/*
 * Keeps the people the page starts with and the rules for turning phone numbers into chat ids,
 * labels and stored digits. Numbers are digits with the country code, and they identify a person
 * throughout.
 */
import type { FalaNaPagina, Pessoa } from '../tipos'

export const GESTOR: Pessoa = { nome: 'Paulo Reis', numero: '5511990000000' }
export const PRIMEIRA_CLIENTE: Pessoa = { nome: 'Ana Souza', numero: '5511990000001' }
const SEGUNDO_CLIENTE: Pessoa = { nome: 'Bruno Lima', numero: '5521990000002' }

export const CELULAR_DA_EMPRESA = 'Celular da empresa'

/** Entra também quem só recebeu: uma Obrela pode escrever a qualquer número. */
export function todasAsPessoas(novas: Pessoa[], falas: FalaNaPagina[]): Pessoa[] {
  // A Map holds one entry per number and keeps its first position, so a later name replaces the
  // earlier one without moving the person in the list.
  const porNumero = new Map([PRIMEIRA_CLIENTE, SEGUNDO_CLIENTE, GESTOR].map((uma) => [uma.numero, uma]))
  for (const { autor, chat } of falas) {
    const numero = autor?.numero ?? /^(\d+)@c\.us$/.exec(chat)?.[1]
    // An author's name replaces the known one, but a bare recipient is added only if new, so a
    // name is not lost to an empty one. Group chats do not match the pattern.
    if (numero && (autor || !porNumero.has(numero))) porNumero.set(numero, autor ?? { nome: '', numero })
  }
  for (const nova of novas) porNumero.set(nova.numero, nova)
  return [...porNumero.values()]
}

export const chatDa = ({ numero }: Pessoa): string => `${numero}@c.us`

/**
 * 5511990000003 becomes +55 11 99000-0003; a number of another shape only gains the plus sign.
 */
export const telefone = ({ numero }: Pessoa): string =>
  `+${numero.replace(/^(55)(\d{2})(\d{4,5})(\d{4})$/, '$1 $2 $3-$4')}`

/** Sem o código do país, é do Brasil. */
export function numeroDigitado(telefone: string): string {
  // "11 99000-0003" has 11 digits and gains 55 in front; 12 digits or more, or a plus sign, leave
  // the digits as typed.
  const digitos = telefone.replace(/\D/g, '')
  return digitos.length > 11 || telefone.includes('+') ? digitos : `55${digitos}`
}

export const nomeDa = (pessoa: Pessoa): string => pessoa.nome || 'Sem nome'

export const rotuloDoNumero = (slot: number): string =>
  slot === 0 ? 'Número principal' : `Número ${slot + 1}`
