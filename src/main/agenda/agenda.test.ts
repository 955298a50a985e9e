import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { format } from 'node:util'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { CalendarioDoGoogle, CalendarioDoGraph } from '#apoio/agenda/calendarios'
import type { Resposta } from '#apoio/agenda/http'
import { IP_PUBLICO } from '#apoio/internet'
import { provedoresDeTeste } from '#apoio/provedores-de-agenda'
import { arquivoDoCliente } from '#main/conta/conta'
import type { IdDoProvedor } from '#shared/agenda'
import {
  alterarEvento,
  cancelarEvento,
  conectarAgenda,
  contaConectada,
  criarEvento,
  desconectarAgenda,
  estadoDaAgenda,
  lerTextoDoEvento,
  listarEventos,
} from './agenda'
import { largarAutorizacoes, PRAZO_AUTORIZACAO_MS } from './autorizacao'
import { SEM_CONTA } from './conta'
import { descreverEventos } from './descricao'
import type { RespostaDaAgenda } from './eventos'
import { PRAZO_CHAMADA_MS } from './pedido'
import { comAnotacao, linhasEscritas } from './texto'

const SAO_PAULO = 'America/Sao_Paulo'
const [O_DE_SAO_PAULO, O_DE_MANAUS] = ['E. South America Standard Time', 'SA Western Standard Time']
const FORNO = { titulo: 'Forno', inicio: '2026-09-03T18:00:00+00:00', fim: '2026-09-03T19:00:00+00:00' }
const SUMIU = { ok: false, motivo: 'Esse compromisso não existe mais na agenda.' }

const provedores = provedoresDeTeste()
const arquivo = () => arquivoDoCliente('agenda.json')
const setembro = () => listarEventos('2026-09-01T00:00:00-03:00', '2026-10-01T00:00:00-03:00')
const recusa = (trecho: string) => ({ ok: false, motivo: expect.stringContaining(trecho) })

let casa = ''
const terminal: string[] = []

beforeEach(() => {
  casa = mkdtempSync(join(tmpdir(), 'talvim-agenda-'))
  vi.stubEnv('XDG_CONFIG_HOME', casa)
  vi.spyOn(console, 'error').mockImplementation((...partes) => terminal.push(format(...partes)))
  for (const { calendario } of [provedores.google, provedores.microsoft]) calendario.compromissos.length = 0
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  const gravado = readdirSync(casa, { recursive: true, withFileTypes: true })
    .filter((item) => item.isFile())
    .map((item) => readFileSync(join(item.parentPath, item.name), 'utf8'))
  rmSync(casa, { recursive: true })
  for (const segredo of [...provedores.google.oauth.segredos, ...provedores.microsoft.oauth.segredos])
    expect([...terminal, ...gravado].join()).not.toContain(segredo)
})

/** O endereço a que o provedor manda o navegador de quem aceita tudo. */
async function voltaDoConsentimento(): Promise<URL> {
  const aceito = { method: 'POST', body: 'agenda=on', redirect: 'manual' } as const
  const resposta = await fetch(await provedores.enderecoAberto(), aceito)
  return new URL(resposta.headers.get('location') ?? '')
}

const tituloDa = async (volta: URL) => /<h1>(.*)<\/h1>/.exec(await (await fetch(volta)).text())?.[1]

/** Sem o navegador, que custa um segundo por vez. */
async function conectar(id: IdDoProvedor, mudar = (_volta: URL) => {}) {
  const conexao = conectarAgenda(id)
  const volta = await voltaDoConsentimento()
  mudar(volta)
  return { aba: await tituloDa(volta), resultado: await conexao }
}

const com = (campos: object) => async (atender: () => Promise<Resposta>) => {
  const resposta = await atender()
  return { ...resposta, corpo: { ...(resposta.corpo as object), ...campos } }
}

function dadosDe<Dados>(resposta: RespostaDaAgenda<Dados>): Dados {
  if (!resposta.ok) throw new Error(resposta.motivo)
  return resposta.dados
}

const portaAberta = (porta: string): Promise<boolean> => {
  const tomada = connect(Number(porta), '127.0.0.1')
  return once(tomada, 'connect').then(
    () => Boolean(tomada.destroy()),
    () => false,
  )
}

describe.each([
  { id: 'google', nome: 'Google Agenda', revoga: true, onde: 'myaccount.google.com/permissions' },
  { id: 'microsoft', nome: 'Outlook', revoga: false, onde: 'Privacidade › Aplicativos e serviços' },
] as const)('$nome', ({ id, nome, revoga, onde }) => {
  test('no navegador: cancelar e não marcar a agenda não guardam nada; aceitar conecta, até desconectar', async () => {
    const { oauth } = provedores[id]
    oauth.revogarTudo()
    expect(await Promise.all([conectarAgenda(id), provedores.consentir('cancelar')])).toEqual([
      recusa('Você não concluiu a autorização.'),
      'Autorização cancelada',
    ])
    expect(await Promise.all([conectarAgenda(id), provedores.consentir('sem-a-agenda')])).toEqual([
      recusa('o Talvim recebe só a sua identidade'),
      'Não foi desta vez',
    ])
    expect(oauth.concessoesVivas).toBe(revoga ? 0 : 1)
    expect(estadoDaAgenda().situacao).toBe('desconectada')

    const conta = { provedor: id, nomeDoProvedor: nome, email: oauth.email, conectadaEm: expect.any(String) }
    expect(await provedores.conectar(() => conectarAgenda(id))).toEqual({ ok: true, conta })
    expect(estadoDaAgenda()).toEqual({ situacao: 'conectada', conta })
    expect(statSync(arquivo()).mode & 0o777).toBe(0o600)

    expect(await desconectarAgenda()).toEqual({
      ok: true,
      revogado: revoga,
      ondeRevogar: expect.stringContaining(onde),
    })
    expect(oauth.concessoesVivas).toBe(revoga ? 0 : 2)
    const pedidos = provedores[id].chamadas.length
    for (const chamada of [
      setembro(),
      criarEvento(FORNO, SAO_PAULO),
      alterarEvento('a', {}, SAO_PAULO),
      cancelarEvento('a'),
    ])
      expect(await chamada).toEqual({ ok: false, motivo: SEM_CONTA })
    expect(await desconectarAgenda()).toEqual({ ok: true, revogado: false })
    expect(provedores[id].chamadas).toHaveLength(pedidos)
  })

  test('lista na ordem e no fuso da Obrela, cada semana de uma série, e diz quando cortou', async () => {
    const { calendario } = provedores[id]
    await conectar(id)
    calendario.marcar({ titulo: 'Feriado', inicio: '2026-09-07', fim: '2026-09-08' })
    calendario.marcar({ ...FORNO, local: ' Loja ', convidados: ['ana@moinho.example', ''], semanas: 2 })
    calendario.marcar({ inicio: '2026-09-02T22:00:00-03:00', fim: '2026-09-03T00:00:00-03:00' })
    calendario.marcar({
      titulo: 'Outubro',
      inicio: '2026-10-01T00:00:00-03:00',
      fim: '2026-10-01T01:00:00-03:00',
    })
    vi.stubEnv('TZ', 'Asia/Tokyo')
    expect(descreverEventos(dadosDe(await setembro()).eventos, SAO_PAULO).split('\n')).toEqual([
      '• 02/09 22:00 às 03/09 00:00 — (sem título)',
      '• 03/09 15:00 às 16:00 — Forno · local: Loja · com ana@moinho.example · se repete',
      '• 2026-09-07 — Feriado (dia inteiro)',
      '• 10/09 15:00 às 16:00 — Forno · local: Loja · com ana@moinho.example · se repete',
    ])

    for (let quantos = 4; quantos < 25; quantos++) calendario.marcar(FORNO)
    expect(dadosDe(await setembro())).toMatchObject({ eventos: { length: 25 }, cortou: false })
    calendario.marcar(FORNO)
    expect(dadosDe(await setembro())).toMatchObject({ eventos: { length: 25 }, cortou: true })
    const resto = dadosDe(await listarEventos('2026-09-01T00:00:00-03:00', '2026-10-01T00:00:00-03:00', 25))
    expect(resto).toMatchObject({ eventos: [{ titulo: 'Forno', daSerie: true }], cortou: false })
  })

  test('o que se anota se junta ao que estava escrito, sem apagar o de outra pessoa nem fechar a sala', async () => {
    const { calendario } = provedores[id]
    await conectar(id)
    const exame = calendario.marcar({
      ...FORNO,
      descricao: 'Carteirinha 0042',
      sala: 'https://sala.example/7',
    })
    const anotar = async (texto: string, antesDeGravar = () => {}) => {
      const lido = dadosDe(await lerTextoDoEvento(exame.id))
      antesDeGravar()
      const anotado = comAnotacao(lido, { acrescentar: texto, tirar: '' })
      return alterarEvento(exame.id, { texto: anotado }, SAO_PAULO)
    }
    const outroAparelho = () => Object.assign(exame, { descricao: 'Carteirinha 0043' })
    expect(await anotar('Levar o exame', outroAparelho)).toEqual(recusa('mudou na agenda enquanto'))
    expect(dadosDe(await anotar('Levar o exame')).linkDaChamada).toBe('https://sala.example/7')
    await anotar('levar o exame')
    const escrito = linhasEscritas(dadosDe(await lerTextoDoEvento(exame.id)))
    expect(escrito).toEqual(['Carteirinha 0043', 'Levar o exame'])
  })

  test('diz de quem é cada compromisso, larga o convite recusado, e só avisa os convidados dele', async () => {
    const { calendario } = provedores[id]
    const convidados = ['ana@moinho.example']
    await conectar(id)
    calendario.marcar({ ...FORNO, titulo: 'Só dele', livre: true })
    calendario.marcar({ ...FORNO, titulo: 'Dele', convidados })
    calendario.marcar({ ...FORNO, titulo: 'Da Ana', convidados, organizador: 'ana@moinho.example' })
    calendario.marcar({ ...FORNO, titulo: 'Recusado', organizador: 'ana@moinho.example', recusado: true })
    const { eventos } = dadosDe(await setembro())
    expect(eventos.map((um) => [um.titulo, um.organizador, um.avisaOutros, um.ocupaAHora])).toEqual([
      ['Só dele', '', false, false],
      ['Dele', '', true, true],
      ['Da Ana', 'ana@moinho.example', false, true],
    ])
    for (const { id: qual, avisaOutros } of eventos) {
      dadosDe(await alterarEvento(qual, { local: 'Loja' }, SAO_PAULO, avisaOutros))
      await cancelarEvento(qual, avisaOutros)
    }
    expect(calendario.avisados.splice(0)).toEqual([...convidados, ...convidados])
  })

  test('quem tira o acesso na página do provedor ouve isso já na chamada seguinte', async () => {
    await conectar(id)
    provedores[id].oauth.revogarTudo()
    expect(await setembro()).toEqual(recusa(`A autorização do ${nome} expirou ou foi revogada.`))
    expect(contaConectada()).toBeNull()
  })

  test('cria, com sala só quando pedida, muda só o que veio e cancela; o que sumiu tem uma frase só', async () => {
    const { calendario, chamadas } = provedores[id]
    await conectar(id)
    expect(dadosDe(await criarEvento({ ...FORNO, local: '' }, SAO_PAULO)).linkDaChamada).toBe('')
    expect(chamadas.at(-1)?.url.search).toBe('')
    expect(calendario.compromissos).toEqual([
      { id: expect.any(String), ...FORNO, ...(id === 'microsoft' && { fuso: O_DE_SAO_PAULO }) },
    ])

    const pedido = { ...FORNO, local: 'Loja', descricao: 'Levar a nota', videoconferencia: true }
    const criado = dadosDe(await criarEvento(pedido, SAO_PAULO))
    expect(criado.linkDaChamada).toMatch(/^https:/)
    const mudado = dadosDe(await alterarEvento(criado.id, { titulo: 'Forno novo', local: '' }, SAO_PAULO))
    expect(mudado).toEqual({ ...criado, titulo: 'Forno novo', local: '' })
    await alterarEvento(criado.id, { fim: '2026-09-03T20:00:00+00:00' }, SAO_PAULO)
    expect(calendario.compromissos[1]).toMatchObject({
      descricao: 'Levar a nota',
      fim: '2026-09-03T20:00:00+00:00',
    })

    expect(await cancelarEvento(criado.id)).toEqual({ ok: true })
    expect(calendario.compromissos).toHaveLength(1)
    expect(await cancelarEvento(criado.id)).toEqual(SUMIU)
    expect(await alterarEvento(criado.id, { titulo: 'De volta' }, SAO_PAULO)).toEqual(SUMIU)
    expect(await cancelarEvento('nunca-houve')).toEqual(SUMIU)
  })

  test('um compromisso de dia inteiro muda de título sem ganhar hora, e ganha hora quando ela vem', async () => {
    await conectar(id)
    const feira = provedores[id].calendario.marcar({
      titulo: 'Feira',
      inicio: '2026-09-07',
      fim: '2026-09-08',
    })
    expect(dadosDe(await alterarEvento(feira.id, { titulo: 'Feirão' }, SAO_PAULO)).diaInteiro).toBe(true)
    expect(dadosDe(await alterarEvento(feira.id, FORNO, SAO_PAULO)).diaInteiro).toBe(false)
    expect(feira).toMatchObject(FORNO)
  })

  test('duas chamadas que acham o token vencido dividem uma renovação', async () => {
    const { oauth } = provedores[id]
    await conectar(id)
    provedores[id].vencerOToken(arquivo())
    const antes = oauth.renovacoes
    expect(await Promise.all([setembro(), setembro()])).toMatchObject([{ ok: true }, { ok: true }])
    expect(oauth.renovacoes - antes).toBe(1)
  })

  test('o token vencido é renovado antes da chamada, vez após vez; só a concessão revogada apaga a conta', async () => {
    const provedor = provedores[id]
    await conectar(id)
    const antes = provedor.oauth.renovacoes
    for (const vez of [1, 2, 3]) {
      provedor.vencerOToken(arquivo())
      dadosDe(await setembro())
      dadosDe(await setembro())
      expect(provedor.oauth.renovacoes - antes).toBe(vez)
    }

    provedor.vencerOToken(arquivo())
    provedor.desviar('token', () => ({ status: 503, corpo: '<h1>Fora do ar</h1>' }))
    expect(await setembro()).toEqual(recusa('Não consegui renovar o acesso à agenda (HTTP 503).'))
    expect(contaConectada()).not.toBeNull()

    provedor.oauth.revogarTudo()
    expect(await setembro()).toEqual(recusa(`A autorização do ${nome} expirou ou foi revogada.`))
    expect(existsSync(arquivo())).toBe(false)
  })

  test('a agenda que não responde tem prazo, e a chamada não é repetida', async () => {
    await conectar(id)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const chegou = provedores[id].segurar('agenda')
    const criacao = criarEvento(FORNO, SAO_PAULO)
    await chegou
    vi.advanceTimersByTime(PRAZO_CHAMADA_MS)
    expect(await criacao).toEqual({ ...recusa('demorou demais para responder.'), podeTerValido: true })
    expect(provedores[id].calendario.compromissos).toHaveLength(1)
  })
})

test.each([
  ['google', 403, 'Request had INSUFFICIENT scopes', 'Reautorizar por cima NÃO resolve'],
  ['google', 403, 'Forbidden', 'O Google recusou o acesso à agenda (Forbidden).'],
  ['google', 401, 'Invalid Credentials', 'O Google recusou o acesso à agenda (Invalid Credentials).'],
  ['google', 429, 'Rate Limit Exceeded', 'A agenda respondeu com erro: Rate Limit Exceeded'],
  ['microsoft', 403, 'Denied', 'A Microsoft recusou o acesso à agenda (Denied).'],
  ['microsoft', 404, 'Mailbox is inactive', 'A agenda respondeu com erro: Mailbox is inactive'],
  ['microsoft', 429, '', 'A agenda respondeu com erro: HTTP 429'],
] as const)('%s responde %i "%s"', async (id, status, mensagem, frase) => {
  await conectar(id)
  provedores[id].recusarAProxima(status, mensagem)
  expect(await setembro()).toEqual(recusa(frase))
})

test.each([
  [
    'a verificação em duas etapas',
    'AADSTS50076: Due to a configuration change',
    'ele desconecta e conecta a agenda de novo',
  ],
  ['uma regra da empresa', 'AADSTS53003: Access has been blocked', 'Conectar de novo NÃO resolve'],
])('quando a Microsoft renova só com %s, a conta fica e a causa é dita', async (_caso, detalhe, frase) => {
  await conectar('microsoft')
  provedores.microsoft.vencerOToken(arquivo())
  const corpo = { error: 'invalid_grant', error_description: detalhe }
  provedores.microsoft.desviar('token', () => ({ status: 400, corpo }))
  expect(await setembro()).toEqual(recusa(frase))
  expect(contaConectada()).not.toBeNull()
})

test.each([
  ['o dele', O_DE_MANAUS, O_DE_MANAUS],
  ['o do computador, se o dele foi inventado na conta', 'Padaria da Rosa', O_DE_SAO_PAULO],
])(
  'o compromisso do Outlook que muda de hora fica no fuso em que foi marcado: %s',
  async (_caso, era, fica) => {
    await conectar('microsoft')
    const forno = provedores.microsoft.calendario.marcar({ ...FORNO, fuso: era })
    const cedo = { inicio: '2026-09-03T12:00:00+00:00', fim: '2026-09-03T13:00:00+00:00' }
    expect(dadosDe(await alterarEvento(forno.id, cedo, SAO_PAULO)).titulo).toBe('Forno')
    expect(forno).toMatchObject({ ...cedo, fuso: fica })
  },
)

test.each(['google', 'microsoft'] as const)(
  'uma página curta, %s, não passa pela agenda toda',
  async (id) => {
    const calendario = provedores[id].calendario as CalendarioDoGoogle | CalendarioDoGraph
    const { porPagina } = calendario
    onTestFinished(() => void Object.assign(calendario, { porPagina }))
    await conectar(id)
    for (let quantos = 0; quantos < 25; quantos++) calendario.marcar(FORNO)
    calendario.porPagina = 10
    expect(dadosDe(await setembro())).toMatchObject({ eventos: { length: 25 }, cortou: false })
    calendario.porPagina = 0
    expect(await setembro()).toEqual(recusa('não mandou a lista inteira'))
  },
)

test('a lista que continua depois de uma troca de conta não leva ao Google o token da Microsoft', async () => {
  const { google } = provedores
  const calendario = google.calendario as CalendarioDoGoogle
  const { porPagina } = calendario
  onTestFinished(() => void Object.assign(calendario, { porPagina }))
  await conectar('google')
  for (let quantos = 0; quantos < 2; quantos++) calendario.marcar(FORNO)
  calendario.porPagina = 1
  const chegou = google.segurar('agenda')
  const lista = setembro()
  const soltar = await chegou
  await conectar('microsoft')
  const antes = google.chamadas.length
  soltar()
  expect(await lista).toEqual(recusa('foi trocada'))
  expect(google.chamadas).toHaveLength(antes)
})

test('a lista do Outlook não é seguida até outro endereço, que receberia o token', async () => {
  const calendario = provedores.microsoft.calendario as CalendarioDoGraph
  const { porPagina, continuaEm } = calendario
  onTestFinished(() => void Object.assign(calendario, { porPagina, continuaEm }))
  await conectar('microsoft')
  for (let quantos = 0; quantos < 2; quantos++) calendario.marcar(FORNO)
  Object.assign(calendario, { porPagina: 1, continuaEm: 'https://graph.microsoft.com.example' })
  expect(await setembro()).toEqual(recusa('fora do endereço dela'))
})

test.each(['google', 'microsoft'] as const)(
  'o dia inteiro levado para outro dia, %s, continua inteiro',
  async (de) => {
    await conectar(de)
    const { id } = provedores[de].calendario.marcar({ inicio: '2026-09-07', fim: '2026-09-08' })
    const outroDia = {
      inicio: '2026-09-09T00:00:00-03:00',
      fim: '2026-09-10T00:00:00-03:00',
      diaInteiro: true,
    }
    expect(dadosDe(await alterarEvento(id, outroDia, SAO_PAULO))).toMatchObject({
      inicio: '2026-09-09',
      fim: '2026-09-10',
      diaInteiro: true,
    })
  },
)

describe('a volta do navegador', () => {
  test.each<[string, (busca: URLSearchParams) => void, string, string]>([
    [
      'de outro pedido',
      (busca) => busca.set('state', 'outro'),
      'Não foi desta vez',
      'não corresponde ao pedido',
    ],
    ['sem o código', (busca) => busca.delete('code'), 'Não foi desta vez', 'não devolveu o código'],
    [
      'com um código que não vale',
      (busca) => busca.set('code', 'x'),
      'Não foi desta vez',
      'recusou a troca do código (código desconhecido',
    ],
    [
      'barrada pelo TI',
      (busca) => busca.set('error', 'consent_required'),
      'Autorização cancelada',
      'aprovação do administrador',
    ],
    [
      'com outro erro',
      (busca) => busca.set('error', '<b>'),
      'Autorização cancelada',
      'recusou a autorização (<b>).',
    ],
  ])('%s deixa a conta que havia', async (_caso, mudar, aba, frase) => {
    await conectar('google')
    expect(await conectar('microsoft', (volta) => mudar(volta.searchParams))).toEqual({
      aba,
      resultado: recusa(frase),
    })
    expect(contaConectada()?.provedor).toBe('google')
  })

  test('sem token de longo prazo, ou sem onde gravar, nem a aba diz que conectou', async () => {
    provedores.google.desviar('token', com({ refresh_token: undefined }))
    expect(await conectar('google')).toEqual({
      aba: 'Não foi desta vez',
      resultado: recusa('de longo prazo'),
    })
    mkdirSync(`${arquivo()}.tmp`, { recursive: true })
    expect(await conectar('google')).toEqual({
      aba: 'Não foi desta vez',
      resultado: recusa('Não consegui guardar'),
    })
    expect(contaConectada()).toBeNull()
  })

  test('um pedido sem state não encerra a espera, a aba recarregada não gasta o código, e nada segura a porta', async () => {
    provedores.google.desviar('token', com({ id_token: undefined, expires_in: undefined }))
    const conexao = conectarAgenda('google')
    const volta = await voltaDoConsentimento()
    const calada = connect(Number(volta.port), '127.0.0.1').on('error', () => {})
    const caiu = new Promise((cair) => calada.on('close', cair))
    expect((await fetch(new URL('/favicon.ico', volta))).status).toBe(204)
    const trocas = () => provedores.internet.pedidos.filter((pedido) => pedido.endsWith('/token')).length
    const antes = trocas()

    // Em uma máquina ocupada, a segunda pode achar a porta já fechada.
    const abas = await Promise.all([tituloDa(volta), tituloDa(volta).catch(() => 'Agenda conectada')])
    expect([abas, trocas() - antes]).toEqual([['Agenda conectada', 'Agenda conectada'], 1])
    expect(await conexao).toMatchObject({ ok: true, conta: { email: 'conta conectada' } })
    const { venceEm, conectadaEm } = JSON.parse(readFileSync(arquivo(), 'utf8')).conta
    expect((Date.parse(venceEm) - Date.parse(conectadaEm)) / 60_000).toBeCloseTo(60, 0)
    await caiu
    expect(await portaAberta(volta.port)).toBe(false)
  })

  test('a aba fechada no meio da troca não impede a conexão', async () => {
    const chegou = provedores.google.segurar('token')
    const conexao = conectarAgenda('google')
    const aba = new AbortController()
    const fechada = fetch(await voltaDoConsentimento(), { signal: aba.signal }).catch(() => {})
    const soltar = await chegou
    aba.abort()
    await fechada
    soltar()
    expect(await conexao).toMatchObject({ ok: true })
  })

  test.each([
    ['o prazo vence', () => vi.advanceTimersByTime(PRAZO_AUTORIZACAO_MS), 'A autorização demorou demais'],
    ['o aplicativo sai', largarAutorizacoes, 'O Talvim fechou'],
  ])('que não vem: a porta fecha quando %s', async (_caso, passar, frase) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const conexao = conectarAgenda('google')
    const { port } = await voltaDoConsentimento()
    passar()
    expect(await conexao).toEqual(recusa(frase))
    expect(await portaAberta(port)).toBe(false)
  })

  test('sem navegador para abrir, ninguém espera três minutos', async () => {
    writeFileSync(join(casa, 'xdg-open'), '#!/bin/sh\nexit 3\n', { mode: 0o755 })
    vi.stubEnv('PATH', casa)
    expect(await conectarAgenda('google')).toEqual(recusa('Não consegui abrir o navegador'))
  })
})

describe.each(['aceita', 'recusada'])('uma renovação %s que só chega depois', (como) => {
  async function renovacaoSegura(id: IdDoProvedor) {
    await conectar(id)
    provedores[id].vencerOToken(arquivo())
    if (como === 'recusada') provedores[id].oauth.revogarTudo()
    const chegou = provedores[id].segurar('token')
    const criacao = criarEvento(FORNO, SAO_PAULO)
    const soltar = await chegou
    return () => {
      soltar()
      return criacao
    }
  }

  test('de desconectar não traz a conta de volta, nem marca nada', async () => {
    const terminar = await renovacaoSegura('microsoft')
    await desconectarAgenda()
    expect(await terminar()).toEqual({ ok: false, motivo: SEM_CONTA })
    expect(existsSync(arquivo())).toBe(false)
    expect(provedores.microsoft.calendario.compromissos).toEqual([])
  })

  test('de outra conexão não mexe na conta nova', async () => {
    const terminar = await renovacaoSegura('microsoft')
    await conectar('google')
    const nova = readFileSync(arquivo(), 'utf8')
    expect(await terminar()).toEqual(recusa('foi trocada'))
    expect(readFileSync(arquivo(), 'utf8')).toBe(nova)
  })
})

test('desconectar vale na hora, e a revogação lenta não leva a conta conectada depois', async () => {
  await conectar('google')
  const chegou = provedores.google.segurar('revogar')
  const desconexao = desconectarAgenda()
  const soltar = await chegou
  expect(contaConectada()).toBeNull()
  await conectar('microsoft')
  soltar()
  await desconexao
  expect(contaConectada()?.provedor).toBe('microsoft')
})

test('sem internet, a chamada diz por quê e desconectar apaga a conta assim mesmo', async () => {
  await conectar('google')
  for (const nome of ['oauth2.googleapis.com', 'www.googleapis.com']) {
    provedores.internet.apontar(nome, ['10.0.0.1'])
    onTestFinished(() => provedores.internet.apontar(nome, [IP_PUBLICO]))
  }
  expect(await setembro()).toEqual(recusa('Não consegui falar com a agenda: '))
  provedores.google.vencerOToken(arquivo())
  expect(await setembro()).toEqual(recusa('Não consegui falar com o Google Agenda: '))
  expect(await desconectarAgenda()).toEqual({ ok: true, revogado: false, ondeRevogar: expect.any(String) })
  expect(existsSync(arquivo())).toBe(false)
})

test('o arquivo de outro computador fica, e pede uma conexão nova; o estragado não é conta', async () => {
  mkdirSync(dirname(arquivo()), { recursive: true })
  const selo = Buffer.alloc(60).toString('base64')
  writeFileSync(arquivo(), JSON.stringify({ conta: { refresh: selo, acesso: selo, venceEm: '2999-01-01' } }))
  expect(await setembro()).toEqual(recusa('não pôde ser lida nesta máquina'))
  expect(contaConectada()?.provedor).toBe('google')

  writeFileSync(arquivo(), '{"conta": ')
  expect(estadoDaAgenda().situacao).toBe('desconectada')
  await conectar('microsoft')
  await desconectarAgenda()
  expect(readdirSync(dirname(arquivo()))).toEqual([])
})

test('só é oferecido o provedor que tem o seu cliente', async () => {
  expect(estadoDaAgenda()).toMatchObject({ disponiveis: [{ id: 'google' }, { id: 'microsoft' }] })
  vi.stubEnv('TALVIM_GOOGLE_CLIENT_SECRET', '')
  expect(estadoDaAgenda()).toMatchObject({ disponiveis: [{ id: 'microsoft' }] })
  expect(await conectarAgenda('google')).toEqual(recusa('não está disponível nesta versão'))
  vi.stubEnv('TALVIM_MICROSOFT_CLIENT_ID', '')
  expect(estadoDaAgenda()).toEqual({ situacao: 'sem-configuracao' })
})
