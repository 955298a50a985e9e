import { createHash, randomInt, timingSafeEqual } from 'node:crypto'
import { RECUPERACAO_QTD, RECUPERACAO_TAMANHO } from '#shared/token'

/** Sem I, L, O, 0 e 1, que se confundem no papel. */
const RECUPERACAO_ALFABETO = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

export function sortearCodigosDeRecuperacao(): string[] {
  const codigos = new Set<string>()
  while (codigos.size < RECUPERACAO_QTD) codigos.add(`${sortearMetade()}-${sortearMetade()}`)
  return [...codigos]
}

/** O que vai para o disco no lugar do código. */
export const impressaoDoCodigo = (codigo: string): string =>
  createHash('sha256').update(normalizar(codigo)).digest('hex')

export const ehImpressao = (valor: unknown): valor is string =>
  typeof valor === 'string' && /^[0-9a-f]{64}$/.test(valor)

/** As impressões que sobram depois de usar o código; `null` quando ele não é de nenhuma delas. */
export function semOCodigo(impressoes: string[], codigo: string): string[] | null {
  if (normalizar(codigo).length !== RECUPERACAO_TAMANHO) return null
  const usada = Buffer.from(impressaoDoCodigo(codigo))
  const sobram = impressoes.filter((impressao) => !timingSafeEqual(Buffer.from(impressao), usada))
  return sobram.length < impressoes.length ? sobram : null
}

const sortearLetra = (): string => RECUPERACAO_ALFABETO.charAt(randomInt(RECUPERACAO_ALFABETO.length))

const sortearMetade = (): string => Array.from({ length: RECUPERACAO_TAMANHO / 2 }, sortearLetra).join('')

const normalizar = (codigo: string): string =>
  [...codigo.toUpperCase()].filter((letra) => RECUPERACAO_ALFABETO.includes(letra)).join('')
