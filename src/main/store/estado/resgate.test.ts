import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'
import { extrairDoGestor, tirarNumerosDoResgate } from './resgate'

const em = pastaDeTeste()

const ESTADO = 'talvim-state.json'
const CORROMPIDO = `${ESTADO}.corrompido`
const resgate = () => JSON.parse(readFileSync(em('talvim-resgate.json'), 'utf8'))

const ordens = 'Diga "oi" \\ e { nunca } feche com "'
const ana = { id: 'ana', name: 'Ana', schedule: { days: [1] }, instrucoes: ordens }
const semOrdens = { id: 'bia', name: 'Bia' }
const caio = { id: 'caio', name: 'Caio', instrucoes: 'Cobre às segundas' }
const inteiro = {
  ants: [null, semOrdens, ana, caio],
  messages: [{ text: 'ele disse "instrucoes": "nada" e "piloto": {' }],
  empresa: { nome: 'Padaria {do} "Zé"' },
  atendimento: null,
  piloto: { contatos: [{ numero: '5541999990000' }] },
}
const texto = (mudanca: object = {}) => JSON.stringify({ ...inteiro, ...mudanca }, null, 2)
const ate = (marca: string, conteudo = texto()) => conteudo.slice(0, conteudo.indexOf(marca) + marca.length)

type Caso = [caso: string, conteudo: string, nomes: string[], configurados: string[], completo: boolean]
const CASOS: Caso[] = [
  ['inteiro, só não pôde ser lido antes', texto(), ['Ana', 'Caio'], ['empresa', 'piloto'], true],
  ['cortado nas mensagens', ate('"messages": ['), ['Ana', 'Caio'], [], true],
  ['cortado no meio das ordens de uma colega', ate('Cobre às'), ['Ana'], [], false],
  ['cortado antes das ordens de uma colega', ate('"Caio"'), ['Ana'], [], true],
  ['cortado dentro da ficha da empresa', ate('Padaria {do}'), ['Ana', 'Caio'], [], false],
  ['cortado depois da ficha', ate('"piloto": '), ['Ana', 'Caio'], ['empresa'], true],
  [
    'uma Obrela estragada não leva as vizinhas',
    texto().replace('"days"', 'days'),
    ['Caio'],
    ['empresa', 'piloto'],
    false,
  ],
  ['nada do gestor', texto({ ants: [semOrdens], empresa: null, piloto: null }).slice(0, -3), [], [], true],
  ['vazio', '', [], [], true],
]
for (const [caso, conteudo, nomes, configurados, completo] of CASOS) {
  test(`estado ilegível: ${caso}`, () => {
    const achado = extrairDoGestor(conteudo)
    expect(achado.ordens.map((ordem) => ordem.nome)).toEqual(nomes)
    for (const ordem of achado.ordens)
      expect(ordem.instrucoes).toBe(ordem.nome === 'Ana' ? ordens : caio.instrucoes)
    const { empresa, atendimento, piloto, gestor } = achado
    const achados = Object.entries({ empresa, atendimento, piloto, gestor }).filter(([, valor]) => valor)
    expect(achados.map(([nome]) => nome)).toEqual(configurados)
    expect(achado.completo).toBe(completo)
  })
}

// Uma busca que voltasse atrás a cada chave levaria minutos, e o teste passaria do prazo.
test('um arquivo estragado enorme não segura a abertura', () => {
  expect(extrairDoGestor(`{"ants": [${'{"instrucoes": '.repeat(300_000)}`).completo).toBe(true)
  expect(extrairDoGestor(`{"empresa"${' '.repeat(1_000_000)}`).completo).toBe(true)
})

test('o que saiu inteiro vai para o resgate e a cópia ilegível é removida na abertura', () => {
  writeFileSync(em(ESTADO), ate('"messages": ['))
  new Store(em)
  expect(resgate()).toMatchObject({
    ordens: [{ nome: 'Ana' }, { nome: 'Caio' }],
    empresa: null,
    gestor: null,
  })
  expect(existsSync(em(CORROMPIDO))).toBe(false)
})

test('sem nada do gestor, a cópia ilegível sai e nenhum resgate é gravado', () => {
  writeFileSync(em(ESTADO), '{"ants": [], "messages": [{"text": "oi')
  new Store(em)
  expect([existsSync(em(CORROMPIDO)), existsSync(em('talvim-resgate.json'))]).toEqual([false, false])
})

test('o que não saiu inteiro fica até o gestor pedir, e então o que deu para salvar é salvo antes', () => {
  writeFileSync(em(ESTADO), ate('Cobre às'))
  const store = new Store(em)
  store.esquecerConteudoDeTerceiros('desconexao')
  expect(statSync(em(CORROMPIDO)).size).toBeGreaterThan(0)
  expect(existsSync(em('talvim-resgate.json'))).toBe(false)
  const julgamentos = vi
    .mocked(console.error)
    .mock.calls.filter(([linha]) => /mantido de propósito/.test(linha))
  expect(julgamentos).toHaveLength(1)

  store.esquecerConteudoDeTerceiros('pedido-do-gestor')
  expect(existsSync(em(CORROMPIDO))).toBe(false)
  expect(resgate().ordens).toMatchObject([{ nome: 'Ana', instrucoes: ordens }])
})

test('quem o gestor tirou sai do resgate pelo número, em qualquer escrita, e pelo endereço da conversa', () => {
  const contatos = [
    { numero: '(41) 99999-0000' },
    { numero: '', chatId: '5541999990000@c.us' },
    { numero: '', chatId: '123456789012@lid' },
    { numero: '5541988880000' },
    null,
  ]
  const gestor = { nome: 'Ana', numero: '041 99999-0000', chatId: '123456789012@lid' }
  writeFileSync(em('talvim-resgate.json'), JSON.stringify({ ordens: [], piloto: { contatos }, gestor }))
  tirarNumerosDoResgate(em('talvim-resgate.json'), ['5541999990000', '123456789012@lid', ''])
  expect(resgate()).toEqual({
    ordens: [],
    piloto: { contatos: [{ numero: '5541988880000' }, null] },
    gestor: { nome: 'Ana', numero: '', chatId: '' },
  })
})
