import { mkdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { guardarAudio, guardarDocumento } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import { lembrarAudioNaTabela } from '#main/agents/memoria/audios-do-gestor'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { limparFeedLocalDoWhatsApp, limparNumeroExtra } from '#main/aplicativo/whatsapp/limpeza'
import * as trava from '#main/base/trava'
import { chaveTexto } from '#main/caminhos/caminhos'
import { pastaDoCliente, pastaDoGestor } from '#main/conta/conta'
import { situacaoDoArquivoDoGestor } from '#main/gestor/mandou/consultar'
import * as disco from '#main/gestor/mandou/disco'
import { oQueFicouPorApagar } from '#main/gestor/mandou/por-apagar'
import { store } from '#main/store/store'
import { canalDoNumero } from '#shared/numeros'
import {
  apagarOQueEleMandouAEla,
  apagarOQueVeioPeloNumero,
  apagarTudoQueOGestorMandou,
  apagarUmItemQueEleMandou,
  terminarDeApagar,
} from './apagar-do-gestor'
import { demitir } from './demissao'
import { canaisDoQueEleMandou as canais } from './do-gestor'
import { getRuntime, runtimes } from './runtimes'

const conta = contaComWhatsApp()

const AUDIOS = [
  { n: 1, antId: 'ziva', slot: 0, texto: 'senha do cofre' },
  { n: 2, antId: 'ziva', slot: 1, texto: 'preço da farinha' },
  { n: 3, antId: 'tevo', slot: 0, texto: 'folga da Rita' },
]
const DOCUMENTO = 'conteúdo de contrato.pdf'

/** Cada áudio está no feed, no disco e na memória curta; o documento nº 4 é da Ziva e veio pelo segundo número. */
beforeEach(async () => {
  store.adicionarNumeroWhatsApp('Loja 2')
  for (const { n, antId, slot, texto } of AUDIOS) {
    const [id, em] = [`feed-${n}`, new Date().toISOString()]
    const from = { kind: 'sistema', id: '5541977770000@c.us', name: 'Ana' } as const
    store.setHired(antId, true)
    store.appendMessage({ id, channelId: canalDoNumero(slot), from, text: texto, createdAt: em })
    await guardarAudio(antId, texto, { slot, idNoFeed: id })
    lembrarAudioNaTabela(getRuntime(antId), { n, em, slot, texto })
    store.gravarAgora()
  }
  await guardarDocumento('ziva', 'contrato.pdf', { slot: 1 })
  conta.pergunta.mockResolvedValue(1)
})

/** O que ainda está em algum arquivo da conta, cópias do estado inclusive, ou na memória de alguém. */
async function oQueFicou(): Promise<string[]> {
  await canais['ants:doGestor']('tevo')
  const lembrados = JSON.stringify([...runtimes.values()].map(({ tabelaDoGestor }) => tabelaDoGestor))
  return [...AUDIOS.map(({ texto }) => texto), DOCUMENTO].filter(
    (trecho) => lembrados.includes(trecho) || ondeAindaEsta(pastaDoCliente(), trecho).length > 0,
  )
}

function demitirDeVez(): Promise<unknown> {
  conta.pergunta.mockResolvedValueOnce(0)
  return demitir('ziva')
}

/** Como o Windows trata um documento aberto: nem ele nem a pasta dele saem, até ser fechado. */
function abrirODocumento() {
  const caminho = join(pastaDoGestor(), 'arquivos', 'contrato.pdf')
  const { remover } = disco
  const preso = vi
    .spyOn(disco, 'remover')
    .mockImplementation(async (alvo) => ![caminho, dirname(caminho)].includes(alvo) && remover(alvo))
  return { caminho, fechar: () => preso.mockRestore() }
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
  expect(await oQueFicou()).toEqual(fica)
})

test('sem o sim dele nada sai; com ele, a linha do feed muda na tela', async () => {
  conta.pergunta.mockResolvedValueOnce(0)
  expect(await canais['ants:doGestorApagar']('ziva', null)).toEqual({ ok: false, apagou: 0 })
  expect(await oQueFicou()).toHaveLength(4)
  expect(await canais['ants:doGestorApagar']('ziva', 1)).toEqual({ ok: true, apagou: 1 })
  expect(conta.naTela('talvim:message')).toMatchObject([{ id: 'feed-1', text: '🎤 áudio (texto apagado)' }])
})

test('o que o disco não soltou não é dado por apagado, e sai quando ele solta', async () => {
  const noCaminho = join(pastaDoGestor(), 'arquivos.jsonl.tmp')
  mkdirSync(noCaminho)
  expect(await canais['ants:doGestorApagar']('ziva', null)).toEqual({ ok: false, apagou: 3 })
  expect(JSON.stringify(conta.naTela('talvim:notification'))).toContain('Não consegui apagar tudo')
  await terminarDeApagar()
  expect(oQueFicouPorApagar()).toHaveLength(1)

  rmSync(noCaminho, { recursive: true })
  await terminarDeApagar()
  expect([await oQueFicou(), oQueFicouPorApagar()]).toEqual([['folga da Rita'], []])
})

test.each<[string, () => Promise<unknown>, object]>([
  ['só ele', async () => canais['ants:doGestorApagar']('ziva', 4), { ok: false }],
  ['o que é dela', async () => canais['ants:doGestorApagar']('ziva', null), { ok: false }],
  ['tudo', apagarTudoQueOGestorMandou, { sobrou: true }],
])(
  'ao apagar %s, o documento aberto não fica sem dona, e sai quando é fechado',
  async (_caso, apagar, resposta) => {
    const { caminho, fechar } = abrirODocumento()
    expect(await apagar()).toMatchObject(resposta)
    await terminarDeApagar()
    expect(await situacaoDoArquivoDoGestor(chaveTexto(caminho), 'tevo', 7)).toMatchObject({
      situacao: 'de-outra',
    })

    fechar()
    await terminarDeApagar()
    expect([ondeAindaEsta(pastaDoGestor(), 'contrato.pdf'), oQueFicouPorApagar()]).toEqual([[], []])
  },
)

test('o que ficou por apagar a acompanha na troca de id', async () => {
  const { fechar } = abrirODocumento()
  await apagarUmItemQueEleMandou('ziva', 4)
  fechar()
  trocarOIdDaZiva()
  // A primeira volta encontra a troca ainda pela metade.
  await Promise.all([terminarDeApagar(), canais['ants:doGestor']('ziva-2')])
  await terminarDeApagar()
  expect(await oQueFicou()).toEqual(AUDIOS.map(({ texto }) => texto))
})

test.each<[string, () => Promise<unknown>, string[]]>([
  ['um áudio', () => apagarUmItemQueEleMandou('ziva', 1), ['preço da farinha', 'folga da Rita', DOCUMENTO]],
  ['o que é de uma', () => apagarOQueEleMandouAEla('ziva'), ['folga da Rita']],
  ['o que veio por um número', () => apagarOQueVeioPeloNumero(1), ['senha do cofre', 'folga da Rita']],
  ['tudo', apagarTudoQueOGestorMandou, []],
])(
  'interrompido ao apagar %s, termina depois sem levar o que chegou desde então',
  async (_caso, apagar, fica) => {
    // Ocupado o armazém, a trava cai entre o pedido e a vez dele: nada sai do disco.
    void canais['ants:doGestor']('tevo')
    const apagando = apagar()
    const travada = vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)
    await apagando
    travada.mockRestore()
    expect(await oQueFicou()).toHaveLength(4)

    await guardarAudio('ziva', 'veio depois', { slot: 1, haDias: -0.001 })
    await terminarDeApagar()
    expect(await oQueFicou()).toEqual(fica)
    expect(await canais['ants:doGestorTexto']('ziva', 5)).toBe('veio depois')
  },
)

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
