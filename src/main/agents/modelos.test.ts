import { expect, test } from 'vitest'
import { modeloDaVez, podeLerArquivo } from './modelos'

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
