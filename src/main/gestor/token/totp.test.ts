import { randomBytes } from 'node:crypto'
import { Secret, TOTP } from 'otpauth'
import { expect, test } from 'vitest'
import { codigoDoContador, deBase32, ehSoUmCodigo, paraBase32, passoDoCodigo } from './totp'

const DA_NORMA = Buffer.from('12345678901234567890')

// Os vetores de SHA-1 da RFC 6238 têm oito dígitos; os nossos são os seis últimos.
test.each([
  [59, '94287082'],
  [1_111_111_109, '07081804'],
  [1_111_111_111, '14050471'],
  [1_234_567_890, '89005924'],
  [2_000_000_000, '69279037'],
  [20_000_000_000, '65353130'],
])('aos %i segundos o código é o da norma', (segundos, vetor) => {
  expect(passoDoCodigo(DA_NORMA, vetor.slice(2), segundos * 1000)).toBe(Math.floor(segundos / 30))
})

test('outra implementação lê a nossa chave e chega aos mesmos códigos', () => {
  for (let tamanho = 1; tamanho <= 40; tamanho++) {
    const segredo = randomBytes(tamanho)
    const secret = Secret.fromBase32(paraBase32(segredo))
    const passo = randomBytes(4).readUInt32BE()
    expect(codigoDoContador(segredo, passo)).toBe(
      new TOTP({ secret }).generate({ timestamp: passo * 30_000 }),
    )
    expect(deBase32(secret.base32)).toEqual(segredo)
  }
})

test.each([
  ['dois passos atrás', 98, -1, null],
  ['um passo atrás', 99, -1, 99],
  ['um passo à frente', 101, -1, 101],
  ['dois passos à frente', 102, -1, null],
  ['o passo já usado', 100, 100, null],
  ['um passo anterior ao já usado', 99, 100, null],
  ['o passo seguinte ao já usado', 101, 100, 101],
])('no passo 100, o código de %s', (_caso, passo, ultimoUsado, aceito) => {
  expect(passoDoCodigo(DA_NORMA, codigoDoContador(DA_NORMA, passo), 100 * 30_000, ultimoUsado)).toBe(aceito)
})

test.each([
  ['mzxw 6y-tb oi==', 'foobar'],
  ['MZXW0', undefined],
  ['M', undefined],
  [' = ', undefined],
])('a chave digitada como "%s"', (texto, lido) => expect(deBase32(texto)?.toString()).toBe(lido))

test.each([
  [' 123 456 ', true],
  ['123.456,', true],
  ['12345', false],
  ['1234567', false],
  ['pedido 123456', false],
])('"%s" é só um código: %s', (texto, esperado) => expect(ehSoUmCodigo(texto)).toBe(esperado))
