import { expect, test } from 'vitest'
import type { ContatoDoGestor } from '#shared/gestor'
import type { Ant } from '#shared/obrelas'
import {
  contatoDoGestorSalvo,
  ehDoGestor,
  normalizarGestor,
  numeroDoGestorQueSaiu,
  quemOGestorChamou,
} from './gestor'

const EM = '2026-03-10T12:00:00.000Z'
const cadastro = (dados: object) => normalizarGestor({ ativo: true, ...dados }, EM).contato
const CELULAR = cadastro({ numero: '41 99999-8888', chatId: '777777@lid' })

test.each([
  ['ligado sem identidade', { ativo: true }, { ativo: false }, false, false],
  ['ligado com chat', { ativo: true, chatId: '777777@lid' }, { ativo: true }, false, false],
  [
    'botão ilegível',
    { ativo: 'sim', numero: '4133334444' },
    { ativo: false, numero: '554133334444' },
    false,
    true,
  ],
  ['número sem DDD', { ativo: true, numero: '9999-8888' }, { ativo: false, numero: '' }, true, false],
  [
    'escolhas fora da lista',
    { modo: 'x', canal: 'y', soUrgencia: 1 },
    { modo: 'separado', canal: 'obreleiro', soUrgencia: false },
    false,
    false,
  ],
  ['o cadastro inteiro virou outra coisa', ['x'], { ativo: false, nome: '' }, false, true],
])('leitura: %s', (_, bruto, esperado, recusado, ilegivel) => {
  const lido = normalizarGestor(bruto, EM)
  expect(lido.contato).toMatchObject(esperado)
  expect([lido.numeroRecusado, lido.ilegivel]).toEqual([recusado, ilegivel])
})

test.each([
  ['o próprio número', '5541999998888@c.us', true],
  ['sem o nono dígito', '554199998888@s.whatsapp.net', true],
  ['final igual, outro DDD', '5511999998888@c.us', false],
  ['o chat gravado', '777777@LID', true],
  ['outro chat sem número', '777778@lid', false],
  ['grupo', '5541999998888@g.us', false],
  ['não é conversa', '', false],
])('é o gestor: %s', (_, chat, esperado) => {
  expect(ehDoGestor(CELULAR, chat)).toBe(esperado)
  expect(ehDoGestor({ ...CELULAR, ativo: false }, chat)).toBe(false)
})

test('o de outro país é ele, e não alguém do Brasil, também depois de gravado', () => {
  const deFora = cadastro(cadastro({ numero: '+598 99 123 456' }))
  expect(['59899123456@c.us', '5559899123456@c.us'].map((chat) => ehDoGestor(deFora, chat))).toEqual([
    true,
    false,
  ])
})

test('um grupo não é ele nem gravado como o chat dele', () => {
  expect(ehDoGestor(cadastro({ chatId: '554199998888-16@g.us' }), '554199998888-16@g.us')).toBe(false)
})

test.each([
  ['o que não serve mantém o gravado', { numero: '9999-8888', chatId: 'eu' }, CELULAR, true, []],
  [
    'em branco apaga',
    { numero: ' ', chatId: '' },
    { numero: '', chatId: '', ativo: false },
    false,
    ['5541999998888', '777777@lid'],
  ],
  ['só a pontuação muda', { numero: '+55 (41) 99999-8888', chatId: CELULAR.chatId }, CELULAR, false, []],
  [
    'outro número',
    { numero: '4133334444', chatId: CELULAR.chatId },
    { numero: '554133334444', chatId: '' },
    false,
    ['5541999998888', '777777@lid'],
  ],
  [
    'um número da empresa mantém o gravado',
    { numero: '11 94000-0000', chatId: '888888@lid' },
    CELULAR,
    false,
    [],
  ],
])('ao salvar: %s', (_, dados, esperado, recusado, sairam) => {
  const { contato, numeroRecusado } = contatoDoGestorSalvo({ ativo: true, ...dados }, CELULAR, EM, (chat) =>
    ['5511940000000@c.us', '888888@lid'].includes(chat),
  )
  expect(contato).toMatchObject(esperado)
  expect(numeroRecusado).toBe(recusado)
  expect(numeroDoGestorQueSaiu(CELULAR, contato)).toEqual(sairam)
})

const ZE = '5541988112233@c.us'
const EU = { numero: '5541987654321' }
const MINHA_CONVERSA = { chatId: '777777@lid' }
test.each<[string, gestos: Partial<ContatoDoGestor>[], numero: string, chatId: string]>([
  ['o número certo, depois de um cliente por engano', [{ chatId: ZE }, EU], EU.numero, ''],
  ['o mesmo, com o cliente sem telefone', [{ chatId: '888888@lid' }, EU], EU.numero, ''],
  ['um cliente por engano, depois do número certo', [EU, { chatId: ZE }], '5541988112233', ZE],
  ['a conversa certa, depois de um cliente', [{ chatId: ZE }, MINHA_CONVERSA], '', '777777@lid'],
  ['a conversa dele, que não mostra o número já digitado', [EU, MINHA_CONVERSA], EU.numero, '777777@lid'],
  [
    'a conversa e o telefone que o WhatsApp diz dela',
    [{ chatId: ZE }, { ...EU, ...MINHA_CONVERSA }],
    EU.numero,
    '777777@lid',
  ],
  ['tirar o identificador tira a pessoa', [{ chatId: ZE }, { chatId: '' }], '', ''],
  ['tirar o número também', [{ chatId: ZE }, { numero: '' }], '', ''],
])('quem ele diz por último é ele: %s', (_, gestos, numero, chatId) => {
  let fim = cadastro({})
  for (const gesto of gestos)
    fim = contatoDoGestorSalvo({ ...fim, ativo: true, ...gesto }, fim, EM, () => false).contato
  expect(fim).toMatchObject({ numero, chatId, ativo: Boolean(numero || chatId) })
})

const ants = [
  { id: 'ana', name: 'Ana', hired: true },
  { id: 'clara', name: 'Ana Clara', hired: true },
  { id: 'bia', name: 'Bía', hired: false },
  { id: 'vazia', name: '?', hired: true },
] as Ant[]
const MINUTO = 60_000

test.each([
  ['nome e vírgula', 'Ana, tudo certo?', 50, 'chamada ana'],
  ['minúsculas e dois-pontos', 'ana clara: oi', 0, 'chamada clara'],
  ['o nome mais longo ganha', 'Ana Clara', 0, 'chamada clara'],
  ['quem não foi contratada ganha da conversa', 'bia oi', 0, 'nao-contratada '],
  ['palavra que só começa com o nome', 'Anamaria, oi', 50, 'nao-chamou '],
  ['nome no meio', 'preciso da Ana', 50, 'nao-chamou '],
  ['oi e o nome', 'Oi Ana, quanto vendemos?', 50, 'chamada ana'],
  ['bom dia e o nome', 'Bom dia, Ana!', 0, 'chamada ana'],
  ['bom dia esticado', 'bom diaa ana', 50, 'chamada ana'],
  ['o bom dia depois', 'Ana bom dia', 50, 'chamada ana'],
  ['ô, com o acento separado', 'O\u0302 Ana', 50, 'chamada ana'],
  ['dois cumprimentos e um desenho', 'Oiê ☀️ tudo bem? Ana Clara, cadê?', 50, 'chamada clara'],
  ['o "o" sem acento é um artigo', 'O Ana Maria fechou?', 50, 'nao-chamou '],
  ['só o cumprimento', 'Bom dia!', 50, 'nao-chamou '],
  ['cumprimento e um nome maior', 'Oi Anamaria', 50, 'nao-chamou '],
  ['45 minutos exatos', 'e o caixa?', 45, 'conversa-em-curso clara'],
  ['depois de 45 minutos', 'e o caixa?', 45.001, 'nao-chamou '],
])('quem ele chamou: %s', (_, texto, minutos, esperado) => {
  const conversa = { obrelaId: 'clara', em: EM }
  const agora = Date.parse(EM) + minutos * MINUTO
  const { porque, obrelaId } = quemOGestorChamou(texto, ants, conversa, [], agora)
  expect(`${porque} ${obrelaId}`).toBe(esperado)
})

test.each([
  ['dispensada', { obrelaId: 'bia', em: EM }],
  ['sem hora', { obrelaId: 'ana', em: 'agora' }],
  ['nenhuma', null],
])('conversa que não segue: %s', (_, conversa) => {
  expect(quemOGestorChamou('oi', ants, conversa, [], Date.parse(EM)).porque).toBe('nao-chamou')
})

test.each([
  ['só uma falou, e não havia conversa', ['ana'], 50, 'ana', []],
  ['a mesma com quem ele conversa', ['clara'], 5, 'clara', []],
  ['outra falou no meio da conversa', ['ana'], 5, '', ['ana', 'clara']],
  ['duas falaram', ['ana', 'clara'], 50, '', ['ana', 'clara']],
  ['a que falou já foi dispensada', ['bia'], 50, '', []],
])('sem nome nenhum: %s', (_, falaram, minutos, esperada, possiveis) => {
  const conversa = { obrelaId: 'clara', em: EM }
  const quem = quemOGestorChamou('pode ser', ants, conversa, falaram, Date.parse(EM) + minutos * MINUTO)
  const entre = quem.porque === 'nao-chamou' ? quem.entre.map(({ id }) => id) : []
  expect([quem.obrelaId, entre]).toEqual([esperada, possiveis])
})
