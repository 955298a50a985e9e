import { expect, test } from 'vitest'
import { type AudiosDoPedido, linhaDoPedidoLiteral } from './pedido-literal'

const ate = (ultimo: number) =>
  Array.from({ length: ultimo }, (_, n) => ({ tipo: 'audio' as const, n: n + 1 }))
const linha = (audios: Partial<AudiosDoPedido>) =>
  linhaDoPedidoLiteral({ tabela: [], audioSemNumeroNaConversa: false, catalogo: [], ...audios })

test('sem áudio nenhum, nenhuma linha', () => {
  expect(linha({ catalogo: [{ tipo: 'documento', n: 1 }] })).toBe('')
})

const casos: [caso: string, audios: Partial<AudiosDoPedido>, trechos: string[]][] = [
  [
    'de 35 guardados, os 30 mais novos',
    { catalogo: ate(35) },
    [
      'estão GUARDADOS com você',
      'mandou: nº 6, 7, ',
      '35 (e mais 5 antigo(s) da lista, também pelo número).',
    ],
  ],
  [
    'uns no prompt e outros guardados, sem como contar o alcance',
    {
      tabela: [{ n: 2 }, {}],
      catalogo: ate(3),
      alcance: { numeros: null, esseAudio: null, depoisDoPedido: [] },
    },
    [
      'no seu prompt: nº 2 e áudio sem nº (não ficou guardado: o texto só existe aqui) — na tabela "',
      'abrir_o_que_ele_mandou: nº 1, 3.',
      'ANTES deste pedido. Não deu',
      'os que estão aqui são nº 2. Se houver dúvida sobre QUAIS ele quer, pergunte antes, citando os nºs.',
    ],
  ],
  [
    'só um, que não ficou guardado',
    { audioSemNumeroNaConversa: true },
    ['só existe aqui) — nas linhas marcadas "ÁUDIO TRANSCRITO', 'pergunte antes. Se ele'],
  ],
  [
    'o número que ela já não alcança fica de fora',
    { catalogo: ate(3), alcance: { numeros: [1, 9], esseAudio: 9, depoisDoPedido: [3, 9] } },
    ['logo DEPOIS deste pedido (nº 3) — se não', 'antes deste pedido: nº 1 — todos esses'],
  ],
]
test.each(casos)('%s', (_caso, audios, trechos) => {
  for (const trecho of trechos) expect(linha(audios)).toContain(trecho)
})
