import { expect, test } from 'vitest'
import { degrauDaTentativa, modeloDaVez, podeLerArquivo } from './modelos'

const HAIKU = 'claude-haiku-4-5'

const casos: [
  caso: string,
  dela: { modelo?: string; modeloLeitura?: string },
  esperado: { comArquivo: string; continuacao: string; le: boolean },
][] = [
  ['sem modelo, tudo no barato', {}, { comArquivo: HAIKU, continuacao: HAIKU, le: true }],
  [
    'o modelo dela abre arquivos',
    { modelo: ' claude-opus ', modeloLeitura: 'outro' },
    { comArquivo: 'claude-opus', continuacao: 'claude-opus', le: true },
  ],
  [
    'o de texto passa a leitura para outro',
    { modelo: ' DeepSeek-v4 ' },
    { comArquivo: HAIKU, continuacao: 'DeepSeek-v4', le: true },
  ],
  [
    'a leitura desligada',
    { modelo: 'deepseek-v4', modeloLeitura: ' nenhum ' },
    { comArquivo: 'deepseek-v4', continuacao: 'deepseek-v4', le: false },
  ],
  [
    'a leitura num modelo que também é de texto',
    { modelo: 'deepseek-v4', modeloLeitura: 'deepseek-v5' },
    { comArquivo: 'deepseek-v5', continuacao: 'deepseek-v4', le: false },
  ],
]
test.each(casos)('%s', (_caso, dela, { comArquivo, continuacao, le }) => {
  expect(modeloDaVez(dela, false)).toBe(HAIKU)
  expect(modeloDaVez(dela, false, 1)).toBe(continuacao)
  expect(modeloDaVez(dela, true, 1)).toBe(comArquivo)
  expect(podeLerArquivo(dela)).toBe(le)
})

const degraus: [
  caso: string,
  entrada: Parameters<typeof degrauDaTentativa>,
  modelo: string,
  passos: number,
][] = [
  ['a primeira é sempre a barata', [0, 'claude-opus'], HAIKU, 20],
  ['a continuação é no modelo dela', [1, ' claude-opus '], 'claude-opus', 30],
  ['sem modelo, só ganha passos', [1, '  '], HAIKU, 30],
  ['com arquivo, já começa no dela', [0, 'claude-opus', true], 'claude-opus', 20],
  ['depois da última, repete a última', [9, 'claude-opus'], 'claude-opus', 30],
]
test.each(degraus)('%s', (_caso, entrada, modelo, passos) => {
  expect(degrauDaTentativa(...entrada)).toEqual({ modelo, passos })
})
