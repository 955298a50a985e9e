/** DDD e número; o código do país o processo principal completa. */
export const MINIMO_DIGITOS = 10

export const soDigitos = (texto: string): string => texto.replace(/[^0-9]/g, '')

export const numero = (valor: number): string => valor.toLocaleString('pt-BR')
