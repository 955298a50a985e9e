import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { baixarDocumento, guardarAudio, guardarDocumento } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import * as trava from '#main/base/trava'
import { chaveTexto } from '#main/caminhos/caminhos'
import { arquivoDoCliente, pastaDoGestor } from '#main/conta/conta'
import { abrirStore, store } from '#main/store/store'
import { O_GESTOR } from '#shared/mensagens'
import { apagarDoGestor, apagarTudoDaObrela, apagarTudoDoGestor } from './apagar'
import {
  oQueOGestorMandou,
  situacaoDoArquivoDoGestor,
  situacaoDoNumeroDoGestor,
  tudoOQueOGestorMandou,
} from './consultar'
import { indexarDocumento } from './guardar'
import { levarItensParaOutroId } from './mudanca-de-id'
import { podarDoGestor } from './poda'

const entrar = (chave: string) => usarConta('http://127.0.0.1:1', chave)
const noArmazem = (...partes: string[]) => join(pastaDoGestor(), ...partes)
const numeros = async (antId: string, dias = 7) => (await oQueOGestorMandou(antId, dias)).map(({ n }) => n)
const podar = (dias: Record<string, number>) =>
  podarDoGestor({
    obrelas: Object.entries(dias).map(([id, dias]) => ({ id, dias })),
    retencaoOrfaoMs: 30 * 60_000,
  })

/** Passar por outra conta esquece o que foi lido, como reabrir o aplicativo. */
async function reabrir(): Promise<void> {
  entrar('OUTRA')
  await numeros('ziva')
  entrar('LOJA')
}

/** Um atalho para si mesmo, ou uma pasta no lugar: nem o administrador lê ou grava ali. Responde como desfazer. */
function estragar(arquivo: string): () => void {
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
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  computador = computadorDeTeste()
  entrar('LOJA')
  abrirStore().gravarAgora()
})
afterEach(() => {
  vi.restoreAllMocks()
  computador.apagar()
})

describe('os números', () => {
  test('não repetem o que uma conversa trazida de outro computador cita', async () => {
    const fala = { id: 'a', channelId: 'ziva', from: O_GESTOR, text: '', createdAt: '' }
    store.state.messages.push({ ...fala, chegada: { documento: 14, digitada: false } })
    await guardarDocumento('ziva', 'a.pdf')
    expect(await numeros('ziva')).toEqual([15])
  })

  test('são uma sequência só, que nem apagar tudo faz voltar', async () => {
    const juntos = [
      guardarAudio('ziva', 'um'),
      guardarDocumento('tevo', 'a.pdf'),
      guardarAudio('tevo', 'três'),
    ]
    expect(await Promise.all(juntos)).toEqual([1, 2, 3])
    expect(await guardarDocumento('ziva', 'a.pdf')).toBe(2)
    expect(await guardarAudio('ziva', ' \n ')).toBeNull()

    expect(await apagarTudoDoGestor()).toMatchObject({ pastas: 2, documentos: 1, sobrou: false })
    expect(await numeros('ziva')).toEqual([])
    expect(readdirSync(pastaDoGestor())).toEqual(['contador.json'])
    await reabrir()
    expect(await guardarAudio('ziva', 'quatro')).toBe(4)
  })

  test.each([
    ['perdido', (contador: string) => rmSync(contador)],
    ['estragado', (contador: string) => writeFileSync(contador, 'lixo{')],
  ])('com o contador %s, continuam do maior que há no disco', async (_caso, perder) => {
    await Promise.all([guardarDocumento('ziva', 'a.pdf'), guardarAudio('tevo', 'dois')])
    perder(noArmazem('contador.json'))
    await reabrir()
    expect(await guardarAudio('ziva', 'três')).toBe(3)
  })

  test.each(['contador.json', 'contador.json.tmp', 'ziva/transcricoes.jsonl'])(
    'com %s fora do alcance, nada é guardado e nenhum se perde',
    async (arquivo) => {
      await guardarAudio('ziva', 'um')
      await reabrir()
      const desfazer = estragar(noArmazem(arquivo))
      expect(await guardarAudio('ziva', 'segredo')).toBeNull()
      expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('segredo')
      desfazer()
      expect(await guardarAudio('ziva', 'dois')).toBe(2)
      expect(await numeros('ziva')).toEqual([1, 2])
    },
  )

  test('são de cada conta', async () => {
    await guardarAudio('ziva', 'da loja')
    entrar('OUTRA')
    expect(await numeros('ziva')).toEqual([])
    expect(await guardarAudio('ziva', 'da outra')).toBe(1)
    entrar('LOJA')
    expect(await oQueOGestorMandou('ziva', 7)).toMatchObject([{ texto: 'da loja' }])
  })
})

test('a meia linha de uma gravação interrompida não leva a seguinte', async () => {
  await guardarAudio('ziva', 'um')
  appendFileSync(noArmazem('ziva', 'transcricoes.jsonl'), '{"n":2,"em":"20')
  await guardarAudio('ziva', ' em\nduas  linhas')
  await reabrir()
  expect(await oQueOGestorMandou('ziva', 7)).toMatchObject([{ texto: 'um' }, { texto: 'em duas linhas' }])
})

test('nem o id de uma Obrela nem um caminho saem da pasta', async () => {
  for (const id of ['../fora', 'arquivos']) await guardarAudio(id, 'oi')
  expect(readdirSync(pastaDoGestor()).filter((nome) => /^o-[0-9a-f]{16}$/.test(nome))).toHaveLength(2)

  const fora = arquivoDoCliente('estado.json')
  writeFileSync(fora, '{}')
  const documento = { nome: 'x', chegouEm: new Date().toISOString(), slot: 0 }
  for (const caminho of [fora, noArmazem('arquivos'), `${noArmazem('arquivos')}/../../estado.json`])
    expect(await indexarDocumento({ ...documento, antId: 'ziva', caminho })).toBeNull()

  writeFileSync(
    noArmazem('arquivos.jsonl'),
    JSON.stringify({ ...documento, n: 9, caminho: fora, donas: ['ziva'] }),
  )
  await reabrir()
  await apagarTudoDaObrela('ziva')
  expect(existsSync(fora)).toBe(true)
})

test('cada uma alcança o que é dela e cabe nos seus dias, e sabe por que não alcança o resto', async () => {
  await guardarAudio('ziva', 'velho', { haDias: 10 })
  await guardarDocumento('ziva', 'meu.pdf', { haDias: 2 })
  await guardarAudio('ziva', 'novo')
  await guardarAudio('tevo', 'dele')
  await guardarDocumento('tevo', 'dele.pdf')
  baixarDocumento('solto.pdf')
  expect([await numeros('ziva', 1), await numeros('ziva'), await numeros('ziva', 30)]).toEqual([
    [3],
    [2, 3],
    [1, 2, 3],
  ])

  const doNumero = (n: number) => situacaoDoNumeroDoGestor(n, 'ziva', 7, ['ziva', 'sula', 'tevo'])
  expect(await Promise.all([1, 2, 4, 5, 6].map(doNumero))).toEqual([
    { situacao: 'venceu', donas: ['ziva'] },
    { situacao: 'meu', donas: ['ziva'] },
    { situacao: 'de-outra', donas: ['tevo'] },
    { situacao: 'de-outra', donas: ['tevo'] },
    { situacao: 'nao-existe', donas: [] },
  ])
  const doArquivo = async (nome: string) =>
    (await situacaoDoArquivoDoGestor(chaveTexto(noArmazem('arquivos', nome)), 'ziva', 1)).situacao
  expect(await Promise.all(['meu.pdf', 'dele.pdf', 'solto.pdf'].map(doArquivo))).toEqual([
    'venceu',
    'de-outra',
    'orfao',
  ])
})

test('um índice que não se lê não é um índice vazio', async () => {
  await guardarDocumento('ziva', 'a.pdf')
  const arquivo = noArmazem('arquivos', 'a.pdf')
  utimesSync(arquivo, 0, 0)
  await reabrir()
  const desfazer = estragar(noArmazem('arquivos.jsonl'))
  expect(await situacaoDoArquivoDoGestor(chaveTexto(arquivo), 'tevo', 7)).toMatchObject({
    situacao: 'nao-sei',
  })
  expect(await tudoOQueOGestorMandou('ziva', 7)).toBeNull()
  expect(await guardarDocumento('ziva', 'b.pdf')).toBeNull()
  expect(await apagarTudoDaObrela('ziva')).toMatchObject({ sobrou: true })
  await podar({ ziva: 7 })
  desfazer()
  expect([existsSync(arquivo), await numeros('ziva')]).toEqual([true, [1]])
})

test('o documento de duas só sai do disco com a segunda', async () => {
  await Promise.all([guardarDocumento('ziva', 'a.pdf'), guardarDocumento('tevo', 'a.pdf')])
  expect(await apagarDoGestor({ antId: 'sula', n: 1 })).toMatchObject({ mudou: false, sobrou: false })
  expect(await apagarDoGestor({ antId: 'ziva', n: 1 })).toMatchObject({ mudou: true })
  expect([await numeros('ziva'), await numeros('tevo')]).toEqual([[], [1]])
  expect(ondeAindaEsta(pastaDoGestor(), 'conteúdo de a.pdf')).toHaveLength(1)
  await apagarDoGestor({ antId: 'tevo', n: 1 })
  expect(ondeAindaEsta(pastaDoGestor(), 'a.pdf')).toEqual([])
})

test('num arquivo de mais de 4 MiB, apagar e podar alcançam o começo e não perdem o resto', async () => {
  const agora = new Date().toISOString()
  const linha = (n: number) =>
    JSON.stringify({ n, em: n === 2 ? 'vencido' : agora, texto: `áudio ${n} `.padEnd(40_000, 'a') })
  mkdirSync(noArmazem('ziva'), { recursive: true })
  writeFileSync(
    noArmazem('ziva', 'transcricoes.jsonl'),
    Array.from({ length: 120 }, (_, i) => linha(i + 1)).join('\n'),
  )
  expect(await apagarDoGestor({ antId: 'ziva', n: 1 })).toMatchObject({ mudou: true })
  expect(await podar({ ziva: 7 })).toMatchObject({ transcricoes: 1 })
  await reabrir()
  expect(await numeros('ziva')).toEqual(Array.from({ length: 118 }, (_, i) => i + 3))
})

test('a poda segue os dias de cada uma, tira as sobras e não muda nada na segunda volta', async () => {
  await guardarAudio('tevo', 'vencido', { haDias: 3 })
  await guardarAudio('ziva', 'fica', { haDias: 3 })
  await guardarAudio('sula', 'de quem saiu')
  for (const id of ['tevo', 'ziva']) await guardarDocumento(id, 'das-duas.pdf', { haDias: 3 })
  await guardarDocumento('tevo', 'vencido.pdf', { haDias: 3 })
  await guardarDocumento('sula', 'de-quem-saiu.pdf')
  await guardarDocumento('ziva', 'sumido.pdf')
  await guardarDocumento('ziva', 'dele.tmp')
  rmSync(noArmazem('arquivos', 'sumido.pdf'))
  utimesSync(baixarDocumento('solto.pdf'), 0, 0)
  baixarDocumento('chegando.pdf')
  for (const sobra of ['arquivos.jsonl', 'ziva/transcricoes.jsonl', 'arquivos/x'])
    writeFileSync(noArmazem(`${sobra}.tmp`), 'sobra')

  expect(await podar({ ziva: 7, tevo: 2 })).toEqual({ transcricoes: 2, documentos: 2, orfaos: 1 })
  expect([await numeros('ziva'), await numeros('tevo', 30), await numeros('sula')]).toEqual([
    [2, 4, 8],
    [],
    [],
  ])
  expect(readdirSync(noArmazem('arquivos')).sort()).toEqual(['chegando.pdf', 'das-duas.pdf', 'dele.tmp'])
  expect(ondeAindaEsta(pastaDoGestor(), 'sobra')).toEqual([])
  expect(await podar({ ziva: 7, tevo: 2 })).toEqual({ transcricoes: 0, documentos: 0, orfaos: 0 })
})

test.each([
  ['sumidos', (arquivo: string) => rmSync(arquivo, { force: true })],
  ['estragados', (arquivo: string) => writeFileSync(arquivo, '{ cortado')],
])('com o estado e a cópia %s, a poda espera 30 dias ou a escolha dele', async (_caso, perder) => {
  const itens = async () => [await numeros('ziva', 30), await numeros('rosa', 30)]
  const podarNaLoja = (agora = Date.now()) =>
    podarDoGestor({ ...store.diasDoQueEleMandou(agora), retencaoOrfaoMs: 30 * 60_000, agora })
  await guardarAudio('ziva', 'um', { haDias: 20 })
  await guardarAudio('rosa', 'dois', { haDias: 20 })
  await guardarDocumento('rosa', 'a.pdf')
  for (const arquivo of [store.file, `${store.file}.bak`]) perder(arquivo)

  expect(abrirStore().recuperacao()).toMatchObject({ daCopia: false })
  await podarNaLoja()
  // O processo acaba sem outra gravação, e o seguinte ainda sabe.
  abrirStore()
  await podarNaLoja()
  expect(await itens()).toEqual([[1], [2, 3]])

  store.setMemoriaDias('ziva', 7)
  await podarNaLoja()
  expect(await itens()).toEqual([[], [2, 3]])
  await podarNaLoja(Date.now() + 31 * 24 * 60 * 60_000)
  expect(await itens()).toEqual([[], []])
})

test('a troca de id que o disco interrompeu é terminada pela poda, e não desfeita por ela', async () => {
  await Promise.all([
    guardarAudio('ziva', 'um'),
    guardarDocumento('ziva', 'a.pdf'),
    guardarAudio('nova', 'três'),
  ])
  const desfazer = estragar(noArmazem('nova', 'transcricoes.jsonl.tmp'))
  levarItensParaOutroId([{ de: 'ziva', para: 'nova' }])
  await podar({ nova: 7 })
  desfazer()
  const soltarAnotacao = estragar(noArmazem('mudancas-de-id.json'))
  await podar({ nova: 7 })
  soltarAnotacao()
  await reabrir()
  await podar({ nova: 7 })
  await podar({ nova: 7 })
  expect([await numeros('nova'), await numeros('ziva')]).toEqual([[1, 2, 3], []])
})

test('depois da trava da troca de conta, o disco fica como estava', async () => {
  await Promise.all([guardarAudio('ziva', 'um', { haDias: 9 }), guardarDocumento('ziva', 'a.pdf')])
  const retrato = () =>
    ondeAindaEsta(pastaDoGestor(), '').map((arquivo) => [arquivo, readFileSync(arquivo, 'utf8')])
  const antes = retrato()
  vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)
  await Promise.all([
    guardarAudio('ziva', 'dois'),
    guardarDocumento('tevo', 'a.pdf'),
    apagarDoGestor({ antId: 'ziva', n: 1 }),
    apagarTudoDaObrela('ziva'),
    apagarDoGestor({ slot: 0 }),
    apagarTudoDoGestor(),
    podar({}),
  ])
  expect(retrato()).toEqual(antes)
})
