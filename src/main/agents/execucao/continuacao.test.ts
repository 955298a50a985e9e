import { expect, test } from 'vitest'
import type { Execucao } from '#main/agents/runtime/contratos'
import { juntarTentativas } from './continuacao'
import { deveContinuar } from './resultado'

const parada: Execucao = { ok: false, texto: 'Parei.', pararamOsPassos: true, jaFeito: ['gravei a.md'] }

test('só continua quem parou por passos e já fez algo', () => {
  expect(deveContinuar(parada)).toBe(true)
  expect(deveContinuar({ ...parada, jaFeito: [] })).toBe(false)
  expect(deveContinuar({ ...parada, pararamOsPassos: false })).toBe(false)
  expect(deveContinuar({})).toBe(false)
})

const arquivo = (nome: string, operacao: 'criado' | 'atualizado') => ({
  caminho: `/srv/${nome}`,
  nome,
  operacao,
})

const ORDEM = { oQue: { tipo: 'ordem', ordem: 'Abra às 8h.' } } as const

test('a resposta é da continuação, e o que a primeira fez não some', () => {
  const primeira: Execucao = {
    ...parada,
    arquivos: [arquivo('a.md', 'criado')],
    aDecidir: [ORDEM],
    enviouNoWhatsApp: true,
    respondeuAoChat: true,
    naAgenda: ['✓ pus na agenda «A»'],
  }
  const segunda: Execucao = {
    ok: true,
    texto: 'Pronto.',
    leuDeSistema: true,
    arquivos: [arquivo('a.md', 'atualizado'), arquivo('b.md', 'criado')],
    enviouNoWhatsApp: false,
    respondeuAoChat: false,
    naAgenda: ['✓ pus na agenda «B»'],
  }
  expect(juntarTentativas(primeira, segunda)).toEqual({
    ok: true,
    texto: 'Pronto.',
    leuDeSistema: true,
    arquivos: [arquivo('a.md', 'criado'), arquivo('b.md', 'criado')],
    aDecidir: [ORDEM],
    enviouNoWhatsApp: true,
    respondeuAoChat: true,
    naAgenda: ['✓ pus na agenda «A»', '✓ pus na agenda «B»'],
    jaFeito: ['gravei a.md'],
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
