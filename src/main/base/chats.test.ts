import { expect, test } from 'vitest'
import {
  chaveDeChat,
  expirou,
  formasDoMesmoNumero,
  horaMais,
  numeroDoChatDireto,
  numeroDoPiloto,
  TOLERANCIA_RELOGIO_MS,
} from './chats'

test.each([
  ['espaços e maiúsculas', '  5541999998888@C.US ', '5541999998888@c.us'],
  ['4 caracteres antes do @', '1234@c.us', ''],
  ['5 caracteres antes do @', '12345@lid', '12345@lid'],
  ['32 caracteres antes do @', `${'1'.repeat(32)}@c.us`, `${'1'.repeat(32)}@c.us`],
  ['33 caracteres antes do @', `${'1'.repeat(33)}@c.us`, ''],
  ['grupo com hífen', '554199998888-1600000000@g.us', '554199998888-1600000000@g.us'],
  ['começa com letra', 'a5541999998888@c.us', ''],
  ['sinal de mais', '+5541999998888@c.us', ''],
  ['aparelho depois de dois-pontos', '5541999998888:12@s.whatsapp.net', ''],
  ['lista de transmissão', '5541999998888@broadcast', ''],
  ['só o número', '5541999998888', ''],
  ['duas linhas', '5541999998888@c.us\n5541999998888@c.us', ''],
  ['número em vez de texto', 5541999998888, ''],
  ['null', null, ''],
])('conversa: %s', (_, bruto, esperada) => expect(chaveDeChat(bruto)).toBe(esperada))

test.each([
  ['fixo com DDD e pontuação', '(41) 3333-4444', '554133334444'],
  ['celular com DDD', '41 99999-8888', '5541999998888'],
  ['o DDD 55 não é o código do país', '(55) 99999-8888', '5555999998888'],
  ['zero do interurbano', '041 99999-8888', '5541999998888'],
  ['dois zeros antes do país', '0055 41 99999-8888', '5541999998888'],
  ['zero do interurbano depois do país', '+55 (041) 99999-8888', '5541999998888'],
  ['com "+", o país é o que está escrito', '+1 (415) 555-0123', '+14155550123'],
  ['com "00" também', '00 598 99 123 456', '+59899123456'],
  ['do Peru, e não de Porto Alegre', '(+51) 999 998 888', '+51999998888'],
  ['de outro país, com 12 dígitos', '+351 912 345 678', '351912345678'],
  ['9 dígitos não têm DDD', '99999-8888', ''],
  ['9 dígitos e o zero continuam sem DDD', '099999-8888', ''],
  ['12 dígitos ficam como estão', '+55 41 3333-4444', '554133334444'],
  ['15 dígitos', '123456789012345', '123456789012345'],
  ['16 dígitos', '1234567890123456', ''],
  ['número em vez de texto', 41999998888, ''],
])('telefone digitado: %s, e relido não muda', (_, bruto, esperado) => {
  expect(numeroDoPiloto(bruto)).toBe(esperado)
  expect(numeroDoPiloto(esperado)).toBe(esperado)
})

test.each([
  ['5541999998888@c.us', '5541999998888'],
  ['5541999998888@s.whatsapp.net', '5541999998888'],
  // Um número de 11 dígitos lido do WhatsApp já vem com o país.
  ['14155550123@c.us', '14155550123'],
  ['123456789@c.us', ''],
  ['5541999998888@lid', ''],
  ['5541999998888@g.us', ''],
  ['5541999998888', ''],
])('telefone da conversa %s', (chat, esperado) => expect(numeroDoChatDireto(chat)).toBe(esperado))

test.each([
  ['celular com o nono dígito', '5541999998888', ['5541999998888', '554199998888']],
  ['celular sem o nono dígito', '554199998888', ['554199998888', '5541999998888']],
  ['fixo', '554133334444', ['554133334444']],
  ['9 dígitos que não começam com 9', '5541899998888', ['5541899998888']],
  ['depois do 9 vem 5', '5541959998888', ['5541959998888']],
  ['outro país', '351912345678', ['351912345678']],
  ['outro país, em que o "+" faz falta', '+14155550123', ['14155550123']],
])('formas do número: %s', (_, numero, formas) => expect(formasDoMesmoNumero(numero)).toEqual(formas))

const AGORA = Date.parse('2026-03-10T12:00:00.000Z')
const UMA_HORA = 3_600_000
const emIso = (hora: number) => new Date(hora).toISOString()

test.each([
  ['no prazo exato', emIso(AGORA - UMA_HORA), true],
  ['a 1 ms do prazo', emIso(AGORA - UMA_HORA + 1), false],
  ['no limite da tolerância do relógio', emIso(AGORA + TOLERANCIA_RELOGIO_MS), false],
  ['1 ms além da tolerância', emIso(AGORA + TOLERANCIA_RELOGIO_MS + 1), true],
  ['texto vazio', '', true],
  ['não é data', 'ontem', true],
  ['não é texto', { toString: 1 }, true],
])('prazo: %s', (_, iso, vencido) => expect(expirou(iso, AGORA, UMA_HORA)).toBe(vencido))

test('uma soma além do fim do calendário não derruba a leitura', () => {
  expect(horaMais('+275760-09-13T00:00:00.000Z', UMA_HORA)).toBe('')
})
