import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { conversaCom } from '#apoio/conversa'
import { handleManagerMessage } from '#main/agents/entradas/gestor'
import { atenderChamadaNoGrupo } from '#main/agents/entradas/whatsapp/chamada-no-grupo'
import { atenderWhatsApp } from '#main/agents/entradas/whatsapp/contato'
import { nomeMcp } from '#main/agents/kit/kit'
import { conversaNaMarca, marcarOrigem, origemEfetiva } from '#main/agents/origens/registro-de-origens'
import { arquivoDoCliente, pastaDoCliente, pastaRecebidos } from '#main/conta/conta'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { quemEspera } from '#main/whatsapp/quem-espera'
import { lerVinculo } from '#main/whatsapp/vinculo'
import { canalDoNumero } from '#shared/numeros'
import { canaisDaConexao } from './conexao'
import { canaisDaLimpeza } from './limpeza'
import { conferirNumeroVinculado, esquecerNumeroVinculado } from './numero-vinculado'

const ANTIGO = '5511940001111'
const NOVO = '5511940002222'
const RITA = '5541999990000@c.us'
const CAIO = '5541988880000@c.us'
const LEDA = '5541977770000@c.us'
const DOS_CLIENTES = /Rita|Caio|9999-?0000|8888-?0000|fiado/
const ESPERA = 30_000

const conta = contaComWhatsApp()
const conectar = canaisDaConexao['whatsapp:connect']
const desconectar = canaisDaConexao['whatsapp:disconnect']
const arquivoDoVinculo = () => arquivoDoCliente('whatsapp-vinculo.json')
const titulos = () => conta.naTela('talvim:notification').map(({ title }) => title)

beforeEach(async () => {
  conta.servico.whatsapp.vincular(0, { numero: ANTIGO })
  store.setHired('ziva', true)
  store.setInstrucoes('ziva', 'Responda a todos os clientes.')
  store.setAcesso('ziva', { numeros: [{ slot: 0, ler: true, responder: true }] })
  getRuntime('ziva').start()
  expect(await conferirNumeroVinculado()).toBe('primeiro')
})
afterEach(esquecerNumeroVinculado)

function escreveu(id: string, name: string, slot = 0): void {
  const [from, createdAt] = [{ kind: 'sistema', id, name } as const, new Date().toISOString()]
  store.appendMessage({ id: id + slot, channelId: canalDoNumero(slot), from, text: 'Meu fiado', createdAt })
}

/** Um rastro de cliente em cada lugar em que a conta guarda algum, já no disco e nas cópias. */
function atenderClientes(): void {
  escreveu(RITA, 'Rita')
  mkdirSync(pastaRecebidos())
  writeFileSync(join(pastaRecebidos(), 'Rita.pdf'), 'fiado')
  colonia.avisarGestor('ziva', 'Retorno', 'Ligar para (41) 99999-0000.', {})
  getRuntime('ziva').log('whatsapp-recebido', 'contato', 'Chegou uma mensagem de "Rita": "Meu fiado"')
  getRuntime('ziva').log(
    'arquivo-lido',
    'contato',
    'Abriu 1 arquivo(s): Rita.pdf',
    join(pastaRecebidos(), 'Rita.pdf'),
  )
  getRuntime('ziva').log(
    'tarefa-concluida',
    'contato',
    'Acompanhou a mensagem de Rita, atendida por Tevo: ok',
  )
  store.setResumo('ziva', 'PESSOAS:\n- Rita: cliente que atrasa', new Date().toISOString())
  store.abrirOpcao(conversaCom(RITA), 'conta', { mensagens: 1, respostas: [['assunto', 'fiado']] })
  store.passarParaHumano(CAIO, { por: 'gestor', motivo: 'Caio reclamou' })
  store.gravarAgora()
  store.gravarAgora()
  for (const sobra of ['tmp', 'corrompido']) writeFileSync(`${store.file}.${sobra}`, readFileSync(store.file))
}

function arquivosComClientes(): string[] {
  return readdirSync(pastaDoCliente(), { recursive: true, withFileTypes: true })
    .filter((item) => item.isFile())
    .filter(({ name, parentPath }) => DOS_CLIENTES.test(name + readFileSync(join(parentPath, name), 'utf8')))
    .map(({ name }) => name)
}

test('o mesmo número não apaga nada; com outro, nenhum arquivo da conta guarda os clientes do anterior', async () => {
  atenderClientes()
  await marcarOrigem('/entregas/orcamento.pdf', { classe: 'externo', chat: RITA }, 'ziva')
  const marca = async () => (await origemEfetiva('/entregas/orcamento.pdf')).origem
  expect(await conferirNumeroVinculado()).toBe('mesmo')
  expect([arquivosComClientes().length, (await marca()).chat]).toEqual([5, conversaNaMarca(RITA)])

  conta.servico.whatsapp.vincular(0, { numero: NOVO })
  expect(await conferirNumeroVinculado()).toBe('trocou')
  expect(arquivosComClientes()).toEqual([])
  expect(await marca()).toEqual({ classe: 'externo', chat: '' })
  expect([lerVinculo(), getRuntime('ziva').isRunning()]).toEqual([NOVO, true])
  expect(store.listMessages('ziva')[0]?.text).toContain('Ligar para [contato removido')
  expect(conta.naTela('talvim:passes').at(-1)).toEqual({ sabemos: true, passes: [] })
  const { title, body } = conta.naTela('talvim:notification').at(-1) ?? {}
  expect(title).toBe('Número novo no WhatsApp')
  expect(body).toContain(
    '1 mensagem(ns) do feed, contato de terceiro em 1 mensagem(ns) das Obrelas, 1 resumo(s)',
  )
  expect(body).not.toMatch(/\d{4}/)
})

test(
  'o que estava em andamento na troca não escreve os clientes de volta, e quem esperava não é chamado',
  async () => {
    const { whatsapp, roteirizar } = conta.servico
    const antigo = getRuntime('ziva')
    store.setConfigAtendimento({ ...store.getConfigAtendimento(), atendimentosSimultaneos: 1 })
    roteirizar('quem fecha', [{ texto: 'Respondi.' }])
    const grupo = whatsapp.criarGrupo('Família da Rita')
    await atenderChamadaNoGrupo(antigo, {
      chatId: grupo,
      slot: 0,
      chamadas: [],
      de: 'Rita',
      texto: 'Ziva, quem fecha?',
    })

    // O envio fica preso no serviço, e o recado, pedido no mesmo turno, espera por ele.
    const envio = whatsapp.segurar('enviar', RITA)
    const ferramentas = [
      { nome: nomeMcp('whatsapp_enviar'), entrada: { para: RITA, texto: 'Já vejo.' } },
      { nome: nomeMcp('avisar_gestor'), entrada: { assunto: 'Rita', mensagem: `fiado de ${RITA}` } },
    ]
    roteirizar('Meu fiado', [{ ferramentas }, { texto: 'Falei com a Rita.' }])
    roteirizar('Some as vendas', [{ silencio: true }])
    const atender = (chatId: string, de: string, texto: string) =>
      atenderWhatsApp(antigo, { chatId, de, texto, slot: 0 })
    const trabalhos: Promise<unknown>[] = [atender(RITA, 'Rita', 'Meu fiado')]
    await envio.chegou
    trabalhos.push(atender(CAIO, 'Caio', 'Oi'), handleManagerMessage(antigo, 'Some as vendas'))
    trabalhos.push(handleManagerMessage(antigo, 'E as compras'))
    await vi.waitFor(() => expect(whatsapp.enviadas(CAIO)).toHaveLength(1), ESPERA)

    whatsapp.vincular(0, { numero: NOVO })
    expect(await conferirNumeroVinculado()).toBe('trocou')
    envio.soltar()
    await Promise.all(trabalhos)
    store.gravarAgora()
    expect(arquivosComClientes()).toEqual([])
    expect(whatsapp.enviadas(CAIO)).toHaveLength(1)
    expect(store.listMessages('ziva').map(({ text }) => text)).toEqual([
      expect.stringMatching(/^Parei no meio/),
    ])
    expect([getRuntime('ziva').isRunning(), getRuntime('ziva').conversas.size]).toEqual([true, 0])
  },
  2 * ESPERA,
)

test('conectar sobre um número vinculado pergunta antes, e o novo é notado logo depois do QR', async () => {
  const { whatsapp } = conta.servico
  whatsapp.numeros.desvincular(0)
  conta.pergunta.mockResolvedValueOnce(1)
  await conectar(0)
  expect(conta.pergunta.mock.lastCall?.[0].mensagem).toBe(
    'Você já tem um WhatsApp vinculado (+55 11 94000-1111).',
  )
  await conectar(1)
  expect([whatsapp.chamadas('connect').map(({ slot }) => slot), conta.pergunta.mock.calls.length]).toEqual([
    [1],
    1,
  ])

  await conectar(0)
  whatsapp.vincular(0, { numero: NOVO })
  await vi.waitFor(() => expect(titulos()).toEqual(['Número novo no WhatsApp']), ESPERA)
})

test('o pareamento que o serviço fez e não confirmou também é notado logo', async () => {
  const { whatsapp } = conta.servico
  whatsapp.numeros.desvincular(0)
  whatsapp.falhar('connect')
  await expect(conectar(0)).rejects.toThrow('Falha ao conectar')
  whatsapp.vincular(0, { numero: NOVO })
  await vi.waitFor(() => expect(titulos()).toEqual(['Número novo no WhatsApp']), ESPERA)
})

test('desconectar o principal apaga tudo, e o próximo número entra como o primeiro', async () => {
  atenderClientes()
  expect(await desconectar(0)).not.toBe('WORKING')
  expect([arquivosComClientes(), lerVinculo()]).toEqual([[], null])
  conta.servico.whatsapp.vincular(0, { numero: NOVO })
  expect(await conferirNumeroVinculado()).toBe('primeiro')
})

test.each<[caso: string, fazer: () => unknown, ficam: string[]]>([
  [
    'com outro celular no número principal',
    () => {
      conta.servico.whatsapp.vincular(0, { numero: NOVO })
      return conferirNumeroVinculado()
    },
    [RITA, CAIO],
  ],
  ['desconectado o principal', () => desconectar(0), [RITA, CAIO]],
  ['quando ele manda esquecer', canaisDaLimpeza['whatsapp:esquecerTerceiros'], []],
])('%s: quem espera nos outros números, e quem ele assumiu lá', async (_caso, fazer, ficam) => {
  for (const slot of [0, 1]) {
    const porque = 'Ziva deixou uma pergunta deste cliente com você.'
    store.deixarPrometido({ chatId: RITA, slot }, { promessa: 'gestor', porque, assunto: 'Fiado' })
    store.passarParaHumano([LEDA, CAIO][slot] ?? '', { por: 'gestor', slot })
  }
  await fazer()
  expect(quemEspera().map(({ chatId, slot }) => [chatId, slot])).toEqual(ficam.map((chatId) => [chatId, 1]))
  expect(store.conversasComHumano().map(({ chatId }) => chatId)).toEqual(ficam.slice(1))
})

test('o logout que falha limpa do mesmo jeito, e o gestor sabe que o número continua vinculado', async () => {
  atenderClientes()
  conta.servico.whatsapp.falhar('logout')
  await expect(desconectar(0)).rejects.toThrow('Falha ao desconectar')
  expect([arquivosComClientes(), lerVinculo(), titulos().at(-1)]).toEqual([
    [],
    ANTIGO,
    'O WhatsApp continua vinculado',
  ])
})

test('desconectar um número extra só leva o feed dele', async () => {
  const runtime = getRuntime('ziva')
  escreveu(RITA, 'Rita', 0)
  escreveu(CAIO, 'Caio', 3)
  await desconectar(3)
  expect(store.listMessages().map(({ from }) => from.id)).toEqual([RITA])
  expect([getRuntime('ziva') === runtime, lerVinculo()]).toEqual([true, ANTIGO])
})

test('limpar o feed a pedido leva os arquivos recebidos e deixa o que as Obrelas anotaram', () => {
  atenderClientes()
  expect(canaisDaLimpeza['whatsapp:limparFeed']()).toMatchObject({
    removidas: 1,
    terceiros: null,
    gravouNoDisco: true,
  })
  expect(existsSync(join(pastaRecebidos(), 'Rita.pdf'))).toBe(false)
  expect(store.listMessages('ziva')[0]?.text).toContain('99999-0000')
  expect(store.donoDaConversa(conversaCom(CAIO))).toBe('humano')
})

test('o que a limpeza não conseguiu é dito: as cópias que ficaram e o disco que recusou', async () => {
  escreveu(RITA, 'Rita')
  vi.spyOn(store, 'esquecerConteudoDeTerceiros').mockImplementation(() => {
    throw new Error('estado ilegível')
  })
  mkdirSync(`${store.file}.tmp`)
  const limpo = await canaisDaLimpeza['whatsapp:esquecerTerceiros']()
  expect(limpo).toMatchObject({ removidas: 1, terceiros: null, gravouNoDisco: false })
  expect(titulos()).toEqual(
    expect.arrayContaining(['Não consegui apagar tudo', 'Limpei na tela, mas não no disco']),
  )
})

test.each([
  ['a limpeza', () => store.file],
  ['o número novo', arquivoDoVinculo],
])(
  'se o disco recusa %s, o vínculo muda só depois: a próxima abertura limparia de novo',
  async (_, arquivo) => {
    atenderClientes()
    store.gravarAgora()
    const preso = `${arquivo()}.tmp`
    mkdirSync(preso)
    // De volta a ele, o antigo também não herda o que chegou pelo novo.
    for (const numero of [NOVO, ANTIGO, NOVO]) {
      conta.servico.whatsapp.vincular(0, { numero })
      expect([await conferirNumeroVinculado(), lerVinculo()]).toEqual(['trocou', ANTIGO])
    }

    rmdirSync(preso)
    store.gravarAgora()
    expect([await conferirNumeroVinculado(), lerVinculo(), arquivosComClientes()]).toEqual([
      'mesmo',
      NOVO,
      [],
    ])
  },
)

test.each([
  ['o arquivo estragado dá lugar à cópia, que nunca é a do número anterior', '{"numero": "55', NOVO],
  ['um número curto demais também', '{"numero": "1234567"}', NOVO],
  ['desconectado não olha a cópia', '{"numero": null}', null],
])('%s', async (_caso, conteudo, esperado) => {
  conta.servico.whatsapp.vincular(0, { numero: NOVO })
  expect(await conferirNumeroVinculado()).toBe('trocou')
  writeFileSync(arquivoDoVinculo(), conteudo)
  expect(lerVinculo()).toBe(esperado)
})

test('a cópia que ficou com o número de antes é refeita, e não faz do mesmo número um novo', async () => {
  esquecerNumeroVinculado()
  writeFileSync(arquivoDoVinculo(), JSON.stringify({ numero: ANTIGO }))
  writeFileSync(`${arquivoDoVinculo()}.bak`, JSON.stringify({ numero: NOVO }))
  expect(await conferirNumeroVinculado()).toBe('mesmo')
  writeFileSync(arquivoDoVinculo(), '{"numero": "55')
  expect(lerVinculo()).toBe(ANTIGO)
})
