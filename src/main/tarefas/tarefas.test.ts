import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import {
  contarNoCelular,
  contarQueNaoFicouPronta,
  rodarTarefaAgendada,
} from '#main/agents/entradas/tarefa-agendada'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { arquivoDoCliente } from '#main/conta/conta'
import { servicoResponde } from '#main/integrations/conta-no-servico'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { store } from '#main/store/store'
import { notificarSemVazar, notify } from '#main/tela/notificacoes'
import { vigiarGrupo } from '#main/whatsapp/historico-grupo/indice'
import { type EntradaDeTarefa, proximoDia, type TarefaRodada } from '#shared/tarefas'
import { acharTarefa, apagarTarefa, listarTarefas, salvarTarefa } from './tarefas'
import { canaisDasTarefas } from './tela'
import { iniciarTarefas, tiqueDasTarefas } from './tique'

// Aqui só se decide quando ela roda; com o agente de verdade, em `testes/whatsapp/tarefas.test.ts`.
vi.mock('#main/agents/entradas/tarefa-agendada')
vi.mock('#main/integrations/conta-no-servico')
vi.mock('#main/tela/notificacoes')
vi.mock('#main/plataforma/ciclo/ciclo', { spy: true })

const VENDAS: EntradaDeTarefa = {
  nome: 'Vendas',
  pedido: 'Some as vendas.',
  obrelaId: 'ziva',
  dias: [0, 1, 2, 3, 4, 5, 6],
  hora: '08:00',
  ativa: true,
  noWhatsApp: false,
}
const rodar = vi.mocked(rodarTarefaAgendada)
const internet = (ha: boolean) => vi.mocked(servicoResponde).mockResolvedValue(ha)
const arquivo = () => arquivoDoCliente('tarefas.json')
const agora = (forcar = false) => canaisDasTarefas['tarefas:agora']('vendas', forcar)
const salvar = (mudanca: Partial<EntradaDeTarefa> = {}) =>
  salvarTarefa({ ...VENDAS, ...acharTarefa('vendas'), ...mudanca })

/** "10 08:00" é o dia 10 de março de 2025, uma segunda-feira; o resto vai como está. */
const acertar = (quando: string) =>
  vi.setSystemTime(/^\d\d /.test(quando) ? `2025-03-${quando.replace(' ', 'T')}` : quando)

/** Responde o que o tique começou. */
async function tique(quando: string): Promise<string> {
  acertar(quando)
  rodar.mockClear()
  void tiqueDasTarefas()
  await vi.advanceTimersByTimeAsync(0)
  return rodar.mock.calls.map(([, { atrasada }]) => (atrasada ? 'atrasada' : 'na-hora')).join() || 'nao'
}

function segurarAProxima(): () => Promise<unknown> {
  let terminar = (_resposta: TarefaRodada) => {}
  rodar.mockImplementationOnce(() => new Promise((resolver) => (terminar = resolver)))
  return () => {
    terminar({ ok: true, texto: 'Demorou.' })
    return vi.advanceTimersByTimeAsync(0)
  }
}

let computador: ReturnType<typeof computadorDeTeste>
beforeEach(() => {
  vi.stubEnv('TZ', 'America/Sao_Paulo')
  vi.useFakeTimers()
  acertar('09 23:59:59')
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  computador = computadorDeTeste()
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  rodar.mockReset().mockResolvedValue({ ok: true, texto: 'Foram 10.' })
  for (const contar of [contarNoCelular, contarQueNaoFicouPronta])
    vi.mocked(contar).mockReset().mockResolvedValue(true)
  internet(true)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  computador.apagar()
})

describe('salvar', () => {
  test.for<[Partial<EntradaDeTarefa>, string]>([
    [{ nome: ' ', pedido: '' }, 'dê um nome à tarefa.'],
    [{ pedido: '\n' }, 'escreva o que ela deve fazer.'],
    [{ obrelaId: ' ' }, 'escolha a Obrela responsável.'],
    [{ dias: [7, -1] }, 'escolha pelo menos um dia da semana.'],
    [{ hora: '8:00' }, '"8:00" não é uma hora válida (use 08:00).'],
    [{ hora: '24:00' }, '"24:00" não é uma hora válida (use 08:00).'],
  ])('recusa %j', ([mudanca, motivo]) => {
    expect([salvar(mudanca), listarTarefas()]).toEqual([{ ok: false, motivo }, []])
  })

  test('a tela não dita o histórico, e a tarefa salva de novo fica no lugar dela', async () => {
    salvar({ dias: [7, 2.5, 3, 3, 1], ultimoDia: '2025-03-10', ativa: 'sim' } as never)
    for (const nome of ['Vendas', '!!']) salvarTarefa({ ...VENDAS, nome, ativa: false })
    expect(acharTarefa('vendas')).toMatchObject({ dias: [1, 3], ativa: false })
    salvar({ ativa: true })
    expect(await tique('10 08:00')).toBe('na-hora')
    const antes = listarTarefas()
    salvarTarefa({ ...VENDAS, id: 'vendas', dias: [1, 3] })
    expect(listarTarefas()).toEqual(antes)
    expect(apagarTarefa('vendas-2').map(({ id }) => id)).toEqual(['vendas', 'tarefa'])
  })

  test('a entrada torta sai na leitura, a de hora torta nunca roda, e o arquivo estragado é posto de lado', async () => {
    const tortas = [null, { id: '' }, { pedido: ' ' }, { dias: 1 }, { hora: undefined }, { hora: '0:00' }]
    const tarefas = tortas.map((torta, n) => torta && { ...VENDAS, id: `t${n}`, ...torta })
    writeFileSync(arquivo(), JSON.stringify({ tarefas }))
    expect([listarTarefas().map(({ id }) => id), await tique('10 12:00')]).toEqual([['t4', 't5'], 'nao'])

    writeFileSync(arquivo(), '{"tarefas": 3}')
    expect(canaisDasTarefas['tarefas:listar']).toThrow('está estragado')
    expect(salvar().ok).toBe(true)
    expect(readFileSync(`${arquivo()}.ilegivel`, 'utf8')).toBe('{"tarefas": 3}')
  })
})

type Passo = [quando: string, oQueAcontece: string | Partial<EntradaDeTarefa>]

describe('uma vez por dia', () => {
  // biome-ignore format: uma história por linha
  test.for<[string, Partial<EntradaDeTarefa>, ...Passo[]]>([
    ['na hora', {}, ['10 07:59:59', 'nao'], ['10 08:00', 'na-hora'], ['10 08:01', 'nao'], ['11 08:05:59', 'na-hora']],
    ['depois de dormir', {}, ['10 08:06', 'atrasada'], ['13 07:00', 'nao'], ['13 14:00', 'atrasada']],
    ['só nos dias dela, pela data local', { dias: [1], hora: '22:00' }, ['10 22:00', 'na-hora'], ['11 22:00', 'nao'], ['16 22:00', 'nao']],
    ['às 21:00 de Brasília o dia não vira', {}, ['10 20:59', 'atrasada'], ['10 21:01', 'nao'], ['11 08:00', 'na-hora']],
    ['à meia-noite', { hora: '00:00' }, ['10 00:00', 'na-hora'], ['10 23:59', 'nao'], ['11 00:00', 'na-hora']],
    ['o dia que acabou não se repõe', { hora: '23:55' }, ['11 00:01', 'nao'], ['11 23:55', 'na-hora']],
    ['relógio atrasado uma hora', {}, ['10 08:00', 'na-hora'], ['10 07:00', 'nao'], ['10 08:00', 'nao']],
    ['relógio de volta à véspera', { hora: '00:10' }, ['10 00:10', 'na-hora'], ['11 00:10', 'na-hora'], ['10 23:30', 'nao'], ['11 00:10', 'nao'], ['12 00:10', 'na-hora']],
    ['relógio que esteve anos à frente', {}, ['10 08:00', 'na-hora'], ['2035-03-10T09:00', 'atrasada'], ['10 09:05', 'nao'], ['11 08:00', 'na-hora']],
    ['a hora que o horário de verão pula', { hora: '00:30' }, ['2018-11-04T01:00-02:00', 'na-hora']],
    ['a hora que ele repete', { hora: '23:30' }, ['2019-02-16T23:30-02:00', 'na-hora'], ['2019-02-16T23:30-03:00', 'nao']],
    ['ligada depois da hora', { ativa: false }, ['10 08:00', 'nao'], ['10 08:01', { ativa: true }], ['10 08:02', 'nao'], ['11 08:00', 'na-hora']],
    ['ligada no minuto dela', { ativa: false }, ['10 08:00:40', { ativa: true }], ['10 08:01', 'na-hora']],
    ['desligada e ligada', {}, ['10 08:00', 'na-hora'], ['10 08:00', { ativa: false }], ['10 08:00', { ativa: true }], ['10 08:01', 'nao']],
    ['mudada para mais tarde', {}, ['10 08:00', 'na-hora'], ['10 09:00', { hora: '10:00' }], ['10 10:00', 'na-hora']],
    ['mudada para uma hora que passou', {}, ['10 07:30', { hora: '07:00' }], ['10 07:31', { nome: 'Outro' }], ['10 08:00', 'nao'], ['11 07:00', 'na-hora']],
    ['ganha o dia de hoje depois da hora', { dias: [2] }, ['10 09:00', { dias: [1, 2] }], ['10 09:01', 'nao']],
    ['a que já era devida continua sendo', {}, ['10 09:00', { nome: 'Outro' }], ['10 09:01', 'atrasada']],
  ])('%s', async ([, tarefa, ...passos]) => {
    salvar(tarefa)
    for (const [quando, oQueAcontece] of passos) {
      acertar(quando)
      if (typeof oQueAcontece === 'string') expect(await tique(quando), quando).toBe(oQueAcontece)
      else salvar(oQueAcontece)
    }
  })

  test('criada depois da hora, espera o dia seguinte, e não diz que já rodou', async () => {
    acertar('10 14:00')
    salvar()
    expect([await tique('10 14:01'), await agora()]).toEqual(['nao', { ok: true, texto: 'Foram 10.' }])
    expect(await tique('11 08:00')).toBe('na-hora')
  })

  test('o intervalo que escorrega por cima das 23:59 não a pula', async () => {
    acertar('10 23:58:59.990')
    salvar({ hora: '23:59' })
    iniciarTarefas()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(rodar).toHaveBeenCalledOnce()
  })

  test('o dia é gravado antes de ela começar; com o disco recusando, ela espera e o gestor fica sabendo', async () => {
    salvar()
    mkdirSync(`${arquivo()}.tmp`)
    expect(await tique('10 08:00')).toBe('nao')
    expect(vi.mocked(notify).mock.lastCall?.[1]).toContain('Não rodei "Vendas"')
    expect(await agora()).toEqual({ ok: false, texto: expect.stringContaining('não consegui gravar') })
    expect(salvar({ ativa: false })).toMatchObject({ ok: false })
    expect(() => apagarTarefa('vendas')).toThrow('nada mudou')

    rmSync(`${arquivo()}.tmp`, { recursive: true })
    rodar.mockImplementationOnce(async () => ({ ok: true, texto: acharTarefa('vendas')?.ultimoDia ?? '' }))
    expect([await tique('10 08:01'), acharTarefa('vendas')?.ultima?.resumo]).toEqual([
      'na-hora',
      '2025-03-10',
    ])
  })

  test('o dia não é gasto com o aplicativo fechando, nem sem a Obrela na equipe', async () => {
    salvar()
    vi.mocked(aplicativoFechando).mockReturnValueOnce(true)
    expect(await tique('10 08:00')).toBe('nao')
    store.dispensar('ziva', true)
    expect(await tique('10 08:01')).toBe('nao')
    expect((await agora()).texto).toBe('a Obrela responsável não está na equipe.')
    store.setHired('ziva', true)
    expect(await tique('10 10:00')).toBe('atrasada')
  })
})

describe('sem internet', () => {
  const NEM_COMECOU = { ok: false, texto: 'Sem conexão.', nemComecou: true }
  const comCelular = () => {
    store.setContatoDoGestor({ ...store.getContatoDoGestor(), ativo: true, numero: '5541977770000' })
    salvar({ noWhatsApp: true })
  }
  const oQueSoube = () => vi.mocked(contarQueNaoFicouPronta).mock.calls.map(([, , porque]) => porque)

  test('na hora dela, ela espera, roda uma vez quando a internet volta e sabe por que atrasou', async () => {
    salvar()
    salvarTarefa({ ...VENDAS, nome: 'Caixa' })
    internet(false)
    expect([await tique('10 08:00'), await tique('10 09:00')]).toEqual(['nao', 'nao'])
    expect(acharTarefa('vendas')).toMatchObject({ diaSemInternet: '2025-03-10' })
    internet(true)
    expect(await tique('10 09:01')).toBe('atrasada,atrasada')
    expect(rodar.mock.lastCall?.[1]).toMatchObject({ faltouInternet: true })
    expect([await tique('10 09:02'), await tique('11 08:00')]).toEqual(['nao', 'na-hora,na-hora'])
    expect([rodar.mock.lastCall?.[1].faltouInternet, oQueSoube()]).toEqual([false, []])
  })

  test('até o fim do dia, ela se perde, e ele fica sabendo na manhã seguinte, uma vez', async () => {
    salvar()
    internet(false)
    await tique('10 08:00')
    internet(true)
    expect([await tique('11 07:30'), await tique('11 07:31')]).toEqual(['nao', 'nao'])
    expect(oQueSoube()).toEqual([expect.stringContaining('do dia 10/03, às 08:00. Faltou internet')])
    expect(vi.mocked(notificarSemVazar).mock.lastCall?.[0].vai).toEqual({ tela: 'obreleiro', onde: 'ziva' })
    expect([acharTarefa('vendas')?.ultima?.ok, await tique('11 08:00')]).toEqual([false, 'na-hora'])
  })

  test('com o aplicativo fechado o dia inteiro, ele também fica sabendo, uma vez; e só do que era para ela fazer', async () => {
    salvar({ dias: [1, 2, 4] })
    await tique('10 08:00')
    expect([await tique('12 09:00'), await tique('13 07:00')]).toEqual(['nao', 'nao'])
    expect(oQueSoube()).toEqual([expect.stringContaining('do dia 11/03, às 08:00. O Talvim estava fechado')])
    salvar({ ativa: false })
    await tique('16 09:00')
    salvar({ ativa: true })
    store.dispensar('ziva', true)
    await tique('18 09:00')
    store.setHired('ziva', true)
    await tique('18 09:01')
    expect(oQueSoube()).toHaveLength(1)
  })

  test('só se repete a que nem chegou ao modelo: a outra pode ter enviado algo', async () => {
    salvar()
    for (const [dia, resultado, depois] of [
      [10, NEM_COMECOU, 'na-hora'],
      [11, { ok: false, texto: 'Caiu no meio.', nemComecou: false }, 'nao'],
    ] as const) {
      rodar.mockImplementationOnce(async () => {
        internet(false)
        return resultado
      })
      expect(await tique(`${dia} 08:00`)).toBe('na-hora')
      internet(true)
      expect([await tique(`${dia} 08:01`), await tique(`${dia} 08:02`)]).toEqual([depois, 'nao'])
    }
    expect(oQueSoube()).toEqual(['Caiu no meio.'])
    // Com internet, o que ela não conseguiu hoje não é por falta dela.
    rodar.mockResolvedValueOnce(NEM_COMECOU)
    expect([await tique('12 08:00'), await tique('12 08:01')]).toEqual(['na-hora', 'nao'])
  })

  test('"Executar agora" não gasta o dia da que estava esperando', async () => {
    salvar()
    internet(false)
    rodar.mockResolvedValueOnce(NEM_COMECOU)
    acertar('10 08:10')
    expect(await agora()).toMatchObject({ ok: false, texto: 'Sem conexão.' })
    internet(true)
    expect(await tique('10 08:11')).toBe('atrasada')
  })

  test('o que o celular dele não soube por falta de internet, ele sabe quando ela volta', async () => {
    comCelular()
    for (const [dia, resultado] of [
      [10, { ok: false, texto: 'Caiu no meio.' }],
      [11, { ok: true, texto: 'Foram 10.', semEntrega: 'Não chegou.' }],
    ] as const) {
      rodar.mockImplementationOnce(async () => {
        internet(false)
        return resultado
      })
      vi.mocked(contarQueNaoFicouPronta).mockResolvedValueOnce(false)
      vi.mocked(contarNoCelular).mockClear()
      await tique(`${dia} 08:00`)
      await tique(`${dia} 08:01`)
      expect(contarNoCelular).not.toHaveBeenCalled()
      internet(true)
      for (const minuto of ['08:02', '08:03']) await tique(`${dia} ${minuto}`)
      expect(vi.mocked(contarNoCelular).mock.calls.map(([, , { ok }]) => ok)).toEqual([resultado.ok])
    }
  })
})

test.each([
  ['antes da hora, é hoje', {}, 10],
  ['feita hoje, é amanhã', { ultimoDia: '2025-03-10' }, 11],
  ['criada depois da hora, é amanhã', { diaDispensado: '2025-03-10' }, 11],
  ['só às segundas e feita hoje, é na outra', { dias: [1], ultimoDia: '2025-03-10' }, 17],
  ['sem dias, nunca', { dias: [] }, undefined],
])('a próxima vez: %s', (_caso, mudanca, dia) => {
  const tarefa = { dias: [1, 2, 3, 4, 5], ...mudanca }
  expect(proximoDia(tarefa, new Date(2025, 2, 10, 7))?.getDate()).toBe(dia)
})

describe('executar agora', () => {
  test('antes da hora não gasta o dia; depois dela, é a execução do dia, e repetir é só forçando', async () => {
    salvar()
    acertar('10 07:00')
    await agora()
    expect(rodar.mock.lastCall?.[1]).toMatchObject({ aPedido: true, atrasada: false })
    expect(await tique('10 08:00')).toBe('na-hora')
    expect(rodar.mock.lastCall?.[1]).toMatchObject({ aPedido: false })

    acertar('11 09:00:07')
    await agora()
    expect(await tique('11 09:01')).toBe('nao')
    const texto = expect.stringContaining('já rodou hoje (09:00:07) e o resultado já foi entregue')
    expect([await agora(), rodar.mock.calls.length]).toEqual([{ ok: false, jaRodou: true, texto }, 0])
    expect(await agora(true)).toEqual({ ok: true, texto: 'Foram 10.' })
  })

  test('a falha gasta o dia, fica anotada, e não passa por entregue', async () => {
    salvar()
    rodar.mockRejectedValueOnce(new Error('x'.repeat(700)))
    expect([await tique('10 09:00'), await tique('10 09:01')]).toEqual(['atrasada', 'nao'])
    expect(acharTarefa('vendas')?.ultima).toMatchObject({
      ok: false,
      resumo: 'x'.repeat(600),
      atrasada: true,
    })
    expect((await agora()).texto).toContain('pode repetir o que ela já tinha feito')
  })

  test('a que não fez nada se repete sem pergunta; a que não tinha o que contar não se diz entregue', async () => {
    salvar({ noWhatsApp: true })
    rodar.mockResolvedValueOnce({ ok: false, texto: 'Fora do expediente.', nadaFeito: true })
    await tique('10 08:00')
    rodar.mockResolvedValueOnce({ ok: true, texto: 'Não é dia 5.', semNovidade: true })
    expect(await agora()).toEqual({ ok: true, texto: 'Não é dia 5.' })
    expect(acharTarefa('vendas')?.ultima?.semEntrega).toBeUndefined()
    expect((await agora()).texto).toContain('já começou hoje. Executar de novo pode')
  })

  test('o resumo que fica no arquivo não guarda o telefone de ninguém', async () => {
    salvar()
    rodar.mockResolvedValueOnce({ ok: true, texto: 'Ligar para (41) 99999-8888' })
    await tique('10 08:00')
    expect(acharTarefa('vendas')?.ultima?.resumo).toMatch(/^Ligar para \D+$/)
  })

  test('a do dia barra outra até terminar, mesmo que uma avulsa termine no meio dela', async () => {
    salvar()
    acertar('10 07:59')
    const terminarAAvulsa = segurarAProxima()
    void agora()
    const terminarADoDia = segurarAProxima()
    expect(await tique('10 08:00')).toBe('na-hora')
    await terminarAAvulsa()
    expect((await agora(true)).texto).toBe('essa tarefa já está rodando agora.')
    expect(await tique('11 08:00')).toBe('nao')

    apagarTarefa('vendas')
    expect((await agora()).texto).toBe('tarefa não encontrada.')
    salvar()
    await terminarADoDia()
    expect([acharTarefa('vendas')?.ultima, await tique('11 08:01')]).toEqual([undefined, 'na-hora'])
  })
})

test.for<[string, boolean, object, string]>([
  ['o chat dele', true, { ativo: true, chatId: '123456789012@lid' }, '123456789012@lid'],
  ['o número, sem o chat', true, { ativo: true }, '5541977770000'],
  ['o cadastro desligado', true, { ativo: false }, ''],
  ['só no aplicativo', false, { ativo: true }, ''],
])('a entrega: %s', async ([, noWhatsApp, contato, chatDoGestor]) => {
  store.setContatoDoGestor({ ...store.getContatoDoGestor(), numero: '(41) 97777-0000', ...contato })
  salvar({ noWhatsApp })
  await agora()
  expect(rodar.mock.lastCall?.[1]).toMatchObject({ chatDoGestor, marcadaPara: '08:00' })
})

test.for(['tarefas.json', 'grupos-vigiados.json'])(
  'as tarefas acompanham o id novo dela, e ficam com ela no antigo enquanto o disco recusa %s',
  async (nome) => {
    store.aoTrocarId(levarTudoParaOutroId)
    salvar()
    salvarTarefa({ ...VENDAS, obrelaId: 'tevo' })
    vigiarGrupo({ chatId: 'loja@g.us', nome: 'Loja', obrelaId: 'ziva' })
    const catalogo = store.listAnts().map((ant) => ({ ...ant, id: ant.id.replace('ziva', 'ziva-2') }))
    const donas = () => listarTarefas().map(({ obrelaId }) => obrelaId)

    mkdirSync(`${arquivoDoCliente(nome)}.tmp`)
    store.sincronizarCatalogo(catalogo)
    expect([donas(), store.getAnt('ziva')?.hired]).toEqual([['ziva', 'tevo'], true])
    rmSync(`${arquivoDoCliente(nome)}.tmp`, { recursive: true })
    store.sincronizarCatalogo(catalogo)
    expect([donas(), await tique('10 08:00')]).toEqual([['ziva-2', 'tevo'], 'na-hora'])
  },
)
