import { expect, test } from 'vitest'
import { degrauDaTentativa, deveContinuar, juntarTentativas } from './continuacao'
import type { Execucao } from './contratos'

const HAIKU = 'claude-haiku-4-5'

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

const parada: Execucao = { ok: false, texto: 'Parei.', pararamOsPassos: true, jaFeito: ['gravei a.md'] }

test('só continua quem parou por passos e já fez algo', () => {
  expect(deveContinuar(parada)).toBe(true)
  expect(deveContinuar({ ...parada, jaFeito: [] })).toBe(false)
  expect(deveContinuar({ ...parada, pararamOsPassos: false })).toBe(false)
  expect(deveContinuar({ ok: false, texto: 'Passei do tempo.' })).toBe(false)
})

const arquivo = (nome: string, operacao: 'criado' | 'atualizado') => ({
  caminho: `/srv/${nome}`,
  nome,
  operacao,
})

test('a resposta é da continuação, e o que a primeira fez não some', () => {
  const primeira: Execucao = {
    ...parada,
    arquivos: [arquivo('a.md', 'criado')],
    enviouNoWhatsApp: true,
    respondeuAoChat: true,
    mexeuNaAgenda: true,
  }
  const segunda: Execucao = {
    ok: true,
    texto: 'Pronto.',
    leuDeSistema: true,
    arquivos: [arquivo('a.md', 'atualizado'), arquivo('b.md', 'criado')],
    enviouNoWhatsApp: false,
    respondeuAoChat: false,
    mexeuNaAgenda: false,
  }
  expect(juntarTentativas(primeira, segunda)).toEqual({
    ok: true,
    texto: 'Pronto.',
    leuDeSistema: true,
    arquivos: [arquivo('a.md', 'criado'), arquivo('b.md', 'criado')],
    enviouNoWhatsApp: true,
    respondeuAoChat: true,
    mexeuNaAgenda: true,
  })
})

test('uma continuação que falha conta o que a primeira deixou pronto, uma vez só', () => {
  const semContar = juntarTentativas(parada, { ok: false, texto: 'O meu programa fechou.' })
  expect(semContar.texto).toMatch(
    /^O meu programa fechou\.\n\n\*\*O que eu já fiz antes de parar.*\n· gravei a\.md\n/,
  )
  const contando: Execucao = {
    ok: false,
    texto: 'Parei.\n· gravei a.md\n· gravei b.md',
    jaFeito: ['gravei b.md'],
  }
  expect(juntarTentativas(parada, contando)).toMatchObject({
    texto: contando.texto,
    jaFeito: ['gravei a.md', 'gravei b.md'],
  })
})
