import { expect, test } from 'vitest'
import { deslocamentoDoFuso, fusoValido } from '#main/base/fuso'
import { descreverEventos, horaLocal, quando } from './descricao'
import { comFuso, conferirInstante, janelaDeDatas, janelaDoPeriodo, type Periodo } from './periodo'

const SAO_PAULO = 'America/Sao_Paulo'
const NOVA_YORK = 'America/New_York'

test.each([
  ['UTC', '2026-08-01', '+00:00'],
  ['Europe/Lisbon', '2026-08-01', '+01:00'],
  ['Europe/Lisbon', '2026-01-15', '+00:00'],
  ['Asia/Kolkata', '2026-01-15', '+05:30'],
  ['Marte/Olimpo', '2026-01-15', '+00:00'],
])('o deslocamento de %s em %s', (fuso, dia, esperado) => {
  expect(deslocamentoDoFuso(fuso, new Date(dia))).toBe(esperado)
})

test('o fuso de uma Obrela que o sistema não conhece vale como o de São Paulo', () => {
  expect([undefined, '', 'Marte/Olimpo', NOVA_YORK].map(fusoValido)).toEqual([
    SAO_PAULO,
    SAO_PAULO,
    SAO_PAULO,
    NOVA_YORK,
  ])
})

test.each<[caso: string, periodo: Periodo, agora: string, de: string, ate: string]>([
  ['às 23h, quando em UTC já é amanhã', 'hoje', '2026-08-30T02:00Z', '2026-08-29', '2026-08-30'],
  ['à meia-noite', 'hoje', '2026-08-30T03:00Z', '2026-08-30', '2026-08-31'],
  ['na virada do ano', 'amanha', '2026-12-31T18:00Z', '2027-01-01', '2027-01-02'],
  ['no ano bissexto', 'amanha', '2028-02-28T18:00Z', '2028-02-29', '2028-03-01'],
  ['sete dias', 'semana', '2026-08-29T18:00Z', '2026-08-29', '2026-09-05'],
  ['trinta dias', 'mes', '2026-08-29T18:00Z', '2026-08-29', '2026-09-28'],
])('a janela de um período: %s', (_caso, periodo, agora, de, ate) => {
  expect(janelaDoPeriodo(periodo, new Date(agora), SAO_PAULO)).toMatchObject({
    de: `${de}T00:00:00-03:00`,
    ate: `${ate}T00:00:00-03:00`,
  })
})

test('a última data entra na janela, e cada ponta tem o seu lado do horário de verão', () => {
  expect(janelaDeDatas('2026-03-06', '2026-03-10', NOVA_YORK)).toEqual({
    ok: true,
    janela: {
      de: '2026-03-06T00:00:00-05:00',
      ate: '2026-03-11T00:00:00-04:00',
      rotulo: 'de 2026-03-06 a 2026-03-10',
    },
  })
  expect(janelaDeDatas('2026-11-01', '2026-11-01', NOVA_YORK)).toMatchObject({
    janela: { de: '2026-11-01T00:00:00-04:00', ate: '2026-11-02T00:00:00-05:00' },
  })
})

test.each([
  ['na véspera', NOVA_YORK, '2026-03-07T15:00', '-05:00'],
  ['um minuto antes', NOVA_YORK, '2026-03-08T01:59', '-05:00'],
  ['logo depois', NOVA_YORK, '2026-03-08T03:00', '-04:00'],
  ['a hora repetida é a primeira', NOVA_YORK, '2026-11-01T01:30', '-04:00'],
  ['a meia-noite pulada não cai na véspera', 'America/Santiago', '2026-09-06T00:00', '-04:00'],
  ['a leste de Greenwich', 'Australia/Sydney', '2026-10-04T01:00', '+10:00'],
])('na troca do horário de verão: %s', (_caso, fuso, horario, deslocamento) => {
  expect(comFuso(horario, fuso)).toBe(`${horario}:00${deslocamento}`)
})

test.each([
  ['2028-02-29', '2028-02-29', 'o dia 2028-02-29'],
  ['2026-01-01', '2026-04-02', 'de 2026-01-01 a 2026-04-02'],
  ['2026-01-01', '2026-04-03', 'tem 93 dias e o máximo por consulta é 92'],
  ['01/09/2026', '2026-09-05', 'no formato AAAA-MM-DD'],
  ['2026-09-01', '2026-09', 'no formato AAAA-MM-DD'],
  ['2026-02-31', '2026-13-01', 'A data inicial 2026-02-31 não existe'],
  ['2026-12-01', '2026-13-01', 'A data final 2026-13-01 não existe'],
  ['2026-09-02', '2026-09-01', 'anterior à inicial'],
])('de %s a %s', (de, ate, dito) => {
  const resposta = janelaDeDatas(de, ate, SAO_PAULO)
  expect(resposta.ok ? resposta.janela.rotulo : resposta.motivo).toContain(dito)
})

test.each([
  ['2026-09-03T00:00', 'vale'],
  ['2026-09-03T23:59', 'vale'],
  ['2026-09-03T15:00:00', 'no formato'],
  ['2026-09-03T15:00-03:00', 'no formato'],
  ['2026-09-03', 'no formato'],
  ['2026-02-30T15:00', 'A data 2026-02-30 não existe'],
  ['2026-09-03T24:00', 'O horário 24:00 não existe'],
  ['2026-09-03T15:60', 'O horário 15:60 não existe'],
])('o horário %s', (horario, dito) => {
  const resposta = conferirInstante(horario)
  expect(resposta.ok ? 'vale' : resposta.motivo).toContain(dito)
})

test.each([
  ['marcado em Lisboa', '2026-09-03T18:00:00+01:00', '2026-09-03T19:00:00+01:00', '03/09 14:00 às 15:00'],
  [
    'que só em UTC vira o dia',
    '2026-09-03T23:00:00.0000000Z',
    '2026-09-04T01:00:00.0000000Z',
    '03/09 20:00 às 22:00',
  ],
  ['à meia-noite', '2026-09-03T00:00:00-03:00', '2026-09-03T00:30:00-03:00', '03/09 00:00 às 00:30'],
  ['sem data legível', 'nao-e-data', '2026-09-03T15:00Z', 'nao-e-data às 2026-09-03T15:00Z'],
])('um compromisso %s', (_caso, inicio, fim, esperado) => {
  expect(quando(inicio, fim, SAO_PAULO)).toBe(esperado)
})

test('o que não se deixa ler volta como veio, e o número de um compromisso nunca é refeito', () => {
  expect(horaLocal('nao-e-data', SAO_PAULO)).toBe('nao-e-data')
  expect(horaLocal('2026-09-03T15:00Z', 'Marte/Olimpo')).toBe('2026-09-03T15:00Z')
  const feriado = { id: 'a', titulo: 'Feriado', inicio: '2026-09-07', fim: '2026-09-08', diaInteiro: true }
  const dele = {
    linkDaChamada: '',
    organizador: '',
    doGestor: true,
    avisaOutros: true,
    daSerie: false,
    ocupaAHora: false,
  }
  const resto = { local: 'Casa', convidados: ['ana@moinho.example'], ...dele, numero: 14 }
  expect(descreverEventos([{ ...feriado, ...resto }], SAO_PAULO)).toBe(
    '[14] 2026-09-07 — Feriado (dia inteiro)',
  )
  const ferias = { ...feriado, ...resto, titulo: 'Férias', inicio: '2026-12-20', fim: '2027-01-05' }
  expect(descreverEventos([ferias], SAO_PAULO)).toBe('[14] 2026-12-20 a 2027-01-04 — Férias (dia inteiro)')
})
