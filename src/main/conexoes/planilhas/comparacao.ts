/** Decompor reordena os sinais, em tempo quadrático quando o texto inteiro é de acentos. */
const LETRAS_POR_VEZ = 256
const PEDACO = new RegExp(`.{1,${LETRAS_POR_VEZ}}`, 'gsu')

/** Os sinais de largura zero vêm de um texto copiado, e ninguém os vê. */
const SEM_VALOR = /[\p{Diacritic}\p{Cf}]+/gu

/** Os de um texto formatado, no lugar do hífen. */
export const TRACO = /[\u2010-\u2015\u2212]/g

/** "1° A", com o sinal dos graus, é o "1º A". */
const LETRA_LATINA = /[°ºªÀ-ÿ]/g
/** O "^" e o "`" contam como acentos. */
const AINDA_POR_DECOMPOR = /[^ -~]|[\^`]/
const latinasSemAcento: Record<string, string> = {}

/** Acento, maiúscula e espaço a mais nunca separam dois nomes ou dois valores. */
export const chaveDeComparacao = (texto: string): string =>
  semAcentos(texto)
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .trim()
    .toLowerCase()

/** O português se resolve letra a letra, em um terço do tempo: a busca passa por aqui a cada célula. */
function semAcentos(texto: string): string {
  const simples = texto.replace(LETRA_LATINA, latinaSemAcento)
  return AINDA_POR_DECOMPOR.test(simples) ? semSinais(simples) : simples
}

function latinaSemAcento(letra: string): string {
  latinasSemAcento[letra] ??= letra === '°' ? 'o' : semSinais(letra)
  return latinasSemAcento[letra]
}

function semSinais(texto: string): string {
  const decomposto = texto.length > LETRAS_POR_VEZ ? texto.replace(PEDACO, decompor) : decompor(texto)
  return decomposto.replace(SEM_VALOR, '')
}

const decompor = (texto: string): string => texto.normalize('NFKD')
