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
    '<p class="texto-titulo">Vendas</p><ul><li>pão</li></ul><p>-5 graus</p><pre><code class="language-js"># não é título\n\nfim</code></pre>',
  ],
  [
    'uma lista dentro da outra, com os números que ela escreveu',
    '1. pães\n   - francês\n9. sair',
    '<ol><li value="1">pães<ul><li>francês</li></ul></li><li value="9">sair</li></ol>',
  ],
  [
    'tabela',
    '| Item | R$ |\n|---|--:|\n| pão | 1,50 |',
    '<div class="texto-tabela" tabindex="0"><table><thead><tr><th>Item</th><th style="text-align:right">R$</th></tr></thead><tbody><tr><td>pão</td><td style="text-align:right">1,50</td></tr></tbody></table></div>',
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
]
for (const [caso, texto] of intactos) {
  test(`fica como foi escrito: ${caso}`, () =>
    expect(desenhar(`${texto}\n\n*fim*`)).toBe(
      `${renderToStaticMarkup(createElement('p', null, texto))}<p><em>fim</em></p>`,
    ))
}

test('o resumo de uma mensagem fixada tem só as palavras', () => {
  const texto = '## Vendas\n- **pão** e `sal`\n- 2**10'
  const resumo = createElement(TextoMarcado, { texto, resumir: (tudo) => `${tudo}…` })
  expect(renderToStaticMarkup(resumo)).toBe('Vendas pão e sal 2**10…')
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
