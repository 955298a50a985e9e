import { expect, test } from 'vitest'
import { blocosDoTexto, trechosDaLinha } from './marcas'

const emMarcas = (linha: string) => trechosDaLinha(linha).map(({ tipo, texto }) => `${tipo[0]}:${texto}`)

const casos: [caso: string, linha: string, trechos: string[]][] = [
  ['negrito, itálico e código', '**a b** e *c*, `d*e*`', ['f:a b', 't: e ', 'i:c', 't:, ', 'c:d*e*']],
  ['letra acentuada ao lado não é borda', 'é**a**', ['t:é**a**']],
  ['contas e curingas ficam como estão', '2**10 e 3**2, *.csv', ['t:2**10 e 3**2, *.csv']],
  ['marca solta por dentro não vale', '** a** e **b **', ['t:** a** e **b **']],
  ['HTML é texto', '<b onclick="x()">oi</b>', ['t:<b onclick="x()">oi</b>']],
]
for (const [caso, linha, trechos] of casos) test(caso, () => expect(emMarcas(linha)).toEqual(trechos))

test('títulos, itens e código são blocos; um código que não fecha vai até o fim', () => {
  const texto = '## Vendas\n- pão\n-5 graus\n```js\n# não é título\n\nfim'
  expect(blocosDoTexto(texto).map(({ tipo, texto }) => [tipo, texto])).toEqual([
    ['titulo', 'Vendas'],
    ['item', 'pão'],
    ['texto', '-5 graus'],
    ['codigo', '# não é título\n\nfim'],
  ])
})

test('um texto enorme que nunca fecha a marca não trava a tela', () => {
  for (const marca of ['**a', '*a ', '`', '**a ** ']) {
    const texto = marca.repeat(200_000)
    expect(trechosDaLinha(texto).every((trecho) => trecho.tipo === 'texto')).toBe(true)
  }
})
