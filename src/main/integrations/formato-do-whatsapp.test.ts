import { expect, test } from 'vitest'
import { paraFormatoDoWhatsApp } from './formato-do-whatsapp'

const convertidos: [markdown: string, whatsapp: string][] = [
  ['**a** e **b**', '*a* e *b*'],
  ['1. **Você me envia o áudio de novo**', '1. *Você me envia o áudio de novo*'],
  ['(**importante**), «**sim**» e "**não**"!', '(*importante*), «*sim*» e "*não*"!'],
  ['Pix 0002***6304ABCD (**vence hoje**)', 'Pix 0002***6304ABCD (*vence hoje*)'],
  ['~~x~~ ou ~~R$ 10~~.', '~x~ ou ~R$ 10~.'],
  ['[site](https://loja.example/a_b) e [1]', 'site (https://loja.example/a_b) e [1]'],
  ['[sem fim](http://a.example e [b](http://b.example)', '[sem fim](http://a.example e b (http://b.example)'],
  ['## Título\r\n**a**\r\n', '*Título*\r\n*a*\r\n'],
  ['## **T** de 2**10', '*T de 2**10*'],
  ['   ###### Curso de C#', '*Curso de C#*'],
  ['# Fim ##  ', '*Fim*'],
  ['## Use `a**b` aqui', '*Use `a**b` aqui*'],
  ['**a** ```**b**``` **c** ```**d**', '*a* ```**b**``` *c* ```**d**'],
]
test.each(convertidos)('%j vira %j', (markdown, whatsapp) => {
  expect(paraFormatoDoWhatsApp(markdown)).toBe(whatsapp)
})

test.each([
  '',
  '*já negrito* e _itálico_',
  '2 ** 3',
  '2**10 e 3**2',
  'def f(*args, **kwargs): g(**kw)',
  'relatorio__v2__final.pdf',
  'CPF ***.123.456-**',
  'Cartão **** 1234 e **** 5678',
  '**a\nb**',
  '** a** e **b ** e ** **',
  'pala**vra**s',
  'use `**x**` aqui',
  '`pedido` # 12',
  '#promoção\n####### sete\n    # quatro espaços\n## ##',
  '[arquivo](ftp://loja.example)',
])('%j chega como saiu', (texto) => {
  expect(paraFormatoDoWhatsApp(texto)).toBe(texto)
})

test('só passa sem converter o que tem mais de 100.000 caracteres', () => {
  const noTeto = '**a** '.padEnd(100_000, 'x')
  expect(paraFormatoDoWhatsApp(noTeto).slice(0, 4)).toBe('*a* ')
  expect(paraFormatoDoWhatsApp(`${noTeto}x`).slice(0, 6)).toBe('**a** ')
})

test.each([' ', '\t', '#', '[', '[a](http://', ' **a', ' ~~a', '`', '`a\n'])(
  'uma linha de %j sem fim não segura o processo',
  (pedaco) => {
    const texto = `${'# a **a'.padEnd(99_000, pedaco)}b`
    // O tempo de processador não cresce com a máquina ocupada.
    const antes = process.cpuUsage()
    paraFormatoDoWhatsApp(texto)
    expect(process.cpuUsage(antes).user / 1000).toBeLessThan(200)
  },
)
