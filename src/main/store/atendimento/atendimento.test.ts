import { expect, test } from 'vitest'
import { configPadraoDeAtendimento, normalizarConfig, SAUDACAO_PADRAO } from './atendimento'
import { nomeDeParametroDaOpcao, normalizarAcaoDaOpcao } from './opcoes'

const responder = (rotulo: string, id = '') => ({ id, rotulo, acao: { tipo: 'responder', texto: 'ok' } })
const roteiroCom = (campos: object) => {
  const [roteiro] = normalizarConfig({ roteiros: [campos] }, '').roteiros
  return roteiro ?? expect.fail('o roteiro sumiu')
}

test('normalizar de novo não muda nada, nem na configuração de fábrica', () => {
  const fabrica = configPadraoDeAtendimento()
  expect(normalizarConfig(fabrica, '')).toEqual(fabrica)
  const suja = normalizarConfig(
    {
      roteiros: [
        {
          saudacao: 'é '.repeat(400),
          opcoes: [responder('Horário'), responder('horario'), responder('Outra', 'Informações')],
          gatilhos: { palavras: ['x'.repeat(60)] },
        },
      ],
    },
    '',
  )
  expect(JSON.stringify(normalizarConfig(suja, ''))).toBe(JSON.stringify(suja))
  expect(suja.roteiros[0]?.opcoes.map(({ id }) => id)).toEqual(['horario', 'horario-2', 'informacoes'])
})

test('o que uma versão mais nova gravou no menu continua depois de aberto por esta', () => {
  const nova = { cor: 'azul' }
  const parametros = [{ ...nova, nome: 'cpf', origem: { ...nova, de: 'contato' } }]
  const acoes = [
    { ...nova, tipo: 'responder', texto: 'ok' },
    { ...nova, tipo: 'humano' },
    { ...nova, tipo: 'consultar', ferramenta: 'chamar_api', parametros },
  ]
  const opcoes = acoes.map((acao) => ({ ...nova, rotulo: acao.tipo, acao }))
  const config = {
    ...nova,
    horarioHumano: nova,
    roteiros: [{ ...nova, gatilhos: nova, opcoes }],
  }
  expect(normalizarConfig(config, '')).toMatchObject(config)
})

test('o que sobrou de outro tipo de ação, ou de outra origem, não fica escondido na opção', () => {
  const parametros = [{ nome: 'cpf', origem: { de: 'contato', valor: '123', pergunta: 'Qual?' } }]
  const acao = { texto: 'ok', ferramenta: 'chamar_api', alvo: 'pedidos', parametros, instrucao: 'Leia' }
  expect(normalizarAcaoDaOpcao({ ...acao, tipo: 'humano' })).toEqual({ tipo: 'humano' })
  expect(normalizarAcaoDaOpcao({ ...acao, tipo: 'consultar' })).toEqual({
    tipo: 'consultar',
    ferramenta: 'chamar_api',
    alvo: 'pedidos',
    parametros: [{ nome: 'cpf', origem: { de: 'contato' } }],
    instrucao: 'Leia',
  })
})

test('o menu de antes, sem roteiros por número, vira o do número principal', () => {
  const { roteiros, ...soltos } = normalizarConfig(
    { ativo: true, slot: 3, opcoes: [responder('Preços')] },
    '',
  )
  expect(roteiros).toMatchObject([
    { slot: 0, ativo: true, saudacao: SAUDACAO_PADRAO, opcoes: [{ id: 'precos' }] },
  ])
  expect(Object.keys(soltos)).toEqual(Object.keys(configPadraoDeAtendimento()).slice(1))
})

test('um roteiro por número: repetido e fora da faixa saem', () => {
  const slots = [1, 1, 8, -1, '2', 7, null]
  const roteiros = slots.map((slot, i) => ({ slot, obrelaId: `o${i}` }))
  const ficaram = normalizarConfig({ roteiros }, '').roteiros.map(({ slot, obrelaId }) => [slot, obrelaId])
  expect(ficaram).toEqual([
    [1, 'o0'],
    [0, 'o4'],
    [7, 'o5'],
  ])
  expect(normalizarConfig({ roteiros: [] }, '').roteiros).toEqual([])
})

test('só as opções com rótulo além da nona são contadas como perdidas', () => {
  const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
  const opcoes = [...Array.from({ length: 10 }, (_, i) => responder(`Opção ${i}`)), responder('  ')]
  const [roteiro] = normalizarConfig({ roteiros: [{ opcoes }] }, '', corte).roteiros
  expect(roteiro?.opcoes).toHaveLength(9)
  expect(corte).toEqual({ opcoesDescartadas: 1, consultasIncompletas: 0 })
})

test('gatilhos: palavras iguais sem acento contam uma vez, e cabem vinte', () => {
  const palavras = ['Alguém', 'alguem', '!!', ...Array.from({ length: 25 }, (_, i) => `palavra ${i}`)]
  const { gatilhos } = roteiroCom({ gatilhos: { palavras, semCasar: 11, repetida: 'x' } })
  expect(gatilhos).toMatchObject({ semCasar: 10, repetida: 0 })
  expect(gatilhos.palavras).toHaveLength(20)
  expect(gatilhos.palavras.slice(0, 2)).toEqual(['Alguém', 'palavra 0'])
})

test.each([
  ['minutosAteEncerrar', 5, 1440, 180],
  ['minutosComHumano', 15, 1440, 360],
  ['atendimentosSimultaneos', 1, 16, 8],
  ['tetoDaFila', 0, 200, 20],
  ['minutosParaResponderNaFila', 1, 60, 1],
  ['limiteMensagensPorHora', 0, 1000, 30],
] as const)('%s fica entre %i e %i, e ilegível vale %i', (campo, minimo, maximo, padrao) => {
  const lidos = [minimo - 1, maximo + 1, 'abc'].map(
    (valor) => normalizarConfig({ [campo]: valor }, '')[campo],
  )
  expect(lidos).toEqual([minimo, maximo, padrao])
})

test('o horário de gente aceita nenhum dia e recusa hora sem zero', () => {
  const horario = (horarioHumano: object) => normalizarConfig({ horarioHumano }, '').horarioHumano
  expect(horario({ days: [5, 1, 1, 9, '3'], start: '8:00', end: '23:59' })).toEqual({
    days: [1, 3, 5],
    start: '08:00',
    end: '23:59',
    timezone: 'America/Sao_Paulo',
  })
  expect(horario({ days: [] }).days).toEqual([])
  expect(horario({ days: 'seg' }).days).toEqual([1, 2, 3, 4, 5])
})

const consulta = { tipo: 'consultar', ferramenta: 'chamar_api', alvo: ' Saldo ', instrucao: 'diga' }
const fixoVazio = { de: 'fixo', valor: '' }
const casosDeConsulta: [caso: string, acao: object, esperada: object, incompleta: boolean][] = [
  ['completa', consulta, { tipo: 'consultar', alvo: 'Saldo', parametros: [] }, false],
  [
    'ferramenta que não existe vira resposta fixa',
    { ...consulta, ferramenta: 'consultar_sql', texto: 'oi' },
    { tipo: 'responder', texto: 'oi' },
    true,
  ],
  [
    'origem desconhecida fica como valor fixo vazio',
    { ...consulta, parametros: [{ nome: 'cpf', origem: { de: 'desconhecida' } }] },
    { tipo: 'consultar', parametros: [{ nome: 'cpf', origem: fixoVazio }] },
    true,
  ],
  [
    'o décimo parâmetro não entra',
    { ...consulta, parametros: Array.from({ length: 10 }, () => ({ nome: 'a', origem: { de: 'contato' } })) },
    { parametros: Array.from({ length: 9 }, () => ({ nome: 'a', origem: { de: 'contato' } })) },
    true,
  ],
]
for (const [caso, acao, esperada, incompleta] of casosDeConsulta) {
  test(`opção de consulta: ${caso}`, () => {
    const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
    expect(normalizarAcaoDaOpcao(acao, corte)).toMatchObject(esperada)
    expect(corte.consultasIncompletas).toBe(incompleta ? 1 : 0)
  })
}

test('o nome do parâmetro cabe em 35 caracteres', () => {
  expect(nomeDeParametroDaOpcao('a'.repeat(35))).toEqual({ nome: 'a'.repeat(35), ilegivel: false })
  expect(nomeDeParametroDaOpcao('a'.repeat(36))).toEqual({ nome: '', ilegivel: true })
  expect(nomeDeParametroDaOpcao('--')).toEqual({ nome: '', ilegivel: true })
  expect(nomeDeParametroDaOpcao(' ')).toEqual({ nome: '', ilegivel: false })
})

test('qualquer coisa no lugar de qualquer campo vira uma configuração válida', () => {
  const lixos = [null, false, 7, 'x', [], {}, [null, 3, 'x', {}, []]]
  const fabrica = configPadraoDeAtendimento() as Record<string, unknown>
  for (const lixo of lixos) {
    const trocadas = Object.keys(fabrica).map((campo) => ({ ...fabrica, [campo]: lixo }))
    const roteiro = { opcoes: lixo, gatilhos: lixo, saudacao: lixo, obrelaId: lixo }
    const opcao = {
      rotulo: 'A',
      id: lixo,
      acao: { tipo: 'consultar', ferramenta: 'chamar_api', parametros: lixo },
    }
    const brutas = [lixo, ...trocadas, { roteiros: [roteiro] }, { roteiros: [{ opcoes: [opcao] }] }]
    for (const bruta of brutas) {
      const config = normalizarConfig(bruta, '')
      expect(JSON.stringify(normalizarConfig(config, ''))).toBe(JSON.stringify(config))
    }
  }
})
