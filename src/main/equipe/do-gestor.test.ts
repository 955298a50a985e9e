import { mkdirSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { guardarAudio, guardarDocumento } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import { lembrarAudioNaTabela } from '#main/agents/memoria/audios-do-gestor'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { limparFeedLocalDoWhatsApp, limparNumeroExtra } from '#main/aplicativo/whatsapp/limpeza'
import * as apagar from '#main/base/apagar'
import { chaveTexto } from '#main/caminhos/caminhos'
import { pastaDoCliente, pastaDoGestor } from '#main/conta/conta'
import { podarDoGestor } from '#main/gestor/mandou/apagar'
import { situacaoDoArquivoDoGestor } from '#main/gestor/mandou/consultar'
import { abrirStore, store } from '#main/store/store'
import { canalDoNumero } from '#shared/numeros'
import { demitir } from './demissao'
import { apagarOQueEleMandou, canaisDoQueEleMandou as canais } from './do-gestor'
import { getRuntime, runtimes } from './runtimes'

const conta = contaComWhatsApp()

const AUDIOS = [
  { n: 1, antId: 'ziva', slot: 0, texto: 'senha do cofre' },
  { n: 2, antId: 'ziva', slot: 1, texto: 'preço da farinha' },
  { n: 3, antId: 'tevo', slot: 0, texto: 'folga da Rita' },
]
const DOCUMENTO = 'conteúdo de contrato.pdf'

/** Cada áudio está no feed, no disco e na memória curta; o documento nº 4 é da Ziva e veio pelo segundo número. */
beforeEach(() => {
  store.adicionarNumeroWhatsApp('Loja 2')
  for (const { n, antId, slot, texto } of AUDIOS) {
    const [id, em] = [`feed-${n}`, new Date().toISOString()]
    const from = { kind: 'sistema', id: '5541977770000@c.us', name: 'Ana' } as const
    store.setHired(antId, true)
    store.appendMessage({ id, channelId: canalDoNumero(slot), from, text: texto, createdAt: em })
    guardarAudio(antId, texto, { slot, idNoFeed: id })
    lembrarAudioNaTabela(getRuntime(antId), { n, em, slot, texto })
    store.gravarAgora()
  }
  guardarDocumento('ziva', 'contrato.pdf', { slot: 1 })
  conta.pergunta.mockResolvedValue(1)
})

/** O que ainda está em algum arquivo da conta, cópias do estado inclusive, ou na memória de alguém. */
function oQueFicou(): string[] {
  const lembrados = JSON.stringify([...runtimes.values()].map(({ tabelaDoGestor }) => tabelaDoGestor))
  return [...AUDIOS.map(({ texto }) => texto), DOCUMENTO].filter(
    (trecho) => lembrados.includes(trecho) || ondeAindaEsta(pastaDoCliente(), trecho).length > 0,
  )
}

function demitirDeVez(): Promise<unknown> {
  conta.pergunta.mockResolvedValueOnce(0)
  return demitir('ziva')
}

/** Como o Windows trata um arquivo aberto em outro programa. Responde como fechá-lo. */
function abrirEmOutroPrograma(arquivo: string): () => void {
  const { apagarArquivo } = apagar
  const preso = vi.spyOn(apagar, 'apagarArquivo').mockImplementation((alvo) => {
    if (alvo === arquivo) throw Object.assign(new Error('preso'), { code: 'EBUSY' })
    apagarArquivo(alvo)
  })
  return () => preso.mockRestore()
}

function trocarOIdDaZiva(): void {
  store.aoTrocarId(levarTudoParaOutroId)
  store.sincronizarCatalogo(
    store.listAnts().map((ant) => (ant.id === 'ziva' ? { ...ant, id: 'ziva-2' } : ant)),
  )
}

test.each<[string, () => unknown, string[]]>([
  [
    'apagar um áudio',
    () => canais['ants:doGestorApagar']('ziva', 1),
    ['preço da farinha', 'folga da Rita', DOCUMENTO],
  ],
  ['apagar tudo de uma', () => canais['ants:doGestorApagar']('ziva', null), ['folga da Rita']],
  ['a demissão', demitirDeVez, ['folga da Rita']],
  ['desconectar o segundo número', () => limparNumeroExtra(1), ['senha do cofre', 'folga da Rita']],
  ['desconectar o principal', () => limparFeedLocalDoWhatsApp('desconexao', 'feed-e-copias'), []],
  [
    'só limpar o feed',
    () => limparFeedLocalDoWhatsApp('pedido-do-gestor', 'so-o-feed'),
    ['senha do cofre', 'preço da farinha', 'folga da Rita', DOCUMENTO],
  ],
])('%s leva o que promete, de toda parte, e nada mais', async (_caso, fazer, fica) => {
  await fazer()
  expect(oQueFicou()).toEqual(fica)
})

test('sem o sim dele nada sai; com ele, a linha do feed muda na tela', async () => {
  conta.pergunta.mockResolvedValueOnce(0)
  expect(await canais['ants:doGestorApagar']('ziva', null)).toEqual({ ok: false, apagou: 0 })
  expect(oQueFicou()).toHaveLength(4)
  expect(await canais['ants:doGestorApagar']('ziva', 1)).toEqual({ ok: true, apagou: 1 })
  expect(conta.naTela('talvim:message')).toMatchObject([{ id: 'feed-1', text: '🎤 áudio (texto apagado)' }])
})

test.each<[string, () => string]>([
  ['a lista', () => join(pastaDoGestor(), 'lista.json.tmp')],
  ['o estado, que ainda tem o texto no feed,', () => `${store.file}.tmp`],
])('com %s fora do alcance nada é dado por apagado, e sai depois', async (_caso, noCaminho) => {
  mkdirSync(noCaminho())
  expect(await canais['ants:doGestorApagar']('ziva', null)).toEqual({ ok: false, apagou: 0 })
  expect(JSON.stringify(conta.naTela('talvim:notification'))).toContain('Não consegui apagar tudo')
  podarDoGestor()
  expect(canais['ants:doGestor']('ziva').itens).toHaveLength(3)

  rmdirSync(noCaminho())
  podarDoGestor()
  expect([oQueFicou(), store.porApagar()]).toEqual([['folga da Rita'], []])
})

test('o que ele apagou sai mesmo que o aplicativo feche antes de o disco deixar, e o que chegou depois fica', () => {
  const noCaminho = join(pastaDoGestor(), 'lista.json.tmp')
  mkdirSync(noCaminho)
  apagarOQueEleMandou({ antId: 'ziva' })
  rmdirSync(noCaminho)
  abrirStore()
  guardarAudio('ziva', 'veio depois', { haDias: -0.001 })
  podarDoGestor()
  expect(oQueFicou()).toEqual(['folga da Rita'])
  expect(canais['ants:doGestorTexto']('ziva', 5)).toBe('veio depois')
})

test('o documento aberto em outro programa não passa a ser de qualquer uma, e sai quando é fechado', () => {
  const documento = join(pastaDoGestor(), 'arquivos', 'contrato.pdf')
  const fechar = abrirEmOutroPrograma(documento)
  expect(apagarOQueEleMandou({ antId: 'ziva', n: 4 })).toMatchObject({ ok: false })
  podarDoGestor()
  expect(situacaoDoArquivoDoGestor(chaveTexto(documento), 'tevo', 7).situacao).toBe('nao-existe')
  fechar()
  podarDoGestor()
  expect(ondeAindaEsta(pastaDoGestor(), 'contrato.pdf')).toEqual([])
})

test('se o aplicativo cai logo depois de o celular do gestor mudar, quem entra não herda nada', () => {
  store.setContatoDoGestor({ ativo: true, numero: '41999990000' })
  store.setContatoDoGestor({ ativo: true, numero: '41988880000' })
  runtimes.clear()
  abrirStore()
  podarDoGestor()
  expect(oQueFicou()).toEqual([])
})

test('a lista vai à tela sem texto nem caminho, e o texto só o da própria Obrela', async () => {
  const lista = await canais['ants:doGestor']('ziva')
  expect(lista.itens).toMatchObject([{ n: 1, tempo: '0:41' }, { n: 2 }, { n: 4, nome: 'contrato.pdf' }])
  expect(JSON.stringify(lista)).not.toMatch(/cofre|do-gestor/)
  const textos = await Promise.all([1, 3, 4].map((n) => canais['ants:doGestorTexto']('ziva', n)))
  expect(textos).toEqual(['senha do cofre', null, null])
})

test('o que é dela a acompanha quando o catálogo lhe troca o id', async () => {
  trocarOIdDaZiva()
  expect((await canais['ants:doGestor']('ziva-2')).itens.map(({ n }) => n)).toEqual([1, 2, 4])
})
