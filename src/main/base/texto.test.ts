import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { normalizarParaComparar } from '#shared/comparar'
import { idLocalDoNome, numeroNaFaixa, primeirasFrases, textoDoGestor, umaLinha } from './texto'

const casosDeNumero: [caso: string, valor: unknown, esperado: number][] = [
  ['abaixo da faixa', 2, 5],
  ['no mínimo', 5, 5],
  ['no máximo', 1440, 1440],
  ['acima da faixa', 2000, 1440],
  ['a metade sobe', 90.5, 91],
  ['texto que é número', ' 45 ', 45],
  ['texto em branco vale zero', '', 5],
  ['nulo vale zero', null, 5],
  ['texto que não é número', 'abc', 180],
  ['campo que falta', undefined, 180],
  ['infinito', '1e999', 180],
  ['lista, mesmo de um número', [45], 180],
]
for (const [caso, valor, esperado] of casosDeNumero) {
  test(`número na faixa: ${caso}`, () => expect(numeroNaFaixa(valor, [5, 1440], 180)).toBe(esperado))
}

test('um motivo longo termina em uma frase inteira ou, sem caber nenhuma, em uma palavra', () => {
  const motivo = 'Estou sem conexão. Confira a internet.'
  expect([38, 37, 18, 17].map((teto) => primeirasFrases(motivo, teto))).toEqual([
    motivo,
    'Estou sem conexão.',
    'Estou sem conexão.',
    'Estou sem…',
  ])
})

test('o corte nunca passa do teto nem parte um emoji', () => {
  expect(umaLinha('a'.repeat(20), 20)).toBe('a'.repeat(20))
  expect(umaLinha('a'.repeat(21), 20)).toBe(`${'a'.repeat(10)}…[cortado]`)
  expect(umaLinha(`${'a'.repeat(9)}😀${'b'.repeat(20)}`, 20)).toBe(`${'a'.repeat(9)}…[cortado]`)
  expect(umaLinha(`${'a'.repeat(8)}😀${'b'.repeat(20)}`, 20)).toBe(`${'a'.repeat(8)}😀…[cortado]`)
})

test('o texto do gestor fica com no máximo uma linha em branco entre parágrafos', () => {
  expect(textoDoGestor('  Olá,\t  tudo \r\n \n \n\n bem? \n', 400)).toBe('Olá, tudo\n\nbem?')
})

test('nomes viram id e forma de comparar sem acento', () => {
  const tomados = new Set(['horario', 'horario-2'])
  expect(idLocalDoNome(' Horário! ', (id) => tomados.has(id))).toBe('horario-3')
  expect(idLocalDoNome('?!', () => false, 'opcao')).toBe('opcao')
  expect(normalizarParaComparar('  É a OPÇÃO nº 2… ')).toBe('e a opcao n 2')
})

// Um padrão quadrático congelaria o aplicativo com uma única mensagem. Com este tamanho ele levaria horas, e os outros,
// segundos, em qualquer computador; parado assim, só outro processo o termina.
const SEM_FIM = `
  import { higienizarResumo, redigirIdentificadores } from '#main/store/retencao/redacao'
  import { textoDoGestor, umaLinha } from '#main/base/texto'
  import { normalizarParaComparar } from '#shared/comparar'
  const regras = {
    redigirIdentificadores,
    higienizarResumo: (texto) => higienizarResumo(texto, new Set()),
    textoDoGestor: (texto) => textoDoGestor(texto, 400),
    umaLinha: (texto) => umaLinha(texto, 100),
    normalizarParaComparar,
  }
  const pedacos = ['a', 'a@', 'a.', '1 ', '(1', '9', ' ', '\\n', ' \\n', '-', 'a@b.', '\\u0301\\u0316', 'é', 'a@a']
  for (const pedaco of pedacos)
    for (const [nome, regra] of Object.entries(regras)) {
      console.log(nome + ' parou em ' + JSON.stringify(pedaco))
      regra(pedaco.repeat(1_000_000 / pedaco.length) + '@')
    }
  console.log('fim')`

const PRAZO = 240_000
test('um milhão de caracteres de qualquer coisa não trava nenhum padrão', { timeout: PRAZO + 10_000 }, () => {
  const argumentos = ['--import=tsx', '--input-type=module', '-e', SEM_FIM]
  const { stdout, stderr } = spawnSync(process.execPath, argumentos, { encoding: 'utf8', timeout: PRAZO })
  expect(stdout.trim().split('\n').at(-1), stderr).toBe('fim')
})
