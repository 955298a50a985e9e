import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as esperar, setImmediate as umaVolta } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { Store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { estadoInicial } from './estado-do-disco'

const ESTADO = 'talvim-state.json'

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

test('das remoções que clientes provocam em rajada, a primeira grava na hora e as outras no lote, cópia incluída', () => {
  const store = abrir()
  store.setHired('ziva', true)
  store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: 'ziva' }] })
  const chats = ['5541999990001@c.us', '5541999990002@c.us']
  for (const chat of chats) {
    store.avaliarMensagemDoCliente(chat, 'oi')
    store.registrarMenuEnviado(chat)
    store.avaliarMensagemDoCliente(chat, 'vocês entregam no centro?')
  }
  const marcas = (nome: string) => chats.map((chat) => noDisco(nome).pontosDoMenu[chat].marcas.length)
  for (const chat of chats) store.avaliarMensagemDoCliente(chat, '1')
  expect(marcas(ESTADO)).toEqual([0, 1])
  vi.advanceTimersByTime(400)
  expect([...marcas(ESTADO), ...marcas(`${ESTADO}.bak`)]).toEqual([0, 0, 0, 0])
})

test('a resposta que cada opção do menu termina de usar também não grava o estado uma vez por cliente', () => {
  const store = abrir()
  const chats = ['5541999990001@c.us', '5541999990002@c.us']
  for (const chat of chats) store.anotarNoContato('ziva', chat, { dados: { cpf: '123' } })
  store.gravarAgora()
  for (const chat of chats) store.anotarNoContato('ziva', chat, { apagar: ['cpf'] })
  const guardados = (nome: string) =>
    chats.map((chat) => Object.keys(noDisco(nome).estadosDeContato.ziva[chat].dados).length)
  expect(guardados(ESTADO)).toEqual([0, 1])
  vi.advanceTimersByTime(400)
  expect([...guardados(ESTADO), ...guardados(`${ESTADO}.bak`)]).toEqual([0, 0, 0, 0])
})

describe('com um histórico longo, o lote grava aos poucos', () => {
  const ids = (nome = ESTADO): string[] => noDisco(nome).messages.map(({ id }: HillMessage) => id)
  const gravando = () => existsSync(em(`${ESTADO}.tmp`))
  const terminar = async () => {
    while (gravando()) await umaVolta()
  }

  function noMeioDoLote(antes?: (store: Store) => void): Store {
    const store = abrir()
    for (let n = 0; n < 1_000; n++) store.appendMessage({ ...linha(String(n)), text: 'x'.repeat(2_000) })
    antes?.(store)
    store.gravarAgora()
    store.appendMessage(linha('do-lote'))
    vi.advanceTimersByTime(400)
    expect(gravando()).toBe(true)
    return store
  }

  test('o arquivo é o estado de um momento só, e nem outro lote nem a varredura o atrapalham', async () => {
    const store = noMeioDoLote()
    const doMomento = JSON.stringify(store.state, null, 2)
    store.appendMessage(linha('depois'))
    store.ligarNavegacaoWeb(true)
    store.podarFeedWhatsApp()
    vi.advanceTimersByTime(400)
    await terminar()
    expect(readFileSync(em(ESTADO), 'utf8') === doMomento).toBe(true)

    vi.advanceTimersByTime(400)
    await terminar()
    expect(ids().slice(-2)).toEqual(['do-lote', 'depois'])
    expect(console.error).not.toHaveBeenCalled()
  })

  test('uma remoção toma o lugar dele, e o que saiu não volta', async () => {
    noMeioDoLote().deleteMessage('0')
    for (let volta = 0; volta < 10; volta++) await umaVolta()
    expect(readdirSync(em('.')).map((nome) => ids(nome)[0])).toEqual(['1', '1'])
    expect(console.error).not.toHaveBeenCalled()
  })

  test('a remoção que espera o lote seguinte sai também da cópia', async () => {
    const chat = '5541999990001@c.us'
    const store = noMeioDoLote((store) => {
      store.setHired('ziva', true)
      store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: 'ziva' }] })
      store.avaliarMensagemDoCliente(chat, 'oi')
      store.registrarMenuEnviado(chat)
      store.avaliarMensagemDoCliente(chat, 'vocês entregam no centro?')
    })
    store.avaliarMensagemDoCliente(chat, '1')
    await terminar()
    expect(noDisco().pontosDoMenu[chat].marcas).toHaveLength(1)
    vi.advanceTimersByTime(400)
    await terminar()
    for (const nome of readdirSync(em('.'))) expect(noDisco(nome).pontosDoMenu[chat].marcas).toEqual([])
  })
})

test('a instalação nova grava em um lote só, 400 ms depois de abrir', () => {
  const store = abrir()
  vi.advanceTimersByTime(399)
  store.appendMessage(linha('1'))
  expect(existsSync(em(ESTADO))).toBe(false)
  vi.advanceTimersByTime(1)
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

test('gravação que falha tenta de novo depois de 2, 10 e 30 segundos, e só o sucesso recomeça a conta', () => {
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
  vi.advanceTimersByTime(600_000)
  expect(tentativas).toEqual([2_000, 12_000, 42_000])

  rmSync(em(`${ESTADO}.tmp`), { recursive: true })
  store.save()
  vi.advanceTimersByTime(400)
  expect(store.estadoDaGravacao()).toMatchObject({ gravado: true, erro: null })
  expect(noDisco().messages).toHaveLength(1)

  mkdirSync(em(`${ESTADO}.tmp`))
  store.gravarAgora()
  vi.advanceTimersByTime(2_000)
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

test('o que foi apagado sai também da cópia quando só uma nova tentativa consegue gravar', () => {
  const store = abrir()
  store.appendMessage(linha('segredo-do-cliente'))
  store.gravarAgora()
  mkdirSync(em(`${ESTADO}.tmp`))
  store.deleteMessage('segredo-do-cliente')
  expect(store.estadoDaGravacao().gravado).toBe(false)
  rmSync(em(`${ESTADO}.tmp`), { recursive: true })
  vi.advanceTimersByTime(2_000)
  expect(store.estadoDaGravacao().gravado).toBe(true)
  for (const nome of readdirSync(em('.')))
    expect(readFileSync(em(nome), 'utf8')).not.toContain('segredo-do-cliente')
})

// Por último: a trava vale até o fim do processo.
test('depois da trava da troca de conta nada mais é gravado, nem o lote que estava no meio, nem na conta nova', async () => {
  let conta = 'antiga'
  for (const nome of ['antiga', 'nova']) mkdirSync(em(nome))
  const store = new Store((nome) => em(`${conta}/${nome}`))
  const ultima = store.gravarAgora()
  for (let n = 0; n < 1_000; n++) store.appendMessage({ ...linha(String(n)), text: 'x'.repeat(2_000) })
  vi.advanceTimersByTime(400)
  expect(existsSync(em(`antiga/${ESTADO}.tmp`))).toBe(true)
  store.travarGravacao()
  store.save()
  vi.advanceTimersByTime(60_000)
  for (let volta = 0; volta < 10; volta++) await umaVolta()
  expect(store.gravarAgora()).toMatchObject({ gravado: true, copiaDeSeguranca: false, erro: null })
  expect(store.estadoDaGravacao()).toBe(ultima)
  expect(noDisco(`antiga/${ESTADO}`).messages).toEqual([])
  expect(existsSync(em(`antiga/${ESTADO}.tmp`))).toBe(false)

  conta = 'nova'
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
