import { numeroLegivel } from '#shared/numeros'

/** DDD e número; o código do país o processo principal completa. */
export const MINIMO_DIGITOS = 10

export const soDigitos = (texto: string): string => texto.replace(/[^0-9]/g, '')

export const formatarNumero = (escrito: string): string => numeroLegivel(soDigitos(escrito))

export const numero = (valor: number): string => valor.toLocaleString('pt-BR')
