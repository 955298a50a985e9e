import { createHmac, timingSafeEqual } from 'node:crypto'
import { digitosDoContato } from '#main/base/chats'
import { DIGITOS, SEGUNDOS_DO_CODIGO } from '#shared/token'

/** De cada lado do passo atual: o relógio do celular e o do computador nunca batem certinho. */
const TOLERANCIA_PASSOS = 1
const BASE32 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** O passo de tempo (RFC 6238) a que o código pertence, entre os de agora que vêm depois de `ultimoUsado`. */
export function passoDoCodigo(
  segredo: Buffer,
  codigo: string,
  agora: number,
  ultimoUsado = -1,
): number | null {
  const digitado = Buffer.from(digitosDoContato(codigo))
  if (digitado.length !== DIGITOS) return null
  const atual = Math.floor(agora / 1000 / SEGUNDOS_DO_CODIGO)
  for (let passo = Math.max(0, atual - TOLERANCIA_PASSOS); passo <= atual + TOLERANCIA_PASSOS; passo++) {
    if (passo > ultimoUsado && timingSafeEqual(digitado, Buffer.from(codigoDoContador(segredo, passo))))
      return passo
  }
  return null
}

/** RFC 4226. */
export function codigoDoContador(segredo: Buffer, passo: number): string {
  const contador = Buffer.alloc(8)
  contador.writeBigUInt64BE(BigInt(passo))
  const assinatura = createHmac('sha1', segredo).update(contador).digest()
  const inicio = assinatura.readUInt8(assinatura.length - 1) & 0x0f
  const numero = assinatura.readUInt32BE(inicio) & 0x7fffffff
  return String(numero % 10 ** DIGITOS).padStart(DIGITOS, '0')
}

export const temSeisDigitos = (texto: string): boolean => digitosDoContato(texto).length === DIGITOS

export const ehSoUmCodigo = (texto: string): boolean => /^[\d\s.,-]+$/.test(texto) && temSeisDigitos(texto)

export function paraBase32(bytes: Buffer): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('')
  const grupos = bits.match(/.{1,5}/g) ?? []
  return grupos.map((grupo) => BASE32.charAt(Number.parseInt(grupo.padEnd(5, '0'), 2))).join('')
}

/** `null` quando há uma letra de fora do alfabeto, ou quando não sobra nem um byte. */
export function deBase32(texto: string): Buffer | null {
  const valores = [...texto.toUpperCase().replace(/[\s=-]/g, '')].map((letra) => BASE32.indexOf(letra))
  if (valores.includes(-1)) return null
  const bits = valores.map((valor) => valor.toString(2).padStart(5, '0')).join('')
  const bytes = bits.match(/.{8}/g)
  return bytes && Buffer.from(bytes.map((byte) => Number.parseInt(byte, 2)))
}
