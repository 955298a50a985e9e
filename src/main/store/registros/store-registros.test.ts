import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { open, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'
import { type ActionLog, O_GESTOR } from '#shared/mensagens'
import { limitesDoDia } from './relatorio'

vi.mock('node:fs/promises', { spy: true })

const AGORA = Date.parse('2026-03-20T15:00:00Z')
const em = pastaDeTeste(AGORA)
afterEach(() => {
  vi.stubEnv('TZ', undefined)
  vi.mocked(open).mockReset()
  vi.mocked(writeFile).mockReset()
})

const RITA = 'Mensagem enviada no WhatsApp para Rita'
const registro = (at: string, mais: Partial<ActionLog> = {}): ActionLog => ({
  id: at,
  antId: 'ziva',
  at,
  kind: 'whatsapp-enviado',
  sobre: 'contato',
  summary: RITA,
  ...mais,
})

/** Um estado como os que já existem, com tudo nele. */
function abrirCom(logs: ActionLog[], pasta = em('.')): Store {
  const ants = [{ id: 'ziva', name: 'Ziva', hired: true }]
  const estado = { ants, messages: [], logs, leituraIniciada: true, acessosMigrados: true }
  writeFileSync(join(pasta, 'talvim-state.json'), JSON.stringify(estado))
  return new Store((nome) => join(pasta, nome))
}

const meses = () => readdirSync(em('registros')).sort()

/** Tudo o que há na pasta, como o leria quem a abrisse. */
const noDisco = (pasta = em('.')) =>
  readdirSync(pasta, { recursive: true, withFileTypes: true })
    .filter((achado) => achado.isFile())
    .map(({ parentPath, name }) => readFileSync(join(parentPath, name)))
    .map((bytes) => (bytes[0] === 0x1f ? gunzipSync(bytes) : bytes).toString())
    .join('\n')

test('nenhum registro falta aos relatórios depois que os antigos saem do estado', async () => {
  vi.stubEnv('TZ', 'America/Sao_Paulo')
  const logs = [
    registro('2026-01-31T23:00:00.000Z'),
    // Em Brasília ainda é janeiro.
    registro('2026-02-01T02:59:59.999Z'),
    registro('2026-02-01T03:00:00.000Z'),
    registro('2026-02-01T04:00:00.000Z', { id: '' }),
    registro('2026-02-01T05:00:00.000Z', { id: '' }),
    registro('2026-02-01T06:00:00.000Z', { antId: 'tevo' }),
    registro('2026-03-13T14:59:59.999Z'),
    registro('2026-03-13T15:00:00.000Z'),
    registro('2026-02-01Tsem hora'),
    registro('ontem'),
    registro('2031-01-01T00:00:00.000Z'),
  ]
  const store = abrirCom(logs)
  const dias = ['2026-01-31', '2026-02-01', '2026-03-13', '2030-12-31', '']
  const relatorios = (de: Store) =>
    Promise.all(dias.flatMap((dia) => ['ziva', 'tevo'].map((id) => de.lerRelatorio(id, dia))))
  const antes = await relatorios(store)
  expect(antes.map((relatorio) => relatorio.logs.length)).toEqual([2, 0, 4, 1, 2, 0, 1, 0, 0, 0])

  await store.arquivarRegistros()
  expect(meses()).toEqual(['2026-01.jsonl.gz', '2026-02.jsonl.gz', '2026-03.jsonl'])
  expect(store.state.logs.map(({ at }) => at)).toEqual([
    '2026-03-13T15:00:00.000Z',
    'ontem',
    '2031-01-01T00:00:00.000Z',
  ])
  const dosMesmos = (lista: typeof antes) => lista.map(({ logs }) => logs.map(({ at }) => at).sort())
  expect(dosMesmos(await relatorios(store))).toEqual(dosMesmos(antes))

  // Uma queda antes de o estado ser gravado deixa tudo nos dois lugares.
  const reaberto = abrirCom(logs)
  expect(dosMesmos(await relatorios(reaberto))).toEqual(dosMesmos(antes))
  await reaberto.arquivarRegistros()
  expect(dosMesmos(await relatorios(reaberto))).toEqual(dosMesmos(antes))
  expect(meses()).toEqual(['2026-01.jsonl.gz', '2026-02.jsonl.gz', '2026-03.jsonl'])
})

test.each([
  ['America/Sao_Paulo', '2026-03-10T03:00:00.000Z', '2026-03-11T03:00:00.000Z'],
  ['America/Manaus', '2026-03-10T04:00:00.000Z', '2026-03-11T04:00:00.000Z'],
])('o dia de %s começa e acaba à meia-noite de lá', (fuso, inicio, fim) => {
  vi.stubEnv('TZ', fuso)
  expect(limitesDoDia('2026-03-10')).toEqual([inicio, fim])
  const antes = (iso: string) => new Date(Date.parse(iso) - 1).toISOString()
  const store = abrirCom([antes(inicio), inicio, antes(fim), fim].map((at) => registro(at)))
  expect(store.buildDailyReport('ziva', '2026-03-10').logs.map(({ at }) => at)).toEqual([inicio, antes(fim)])
})

test('o dia conta as tarefas feitas e, uma vez só, o que faltou a alguém', () => {
  const dia = '2026-03-19'
  const escritos: [ActionLog['kind'], string][] = [
    ['andamento', 'Ziva iniciou o expediente.'],
    ['tarefa-com-o-gestor', 'Respondeu a você no WhatsApp: São 3.'],
    ['falha', 'Tarefa não executada: sem conexão.'],
    ['erro', 'Não conseguiu abrir um arquivo.'],
    ['falha', 'Tarefa não executada: sem conexão.'],
    ['tarefa-concluida', 'Tarefa não executada? Respondeu à Rita.'],
  ]
  const store = abrirCom(
    escritos.map(([kind, summary], n) => registro(`${dia}T12:00:0${n}.000Z`, { kind, summary })),
  )
  expect(store.buildDailyReport('ziva', dia)).toMatchObject({
    headline: '6 ações registradas, 2 tarefas concluídas.',
    // O que ele já viu quando aconteceu fica para o fim.
    highlights: ['Tarefa não executada? Respondeu à Rita.', 'Respondeu a você no WhatsApp: São 3.'],
    falhas: ['Tarefa não executada: sem conexão.'],
  })
})

test('morto a qualquer momento, ele não perde nenhum registro, e o que foi esquecido não volta', async () => {
  vi.useRealTimers()
  const MES = 30 * 24 * 60 * 60_000
  const logs = Array.from({ length: 3_000 }, (_, n) =>
    registro(new Date(Date.now() - MES - n * 60 * 60_000).toISOString()),
  )
  const chegaram = new Set<string>()
  const matar = async (marca: string, espera: number) => {
    const daqui = mkdtempSync(em('morte-'))
    abrirCom(logs, daqui)
    const feitos = await arquivarAteMorrer(daqui, marca, espera)
    for (const feito of feitos) chegaram.add(feito)

    const store = new Store((nome) => join(daqui, nome))
    const lidos = async () => {
      const dias = [...new Set(logs.map(({ at }) => at.slice(0, 10)))]
      return (await Promise.all(dias.map((dia) => store.lerRelatorio('ziva', dia)))).flatMap(
        (dia) => dia.logs,
      )
    }
    const esquecido = feitos.includes('esquecido')
    const logoNaAbertura = await lidos()
    expect(new Set(logoNaAbertura.map(({ id }) => id)).size).toBe(logs.length)
    expect(logoNaAbertura).toHaveLength(logs.length)
    if (esquecido) expect(JSON.stringify(logoNaAbertura)).not.toContain('Rita')

    await store.arquivarRegistros()
    store.gravarAgora()
    expect(await lidos()).toHaveLength(logs.length)
    if (esquecido) expect(noDisco(daqui)).not.toContain('Rita')
  }
  const casos = ['aberto', 'arquivado', 'esquecido'].flatMap((marca) =>
    [0, 5, 20, 60].map((espera) => matar(marca, espera)),
  )
  // Espera todos, mesmo com uma falha: nenhum processo pode ficar para trás.
  const mortes = await Promise.allSettled(casos)
  expect(mortes.filter((morte) => morte.status === 'rejected')).toEqual([])
  expect(chegaram).toContain('esquecido')
})

describe('com o disco cheio', () => {
  const ANTIGOS = ['2026-02-10T12:00:00.000Z', '2026-03-02T12:00:00.000Z'].map((at) => registro(at))
  const quantos = async (store: Store) =>
    (await Promise.all(['2026-02-10', '2026-03-02'].map((dia) => store.lerRelatorio('ziva', dia)))).map(
      ({ logs }) => logs.length,
    )

  test('o que não coube no mês continua no estado, e a metade não fica', async () => {
    const store = abrirCom(ANTIGOS)
    await store.arquivarRegistros()
    store.appendLog(registro('2026-03-02T13:00:00.000Z'))
    const { open: abrir } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
    vi.mocked(open).mockImplementation(async (...dados) => {
      const aberto = await abrir(...dados)
      const escrever = aberto.write.bind(aberto) as (...dados: unknown[]) => Promise<unknown>
      const encher = async (conteudo: Buffer, _inicio: number, _quantos: number, onde: number) => {
        await escrever(conteudo, 0, 20, onde)
        throw Object.assign(new Error('disco cheio'), { code: 'ENOSPC' })
      }
      return Object.assign(aberto, { write: encher })
    })
    const antes = readFileSync(em('registros/2026-03.jsonl'), 'utf8')
    await expect(store.arquivarRegistros()).rejects.toThrow('disco cheio')
    expect(readFileSync(em('registros/2026-03.jsonl'), 'utf8')).toBe(antes)
    expect(await quantos(store)).toEqual([1, 2])

    vi.mocked(open).mockReset()
    await store.arquivarRegistros()
    expect([await quantos(store), store.state.logs]).toEqual([[1, 2], []])
  })

  test('o mês que não coube comprimido continua inteiro, e é comprimido quando couber', async () => {
    const store = abrirCom(ANTIGOS)
    vi.mocked(writeFile).mockImplementationOnce((caminho) => {
      writeFileSync(String(caminho), 'metade')
      return Promise.reject(Object.assign(new Error('disco cheio'), { code: 'ENOSPC' }))
    })
    await expect(store.arquivarRegistros()).rejects.toThrow('disco cheio')
    store.gravarAgora()
    const reaberto = new Store(em)
    expect([meses(), await quantos(reaberto)]).toEqual([
      ['2026-02.jsonl', '2026-03.jsonl'],
      [1, 1],
    ])
    await reaberto.arquivarRegistros()
    expect([meses(), await quantos(reaberto)]).toEqual([
      ['2026-02.jsonl.gz', '2026-03.jsonl'],
      [1, 1],
    ])
  })

  test('o que ele mandou apagar não aparece, ele não ouve que saiu, e a abertura seguinte termina', async () => {
    const store = abrirCom([
      ...ANTIGOS,
      registro('2026-03-03T12:00:00.000Z', { summary: 'Pediu: «segredo»' }),
    ])
    const createdAt = '2026-03-03T11:00:00.000Z'
    store.appendMessage({ id: '1', channelId: 'ziva', from: { ...O_GESTOR }, text: 'segredo', createdAt })
    await store.arquivarRegistros()
    store.gravarAgora()
    vi.mocked(writeFile).mockImplementation((caminho) => {
      writeFileSync(String(caminho), 'metade')
      return Promise.reject(Object.assign(new Error('disco cheio'), { code: 'ENOSPC' }))
    })
    const resumos = async (de: Store) =>
      (await de.lerRelatorio('ziva', '2026-03-03')).logs.map(({ summary }) => summary)
    store.deleteMessage('1')
    expect([await store.terminarNosMeses(), await resumos(store)]).toEqual([
      false,
      ['Pediu: «[texto apagado]»'],
    ])
    expect(meses()).toEqual(['2026-02.jsonl.gz', '2026-03.jsonl'])

    vi.mocked(writeFile).mockReset()
    const reaberto = new Store(em)
    expect(await resumos(reaberto)).toEqual(['Pediu: «[texto apagado]»'])
    expect(await reaberto.terminarNosMeses()).toBe(true)
    expect(await resumos(reaberto)).toEqual(['Pediu: «[texto apagado]»'])
    expect(noDisco()).not.toContain('segredo')
    expect(await quantos(reaberto)).toEqual([1, 1])
  })
})

test.each([
  ['segredo', 'Pediu: «segredo»'],
  ['o "cofre"\né 4471', 'Tarefa executada: "o "cofre"\né 4471..."'],
  ['a chave🔑 fica no vaso', 'Tarefa executada: "a chave🔑 fica no vaso"'],
  ['1234567🔑 é a senha', 'Tarefa executada: "1234567🔑 é a senha"'],
  ['\n\n📎 17-senhas.pdf', 'Abriu 1 arquivo(s): 17-senhas.pdf'],
])('o que os meses citam de %j sai com ela', async (text, summary) => {
  const createdAt = '2026-02-10T12:00:00.000Z'
  const store = abrirCom([registro(createdAt, { summary })])
  const anexos = text.includes('📎') ? ['/anexos/17-senhas.pdf'] : []
  store.appendMessage({ id: '1', channelId: 'ziva', from: { ...O_GESTOR }, text, createdAt, anexos })
  await store.arquivarRegistros()
  store.deleteMessage('1')
  expect(await store.terminarNosMeses()).toBe(true)
  expect((await store.lerRelatorio('ziva', '2026-02-10')).logs).toMatchObject([
    { summary: expect.stringContaining('[texto apagado]') },
  ])
})

test('a ponta cortada sai antes do registro seguinte, e a linha estragada não leva as outras', async () => {
  const dia = '2026-03-02'
  const horas = async (de: Store) =>
    (await de.lerRelatorio('ziva', dia)).logs.map(({ at }) => at.slice(11, 13))
  const store = abrirCom([registro(`${dia}T12:00:00.000Z`)])
  await store.arquivarRegistros()
  const mes = em('registros/2026-03.jsonl')
  appendFileSync(mes, `estragada\n${JSON.stringify(registro(`${dia}T13:00:00.000Z`))}\n{"id":"${dia}T1`)
  expect(await horas(store)).toEqual(['12', '13'])
  store.appendLog(registro(`${dia}T14:00:00.000Z`))
  await store.arquivarRegistros()
  expect(readFileSync(mes, 'utf8')).not.toContain('T1{')
  expect(await horas(store)).toEqual(['12', '13', '14'])
  vi.setSystemTime(AGORA + 30 * 24 * 60 * 60_000)
  await store.arquivarRegistros()
  expect([meses(), noDisco().includes('estragada')]).toEqual([['2026-03.jsonl.gz'], true])

  // De uma linha que ninguém lê não se tira um nome.
  store.esquecerConteudoDeTerceiros('desconexao')
  expect(await store.terminarNosMeses()).toBe(true)
  expect([await horas(store), meses()]).toEqual([['12', '13', '14'], ['2026-03.jsonl.gz']])
  expect(noDisco()).not.toMatch(/estragada|Rita/)
})

test('um mês preso ou ilegível não passa por vazio nem é coberto, e o ilegível sai quando ele pede para esquecer', async () => {
  const store = abrirCom(['2026-01-10T12:00:00.000Z', '2026-02-10T12:00:00.000Z'].map((at) => registro(at)))
  await store.arquivarRegistros()
  const estragado = Buffer.from('não é mais um mês')
  writeFileSync(em('registros/2026-01.jsonl.gz'), estragado)
  await expect(store.lerRelatorio('ziva', '2026-01-10')).rejects.toThrow('2026-01')
  vi.mocked(readFile).mockRejectedValueOnce(Object.assign(new Error('preso'), { code: 'EBUSY' }))
  await expect(store.lerRelatorio('ziva', '2026-02-10')).rejects.toThrow('preso')
  expect((await store.lerRelatorio('ziva', '2026-02-10')).logs).toHaveLength(1)
  // O dia de hoje não depende do que o disco estragou neste mês.
  writeFileSync(em('registros/2026-03.jsonl.gz'), estragado)
  expect((await store.lerRelatorio('ziva', '2026-03-20')).logs).toEqual([])
  rmSync(em('registros/2026-03.jsonl.gz'))

  store.esquecerConteudoDeTerceiros('desconexao')
  expect(await store.terminarNosMeses()).toBe(true)
  const deLado = () => meses().filter((nome) => nome.endsWith('.ilegivel'))
  expect(deLado().map((nome) => readFileSync(em(`registros/${nome}`)))).toEqual([estragado])
  store.esquecerConteudoDeTerceiros('pedido-do-gestor')
  await store.terminarNosMeses()
  expect(deLado()).toEqual([])
})

test.each<[caso: string, estragar: (inteiro: Buffer) => Buffer]>([
  ['vazio', () => Buffer.alloc(0)],
  ['zerado', (inteiro) => Buffer.alloc(inteiro.length)],
  ['com zeros no meio', (inteiro) => Buffer.from(inteiro).fill(0, 10, inteiro.length - 10)],
  ['cortado', (inteiro) => inteiro.subarray(0, -20)],
])(
  'o mês que o disco deixou %s não passa por dias sem trabalho, nem depois de ganhar mais um',
  async (_, estragar) => {
    const store = abrirCom(['2026-03-01T12:00:00.000Z', '2026-03-02T12:00:00.000Z'].map((at) => registro(at)))
    await store.arquivarRegistros()
    const mes = em('registros/2026-03.jsonl')
    writeFileSync(mes, estragar(readFileSync(mes)))
    await expect(store.lerRelatorio('ziva', '2026-03-02')).rejects.toThrow('2026-03')
    store.appendLog(registro('2026-03-05T12:00:00.000Z'))
    await store.arquivarRegistros()
    await expect(store.lerRelatorio('ziva', '2026-03-02')).rejects.toThrow('2026-03')
    expect((await store.lerRelatorio('ziva', '2026-03-05')).logs).toHaveLength(1)
  },
)

test('o mês cortado ainda diz isso depois de comprimido', async () => {
  const store = abrirCom([registro('2026-03-02T12:00:00.000Z'), registro('2026-03-03T12:00:00.000Z')])
  await store.arquivarRegistros()
  const mes = em('registros/2026-03.jsonl')
  writeFileSync(mes, readFileSync(mes).subarray(0, -20))
  vi.setSystemTime(AGORA + 30 * 24 * 60 * 60_000)
  await store.arquivarRegistros()
  expect(meses()).toContain('2026-03.jsonl.gz')
  await expect(store.lerRelatorio('ziva', '2026-03-03')).rejects.toThrow('2026-03')
})

test.each(['EIO', 'UNKNOWN'])(
  'o mês que o disco não devolve (%s) fica de lado, e não prende o seguinte',
  async (code) => {
    const [antigo, novo] = ['2026-03-02T12:00:00.000Z', '2026-03-03T12:00:00.000Z']
    const store = abrirCom([registro(antigo)])
    await store.arquivarRegistros()
    store.appendLog(registro(novo))
    vi.mocked(readFile).mockRejectedValueOnce(Object.assign(new Error('setor ruim'), { code }))
    await store.arquivarRegistros()
    expect(store.state.logs).toEqual([])
    expect(meses()).toEqual(['2026-03.jsonl', expect.stringMatching(/^2026-03\.jsonl\.\d+\.ilegivel$/)])
    expect(noDisco()).toContain(antigo)
    expect((await store.lerRelatorio('ziva', '2026-03-03')).logs).toHaveLength(1)
  },
)

test('a Obrela que mudou de id leva os relatórios antigos, mesmo que outra fique com o id dela', async () => {
  const dia = '2026-02-10'
  const store = abrirCom([
    registro(`${dia}T12:00:00.000Z`, { summary: 'da Ziva' }),
    registro(`${dia}T13:00:00.000Z`, { antId: 'tevo', summary: 'do Tevo' }),
  ])
  const tevo = { ...structuredClone(store.getAnt('ziva') ?? expect.fail()), id: 'tevo', name: 'Tevo' }
  store.state.ants.push(tevo)
  await store.arquivarRegistros()
  const equipe = store.listAnts().map((ant) => structuredClone(ant))
  const [ziva = expect.fail(), outro = expect.fail()] = equipe
  store.sincronizarCatalogo([{ ...ziva, id: 'ziva-2' }, outro])
  store.sincronizarCatalogo([
    { ...ziva, id: 'ziva-2' },
    { ...outro, id: 'ziva' },
  ])
  const resumos = async (de: Store) =>
    Promise.all(
      ['ziva-2', 'ziva', 'tevo'].map(async (id) => (await de.lerRelatorio(id, dia)).logs[0]?.summary),
    )
  expect(await resumos(store)).toEqual(['da Ziva', 'do Tevo', undefined])
  const reaberto = new Store(em)
  await reaberto.terminarNosMeses()
  expect([await resumos(reaberto), reaberto.state.mudancasNosMeses]).toEqual([
    ['da Ziva', 'do Tevo', undefined],
    [],
  ])
})

// Por último: a trava vale até o fim do processo.
test('depois da trava da troca de conta nenhum mês é gravado', async () => {
  const store = abrirCom([registro('2026-02-10T12:00:00.000Z')])
  store.travarGravacao()
  await expect(store.arquivarRegistros()).rejects.toThrow('a conta está sendo fechada')
  mkdirSync(em('registros'), { recursive: true })
  expect(meses()).toEqual([])
  rmSync(em('registros'), { recursive: true })
})

/** Responde o que o processo disse ter feito antes de ser morto, `espera` ms depois da marca. */
async function arquivarAteMorrer(daqui: string, marca: string, espera: number): Promise<string[]> {
  const programa = 'testes/apoio/arquivador.ts'
  const processo = spawn(process.execPath, ['--import', 'tsx', programa, daqui], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const fim = once(processo, 'close')
  let impresso = ''
  await Promise.race([
    fim,
    new Promise<void>((chegou) =>
      processo.stdout.on('data', (dados) => {
        impresso += dados
        if (impresso.includes(marca)) chegou()
      }),
    ),
  ])
  await esperar(espera)
  processo.kill('SIGKILL')
  await fim
  return impresso.split('\n').filter(Boolean)
}
