import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { TextoMarcado } from './TextoMarcado'

const desenhar = (texto: string) =>
  renderToStaticMarkup(createElement(TextoMarcado, { texto }))
    .replace(/^<div class="texto-marcado">(.*)<\/div>$/s, '$1')
    .replace(/(?<=>)\n|\n(?=<)/g, '')

const casos: [caso: string, texto: string, desenho: string][] = [
  [
    'negrito, itálico e código',
    '**a b** e *c*, `d*e*`',
    '<p><strong>a b</strong> e <em>c</em>, <code>d*e*</code></p>',
  ],
  ['cada quebra de linha vale', '**a**\nb', '<p><strong>a</strong><br/>b</p>'],
  [
    'títulos, itens e código são blocos; um código que não fecha vai até o fim',
    '## Vendas\n- pão\n\n-5 graus\n```js\n# não é título\n\nfim',
    '<p class="texto-titulo">Vendas</p><ul><li><span>- </span>pão</li></ul><p>-5 graus</p><p>js</p><pre><code># não é título\n\nfim</code></pre>',
  ],
  [
    'uma lista dentro da outra, com os números e os sinais que ela escreveu',
    '1. troco\n   - 5,00\n009. sair',
    '<ol><li><span>1. </span>troco<ul><li><span>- </span>5,00</li></ul></li><li><span>009. </span>sair</li></ol>',
  ],
  [
    'tabela, com o que passa do cabeçalho',
    '| Item | R$ |\n|---|--:|\n| pão | 1,50 | hoje |',
    '<div class="texto-tabela" tabindex="0"><table><thead><tr><th>Item</th><th style="text-align:right">R$</th><td></td></tr></thead><tbody><tr><td>pão</td><td style="text-align:right">1,50</td><td>hoje</td></tr></tbody></table></div>',
  ],
]
for (const [caso, texto, desenho] of casos) test(caso, () => expect(desenhar(texto)).toBe(desenho))

const intactos: [caso: string, texto: string][] = [
  ['letra acentuada ao lado não é borda', 'é**a**'],
  ['contas e curingas', '2**10 e 3**2, *.csv'],
  ['marca solta por dentro', '** a** e **b **'],
  ['HTML', '<b onclick="x()">oi</b> &amp; <script>x()</script>'],
  ['link, imagem e nota', '[aqui](https://fora.example) ![x](https://fora.example/x.png) [^1]'],
  ['endereços soltos', 'https://fora.example www.fora.example a@fora.example <https://fora.example>'],
  ['caminhos do Windows e nomes de arquivo', '\\\\servidor\\_notas\\__init__.py'],
  ['valores aproximados', 'de ~5 a 10~, ~20~'],
  ['chamadas de nota e números mascarados', 'Só hoje (*). (*) Menos o CPF ***.123.456-**'],
]
for (const [caso, texto] of intactos) {
  test(`fica como foi escrito: ${caso}`, () =>
    expect(desenhar(`${texto}\n\n*fim*`)).toBe(
      `${renderToStaticMarkup(createElement('p', null, texto))}<p><em>fim</em></p>`,
    ))
}

const PEDACOS = [
  'pão§R$ 9,90§ §    §\n§\n\n§\r\n§\n- §\n+ §\n007. §\n12) §\n> §\n## § ##§---§===§*§**§_§~~§`§```§~~~',
  '|§ | §\n|a|b|\n|-|:-:|\n|§\\§<b>§<!-- x -->§&amp;§&#65;§[§![§](§]: §[^1]§[^1]: §[ ] §https://a.example "t")',
].flatMap((linha) => linha.split('§'))
const semAsMarcas = (html: string) => html.replace(/<[^>]*>|&gt;|[\s*`~#|:-]/g, '')

test('o que um texto tem está na tela, seja ele qual for', () => {
  let sorte = 1
  const sortear = (quantos: number) => {
    sorte = (Math.imul(sorte, 1_664_525) + 1_013_904_223) >>> 0
    return (sorte >>> 8) % quantos
  }
  for (let vez = 0; vez < 3_000; vez++) {
    const texto = Array.from({ length: 2 + sortear(12) }, () => PEDACOS[sortear(PEDACOS.length)]).join('')
    const escrito = renderToStaticMarkup(createElement('p', null, texto))
    expect(semAsMarcas(desenhar(texto)), JSON.stringify(texto)).toBe(semAsMarcas(escrito))
  }
})

test('o resumo de uma mensagem fixada cabe em uma linha, sem as marcas', () => {
  const texto = '## Vendas\n- **pão** e `sal`\n- 2**10'
  const resumo = createElement(TextoMarcado, { texto, resumir: (tudo) => `${tudo}…` })
  expect(renderToStaticMarkup(resumo)).toBe('Vendas - pão e sal - 2**10…')
})

const HOSTIS = [
  '**a',
  '*a ',
  '`',
  '**a ** ',
  '*_',
  '~~a',
  '>',
  '- ',
  '1. ',
  '[',
  '|a',
  '-\n',
  'a@',
  ' ',
  'www.a.',
]
const repetidos = HOSTIS.flatMap((trecho) =>
  [70, 140, 450, 1_900, 9_000, 200_000].map((vezes) => `${trecho.repeat(vezes)}fim*`),
)
// Cada linha curta ganharia todas as colunas do cabeçalho.
const tabelaOca = `${'|a'.repeat(900)}\n${'|-'.repeat(900)}\n${'a\n'.repeat(490)}`

test('nenhum texto trava a tela, por maior que seja', () => {
  for (const texto of [...repetidos, tabelaOca]) {
    const antes = performance.now()
    desenhar(texto)
    expect(performance.now() - antes, `${texto.slice(0, 12)}… (${texto.length})`).toBeLessThan(3_000)
  }
})
