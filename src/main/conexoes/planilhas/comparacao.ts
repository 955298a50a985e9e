import { semAcentos } from '#shared/comparar'

/** O que ninguém vê, como um sinal de largura zero de um texto copiado, e um acento solto. */
const SEM_VALOR = /[\p{Diacritic}\p{Cf}]+/gu
/** "1° A", com o sinal dos graus, é o "1º A". */
const ORDINAL = /[°º]/g
/** O "^" e o "`" são acentos soltos. */
const FORA_DO_COMUM = /[^ -~]|[\^`]/

/** Acento, maiúscula e espaço a mais nunca separam dois nomes ou dois valores. */
export function chaveDeComparacao(texto: string): string {
  const chave = semAcentos(texto)
  const limpa = FORA_DO_COMUM.test(chave)
    ? chave.replace(ORDINAL, 'o').replaceAll('ª', 'a').replace(SEM_VALOR, '')
    : chave
  return limpa.replace(/\s{2,}|[^\S ]/g, ' ').trim()
}
