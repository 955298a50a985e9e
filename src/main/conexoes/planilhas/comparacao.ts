/** Decompor reordena os sinais, em tempo quadrático quando o texto inteiro é de acentos. */
const LETRAS_POR_VEZ = 256
const PEDACO = new RegExp(`.{1,${LETRAS_POR_VEZ}}`, 'gsu')

/** Acento, maiúscula e espaço a mais nunca separam dois nomes ou dois valores. */
export const chaveDeComparacao = (texto: string): string =>
  (texto.length > LETRAS_POR_VEZ ? texto.replace(PEDACO, decompor) : decompor(texto))
    .replace(/\p{Diacritic}/gu, '')
    .replace(/\s{2,}|[^\S ]/g, ' ')
    .trim()
    .toLowerCase()

const decompor = (texto: string): string => texto.normalize('NFKD')
