import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { setImmediate as umaVolta } from 'node:timers/promises'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { Store } from '#main/store/store'

/** O disco do Windows, que daqui não se alcança: quantas vezes ainda cada arquivo recusa cada operação. */
const recusas = vi.hoisted(() => new Map<string, number>())
/** Os arquivos que o disco não devolve: a partir de que byte, até qual e por quantas leituras ainda. */
type SetorRuim = { de: number; ate: number; vezes: number }
const ruins = vi.hoisted(() => new Map<string, SetorRuim>())
const recusando = vi.hoisted(
  () =>
    (operacao: string, code: string, fazer: (...argumentos: never[]) => unknown, alvo = 0) =>
    (...argumentos: never[]) => {
      const chave = `${operacao} ${String(argumentos[alvo]).split(/[\\/]/).at(-1)}`
      const vezes = recusas.get(chave) ?? 0
      if (vezes <= 0) return fazer(...argumentos)
      recusas.set(chave, vezes - 1)
      throw Object.assign(new Error(code), { code })
    },
)
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return {
    ...fs,
    open: async (...argumentos: never[]) => recusando('escrever', 'ENOSPC', fs.open)(...argumentos),
  }
})
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const pelosSetores = (caminho: unknown, de = 0, quantos = Number.POSITIVE_INFINITY) => {
    const ruim = ruins.get(basename(String(caminho)))
    if (!ruim || ruim.vezes <= 0 || de >= ruim.ate || de + quantos <= ruim.de) return
    ruim.vezes--
    throw Object.assign(new Error('EIO'), { code: 'EIO' })
  }
  const abertos = new Map<number, unknown>()
  const abrir = recusando('escrever', 'ENOSPC', fs.openSync)
  const trocar = recusando('trocar', 'EPERM', fs.renameSync, 1)
  const ler = recusando('ler', 'EBUSY', fs.readFileSync)
  const apagar = recusando('apagar', 'EBUSY', fs.unlinkSync)
  return {
    ...fs,
    readFileSync: (...argumentos: never[]) => {
      pelosSetores(argumentos[0])
      return ler(...argumentos)
    },
    readSync: (aberto: number, ...resto: [Buffer, number, number, number]) => {
      pelosSetores(abertos.get(aberto), resto[3], resto[2])
      return fs.readSync(aberto, ...resto)
    },
    copyFileSync: (...argumentos: [string, string]) => {
      pelosSetores(argumentos[0])
      fs.copyFileSync(...argumentos)
    },
    renameSync: (...argumentos: never[]) => {
      trocar(...argumentos)
      // O defeito é do arquivo, e não do nome.
      const [de = '', para = ''] = argumentos.map((caminho) => basename(caminho))
      const ruim = ruins.get(de)
      ruins.delete(de)
      ruins.delete(para)
      if (ruim) ruins.set(para, ruim)
    },
    linkSync: (de: string, para: string) => {
      fs.linkSync(de, para)
      const ruim = ruins.get(basename(de))
      if (ruim) ruins.set(basename(para), ruim)
    },
    unlinkSync: (...argumentos: never[]) => {
      apagar(...argumentos)
      ruins.delete(basename(String(argumentos[0])))
    },
    openSync: (...argumentos: never[]) => {
      const aberto = Number(abrir(...argumentos))
      abertos.set(aberto, argumentos[0])
      return aberto
    },
    writeFileSync: recusando('escrever', 'ENOSPC', fs.writeFileSync),
  }
})

const ESTADO = 'talvim-state.json'
const COPIA = `${ESTADO}.bak`
const TEMPORARIO = `${ESTADO}.tmp`
const LOTE = `${ESTADO}.lote`
const SEGREDO = 'segredo-do-cliente'

const em = pastaDeTeste()
const ler = (nome: string) => readFileSync(em(nome), 'utf8')
const recusar = (...chaves: string[]) => {
  for (const chave of chaves) recusas.set(chave, Number.POSITIVE_INFINITY)
}
/** No fim da conversa, que vem depois da equipe. */
const setorRuim = (nome: string) => () =>
  ruins.set(nome, { de: 8_000, ate: 8_001, vezes: Number.POSITIVE_INFINITY })
/** O arquivo todo. */
const mudo =
  (nome: string, vezes = Number.POSITIVE_INFINITY) =>
  () =>
    ruins.set(nome, { de: 0, ate: Number.POSITIVE_INFINITY, vezes })
const discoCheio = () => recusar(...[TEMPORARIO, `${TEMPORARIO}.tmp`, LOTE].map((nome) => `escrever ${nome}`))
const ordens = (store: Store) => store.getAnt('ziva')?.instrucoes

/** O processo acaba sem que nenhum relógio dele toque. */
function reabrir(): Store {
  vi.clearAllTimers()
  return new Store(em)
}

function lerOAviso(): void {
  const store = reabrir()
  store.recuperacaoContada()
  for (let vez = 0; vez < 2; vez++) store.gravarAgora()
  expect(reabrir().recuperacao()).toBeNull()
}

let aberto: Store

// A cópia fica com a ordem de ontem, e o arquivo, com a de hoje.
beforeEach(() => {
  recusas.clear()
  ruins.clear()
  aberto = new Store(em)
  const from = { kind: 'gestor', id: 'gestor', name: 'Você' } as const
  aberto.appendMessage({
    id: '1',
    channelId: 'ziva',
    from,
    text: SEGREDO.padEnd(8_000),
    createdAt: new Date().toISOString(),
  })
  for (const ordem of ['de ontem', 'de hoje']) {
    aberto.setInstrucoes('ziva', ordem)
    aberto.gravarAgora()
  }
})

const com = (conteudo: string) => () => writeFileSync(em(ESTADO), conteudo)
const comChaveTrocada = () => com(ler(ESTADO).replace('"ants"', '"antr"'))()
const semEquipe = ['{}', '{"ants":null}', '{"ants":{}}', '{"ants":[null]}', '{"ants":[{}]}', '{"ants":[[]]}']
const semEstado = ['', 'null', '[]', '"texto"', '{"ants":[],"messages":"muitas"}', '{"ants":[']

function sairSemConseguirTrocar(): void {
  recusar(`trocar ${ESTADO}`)
  aberto.setInstrucoes('ziva', 'da saída')
  expect(aberto.gravarAgora().gravado).toBe(false)
}

describe('ao lado de uma cópia boa, abre com a equipe ou não abre, e a cópia continua boa', () => {
  type Caso = [caso: string, estragar: () => void, ordem: string | null]
  const casos: Caso[] = [
    ...[...semEquipe, ...semEstado].map((texto): Caso => [`com ${texto || 'nada'}`, com(texto), 'de ontem']),
    ['com um bit trocado na chave da equipe', comChaveTrocada, 'de ontem'],
    ['apagado', () => rmSync(em(ESTADO)), 'de ontem'],
    ['preso por um instante', () => recusas.set(`ler ${ESTADO}`, 2), 'de hoje'],
    ['preso', () => recusar(`ler ${ESTADO}`), null],
    ['preso, e a cópia também', () => recusar(`ler ${ESTADO}`, `ler ${COPIA}`), null],
    ['estragado, com a cópia presa', () => [com('{}')(), recusar(`ler ${COPIA}`)], null],
    ['estragado, com o disco cheio', () => [com('{}')(), discoCheio()], 'de ontem'],
    ['que não se deixou trocar na saída', () => [sairSemConseguirTrocar(), recusas.clear()], 'da saída'],
    ['que ainda não se deixa trocar', sairSemConseguirTrocar, 'da saída'],
    [
      'que não se deixou trocar, e depois o disco encheu',
      () => [sairSemConseguirTrocar(), discoCheio(), aberto.gravarAgora(), aberto.podarFeedWhatsApp()],
      'da saída',
    ],
    ['com um setor ruim', setorRuim(ESTADO), 'de ontem'],
    ['que o disco não devolve', mudo(ESTADO), 'de ontem'],
    ['que o disco não devolve por um instante', mudo(ESTADO, 1), 'de hoje'],
    ['que o disco volta a devolver depois da cópia', mudo(ESTADO, 4), 'de hoje'],
    ['que o disco não devolve, como a cópia', () => [mudo(ESTADO)(), mudo(COPIA)()], null],
    [
      'bom, com um temporário que o disco não devolve',
      () => [writeFileSync(em(TEMPORARIO), ler(ESTADO)), mudo(TEMPORARIO)()],
      'de hoje',
    ],
    ['com um temporário cortado', () => writeFileSync(em(TEMPORARIO), ler(COPIA).slice(0, -9)), 'de hoje'],
  ]
  test.each(casos)('um arquivo %s', (_caso, estragar, ordem) => {
    estragar()
    if (ordem === null) {
      expect(reabrir).toThrow(/Nada foi alterado/)
      recusas.clear()
      ruins.clear()
      expect(readdirSync(em('.'))).toEqual([ESTADO, COPIA])
      expect(ler(COPIA)).toContain('de ontem')
      return
    }
    const store = reabrir()
    expect(ordens(store)).toBe(ordem)
    expect(store.recuperacao()?.daCopia).toBe(ordem === 'de ontem' ? true : undefined)
    for (let vez = 0; vez < 2; vez++) store.gravarAgora()
    expect(ler(COPIA)).toMatch(/"instrucoes": "d/)
    expect(ordens(reabrir())).toBe(ordem)
  })
})

describe('o que o gestor apagou não volta', () => {
  const apagar = () => aberto.deleteMessage('1')
  const perderOArquivo = () => [recusas.clear(), rmSync(em(ESTADO))]
  const casos: [caso: string, passos: (() => unknown)[]][] = [
    ['da cópia, quando o arquivo some', [apagar, perderOArquivo]],
    ['da cópia que não se deixou trocar', [() => recusar(`trocar ${COPIA}`), apagar, perderOArquivo]],
    [
      'da cópia que nem se deixou apagar',
      [() => recusar(`trocar ${COPIA}`, `apagar ${COPIA}`), apagar, perderOArquivo],
    ],
    ['do arquivo que não se deixou trocar', [sairSemConseguirTrocar, apagar]],
    [
      'da cópia feita pela nova tentativa',
      [
        sairSemConseguirTrocar,
        apagar,
        () => recusas.clear(),
        () => deixarGravar(aberto, 2_000),
        perderOArquivo,
      ],
    ],
  ]
  test.each(casos)('%s', async (_caso, passos) => {
    for (const passo of passos) await passo()
    expect(reabrir().listMessages()).toEqual([])
    recusas.clear()
    reabrir()
    expect(readdirSync(em('.')).filter((nome) => ler(nome).includes(SEGREDO))).toEqual([])
  })

  test('e sai da cópia que nem se deixou apagar na varredura seguinte, sem esperar outra mudança', () => {
    recusar(`trocar ${COPIA}`, `apagar ${COPIA}`)
    apagar()
    expect(ler(COPIA)).toContain(SEGREDO)
    recusas.clear()
    aberto.podarFeedWhatsApp()
    expect(readdirSync(em('.'))).toEqual([ESTADO, COPIA])
    expect(ler(COPIA)).not.toContain(SEGREDO)
  })

  test('do temporário que ficou, nem com o disco cheio', () => {
    sairSemConseguirTrocar()
    discoCheio()
    apagar()
    expect([aberto.estadoDaGravacao().gravado, existsSync(em(TEMPORARIO))]).toEqual([false, false])
  })
})

test('as ordens mais novas que a cópia ficam no resgate; sem cópia, as conversas ainda abrem', () => {
  comChaveTrocada()
  rmSync(em(COPIA))
  const store = reabrir()
  expect(store.recuperacao()).toEqual({ daCopia: false, configuracaoEm: store.resgate })
  expect(ler('talvim-resgate.json')).toContain('de hoje')
  expect(store.listMessages()).toHaveLength(1)

  // Uma queda antes de ele ler o aviso não o cala.
  expect(reabrir().recuperacao()).toEqual(store.recuperacao())
  lerOAviso()
  com('{}')()
  expect(reabrir().recuperacao()).toEqual({ daCopia: true, configuracaoEm: null })
})

test('sem o arquivo e sem a cópia, os meses dos relatórios ainda dizem que houve uma equipe', () => {
  comChaveTrocada()
  for (const nome of readdirSync(em('.'))) rmSync(em(nome), { recursive: true })
  expect(reabrir().recuperacao()).toBeNull()
  for (const nome of readdirSync(em('.'))) rmSync(em(nome), { recursive: true })
  mkdirSync(em('registros'))
  expect(reabrir().recuperacao()).toEqual({ daCopia: false, configuracaoEm: null })
})

test('perdida a equipe, as conversas de quem ainda não voltou a ela não são de ninguém que saiu', () => {
  com(ler(ESTADO).replaceAll('"ziva"', '"rosa"').replace('"ants"', '"antr"'))()
  rmSync(em(COPIA))
  const store = reabrir()
  store.esquecerConteudoDeTerceiros('numero-novo')
  expect(store.listMessages('rosa')).toHaveLength(1)
})

test('sem o arquivo, o que der para ler de uma cópia cortada vai para o resgate', () => {
  rmSync(em(ESTADO))
  writeFileSync(em(COPIA), ler(COPIA).slice(0, -9))
  expect(reabrir().recuperacao()).toMatchObject({ daCopia: false })
  expect(ler('talvim-resgate.json')).toContain('de ontem')
})

test('do estado que o disco não devolve inteiro fica o que se lê; do que não devolve, o próprio arquivo', () => {
  setorRuim(ESTADO)()
  expect(reabrir().recuperacao()).toEqual({ daCopia: true, configuracaoEm: em('talvim-resgate.json') })
  expect(ler('talvim-resgate.json')).toContain('de hoje')

  lerOAviso()
  const perdido = ler(ESTADO)
  mudo(ESTADO)()
  expect(reabrir().recuperacao()).toEqual({ daCopia: true, configuracaoEm: null })
  ruins.clear()
  expect(ler(`${ESTADO}.corrompido`)).toBe(perdido)
})

test('um setor ruim em outro arquivo da conta não impede para sempre de gravá-lo', () => {
  gravarArquivo(em('agenda.json'), 'antes')
  mudo('agenda.json')()
  expect(lerArquivo(em('agenda.json'))).toMatchObject({ estado: 'ilegivel' })
  expect(gravarArquivo(em('agenda.json'), 'depois')).toEqual({ ok: true })
  expect(lerArquivo(em('agenda.json'))).toEqual({ estado: 'lido', valor: 'depois' })
  ruins.clear()
  expect(lerArquivo(em('agenda.json.ilegivel'))).toEqual({ estado: 'lido', valor: 'antes' })
})

test('um leitor que segura o arquivo por um instante não faz a gravação falhar', () => {
  for (const nome of [ESTADO, 'agenda.json']) recusas.set(`trocar ${nome}`, 3)
  expect(aberto.gravarAgora().gravado).toBe(true)
  expect(gravarArquivo(em('agenda.json'), 1)).toEqual({ ok: true })
  expect(lerArquivo(em('agenda.json'))).toEqual({ estado: 'lido', valor: 1 })
})

describe('enquanto outro programa segura o arquivo, o lote espera sem segurar o aplicativo', () => {
  const dormir = vi.spyOn(Atomics, 'wait')
  const preso = (vezes = Number.POSITIVE_INFINITY) => recusas.set(`trocar ${ESTADO}`, vezes)

  /** O relógio anda aos poucos: cada espera só começa depois de o disco recusar a troca. */
  async function ate(chegou: () => boolean): Promise<void> {
    while (!chegou()) {
      vi.advanceTimersByTime(50)
      await umaVolta()
    }
  }

  beforeEach(() => {
    dormir.mockClear()
  })

  test('e grava quando ele solta', async () => {
    preso(5)
    aberto.setInstrucoes('ziva', 'de agora')
    const antes = aberto.estadoDaGravacao()
    await ate(() => aberto.estadoDaGravacao() !== antes)
    expect(aberto.estadoDaGravacao()).toMatchObject({ gravado: true, copiaDeSeguranca: true })
    expect([recusas.get(`trocar ${ESTADO}`), ordens(reabrir())]).toEqual([0, 'de agora'])
    expect(dormir).not.toHaveBeenCalled()
  })

  test('e o que não coube no arquivo já está ao lado dele, se o processo acabar', async () => {
    preso()
    aberto.setInstrucoes('ziva', 'de agora')
    await ate(() => existsSync(em(TEMPORARIO)))
    expect(dormir).not.toHaveBeenCalled()
    expect(ordens(reabrir())).toBe('de agora')
  })

  test('e quem sai, ou apaga, não espera por ele', async () => {
    preso()
    aberto.setInstrucoes('ziva', 'de agora')
    await ate(() => existsSync(em(TEMPORARIO)))
    aberto.deleteMessage('1')
    expect(aberto.estadoDaGravacao().gravado).toBe(false)
    aberto.setInstrucoes('ziva', 'da saída')
    aberto.gravarAgora()
    recusas.clear()
    const reaberto = reabrir()
    expect([ordens(reaberto), reaberto.listMessages()]).toEqual(['da saída', []])
    expect(readdirSync(em('.')).filter((nome) => ler(nome).includes(SEGREDO))).toEqual([])
  })
})

test('o que ele mudou só está salvo quando está no arquivo, por mais que o disco cheio demore', async () => {
  const salvo = () => aberto.noDisco().then(() => ordens(reabrir()))
  discoCheio()
  aberto.setInstrucoes('ziva', 'antes')
  const antes = salvo()
  for (const espera of [2_000, 10_000, 30_000]) await deixarGravar(aberto, espera)
  expect(await Promise.race([antes, 'à espera'])).toBe('à espera')
  recusas.clear()
  aberto.setInstrucoes('ziva', 'depois')
  const depois = salvo()
  await deixarGravar(aberto)
  expect(await Promise.all([antes, depois])).toEqual(['depois', 'depois'])
})

test('a falha que passa da primeira nova tentativa é contada uma vez, e o fim dela também', async () => {
  const ouvidas: boolean[] = []
  aberto.aoMudarFalhaDeGravacao((falhando) => ouvidas.push(falhando))
  discoCheio()
  aberto.gravarAgora()
  expect(ouvidas).toEqual([])
  for (const espera of [2_000, 10_000, 30_000]) await deixarGravar(aberto, espera)
  expect([ouvidas, aberto.gravacaoFalhando()]).toEqual([[true], true])
  recusas.clear()
  aberto.gravarAgora()
  expect([ouvidas, aberto.gravacaoFalhando()]).toEqual([[true, false], false])
})
