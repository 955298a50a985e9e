import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, type MockInstance, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { baixarDocumento, guardarAudio, guardarDocumento } from '#apoio/mandou'
import { arquivosDe, ondeAindaEsta } from '#apoio/rastros'
import * as trava from '#main/base/trava'
import { chaveTexto } from '#main/caminhos/caminhos'
import { arquivoDoCliente, pastaDoGestor } from '#main/conta/conta'
import { abrirStore, store } from '#main/store/store'
import * as notificacoes from '#main/tela/notificacoes'
import { O_GESTOR } from '#shared/mensagens'
import { apagarDoGestor, podarDoGestor } from './apagar'
import {
  itensDaObrela,
  oQueOGestorMandou,
  situacaoDoArquivoDoGestor,
  situacaoDoNumeroDoGestor,
} from './consultar'
import { indexarDocumento } from './guardar'
import { levarDoGestorParaOutroId } from './lista'

const entrar = (chave: string) => usarConta('http://127.0.0.1:1', chave)
const noArmazem = (...partes: string[]) => join(pastaDoGestor(), ...partes)
const numeros = (antId: string, dias = 7) => itensDaObrela(antId, dias)?.map(({ n }) => n)
const textos = async (antId: string) =>
  (await oQueOGestorMandou(antId, 30)).map((item) => (item.tipo === 'audio' ? item.texto : item.nome))
const haUmMinuto = Date.now() / 1000 - 60

/** Passar por outra conta esquece o que foi lido, como reabrir o aplicativo. */
function reabrir(): void {
  entrar('OUTRA')
  numeros('ziva')
  entrar('LOJA')
}

/** Um atalho para si mesmo, ou uma pasta no lugar: nem o administrador lê ou grava ali. Responde como desfazer. */
function prender(arquivo: string): () => void {
  const guardado = arquivoDoCliente('guardado')
  const existia = existsSync(arquivo)
  if (existia) {
    renameSync(arquivo, guardado)
    symlinkSync(arquivo, arquivo)
  } else mkdirSync(arquivo, { recursive: true })
  return () => {
    if (existia) renameSync(guardado, arquivo)
    else rmSync(arquivo, { recursive: true })
  }
}

let computador: ReturnType<typeof computadorDeTeste>
let avisos: MockInstance<typeof notificacoes.notify>
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  avisos = vi.spyOn(notificacoes, 'notify')
  computador = computadorDeTeste()
  entrar('LOJA')
  abrirStore().gravarAgora()
})
afterEach(() => {
  vi.restoreAllMocks()
  computador.apagar()
})

describe('os números', () => {
  test('não repetem o que uma conversa trazida de outro computador cita', () => {
    const fala = { id: 'a', channelId: 'ziva', from: O_GESTOR, text: '', createdAt: '' }
    store.state.messages.push({ ...fala, chegada: { documento: 14, digitada: false } })
    expect(guardarDocumento('ziva', 'a.pdf')).toBe(15)
  })

  test('são uma sequência só, que nem apagar tudo faz voltar', () => {
    expect([
      guardarAudio('ziva', 'um'),
      guardarDocumento('tevo', 'a.pdf'),
      // De quando o relógio estava adiantado.
      guardarAudio('tevo', 'três', { haDias: -1 }),
      guardarDocumento('ziva', 'a.pdf'),
      guardarAudio('ziva', ' \n '),
    ]).toEqual([1, 2, 3, 2, null])
    utimesSync(baixarDocumento('solto.pdf'), haUmMinuto, haUmMinuto)
    expect(apagarDoGestor({})).toEqual({ ok: true, apagou: 3 })
    expect(arquivosDe(pastaDoGestor()).sort()).toEqual(
      ['lista.json', 'lista.json.bak'].map((nome) => noArmazem(nome)),
    )
    reabrir()
    expect(guardarAudio('ziva', 'quatro')).toBe(4)
  })

  test('são de cada conta', async () => {
    guardarAudio('ziva', 'da loja')
    entrar('OUTRA')
    expect([numeros('ziva'), guardarAudio('ziva', 'da outra')]).toEqual([[], 1])
    entrar('LOJA')
    expect(await textos('ziva')).toEqual(['da loja'])
  })
})

test.each(['lista.json', 'lista.json.tmp', 'audios/2.json'])(
  'com %s preso por outro programa, nada é dado por guardado, e nada se perde',
  async (arquivo) => {
    guardarAudio('ziva', 'um')
    reabrir()
    const soltar = prender(noArmazem(arquivo))
    expect(guardarAudio('ziva', 'segredo')).toBeNull()
    expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('segredo')
    soltar()
    expect(guardarAudio('ziva', 'dois')).toBe(2)
    expect(await textos('ziva')).toEqual(['um', 'dois'])
  },
)

test('a lista presa não é uma lista vazia', () => {
  guardarDocumento('ziva', 'a.pdf')
  const arquivo = noArmazem('arquivos', 'a.pdf')
  utimesSync(arquivo, 0, 0)
  reabrir()
  const soltar = prender(noArmazem('lista.json'))
  expect(situacaoDoArquivoDoGestor(chaveTexto(arquivo), 'tevo', 7).situacao).toBe('nao-sei')
  expect([itensDaObrela('ziva', 7), guardarDocumento('ziva', 'b.pdf')]).toEqual([null, null])
  podarDoGestor()
  soltar()
  expect([existsSync(arquivo), numeros('ziva')]).toEqual([true, [1]])
  expect(avisos).not.toHaveBeenCalled()
})

test.each<[string, (lista: string) => void]>([
  ['estragada', (lista) => writeFileSync(lista, '{"proximo":3,"itens":[{"n')],
  ['sumida', (lista) => rmSync(lista)],
])(
  'a lista %s é lida da cópia, o gestor fica sabendo, e a poda não leva o que falta nela',
  async (_caso, perder) => {
    guardarAudio('ziva', 'um')
    guardarAudio('ziva', 'apagado')
    apagarDoGestor({ n: 2 })
    const solto = baixarDocumento('talvez-dela.pdf')
    utimesSync(solto, 0, 0)
    perder(noArmazem('lista.json'))
    reabrir()
    podarDoGestor()
    expect([await textos('ziva'), existsSync(solto), guardarAudio('ziva', 'três')]).toEqual([['um'], true, 3])
    expect(avisos.mock.calls).toEqual([
      [expect.stringContaining('estava estragada'), expect.stringContaining('Usei a cópia')],
    ])

    reabrir()
    podarDoGestor()
    expect([await textos('ziva'), existsSync(solto)]).toEqual([['um', 'três'], false])
    expect(avisos).toHaveBeenCalledOnce()
  },
)

test('com a cópia também estragada, ele fica sabendo, e o próximo áudio já fica', async () => {
  guardarAudio('ziva', 'um')
  for (const nome of ['lista.json', 'lista.json.bak']) writeFileSync(noArmazem(nome), '')
  reabrir()
  podarDoGestor()
  expect(ondeAindaEsta(pastaDoGestor(), 'um')).toHaveLength(1)
  expect(avisos.mock.calls[0]?.[1]).toContain('mande de novo')
  guardarAudio('ziva', 'dois')
  expect(await textos('ziva')).toEqual(['dois'])
})

test('nenhum caminho sai da pasta dele', () => {
  const fora = arquivoDoCliente('estado.json')
  writeFileSync(fora, '{}')
  const documento = { nome: 'x', em: new Date().toISOString(), slot: 0 }
  for (const caminho of [fora, noArmazem('arquivos'), `${noArmazem('arquivos')}/../../estado.json`])
    expect(indexarDocumento('ziva', { ...documento, caminho })).toBeNull()

  const daLista = { ...documento, tipo: 'documento', n: 1, donas: ['ziva'], arquivo: '../../estado.json' }
  mkdirSync(noArmazem('arquivos'), { recursive: true })
  writeFileSync(noArmazem('lista.json'), JSON.stringify({ proximo: 2, itens: [daLista] }))
  reabrir()
  apagarDoGestor({})
  expect(existsSync(fora)).toBe(true)
})

test('cada uma alcança o que é dela e cabe nos seus dias, e sabe por que não alcança o resto', () => {
  guardarAudio('ziva', 'velho', { haDias: 10 })
  guardarDocumento('ziva', 'meu.pdf', { haDias: 2 })
  guardarAudio('ziva', 'novo')
  guardarAudio('tevo', 'dele')
  guardarDocumento('tevo', 'dele.pdf')
  baixarDocumento('solto.pdf')
  expect([numeros('ziva', 1), numeros('ziva'), numeros('ziva', 30)]).toEqual([[3], [2, 3], [1, 2, 3]])

  expect([1, 2, 4, 5, 6].map((n) => situacaoDoNumeroDoGestor(n, 'ziva', 7))).toEqual([
    { situacao: 'venceu', donas: ['ziva'] },
    { situacao: 'meu', donas: ['ziva'] },
    { situacao: 'de-outra', donas: ['tevo'] },
    { situacao: 'de-outra', donas: ['tevo'] },
    { situacao: 'nao-existe', donas: [] },
  ])
  const doArquivo = (nome: string) =>
    situacaoDoArquivoDoGestor(chaveTexto(noArmazem('arquivos', nome)), 'ziva', 1).situacao
  expect(['meu.pdf', 'dele.pdf', 'solto.pdf'].map(doArquivo)).toEqual(['venceu', 'de-outra', 'orfao'])
})

test('o documento de duas só sai do disco com a segunda', () => {
  for (const id of ['ziva', 'tevo']) guardarDocumento(id, 'a.pdf')
  expect(apagarDoGestor({ antId: 'sula', n: 1 })).toEqual({ ok: true, apagou: 0 })
  expect(apagarDoGestor({ antId: 'ziva', n: 1 })).toEqual({ ok: true, apagou: 1 })
  expect([numeros('ziva'), numeros('tevo')]).toEqual([[], [1]])
  expect(ondeAindaEsta(pastaDoGestor(), 'conteúdo de a.pdf')).toHaveLength(1)
  apagarDoGestor({ antId: 'tevo', n: 1 })
  expect(ondeAindaEsta(pastaDoGestor(), 'a.pdf')).toEqual([])
})

test('a poda segue os dias de cada uma, tira as sobras e não muda nada na segunda volta', () => {
  store.setMemoriaDias('tevo', 2)
  guardarAudio('tevo', 'vencido', { haDias: 3 })
  guardarAudio('ziva', 'fica', { haDias: 3 })
  for (const id of ['tevo', 'ziva']) guardarDocumento(id, 'das-duas.pdf', { haDias: 3 })
  guardarDocumento('tevo', 'vencido.pdf', { haDias: 3 })
  guardarDocumento('ziva', 'sumido.pdf')
  rmSync(noArmazem('arquivos', 'sumido.pdf'))
  utimesSync(baixarDocumento('solto.pdf'), 0, 0)
  baixarDocumento('chegando.pdf')

  podarDoGestor()
  expect([numeros('ziva', 30), numeros('tevo', 30)]).toEqual([[2, 3], []])
  expect(
    arquivosDe(noArmazem())
      .map((arquivo) => basename(arquivo))
      .sort(),
  ).toEqual(['2.json', 'chegando.pdf', 'das-duas.pdf', 'lista.json', 'lista.json.bak'])
  const antes = statSync(noArmazem('lista.json')).ino
  podarDoGestor()
  expect(statSync(noArmazem('lista.json')).ino).toBe(antes)
})

test.each([
  ['sumidos', (arquivo: string) => rmSync(arquivo, { force: true })],
  ['estragados', (arquivo: string) => writeFileSync(arquivo, '{ cortado')],
])('com o estado e a cópia %s, a poda espera 30 dias ou a escolha dele', (_caso, perder) => {
  const itens = () => [numeros('ziva', 30), numeros('rosa', 30)]
  guardarAudio('ziva', 'um', { haDias: 20 })
  guardarAudio('rosa', 'dois', { haDias: 20 })
  guardarDocumento('rosa', 'a.pdf')
  for (const arquivo of [store.file, `${store.file}.bak`]) perder(arquivo)

  expect(abrirStore().recuperacao()).toMatchObject({ daCopia: false })
  podarDoGestor()
  // O processo acaba sem outra gravação, e o seguinte ainda sabe.
  abrirStore()
  podarDoGestor()
  expect(itens()).toEqual([[1], [2, 3]])

  store.setMemoriaDias('ziva', 7)
  podarDoGestor()
  expect(itens()).toEqual([[], [2, 3]])
  podarDoGestor(Date.now() + 31 * 24 * 60 * 60_000)
  expect(itens()).toEqual([[], []])
})

test('se o aplicativo cai na troca de id e abre sem o catálogo, nada dela é apagado', () => {
  guardarAudio('ziva', 'um')
  guardarDocumento('ziva', 'a.pdf')
  levarDoGestorParaOutroId('ziva', 'ziva-2')
  abrirStore()
  reabrir()
  podarDoGestor()
  expect(store.getAnt('ziva-2')).toBeUndefined()
  guardarAudio('ziva', 'depois')
  levarDoGestorParaOutroId('ziva', 'ziva-2')
  expect([numeros('ziva-2'), numeros('ziva')]).toEqual([[1, 2, 3], []])
})

test('depois da trava da troca de conta, o disco fica como estava', () => {
  guardarAudio('ziva', 'um', { haDias: 9 })
  guardarDocumento('ziva', 'a.pdf')
  const retrato = () => arquivosDe(pastaDoGestor()).map((arquivo) => [arquivo, readFileSync(arquivo, 'utf8')])
  const antes = retrato()
  vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)
  guardarAudio('ziva', 'dois')
  guardarDocumento('tevo', 'a.pdf')
  apagarDoGestor({ antId: 'ziva' })
  apagarDoGestor({})
  podarDoGestor()
  expect(retrato()).toEqual(antes)
})
