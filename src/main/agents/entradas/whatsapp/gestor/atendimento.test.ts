import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { ANA, atendenteDeTeste, enviarAoChat } from '#apoio/atendente'
import { usar } from '#apoio/loja'
import { baixarDocumento } from '#apoio/mandou'
import { doContato, noCelular, tarefaPara } from '#apoio/servidos'
import { rodarTarefaAgendada } from '#main/agents/entradas/tarefa-agendada'
import { avisarQueOAppFechou } from '#main/agents/execucao/relato'
import { pastasDeEntrega } from '#main/agents/guarda/acesso'
import { contexto, oQueRepeteOutros } from '#main/agents/memoria/contexto'
import { canaisDoGestor } from '#main/aplicativo/gestor'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { atenderOGestor } from './atendimento'
import type { MensagemDoGestor } from './mensagem'

const GESTOR = '5541977770000@c.us'
const EM_OUTRO_DDD = '5511977770000@c.us'
const AUDIO = { tipo: 'áudio', audioTranscrito: true } as const

const { servico, ziva, registros, enviadas, execucoes, ocuparAVaga } = atendenteDeTeste()

beforeEach(() => void store.setContatoDoGestor({ ativo: true, numero: '5541977770000' }))

const mandar = (texto: string, resto: Partial<MensagemDoGestor> = {}) =>
  atenderOGestor(ziva(), {
    chatId: GESTOR,
    slot: 0,
    texto,
    comoChegou: 'conversa-em-curso',
    tipo: undefined,
    nomeDaMidia: undefined,
    idNoFeed: randomUUID(),
    foiLimpa: () => false,
    ...resto,
  })

const registradas = () => ziva().cadeiaDaConversaDoGestor.entrar(() => new Promise(setImmediate))

async function sossegar(): Promise<void> {
  await registradas()
  await vi.waitFor(() => expect(ziva().estaTrabalhandoAgora()).toBe(false), 100_000)
  await registradas()
}

async function atender(...mensagem: Parameters<typeof mandar>): Promise<void> {
  mandar(...mensagem)
  await sossegar()
}

const dela = () => store.listMessages('ziva').filter(({ from }) => from.kind === 'ant')
const memoria = (dele: boolean) =>
  dele ? contexto(ziva(), noCelular(GESTOR), []) : contexto(ziva(), doContato(ANA))

function lerOsCustos() {
  const [pasta = ''] = pastasDeEntrega('ziva')
  mkdirSync(pasta, { recursive: true })
  writeFileSync(join(pasta, 'custos.txt'), 'margem de 43%')
  return usar('Read', { file_path: join(pasta, 'custos.txt') })
}

test('com a fila cheia ele não espera, e o que manda enquanto ela trabalha vira um atendimento só', async () => {
  const soltar = ocuparAVaga({ tetoDaFila: 0 })
  const modelo = servico().segurarModelo('| Ziva, já mando')
  mandar('Ziva, já mando', { comoChegou: 'chamada' })
  await modelo.chegou
  mandar('o caminhão  chega\nàs oito', AUDIO)
  mandar('traga a nota', { ...AUDIO, slot: 1 })
  mandar('só transcreva')
  await registradas()
  soltar()
  modelo.soltar()
  await sossegar()

  const [primeira, segunda, ...outras] = execucoes()
  expect(primeira).toContain('Ele CHAMOU VOCÊ pelo nome')
  expect(segunda).toContain(
    '| [áudio transcrito] o caminhão chega às oito\n| [áudio transcrito] traga a nota\n| só transcreva',
  )
  expect(segunda).toContain('antes deste pedido: nº 1, 2 — todos esses')
  expect([outras, enviadas(GESTOR)]).toEqual([[], Array(2).fill(expect.stringMatching(/^0: Você me pediu/))])
  expect(dela().map(({ conteudoDeAudio }) => conteudoDeAudio)).toEqual([undefined, [1, 2]])
  expect(registros().join()).not.toContain('caminhão')
})

test('o envio a outro contato, mesmo com os dígitos dele, não conta como resposta', async () => {
  servico().roteirizar('avise o 11', [enviarAoChat(EM_OUTRO_DDD, 'Venha cedo'), { texto: 'Avisei.' }])
  await atender('avise o 11 97777-0000')
  expect([enviadas(EM_OUTRO_DDD), enviadas(GESTOR)]).toEqual([['0: Venha cedo'], ['0: Avisei.']])
  expect(registros()).toContainEqual(expect.stringContaining('mas NÃO para você'))
  expect(dela().map(({ text }) => text)).toEqual(['Avisei.'])
})

test('dos cinco arquivos que ela fez sem enviar, três vão a ele, e todos ficam na resposta', async () => {
  const [pasta = ''] = pastasDeEntrega('ziva')
  const nomes = ['a', 'b', 'c', 'd', 'e'].map((letra) => `${letra}.txt`)
  const gravar = (nome: string) => usar('Write', { file_path: join(pasta, nome), content: nome })
  servico().roteirizar('faça as listas', [...nomes.map(gravar), { texto: 'Prontas.' }])
  servico().whatsapp.falhar('enviar-arquivo')
  await atender('faça as listas')

  const saiu = servico().whatsapp.enviadas(GESTOR)
  expect(saiu.map(({ arquivo, texto }) => arquivo?.nome ?? texto)).toEqual(['b.txt', 'c.txt', 'Prontas.'])
  expect(registros()).toContainEqual(expect.stringContaining('Produzi a.txt e NÃO consegui'))
  expect(dela()[0]?.arquivos?.map(({ nome }) => nome)).toEqual(nomes)
})

test('a resposta com dado da empresa fica no Obreleiro, fora da memória, e a ele vai só o aviso', async () => {
  servico().roteirizar('qual a margem', [lerOsCustos(), { texto: 'É de 43%.' }])
  await atender('qual a margem')

  expect(enviadas(GESTOR)).toEqual([expect.stringContaining('só chega aqui com o autenticador')])
  expect(dela()[0]).toMatchObject({ text: 'É de 43%.', semMemoria: true })
  expect(memoria(true) + registros().join()).not.toContain('43%')
})

test.each<[caso: string, base: () => string, chega: string[]]>([
  ['que ele mandou volta a ele', () => baixarDocumento('foto.png'), ['clara.png', 'Clareei.']],
  [
    'da empresa só chega com o autenticador, e ele lê isso',
    () => {
      const caminho = join(pastasDeEntrega('ziva')[0] ?? '', 'fachada.png')
      mkdirSync(dirname(caminho), { recursive: true })
      writeFileSync(caminho, 'foto')
      return caminho
    },
    [expect.stringMatching(/só chega aqui com o autenticador.*gerei clara/s)],
  ],
])('retocada, a foto %s', async (_caso, base, chega) => {
  const caminho = base()
  const retocar = usar('criar_imagem', { descricao: 'clarear', partirDe: [caminho], nomeDoArquivo: 'clara' })
  servico().roteirizar('| clareia', [retocar, { texto: 'Clareei.' }])
  await atender('clareia essa foto', { tipo: 'imagem', arquivo: { caminho, nome: 'foto.png', bytes: 4 } })
  expect(
    servico()
      .whatsapp.enviadas(GESTOR)
      .map(({ arquivo, texto }) => arquivo?.nome ?? texto),
  ).toEqual(chega)
})

test.each<[caso: string, preparar: () => unknown, chegam: number]>([
  ['ela não guarda a conversa dele', () => store.setGuardarWhatsAppDoGestor('ziva', false), 1],
  ['o WhatsApp recusa o envio', () => servico().whatsapp.falhar('enviar'), 0],
])(
  'quando %s, a resposta fica no Obreleiro sem virar memória de um cliente',
  async (_caso, preparar, chegam) => {
    preparar()
    servico().roteirizar('vou demitir o Rui', [{ texto: 'Anotei a demissão do Rui.' }])
    await atender('vou demitir o Rui')
    expect(enviadas(GESTOR)).toHaveLength(chegam)
    expect(dela().map(({ text, via }) => [text, via])).toEqual([['Anotei a demissão do Rui.', undefined]])
    expect(memoria(true)).toContain('vou demitir o Rui')
    expect(memoria(false) + contexto(ziva(), tarefaPara(''))).not.toContain('Rui')
  },
)

test('o que ela leva às colegas, e o que elas levam adiante, não vira memória de um cliente', async () => {
  const equipe = ['ziva', 'tevo', 'sula']
  for (const id of equipe) {
    store.setHired(id, true)
    store.setAcesso(id, { ...store.getAnt(id)?.acessoCliente, falarComObrelas: true })
    getRuntime(id).start()
  }
  const levar = (obrela: string, mensagem: string) => usar('falar_com_obrela', { obrela, mensagem })
  servico().roteirizar('| acerte a saída', [levar('tevo', 'Calcule a rescisão do Rui'), { texto: 'Pedi.' }])
  servico().roteirizar('| Calcule a rescisão', [
    levar('sula', 'O Rui tem férias?'),
    { texto: 'O Rui leva 9 mil.' },
  ])
  servico().roteirizar('| O Rui tem férias', [{ texto: 'O Rui tem vinte dias.' }])
  await atender('acerte a saída')

  expect(execucoes('| O Rui tem férias')).toHaveLength(1)
  for (const id of equipe) expect(contexto(getRuntime(id), doContato(ANA))).not.toContain('Rui')
})

test('o aviso de que o aplicativo fechou no meio do pedido dele não conta a um cliente o que ela fazia', async () => {
  const [pasta = ''] = pastasDeEntrega('ziva')
  const gravar = usar('Write', { file_path: join(pasta, 'demissao-do-rui.txt'), content: 'Adeus.' })
  servico().roteirizar('escreva a carta', [gravar, enviarAoChat(GESTOR, 'Pronta.'), { texto: 'Feito.' }])
  const envio = servico().whatsapp.segurar('enviar')
  mandar('escreva a carta')
  await envio.chegou
  avisarQueOAppFechou(ziva())
  envio.soltar()
  await sossegar()
  expect(dela()[0]?.text).toContain('demissao-do-rui')
  expect(memoria(false)).not.toContain('demissao-do-rui')
})

test('trocado o número dele, o pedido em curso não envia mais nada, e o antigo não herda a conversa', async () => {
  store.setGuardarWhatsAppDoGestor('ziva', false)
  const envios = [enviarAoChat(GESTOR, 'Segue a lista.'), enviarAoChat(ANA, 'Mudou o Pix.')]
  servico().roteirizar('| avise do Pix novo', [...envios, { texto: 'Não mandei.' }])
  const modelo = servico().segurarModelo('| avise do Pix novo')
  mandar('avise do Pix novo')
  await modelo.chegou
  canaisDoGestor['gestor:salvar']({ ativo: true, numero: '5541966660000' })
  modelo.soltar()
  await sossegar()
  expect(servico().whatsapp.enviadas()).toEqual([])
  expect(registros()).toContainEqual(expect.stringContaining('barrado — o número deixou de ser o do gestor'))
  expect(contexto(ziva(), doContato(GESTOR))).not.toContain('Pix')
})

test.each<[caso: string, preparar: () => unknown, pedir: () => Promise<unknown>]>([
  ['respondeu no celular dele', () => {}, () => atender('o que chegou?')],
  [
    'respondeu ali sem guardar a conversa',
    () => store.setGuardarWhatsAppDoGestor('ziva', false),
    () => atender('o que chegou?'),
  ],
  [
    'contou em uma tarefa agendada',
    () => {},
    () =>
      rodarTarefaAgendada(ziva(), {
        nome: 'Chegadas',
        pedido: 'o que chegou?',
        atrasada: false,
        marcadaPara: '07:30',
        chatDoGestor: GESTOR,
      }),
  ],
])('o que ela leu dos clientes e %s continua marcado', async (_caso, preparar, pedir) => {
  preparar()
  store.setAcesso('ziva', { ...store.getAnt('ziva')?.acessoCliente, numeros: [{ slot: 0, ler: true }] })
  servico().roteirizar('o que chegou?', [usar('whatsapp_ultimas'), { texto: 'A Rita quer um bolo.' }])
  await pedir()
  expect(memoria(true)).toContain('A Rita quer um bolo.')
  expect(oQueRepeteOutros(ziva())).toContainEqual(expect.objectContaining({ deContato: true }))
})

test('da execução que falha ele só ouve que ela parou, e o motivo fica no canal dela, fora da memória', async () => {
  servico().roteirizar('vai falhar', Array(3).fill({ erro: { status: 401, mensagem: 'chave recusada' } }))
  await atender('vai falhar')
  expect(enviadas(GESTOR)).toEqual([expect.stringContaining('parou no meio do que você pediu')])
  expect(registros().at(-1)).toMatch(/^Não consegui responder a você no WhatsApp: /)
  expect(dela()).toMatchObject([
    { text: expect.stringContaining('não aceitou a chave da sua conta'), semMemoria: true },
  ])
})

test('se o número deixou de ser o do gestor, o que esperava a vez não é atendido, e a resposta em curso fica no Obreleiro', async () => {
  servico().roteirizar('| a primeira', [{ texto: 'Pronto.' }])
  const modelo = servico().segurarModelo('| a primeira')
  mandar('a primeira')
  await modelo.chegou
  mandar('a segunda')
  await registradas()
  store.setContatoDoGestor({ ativo: true, numero: '5541966660000' })
  modelo.soltar()
  await sossegar()
  expect([execucoes('| a segunda'), enviadas(GESTOR)]).toEqual([[], []])
  expect(dela().map(({ text }) => text)).toEqual(['Pronto.'])
})

test('a tarefa agendada chega a ele uma vez, por ela ou pelo aplicativo, e o dado da empresa não vira memória', async () => {
  const rodar = (pedido: string, chatDoGestor = GESTOR) =>
    rodarTarefaAgendada(ziva(), {
      nome: 'Câmbio',
      pedido,
      atrasada: false,
      marcadaPara: '07:30',
      chatDoGestor,
    })
  servico().roteirizar('o dólar', [enviarAoChat('5541977770000', 'R$ 5,10'), { texto: 'Mandei.' }])
  servico().roteirizar('o euro', [lerOsCustos(), { texto: 'R$ 6,20' }])
  await rodar('o dólar')
  await rodar('o euro', '5541977770000')
  await rodar('o peso', EM_OUTRO_DDD)
  await rodar('a libra', '')
  expect(servico().whatsapp.enviadas()).toMatchObject([
    { texto: 'R$ 5,10' },
    { slot: 0, texto: '*Câmbio* (tarefa agendada de Ziva)\n\nR$ 6,20' },
  ])
  expect(memoria(true)).not.toContain('6,20')
})
