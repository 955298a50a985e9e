import { expect, test, vi } from 'vitest'
import { conectarAgenda, estadoDaAgenda } from './agenda'
import { motivoDaRecusa } from './autorizacao'
import { GOOGLE, traduzirDoGoogle } from './google'
import { MICROSOFT, traduzirDoGraph } from './microsoft'
import { concedeuOEscopo, precisaRenovar } from './tokens'

test.each([
  [GOOGLE, 'openid calendar.events', true],
  [GOOGLE, 'https://www.googleapis.com/auth/calendar.events.readonly', false],
  [MICROSOFT, 'openid https://graph.microsoft.com/calendars.readwrite', true],
  [MICROSOFT, 'Calendars.Read Calendars.ReadWrite.Shared', false],
  [MICROSOFT, undefined, false],
])('o escopo concedido, caso %#', ({ escopoObrigatorio }, scope, esperado) => {
  expect(concedeuOEscopo(scope, escopoObrigatorio)).toBe(esperado)
})

test.each([
  ['2026-09-03T12:01:01Z', false],
  ['2026-09-03T12:01:00Z', true],
  ['ontem', true],
])('ao meio-dia, o token que vence em %s', (venceEm, esperado) => {
  expect(precisaRenovar(venceEm, Date.parse('2026-09-03T12:00Z'))).toBe(esperado)
})

test('a recusa que fala do administrador manda ao TI, seja qual for o nome dela', () => {
  expect(motivoDaRecusa('invalid_request', 'Needs ADMIN approval', MICROSOFT)).toContain('responsável de TI')
})

test('o link da chamada nunca é um telefone, e vem também do campo antigo', () => {
  const [telefone, video] = [
    { entryPointType: 'phone', uri: 'tel:+551140000000' },
    { entryPointType: 'video', uri: 'https://sala.example' },
  ]
  const noGoogle = (...entryPoints: object[]) =>
    traduzirDoGoogle({ hangoutLink: ' ', conferenceData: { entryPoints } })
  expect(noGoogle(telefone).linkDaChamada).toBe('')
  expect(noGoogle(telefone, video).linkDaChamada).toBe(video.uri)
  expect(traduzirDoGraph({ onlineMeeting: null, onlineMeetingUrl: video.uri }, 'UTC').linkDaChamada).toBe(
    video.uri,
  )
})

test.each([
  ['já com o fuso', '2026-09-03T15:00:00-03:00', undefined, '2026-09-03T15:00:00-03:00'],
  ['em UTC', '2026-09-03T18:00:00.0000000', 'UTC', '2026-09-03T18:00:00.0000000Z'],
  ['no fuso que mandamos', '2026-09-03T15:00:00.0000000', 'America/Sao_Paulo', '2026-09-03T15:00:00-03:00'],
  [
    'em um do Windows',
    '2026-09-03T14:00:00.0000000',
    'SA Western Standard Time',
    '2026-09-03T14:00:00-04:00',
  ],
  ['que não veio', undefined, 'UTC', ''],
])('a hora do Graph %s', (_caso, dateTime, timeZone, inicio) => {
  expect(traduzirDoGraph({ start: { dateTime, timeZone } }, 'America/Manaus')).toMatchObject({ inicio })
})

test('sem o chaveiro do sistema, a autorização nem começa', async () => {
  vi.stubEnv('TALVIM_MICROSOFT_CLIENT_ID', 'um-cliente')
  expect(estadoDaAgenda()).toEqual({ situacao: 'sem-cofre' })
  expect(await conectarAgenda('microsoft')).toEqual({
    ok: false,
    motivo: expect.stringContaining('cofre de senhas'),
  })
})
