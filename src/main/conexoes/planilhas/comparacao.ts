import { semAcentos } from '#shared/comparar'

/** O que ninguém vê, como um sinal de largura zero de um texto copiado, e um acento solto. */
const SEM_VALOR = /[\p{Diacritic}\p{Cf}]+/gu
/** "m²" é "m2" e "1º" é "1o". Aos pedaços: decompor um texto inteiro de sinais levaria tempo quadrático. */
const FORA_DO_ASCII = /[^ -~]{1,32}/g
/** O "^" e o "`" são acentos soltos. */
const FORA_DO_COMUM = /[^ -~]|[\^`]/

/** Acento, maiúscula e espaço a mais nunca separam dois nomes ou dois valores. */
export function chaveDeComparacao(texto: string): string {
  const chave = semAcentos(texto)
  const limpa = FORA_DO_COMUM.test(chave)
    ? // O sinal dos graus passa pelo de um ordinal.
      chave
        .replaceAll('°', 'o')
        .replace(/\p{Pd}|−/gu, '-')
        .replace(FORA_DO_ASCII, (sinais) => sinais.normalize('NFKC'))
        .replace(SEM_VALOR, '')
    : chave
  return limpa.replace(/\s{2,}|[^\S ]/g, ' ').trim()
}
