import { expect, test } from 'vitest'
import { lerCortesia } from './cortesia'

const casos: [texto: string, esperada: ReturnType<typeof lerCortesia>][] = [
  ['OBRIGADA!!', 'agradecimento'],
  ['Valeu, era só isso 😊', 'agradecimento'],
  ['obrigada, resolveu!', 'agradecimento'],
  ['Muito obrigado pela atenção, Lia', 'agradecimento'],
  ['não, obrigada', 'agradecimento'],
  ['deixa pra lá, obrigado', 'agradecimento'],
  ['Obrigada, e o endereço?', null],
  ['obrigada mas queria outro horario', null],
  ['ok', 'aceno'],
  ['👍🏽', 'aceno'],
  ['🙏', 'aceno'],
  ['[figurinha]', 'aceno'],
  ['Combinado, até mais', 'aceno'],
  ['ok, quero a pizza', null],
  ['não entendi', 'queixa'],
  ['nao resolveu', 'queixa'],
  ['Não foi resolvido, obrigada', 'queixa'],
  ['ok, não consegui', 'queixa'],
  ['não consegui', null],
  ['não consegui achar, obrigada', 'agradecimento'],
  ['não entendi a fatura de março', null],
  ['Não, resolveu, obrigada', 'agradecimento'],
  ['Boa noite', 'cumprimento'],
  ['Oi, boa tarde! Tudo bem', 'cumprimento'],
  ['Boa tarde, queria marcar', null],
  ['??', null],
  ['', null],
  ['quinta', null],
  ['[imagem]', null],
]
test.each(casos)('"%s" é %s', (texto, esperada) => expect(lerCortesia(texto)).toBe(esperada))

test('"boa noite" de quem já foi atendido é uma despedida, e "oi" não', () => {
  expect(['Boa noite!', 'Oi'].map((texto) => lerCortesia(texto, true))).toEqual(['aceno', 'cumprimento'])
})
