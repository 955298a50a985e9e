import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as esperar, setImmediate as umaVolta } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { Store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { estadoInicial } from './estado-do-disco'

/** Por onde o estado passou a caminho do disco. */
const disco = vi.hoisted(() => ({
  trechos: [] as number[],
  deUmaVez: [] as string[],
  /** Acontece uma vez, logo depois de um trecho do lote. */
  noMeio: undefined as (() => void) | undefined,
}))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const contando =
    <A extends unknown[], R>(nome: string, fazer: (...argumentos: A) => R) =>
    (...argumentos: A): R => {
      disco.deUmaVez.push(nome)
      return fazer(...argumentos)
    }
  return {
    ...fs,
    writeFileSync: contando('writeFileSync', fs.writeFileSync),
    copyFileSync: contando('copyFileSync', fs.copyFileSync),
    fsyncSync: contando('fsyncSync', fs.fsyncSync),
  }
})
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return {
    ...fs,
    open: async (...argumentos: Parameters<typeof fs.open>) => {
      const aberto = await fs.open(...argumentos)
      const escrever = aberto.writeFile.bind(aberto)
      aberto.writeFile = async (trecho) => {
        await escrever(trecho)
        disco.trechos.push(String(trecho).length)
        const { noMeio } = disco
        disco.noMeio = undefined
        noMeio?.()
      }
      return aberto
    },
  }
})

const ESTADO = 'talvim-state.json'
const MINUTO = 60_000
/** O de um histórico de dois milhões de letras. */
const DESCANSO = 1_000

const em = pastaDeTeste()

const abrir = () => new Store(em)
const noDisco = (nome = ESTADO) => JSON.parse(readFileSync(em(nome), 'utf8'))
const linha = (id: string): HillMessage => ({
  id,
  channelId: 'ziva',
  from: { kind: 'gestor', id: 'gestor', name: 'Você' },
  text: `linha ${id}`,
  createdAt: new Date().toISOString(),
})

test('morto a qualquer momento da gravação, o processo seguinte lê tudo o que uma gravação concluiu', async () => {
  vi.useRealTimers()
  const matar = async (espera: number) => {
    const daqui = mkdtempSync(em('morte-'))
    let proximo = 0
    for (let vez = 0; vez < 3; vez++) {
      const ultimo = await gravarAteMorrer(daqui, proximo, espera + vez * 7)
      const ids = new Store((nome) => join(daqui, nome)).listMessages().map((mensagem) => Number(mensagem.id))
      // A gravação interrompida pode ter chegado ao disco sem dar tempo de avisar.
      expect(ids.length).toBeGreaterThan(ultimo)
      expect(ids).toEqual(ids.map((_, n) => n))
      proximo = ids.length
    }
  }
  // Espera todos, mesmo com uma falha: nenhum processo pode ficar para trás.
  const mortes = await Promise.allSettled([0, 1, 3, 12, 30, 61].map(matar))
  expect(mortes.filter((morte) => morte.status === 'rejected')).toEqual([])
})

test.each([0, 1, 100, 201])('gravado aos pedaços, o estado com %i mensagens é o mesmo JSON', (quantas) => {
  const store = abrir()
  for (let n = 0; n < quantas; n++) store.appendMessage({ ...linha(String(n)), text: '🎤 "a"\n  ]' })
  store.gravarAgora()
  expect(readFileSync(em(ESTADO), 'utf8')).toBe(JSON.stringify(store.state, null, 2))
})

test('o que sai porque clientes escreveram não grava uma vez por cliente, e sai também da cópia', async () => {
  const store = abrir()
  store.setHired('ziva', true)
  store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: 'ziva' }] })
  const chats = ['5541999990001@c.us', '5541999990002@c.us']
  for (const chat of chats) {
    const menu = store.avaliarMensagemDoCliente(conversaCom(chat), 'oi') ?? expect.fail('sem menu')
    store.registrarMenuEnviado(conversaCom(chat), menu)
    // Só depois de ler o menu ele pode errar a escolha.
    store.avaliarMensagemDoCliente(conversaCom(chat), 'vocês entregam no centro?', Date.now() + MINUTO)
    store.abrirOpcao(conversaCom(chat), 'conta', { mensagens: 2, respostas: [['cpf', '123']] })
  }
  const rastros = (nome: string) => {
    const { pontosDoMenu } = noDisco(nome)
    return chats.map((chat) => [
      pontosDoMenu[chat].marcas.length,
      pontosDoMenu[chat].naOpcao?.respostas.length,
    ])
  }
  store.gravarAgora()
  for (const chat of chats) store.avaliarMensagemDoCliente(conversaCom(chat), '1')
  const [com, sem] = [chats.map(() => [1, 1]), chats.map(() => [0, undefined])]
  expect(rastros(ESTADO)).toEqual(com)
  await deixarGravar(store)
  expect([rastros(ESTADO), rastros(`${ESTADO}.bak`)]).toEqual([sem, com])
  // Sem que mais nada mude.
  await deixarGravar(store, 2 * MINUTO)
  expect([rastros(ESTADO), rastros(`${ESTADO}.bak`)]).toEqual([sem, sem])
  expect(vi.getTimerCount()).toBe(0)
})

describe('com um histórico longo, o lote grava aos poucos', () => {
  const ids = (nome = ESTADO): string[] => noDisco(nome).messages.map(({ id }: HillMessage) => id)
  const noFeed = (id: string, minutosAtras: number): HillMessage => ({
    ...linha(id),
    channelId: 'whatsapp',
    from: { kind: 'sistema', id: '5541999990001@c.us', name: 'Rui' },
    createdAt: new Date(Date.now() - minutosAtras * MINUTO).toISOString(),
  })

  function comHistorico(): Store {
    const store = abrir()
    for (let n = 0; n < 1_000; n++) store.appendMessage({ ...linha(String(n)), text: 'x'.repeat(2_000) })
    store.appendMessage(noFeed('do-cliente', 0))
    const from = { kind: 'ant', id: 'ziva', name: 'Ziva' } as const
    store.appendMessage({ ...linha('aviso'), from, text: 'Ligar para 99999-8888' })
    store.gravarAgora()
    return store
  }

  /** O que `fazer` muda acontece entre o primeiro trecho e o segundo. */
  async function gravarComNoMeio(store: Store, fazer: () => void): Promise<void> {
    store.appendMessage(linha('do-lote'))
    disco.noMeio = fazer
    await deixarGravar(store)
    expect(disco.noMeio).toBeUndefined()
  }

  test('o que muda no meio não entra pela metade, e vai inteiro na gravação seguinte', async () => {
    const store = comHistorico()
    let doMomento = ''
    await gravarComNoMeio(store, () => {
      doMomento = JSON.stringify(store.state, null, 2)
      for (const id of ['0', '999']) store.toggleMessageFlag(id, 'pinned')
      store.anexarArquivoNoFeed('do-cliente', 'nota.pdf')
      store.appendMessage(linha('depois'))
      store.ligarNavegacaoWeb(true)
      store.podarFeedWhatsApp(Date.now() + 25 * 60 * MINUTO)
    })
    expect(readFileSync(em(ESTADO), 'utf8') === doMomento).toBe(true)

    await deixarGravar(store, DESCANSO)
    expect(readFileSync(em(ESTADO), 'utf8') === JSON.stringify(store.state, null, 2)).toBe(true)
    expect(ids().slice(-2)).toEqual(['do-lote', 'depois'])
    expect(console.error).not.toHaveBeenCalled()
  })

  test('a varredura não segura ninguém: nada vai ao disco de uma vez, e nenhum trecho é grande', async () => {
    const store = comHistorico()
    store.appendMessage(noFeed('vencida', 31))
    store.gravarAgora()
    disco.deUmaVez.length = 0
    expect(store.podarFeedWhatsApp()).toBe(1)
    for (const [nome, espera] of [
      [ESTADO, 2 * MINUTO],
      [`${ESTADO}.bak`, 2 * MINUTO],
    ] as const) {
      expect(ids(nome)).toContain('vencida')
      disco.trechos.length = 0
      await deixarGravar(store, espera)
      expect(ids(nome)).not.toContain('vencida')
      expect(disco.trechos.length).toBeGreaterThan(3)
      expect(Math.max(...disco.trechos)).toBeLessThan(1_000_000)
    }
    expect(disco.deUmaVez).toEqual([])
  })

  test('o que o gestor apaga no meio já saiu do arquivo e da cópia quando ele tem a resposta', async () => {
    const store = comHistorico()
    await gravarComNoMeio(store, () => {
      store.deleteMessage('0')
      expect(readdirSync(em('.')).map((nome) => ids(nome)[0])).toEqual(['1', '1'])
    })
    for (let volta = 0; volta < 10; volta++) await umaVolta()
    expect(readdirSync(em('.')).map((nome) => ids(nome)[0])).toEqual(['1', '1'])
    expect(console.error).not.toHaveBeenCalled()
  })

  test('largado antes de abrir o arquivo dele, o lote não escreve nada do que foi apagado', async () => {
    const store = comHistorico()
    store.appendMessage(linha('do-lote'))
    disco.trechos.length = 0
    vi.advanceTimersByTime(400)
    store.deleteMessage('0')
    store.appendMessage(linha('depois'))
    const antes = store.estadoDaGravacao()
    // O seguinte só começa quando o largado termina de abrir.
    for (; store.estadoDaGravacao() === antes; await umaVolta()) vi.advanceTimersByTime(400)
    expect(disco.trechos.reduce((soma, letras) => soma + letras)).toBe(
      readFileSync(em(ESTADO), 'utf8').length,
    )
  })

  test('o disco que enche no meio não estraga o que já estava gravado, e a nova tentativa leva tudo', async () => {
    const store = comHistorico()
    const antes = readFileSync(em(ESTADO), 'utf8')
    await gravarComNoMeio(store, () => {
      throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' })
    })
    expect(store.estadoDaGravacao().gravado).toBe(false)
    expect(readdirSync(em('.'))).toEqual([ESTADO])
    expect(readFileSync(em(ESTADO), 'utf8') === antes).toBe(true)
    await deixarGravar(store, 2_000)
    expect([store.estadoDaGravacao().gravado, ids().at(-1)]).toEqual([true, 'do-lote'])
  })

  test('um pico de mudanças não regrava o histórico a cada uma', async () => {
    const store = comHistorico()
    await gravarComNoMeio(store, () => store.appendMessage(linha('durante')))
    vi.advanceTimersByTime(400)
    // O relógio do lote seguinte ainda não tocou.
    expect(vi.getTimerCount()).toBe(1)
    store.appendMessage(linha('depois'))
    await deixarGravar(store, DESCANSO)
    expect(ids().slice(-2)).toEqual(['durante', 'depois'])
  })

  test('o que se prometeu a um cliente não espera o descanso, nem pedido durante um lote', async () => {
    const store = comHistorico()
    const [durante, depois] = ['5541999990002@c.us', '5541999990003@c.us']
    const comHumano = () => Object.keys(noDisco().passesParaHumano)
    await gravarComNoMeio(store, () => store.passarParaHumano(durante))
    expect(comHumano()).toEqual([])
    await deixarGravar(store)
    expect(comHumano()).toEqual([durante])
    store.passarParaHumano(depois)
    await deixarGravar(store)
    expect(comHumano()).toEqual([durante, depois])
    store.deixarPrometido({ chatId: durante, slot: 0 }, { promessa: 'gestor', porque: 'Perguntou' })
    await deixarGravar(store)
    expect(noDisco().emAberto).toMatchObject([{ chatId: durante }])
  })
})

test('a instalação nova grava em um lote só, 400 ms depois de abrir', async () => {
  const store = abrir()
  vi.advanceTimersByTime(399)
  store.appendMessage(linha('1'))
  expect(vi.getTimerCount()).toBe(1)
  await deixarGravar(store, 1)
  expect(noDisco()).toMatchObject({ messages: [{ id: '1' }], acessosMigrados: true, navegacaoWeb: false })
  expect(vi.getTimerCount()).toBe(0)
})

test('a chave que ninguém conhece sai do arquivo; dentro de um registro, fica', () => {
  const messages = [{ ...linha('1'), futuro: 1 }]
  writeFileSync(em(ESTADO), JSON.stringify({ futuro: 1, ants: [], navegacaoWeb: 'true', messages }))
  abrir().gravarAgora()
  expect(noDisco()).toMatchObject({ navegacaoWeb: false, messages })
  expect(Object.keys(noDisco())).toEqual(Object.keys(estadoInicial()))
})

test('o estado ilegível vai para o lado, a cópia de segurança assume e já está no disco na abertura', () => {
  const store = abrir()
  store.appendMessage(linha('1'))
  store.gravarRemocao()
  const copia = noDisco(`${ESTADO}.bak`)
  const estragado = readFileSync(em(ESTADO), 'utf8').slice(0, -200)
  writeFileSync(em(ESTADO), estragado)

  const reaberto = abrir()
  expect(reaberto.listMessages()).toHaveLength(1)
  expect(noDisco().messages).toEqual(copia.messages)
  expect(noDisco(`${ESTADO}.bak`).messages).toEqual(copia.messages)
})

test('um arquivo ilegível que não sai do lugar não é coberto', () => {
  writeFileSync(em(ESTADO), '{ cortado')
  mkdirSync(em(`${ESTADO}.corrompido`))
  writeFileSync(em(`${ESTADO}.corrompido/ocupado`), '')
  expect(abrir().estadoDaGravacao().gravado).toBe(false)
  expect(readFileSync(em(ESTADO), 'utf8')).toBe('{ cortado')
})

test('gravação que falha tenta de novo depois de 2, 10 e 30 segundos, e só o sucesso recomeça a conta', async () => {
  const store = abrir()
  store.gravarAgora()
  mkdirSync(em(`${ESTADO}.tmp`))
  store.appendMessage(linha('nova'))
  expect(store.gravarAgora()).toMatchObject({ gravado: false, erro: expect.any(String) })
  expect(noDisco().messages).toEqual([])

  const tentativas: number[] = []
  const inicio = Date.now()
  vi.mocked(console.log).mockImplementation((texto) => {
    if (String(texto).includes('retentando')) tentativas.push(Date.now() - inicio)
  })
  for (const espera of [2_000, 10_000, 30_000]) await deixarGravar(store, espera)
  expect([tentativas, vi.getTimerCount()]).toEqual([[2_000, 12_000, 42_000], 0])

  rmSync(em(`${ESTADO}.tmp`), { recursive: true })
  store.save()
  await deixarGravar(store, 2_000)
  expect(store.estadoDaGravacao()).toMatchObject({ gravado: true, erro: null })
  expect(noDisco().messages).toHaveLength(1)

  mkdirSync(em(`${ESTADO}.tmp`))
  store.gravarAgora()
  await deixarGravar(store, 2_000)
  expect(tentativas).toHaveLength(4)
})

test('uma cópia de segurança que não grava não impede a gravação, e o resultado diz', () => {
  const store = abrir()
  store.gravarAgora()
  rmSync(em(`${ESTADO}.bak`), { force: true })
  mkdirSync(em(`${ESTADO}.bak`))
  store.appendMessage(linha('1'))
  expect(store.gravarAgora()).toMatchObject({ gravado: true, copiaDeSeguranca: false })
  expect(noDisco().messages).toHaveLength(1)
})

test('o que foi apagado não fica em nenhum arquivo da pasta', () => {
  const store = abrir()
  for (const id of ['fica', 'segredo-do-cliente']) store.appendMessage(linha(id))
  store.gravarAgora()
  store.gravarAgora()
  store.deleteMessage('segredo-do-cliente')
  for (const nome of readdirSync(em('.'))) {
    expect(readFileSync(em(nome), 'utf8')).toContain('linha fica')
    expect(readFileSync(em(nome), 'utf8')).not.toContain('segredo-do-cliente')
  }
})

test('o que foi apagado sai também da cópia quando só uma nova tentativa consegue gravar', async () => {
  const store = abrir()
  store.appendMessage(linha('segredo-do-cliente'))
  store.gravarAgora()
  mkdirSync(em(`${ESTADO}.tmp`))
  store.deleteMessage('segredo-do-cliente')
  expect(store.estadoDaGravacao().gravado).toBe(false)
  rmSync(em(`${ESTADO}.tmp`), { recursive: true })
  await deixarGravar(store, 2_000)
  expect(store.estadoDaGravacao().gravado).toBe(true)
  for (const nome of readdirSync(em('.')))
    expect(readFileSync(em(nome), 'utf8')).not.toContain('segredo-do-cliente')
})

// Por último: a trava vale até o fim do processo.
test('depois da trava da troca de conta nada mais é gravado, nem o lote que estava no meio, nem na conta nova', async () => {
  let conta = 'antiga'
  for (const nome of ['antiga', 'nova']) mkdirSync(em(nome))
  const store = new Store((nome) => em(`${conta}/${nome}`))
  store.gravarAgora()
  mkdirSync(em(`antiga/${ESTADO}.tmp`))
  const ultima = store.gravarAgora()
  rmSync(em(`antiga/${ESTADO}.tmp`), { recursive: true })
  store.appendMessage(linha('1'))
  await new Promise<void>((travada) => {
    disco.noMeio = () => travada(store.travarGravacao())
    vi.advanceTimersByTime(400)
  })
  conta = 'nova'
  store.save()
  await esperar(50)
  disco.trechos.length = 0
  // A nova tentativa da gravação que falhou.
  vi.advanceTimersByTime(60_000)
  await esperar(50)
  expect([disco.trechos, readdirSync(em('nova'))]).toEqual([[], []])
  expect(store.gravarAgora()).toMatchObject({ gravado: true, copiaDeSeguranca: false, erro: null })
  expect(store.estadoDaGravacao()).toBe(ultima)
  expect(noDisco(`antiga/${ESTADO}`).messages).toEqual([])
  expect(readdirSync(em('antiga'))).toEqual([ESTADO])

  writeFileSync(em(`nova/${ESTADO}`), '{ cortado')
  writeFileSync(em(`nova/${ESTADO}.bak`), 'a equipe da outra conta')
  store.deleteMessage('1')
  expect(readFileSync(em(`nova/${ESTADO}`), 'utf8')).toBe('{ cortado')
  expect(readFileSync(em(`nova/${ESTADO}.bak`), 'utf8')).toBe('a equipe da outra conta')
})

/** Responde o último número que o processo disse ter gravado antes de ser morto. */
async function gravarAteMorrer(daqui: string, primeiro: number, espera: number): Promise<number> {
  const programa = 'testes/apoio/gravador.ts'
  const processo = spawn(process.execPath, ['--import', 'tsx', programa, daqui, String(primeiro)], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  let impresso = ''
  processo.stdout.on('data', (dados) => {
    impresso += dados
  })
  const fim = once(processo, 'close')
  await Promise.race([once(processo.stdout, 'data'), fim])
  await esperar(espera)
  processo.kill('SIGKILL')
  await fim
  return Number(impresso.slice(0, impresso.lastIndexOf('\n')).split('\n').at(-1))
}
