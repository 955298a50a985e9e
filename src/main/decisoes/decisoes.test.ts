import { createHash } from 'node:crypto'
import { mkdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { ondeAindaEsta } from '#apoio/rastros'
import { quemLeu } from '#apoio/servidos'
import { oQueEsperaParaAPessoa } from '#main/agents/memoria/o-que-espera'
import type { Ferrolho } from '#main/agents/origens/ferrolho'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import { limparFeedLocalDoWhatsApp } from '#main/aplicativo/whatsapp/limpeza'
import { canaisDosNumeros } from '#main/aplicativo/whatsapp/numeros'
import { canaisDoEmAberto } from '#main/chegada/em-aberto'
import { pastaDoCliente } from '#main/conta/conta'
import { canaisDaConversa } from '#main/conversa/conversa'
import { demitir } from '#main/equipe/demissao'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { vigiarGrupo } from '#main/whatsapp/historico-grupo/indice'
import { lerHistorico } from '#main/whatsapp/historico-grupo/linhas'
import { canaisDosPasses } from '#main/whatsapp/passes'
import { type Decisao, type OQueEspera, quemEspera } from '#shared/decisoes'
import { contarOQueFicouSaindo } from './decidir'
import { conferirDecisoes } from './validade'

const conta = contaComWhatsApp()
const [ANA, BETO, CIDA] = ['5541988880001@c.us', '5541988880002@c.us', '5541988880003@c.us']
const TEXTO = 'O conserto fica R$ 150'
const responder = canaisDaConversa['decisoes:responder']
const deixarDeFora = canaisDaConversa['decisoes:deixarDeFora']

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const slot of [0, 1]) conta.servico.whatsapp.vincular(slot)
  store.adicionarNumeroWhatsApp('Filial')
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, true)
    store.setAcesso(id, { numeros: [0, 1].map((slot) => ({ slot, ler: true, responder: true })) })
  }
})

const paraMandar = (texto: string, ...chats: string[]): PedidoDeDecisao[] =>
  chats.map((chatId) => ({ oQue: { tipo: 'texto', texto }, para: { chatId, slot: 0 } }))
function pedir(pedidos: PedidoDeDecisao[], quem = 'ziva'): string {
  colonia.pedirDecisoes(quem, pedidos, { trava: undefined, longe: false })
  return store.listMessages(quem).at(-1)?.id ?? ''
}
const cartao = (id: string) => store.listMessages().find((mensagem) => mensagem.id === id)
const enviadas = (para: string) => conta.servico.whatsapp.enviadas(para).map(({ texto }) => texto)
const passar = (ms: number) => vi.setSystemTime(Date.now() + ms)

test('sai o que ele leu, a quem ele deixou, uma vez só; e o cartão conta o que houve com cada um', async () => {
  const id = pedir([
    ...paraMandar(`**${TEXTO}**\n\n\n\n\u202Eà vista`, ANA, BETO, CIDA),
    ...paraMandar(`**${TEXTO}**\n\n\n\n\u202Eà vista`, ANA),
  ])
  const lido = `*${TEXTO}*\n\nà vista`
  expect(cartao(id)?.decisao).toMatchObject({
    oQue: { texto: lido },
    destinos: [ANA, BETO, CIDA].map((para) => ({ para })),
  })
  // Quem está com uma pessoa da empresa não a recebe nem com o sim dele, e a pergunta continua aberta.
  store.passarParaHumano(BETO)
  deixarDeFora(id, CIDA, 0, true)
  await Promise.all([responder(id, true), responder(id, true)])
  expect([ANA, BETO, CIDA].map(enviadas)).toEqual([[lido], [], []])
  const { destinos, desfecho } = cartao(id)?.decisao ?? {}
  expect([destinos?.map(({ estado }) => estado), desfecho]).toEqual([
    ['saiu', undefined, undefined],
    undefined,
  ])
  expect(destinos?.[1]?.falha).toContain('barrou')

  store.devolverParaObrela(BETO, 'ele')
  await responder(id, true)
  expect([ANA, BETO, CIDA].map(enviadas)).toEqual([[lido], [lido], []])
  expect(cartao(id)?.decisao?.desfecho).toMatch(
    /^Saiu para \+55 41 98888-0001 e .*0002\. Não foi para .*0003/,
  )
})

test('o aviso que um cliente causou sai pelo número do grupo, e o que ele marca a deixa avisar sozinha', async () => {
  const grupo = conta.servico.whatsapp.criarGrupo('Treinadores', 1)
  vigiarGrupo({ chatId: grupo, nome: 'Treinadores', obrelaId: 'ziva' })
  const avisar = (trava: Ferrolho) => {
    const oQue = { tipo: 'texto', texto: TEXTO } as const
    const pedidos = [...paraMandar(TEXTO, ANA), { oQue, para: { chatId: grupo, slot: 1 } }]
    colonia.pedirDecisoes('ziva', pedidos, { trava, longe: false, sobre: CIDA })
    return store.listMessages('ziva').at(-1)
  }
  const { id = '', text, decisao } = avisar(quemLeu()) ?? {}
  expect([text, decisao?.porCausaDe]).toEqual([
    expect.stringMatching(/^Ziva quer avisar outras pessoas\. Antes, veja quem está no grupo/),
    '+55 41 98888-0003',
  ])
  deixarDeFora(id, ANA, 0, true)
  canaisDaConversa['decisoes:naoPerguntarMais'](id, true)
  await responder(id, true)
  expect(conta.servico.whatsapp.enviadas(grupo)).toMatchObject([{ slot: 1, texto: TEXTO }])
  // No dia seguinte, é a palavra dele que vale para quem perguntar ali.
  expect(await lerHistorico(grupo)).toMatchObject([{ texto: TEXTO, doPatrao: true }])
  expect(store.getAnt('ziva')?.avisados).toEqual([{ chatId: grupo, slot: 1, nome: 'Treinadores' }])

  // O que um cliente contou em um áudio ele solta do celular; o que veio de um sistema, não.
  const doAudio = quemLeu({ especie: 'dito-nesta-conversa', nome: 'um áudio' })
  const deSistema = quemLeu({ especie: 'sistema', nome: 'a planilha' })
  const marcas = [doAudio, deSistema].map((trava) => avisar(trava)?.decisao)
  expect(marcas.map((decisao) => [decisao?.noCelular, decisao?.naoPerguntarMais])).toEqual([
    [true, undefined],
    [undefined, undefined],
  ])

  // O serviço aceitaria a mensagem para um grupo de que o número já saiu.
  conta.servico.whatsapp.vincular(1, { numero: '554133330000' })
  const ultima = store.listMessages('ziva').at(-1)?.id ?? ''
  await responder(ultima, true)
  expect(cartao(ultima)?.decisao?.destinos.map(({ falha }) => falha)).toEqual([
    undefined,
    expect.stringContaining('não está neste grupo'),
  ])
})

const ordem: PedidoDeDecisao = { oQue: { tipo: 'ordem', ordem: TEXTO } }
type DeQuem = 'dela' | 'dele' | 'de outro'
test.each<[caso: string, pedidos: PedidoDeDecisao[], sobre: string | undefined, deQuem: DeQuem]>([
  ['a resposta a ela', paraMandar(TEXTO, ANA), ANA, 'dela'],
  ['a resposta a outra pessoa', paraMandar(TEXTO, BETO), BETO, 'de outro'],
  ['o aviso a outro que ela causou', paraMandar(TEXTO, BETO), ANA, 'de outro'],
  ['a mesma mensagem a ela e a outro', paraMandar(TEXTO, ANA, BETO), ANA, 'de outro'],
  ['o aviso que outra pessoa causou', paraMandar(TEXTO, ANA), BETO, 'de outro'],
  ['o que o gestor mandou escrever a ela', paraMandar(TEXTO, ANA), undefined, 'dele'],
  ['uma ordem permanente', [ordem], ANA, 'de outro'],
])(
  'atendendo uma pessoa, ela só relê e retira a resposta que deu a ela, e sabe da que o gestor deu: %s',
  (_caso, pedidos, sobre, deQuem) => {
    const eDela = deQuem === 'dela'
    colonia.pedirDecisoes('ziva', pedidos, { trava: quemLeu(), longe: false, sobre })
    const { id = '' } = store.listMessages('ziva').at(-1) ?? {}
    // O WhatsApp também a escreve sem o nono dígito.
    const aqui = ANA.replace('41988', '4188')
    expect(oQueEsperaParaAPessoa(getRuntime('ziva').ant, aqui).includes(`«${TEXTO}»`)).toBe(eDela)
    const codigo = id.slice(0, 8)
    expect(colonia.retirarPedido('tevo', codigo, aqui)).toBeUndefined()
    expect(colonia.retirarPedido('ziva', codigo, aqui) !== undefined).toBe(eDela)
    expect(cartao(id)?.decisao?.desfecho).toBe(
      eDela ? 'Ziva retirou isto. Não foi para +55 41 98888-0001.' : undefined,
    )
    for (const quem of ['ziva', 'tevo'])
      expect(oQueEsperaParaAPessoa(getRuntime(quem).ant, aqui)).toMatch(
        deQuem === 'dele' ? /^Para esta pessoa já há uma resposta escrita/ : /^$/,
      )
  },
)

test('a resposta com dados da empresa avisa que o cliente escolheu a pergunta', () => {
  const titulos = (['sistema', 'dito-nesta-conversa'] as const).map((especie) => {
    colonia.pedirDecisoes('ziva', paraMandar(especie, ANA), {
      trava: quemLeu({ especie }),
      longe: false,
      sobre: ANA,
    })
    return store.listMessages('ziva').at(-1)?.text
  })
  expect(titulos).toEqual([
    expect.stringContaining('com dados da empresa: antes, veja se são dela.'),
    'Ziva escreveu uma mensagem, e só você a manda.',
  ])
})

test('pedida de novo só para um, a mensagem continua à espera para os outros', () => {
  const antes = pedir(paraMandar(TEXTO, ANA, BETO))
  const aosOutros = pedir(paraMandar(TEXTO, BETO, CIDA))
  expect(cartao(antes)?.decisao?.destinos.map(({ para }) => para)).toEqual([ANA])
  const aEla = pedir(paraMandar(TEXTO, ANA))
  expect(cartao(antes)?.decisao).toBeUndefined()
  expect(canaisDaConversa['decisoes:aEspera']()).toEqual({ ziva: [aosOutros, aEla] })
})

test('pedida de novo enquanto sai, ela não chega duas vezes; e quem ele desmarcou continua desmarcado', async () => {
  const id = pedir(paraMandar(TEXTO, ANA, BETO, CIDA))
  deixarDeFora(id, CIDA, 0, true)
  const denovo = pedir(paraMandar(TEXTO, ANA, BETO, CIDA))
  expect([cartao(id)?.decisao, quemEspera(cartao(denovo)?.decisao as Decisao).length]).toEqual([undefined, 2])
  const presa = conta.servico.whatsapp.segurar('enviar', ANA)
  const resposta = responder(denovo, true)
  await presa.chegou
  expect(pedir(paraMandar(TEXTO, ANA, BETO))).toBe(denovo)
  presa.soltar()
  await resposta
  expect([ANA, BETO, CIDA].map(enviadas)).toEqual([[TEXTO], [TEXTO], []])
})

test.each<[string, () => unknown]>([
  ['"Assumir"', () => canaisDosPasses['whatsapp:assumirConversa'](ANA, 0)],
  [
    '"Já respondi"',
    () => {
      store.deixarEmAberto({ id: 'm', slot: 0, chatId: ANA, nome: 'Ana', chegouEm: new Date().toISOString() })
      canaisDoEmAberto['whatsapp:jaRespondi'](['m'])
    },
  ],
])('com %s, o que ia só a ela sai da espera, e do que ia a vários só ela', async (_gesto, fazer) => {
  const so = pedir(paraMandar('O preço é R$ 30', ANA))
  const aviso = pedir(paraMandar('Hoje a entrega atrasa', ANA, BETO))
  await fazer()
  expect(cartao(so)?.decisao?.desfecho).toContain('você já cuidou')
  expect(cartao(aviso)?.decisao?.destinos.map(({ estado }) => estado)).toEqual(['ja-cuidou', undefined])
  for (const id of [so, aviso]) await responder(id, true)
  expect([ANA, BETO].map(enviadas)).toEqual([[], ['Hoje a entrega atrasa']])
})

test('o cartão mostra o que sai e a quem: nada some em linhas que parecem vazias, nem um nome passa por telefone', async () => {
  const LID = '123456789012345@lid'
  for (const [chatId, nome] of [
    [ANA, 'Ana 24h'],
    [LID, 'Ana Souza (+55 41 𝟿8800-0001)'],
  ] as const)
    store.deixarEmAberto({ id: chatId, slot: 0, chatId, nome, chegouEm: new Date().toISOString() })
  const vazias = [' ', '\u00a0', '\u3000', '\u2800', '\u3164', '\u0301', '\r'].join('\n')
  const id = pedir(paraMandar(`Faço 10%.\n${vazias.repeat(9)}\n[[Veja](http://a.b)](http://c.d)`, ANA, LID))
  const { oQue, destinos } = cartao(id)?.decisao ?? {}
  expect(destinos?.map(({ nome }) => nome)).toEqual([
    '+55 41 98888-0001 · Ana 24h',
    'contato …2345 · Ana Souza',
  ])
  expect(oQue).toMatchObject({ texto: expect.stringMatching(/^Faço 10%\.\n\n\S/) })
  await responder(id, true)
  expect(enviadas(ANA)).toEqual([oQue?.tipo === 'texto' && oQue.texto])
})

test('o arquivo que mudou depois de ele o abrir não sai sem ele saber', async () => {
  const caminho = join(pastaDoCliente(), 'orcamento.pdf')
  writeFileSync(caminho, 'R$ 150')
  const oQue: OQueEspera = {
    tipo: 'arquivo',
    caminho,
    nome: 'orcamento.pdf',
    retrato: createHash('sha256').update('R$ 150').digest('hex'),
  }
  const id = pedir([{ oQue, para: { chatId: ANA, slot: 0 } }])
  writeFileSync(caminho, 'R$ 15')
  await responder(id, true)
  expect([enviadas(ANA), cartao(id)?.decisao?.destinos[0]?.falha]).toEqual([
    [],
    expect.stringContaining('mudou'),
  ])
  await responder(id, true)
  expect(enviadas(ANA)).toHaveLength(1)
})

test('com o disco recusando, o sim dele não manda nada, e o cartão diz por quê', async () => {
  const ordem = pedir([{ oQue: { tipo: 'ordem', ordem: 'Abra aos domingos.' } }])
  const id = pedir(paraMandar(TEXTO, ANA))
  store.gravarAgora()
  mkdirSync(`${store.file}.tmp`)
  await responder(id, true)
  expect([enviadas(ANA), cartao(id)?.decisao?.destinos[0]?.falha]).toEqual([
    [],
    expect.stringContaining('gravar'),
  ])
  await responder(ordem, true)
  expect(cartao(ordem)?.decisao?.desfecho).toMatch(/^Gravada às/)
  rmdirSync(`${store.file}.tmp`)
  await responder(id, true)
  expect(enviadas(ANA)).toEqual([TEXTO])
})

test('fechado no meio, ele lê a quem pode ter chegado, e só os outros continuam à espera', async () => {
  const id = pedir(paraMandar(TEXTO, ANA, BETO))
  const presa = conta.servico.whatsapp.segurar('enviar', ANA)
  const resposta = responder(id, true)
  await presa.chegou
  // O que a próxima abertura acha no disco.
  contarOQueFicouSaindo()
  const ultima = store.listMessages('ziva').at(-1)
  expect([ultima?.text, ultima?.decisao?.destinos.map(({ estado }) => estado)]).toEqual([
    expect.stringContaining('Confira no celular da empresa'),
    ['incerto', undefined],
  ])
  expect(cartao(id)?.decisao).toBeUndefined()
  presa.soltar()
  await resposta
  expect(enviadas(BETO)).toEqual([])
})

function passarOPrazo(): void {
  passar(72 * 3_600_000)
  conferirDecisoes()
}

const DA_ANA = [TEXTO, '98888-0001', ANA]
const DE_TODOS = [...DA_ANA, 'Já respondido', '98888-0002', BETO]
const limpar = (motivo: 'pedido-do-gestor' | 'numero-novo') => () =>
  limparFeedLocalDoWhatsApp(motivo, 'feed-e-copias')

test.each<[string, RegExp, string[], () => unknown]>([
  ['a demissão', /porque ela saiu da equipe/, DA_ANA, () => demitir('ziva')],
  ['sem o acesso', /porque ela já não pode/, DA_ANA, () => canaisDaEquipe['ants:setAcesso']('ziva', {})],
  ['em três dias', /^Passaram três dias .* Não foi para um contato\.$/, DA_ANA.slice(1), passarOPrazo],
  ['a limpeza', /porque o que veio do WhatsApp/, DE_TODOS, limpar('pedido-do-gestor')],
  ['um número novo', /porque o que veio do WhatsApp/, DE_TODOS, limpar('numero-novo')],
  [
    'apagada por ele',
    /^$/,
    DA_ANA,
    () => canaisDaConversa['chat:delete'](store.listMessages('ziva').at(-1)?.id ?? ''),
  ],
])(
  '%s, a mensagem não sai, o cartão diz por quê, e nada do cliente fica no disco',
  async (_caso, frase, somem, fazer) => {
    await responder(pedir(paraMandar('Já respondido', BETO)), true)
    const aberta = pedir(paraMandar(TEXTO, ANA))
    store.gravarAgora()
    expect(ondeAindaEsta(pastaDoCliente(), TEXTO)).not.toEqual([])
    await fazer()
    const { decisao, text = '' } = cartao(aberta) ?? {}
    expect(decisao?.desfecho ?? text).toMatch(frase)
    await responder(aberta, true).catch(() => {})
    expect(enviadas(ANA)).toEqual([])
    for (const _ of [1, 2]) store.gravarAgora()
    expect(ondeAindaEsta(pastaDoCliente(), ...somem)).toEqual([])
  },
)

test.each<[caso: string, para: string[], acabar: () => unknown, fica: RegExp]>([
  ['a demissão, só a ela', [ANA], () => demitir('ziva'), /^Saiu às \S+ para .*0001\.$/],
  [
    'a demissão, no meio de três',
    [ANA, BETO, CIDA],
    () => demitir('ziva'),
    /^Uma mensagem dela, para 3 pessoas, saiu para 1 e não saiu para 2, porque ela saiu da equipe\.$/,
  ],
  ['a limpeza, só a ela', [ANA], limpar('pedido-do-gestor'), /^Uma mensagem dela pode ter saído\.$/],
  [
    'a limpeza, no meio de três',
    [ANA, BETO, CIDA],
    limpar('pedido-do-gestor'),
    /, para 3 pessoas, pode ter saído para 1 e não saiu para 2, porque o que veio do WhatsApp/,
  ],
])('com %s, o que estava saindo acaba contando a verdade', async (_caso, para, acabar, fica) => {
  const id = pedir(paraMandar(TEXTO, ...para))
  const presa = conta.servico.whatsapp.segurar('enviar', ANA)
  const resposta = responder(id, true)
  await presa.chegou
  await acabar()
  presa.soltar()
  await resposta
  const { decisao, text = '' } = cartao(id) ?? {}
  expect(decisao?.desfecho ?? text).toMatch(fica)
  expect([ANA, BETO, CIDA].map(enviadas)).toEqual([[TEXTO], [], []])
})

test('uma semana depois, ele ainda lê a quem mandou e o que dizia, sem o telefone', async () => {
  const id = pedir(paraMandar(TEXTO, ANA))
  await responder(id, true)
  for (const _ of [1, 2, 3]) passarOPrazo()
  expect(cartao(id)?.decisao).toMatchObject({
    oQue: { texto: TEXTO },
    desfecho: expect.stringMatching(/^Saiu às \S+ para um contato\.$/),
  })
  expect(JSON.stringify(cartao(id))).not.toMatch(/8888/)
})

test('o número extra que sai leva só os cartões dele', async () => {
  const daFilial = pedir([{ oQue: { tipo: 'texto', texto: TEXTO }, para: { chatId: BETO, slot: 1 } }])
  const doPrincipal = pedir(paraMandar('Outra', ANA))
  await canaisDosNumeros['whatsapp:numeroRemover'](1)
  expect([daFilial, doPrincipal].map((id) => cartao(id)?.decisao !== undefined)).toEqual([false, true])
})
