import { expect, test } from 'vitest'
import { type HillMessage, textoNaTela } from '#shared/mensagens'
import { tamanhoLegivel } from '../formatos/tamanho'
import { recusaDosGrandes, separarGrandes } from './anexos'
import { quandoLegivel } from './arquivos'
import { nomeDoAutor, rotuloDoContato } from './contato'
import { perguntaDeApagar } from './perguntas'

const de = (id: string, name: string, text = '') =>
  ({ from: { kind: 'sistema', id, name }, text }) as HillMessage

test('o contato aparece pelo nome, e o número só quando o chat o traz', () => {
  const semNome = ['554133330000@c.us', '12345678901@c.us', '99887766@lid', '120363@g.us']
  expect([
    rotuloDoContato('5541999990000@C.us ', ' Marina '),
    ...semNome.map((id) => rotuloDoContato(id)),
  ]).toEqual([
    '+55 41 99999-0000 · Marina',
    '+55 41 3333-0000',
    '+12345678901',
    'contato …7766',
    'Grupo do WhatsApp · …0363',
  ])
})

test('quem não tem nome aparece pelo telefone, uma vez só', () => {
  const semNome = de('5541999990000@c.us', '5541999990000')
  expect(nomeDoAutor(semNome.from)).toBe('+55 41 99999-0000')
  expect(rotuloDoContato(semNome.from.id, semNome.from.name)).toBe('+55 41 99999-0000')
  const conhecido = 'Joana (+55 41 99999-0000)'
  expect(nomeDoAutor({ ...semNome.from, name: 'Jô', conhecido })).toBe(conhecido)
})

test('o anexo perde só a hora que o aplicativo pôs no nome dele', () => {
  const text = 'Veja o 10-a.png\n\n📎 1798284776016-2025-caixa.pdf, 1798284776017-10-a.png'
  const anexos = ['/anexos/1798284776016-2025-caixa.pdf', 'C:\\anexos\\1798284776017-10-a.png']
  expect(textoNaTela({ ...de('gestor', 'Você', text), anexos })).toBe(
    'Veja o 10-a.png\n\n📎 2025-caixa.pdf, 10-a.png',
  )
})

test('tamanhos e datas se leem como se fala', () => {
  expect([1_023, 1_024, 1_048_575, 1_048_576, 2_411_724].map(tamanhoLegivel)).toEqual([
    '1023 B',
    '1 KB',
    '1024 KB',
    '1 MB',
    '2,3 MB',
  ])
  const em = (dia: number, hora: number) => new Date(2025, 2, dia, hora, 5)
  const quando = (data: Date) => quandoLegivel(data.toISOString(), em(1, 9))
  expect([quando(em(1, 0)), quando(em(0, 23)), quando(em(-1, 23)), quandoLegivel('')]).toEqual([
    '00:05',
    'ontem 23:05',
    '27/02/2025 23:05',
    '',
  ])
})

test('25 MB cabem; um byte a mais é recusado pelo nome', () => {
  const teto = 25 * 1_024 * 1_024
  const arquivo = (name: string, size: number) => ({ name, size }) as File
  const { cabem, grandes } = separarGrandes([arquivo('cabe.pdf', teto), arquivo('filme.mp4', teto + 1)])
  expect(cabem.map(({ name }) => name)).toEqual(['cabe.pdf'])
  expect(recusaDosGrandes(grandes)).toBe(
    'Arquivo grande demais para anexar (limite de 25 MB):\n• filme.mp4 (25 MB)',
  )
})

test('a pergunta de apagar cita até 80 letras, sem partir nenhuma', () => {
  const citado = (texto: string) => perguntaDeApagar(de('x', 'Lia', texto))[1].split('\n\n')[0]
  expect(citado('🐜'.repeat(80))).toBe(`"${'🐜'.repeat(80)}"`)
  expect(citado('🐜'.repeat(81))).toBe(`"${'🐜'.repeat(80)}…"`)
  expect(citado('  ')).toMatch(/^Ela sai desta conversa/)
})
