import { expect, test } from 'vitest'
import { type Autor, type HillMessage, textoNaTela } from '#shared/mensagens'
import { tamanhoLegivel } from '../formatos/tamanho'
import { recusaDosGrandes, separarGrandes } from './anexos'
import { quandoLegivel } from './arquivos'
import { comQuemE, nomeDoAutor } from './contato'
import { perguntaDeApagar } from './perguntas'

const de = (id: string, name: string, text = '') =>
  ({ from: { kind: 'sistema', id, name }, text }) as HillMessage

const JOANA = 'Joana · +55 41 99999-0000'
const quem: [caso: string, de: Partial<Autor>, rotulo: string][] = [
  ['o número vem antes do nome que ela escolheu', { name: ' Marina ' }, '+55 41 99999-0000 · Marina'],
  ['no nome dela não cabe outro número', { name: 'Ana +55 41 𝟿8800-0001' }, '+55 41 99999-0000 · Ana'],
  ['o que não passa por um, cabe', { name: 'Dora (cel 1)' }, '+55 41 99999-0000 · Dora (cel 1)'],
  ['sem nome, o número não se repete', { name: '5541999990000' }, '+55 41 99999-0000'],
  ['o nome que o gestor deu vem antes', { name: 'Jô', conhecido: JOANA }, JOANA],
  ['um fixo', { id: '554133330000@c.us' }, '+55 41 3333-0000'],
  ['de outro país', { id: '12345678901@c.us' }, '+12345678901'],
  ['sem telefone à vista', { id: '99887766@lid' }, 'contato …7766'],
  ['em um grupo, a conversa é com ele', { id: '120363@g.us', conhecido: JOANA }, 'Grupo do WhatsApp · …0363'],
]
test.each(quem)('com quem é a conversa: %s', (_caso, autor, rotulo) => {
  expect(comQuemE({ kind: 'sistema', id: '5541999990000@C.us ', name: '', ...autor })).toBe(rotulo)
})

test('no feed, quem não tem nome aparece pelo telefone', () => {
  const semNome = de('5541999990000@c.us', '5541999990000').from
  expect(nomeDoAutor(semNome)).toBe('+55 41 99999-0000')
  expect(nomeDoAutor({ ...semNome, name: 'Jô', conhecido: JOANA })).toBe(JOANA)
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
