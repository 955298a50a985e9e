import { expect, test } from 'vitest'
import { colherResultados } from './busca'

const colher = (...urls: string[]) =>
  colherResultados(urls.map((url, i) => ({ n: i + 1, texto: 'Título\nresto', url })))
const embrulhado = (alvo: string) => `https://duckduckgo.com/l/?uddg=${encodeURIComponent(alvo)}`

test.each([
  ['o destino sai do embrulho', [embrulhado('https://a.com/x?y=1')], ['https://a.com/x?y=1']],
  ['também o do parâmetro url', ['https://bing.com/r?uddg=&url=http://a.com/'], ['http://a.com/']],
  ['o que não é endereço de site fica fora', ['?', embrulhado('/x'), embrulhado('file:///etc/passwd')], []],
  ['os buscadores ficam fora', ['https://duck.com/', embrulhado('https://maps.GOOGLE.com/')], []],
  ['quem só termina como um deles entra', ['https://plumbing.com/'], ['https://plumbing.com/']],
  ['a mesma página conta uma vez', ['https://a.com/x?1', 'http://a.com/x?2'], ['https://a.com/x?1']],
])('%s', (_caso, links, esperados) => {
  expect(colher(...links).map(({ url }) => url)).toEqual(esperados)
})

test('param em oito, numerados sem os que ficaram fora, com a primeira linha do rótulo', () => {
  const resultados = colher(
    'https://brave.com/',
    ...Array.from({ length: 9 }, (_, i) => `https://a.com/${i}`),
  )
  expect(resultados).toHaveLength(8)
  expect(resultados[7]).toEqual({ n: 8, titulo: 'Título', url: 'https://a.com/7', resumo: '' })
})
