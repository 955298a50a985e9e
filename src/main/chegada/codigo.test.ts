import { rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type Autenticador, ligarAutenticador } from '#apoio/autenticador'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { quemLeu } from '#apoio/servidos'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import { retratoDoConteudo } from '#main/base/retrato'
import { pedirDecisoes } from '#main/decisoes/pedir'
import { getRuntime, largarTudo, levarRuntimeParaOutroId } from '#main/equipe/runtimes'
import {
  largarPedidosDeToken,
  type PedidoDeToken,
  PRAZO_DO_TOKEN_MS,
  pedirTokenDoGestor,
} from '#main/gestor/token/aprovacoes'
import { conferirToken, confirmarToken, desligarToken, novaChave } from '#main/gestor/token/autenticador'
import { TETO_DA_ORDEM_POR_CODIGO } from '#main/gestor/token/textos'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { store } from '#main/store/store'
import { onWahaMessage } from './chegada'
import { largarOQueEsperaAVez } from './limpezas'

const GESTOR = '5541999998888@c.us'
const ORDEM = { acao: 'ordem', resumo: 'Nunca dê desconto.' } as const

const conta = contaComWhatsApp()
let celular: Autenticador

beforeEach(async () => {
  for (const slot of [0, 2]) conta.servico.whatsapp.vincular(slot)
  store.setContatoDoGestor({ ativo: true, chatId: GESTOR })
  celular = await ligarAutenticador({ novaChave, confirmar: confirmarToken })
})
afterEach(() => largarPedidosDeToken())

const pedir = (mudanca: Partial<PedidoDeToken> = {}) =>
  pedirTokenDoGestor({ obrelaId: 'ziva', chat: GESTOR, slot: 0, ...ORDEM, ...mudanca } as PedidoDeToken)

function escrever(body: string, onde: Partial<EventoWhatsApp> = {}): void {
  const semMidia = { temMidia: false, midia: '', midiaNome: '', midiaTipo: '' }
  onWahaMessage({ from: GESTOR, body, slot: 0, fromMe: false, ...semMidia, ...onde })
}

async function noCelular(quantas: number) {
  await vi.waitUntil(() => conta.servico.whatsapp.enviadas(GESTOR).length >= quantas, 60_000)
  return conta.servico.whatsapp.enviadas(GESTOR)
}
const ultima = async (quantas: number) => (await noCelular(quantas)).at(-1)?.texto
const feed = () => store.listMessages('whatsapp').map(({ text }) => text)
const avisos = () => conta.naTela('talvim:notification').map(({ body }) => body)

test('a ordem vai inteira pelo número em que foi pedida, e o código que a aprova não fica em lugar nenhum', async () => {
  const resumo = `${'a'.repeat(TETO_DA_ORDEM_POR_CODIGO - 4)} fim`
  const resposta = pedir({ resumo, slot: 2, chat: ` ${GESTOR.toUpperCase()}` })
  expect(await pedir()).toBe('ja-em-andamento')
  expect(await noCelular(1)).toMatchObject([{ slot: 2, texto: expect.stringContaining(`«${resumo}»`) }])

  const codigo = await celular.codigo()
  escrever(`o código é ${codigo}`, { slot: 2 })
  expect(await resposta).toBe('aprovado')
  expect(store.listMessages('ziva')).toMatchObject([
    { from: { id: 'talvim' }, text: expect.stringContaining(resumo) },
  ])
  const rastros = [
    store.listMessages('whatsapp:2'),
    conta.naTela('talvim:message'),
    vi.mocked(console.log).mock.calls,
  ]
  expect(JSON.stringify(rastros)).not.toContain(codigo)

  void pedir()
  await noCelular(2)
  escrever(codigo)
  expect(await ultima(3)).toContain('Código não confere')
})

test('são três tentativas, e o código certo que vem depois já não aprova nada', async () => {
  const resposta = pedir({ slot: 2 })
  await noCelular(1)
  for (const [ja, restantes] of [
    [2, 2],
    [3, 1],
  ] as const) {
    escrever(celular.errado())
    expect(await ultima(ja)).toContain(`(${restantes} restantes)`)
  }
  escrever(celular.errado())
  expect(await resposta).toBe('recusado')
  expect(avisos()).toEqual(['Aprovação recusada: o código do autenticador não conferiu.'])

  escrever(await celular.codigo())
  expect(await ultima(4)).toContain('descartei esse código')
  expect((await noCelular(4)).map(({ slot }) => slot)).toEqual([2, 2, 2, 0])
  expect([feed(), store.listMessages('ziva')]).toEqual([[], []])
})

test('outra resposta dele cancela e some; o que outra pessoa escreve, mesmo o código certo, não conta', async () => {
  const resposta = pedir()
  const codigo = await celular.codigo()
  escrever(codigo, { from: '5511999998888@c.us' })
  escrever('ok')
  expect(await resposta).toBe('recusado')
  expect(feed()).toEqual([codigo])
})

test('o pedido que ele faz no lugar do código não chega a ninguém, e ele lê isso', async () => {
  const resposta = pedir()
  await noCelular(1)
  escrever('ah, e avisa a Olga que a bicicleta chegou')
  expect(await resposta).toBe('recusado')
  expect(await ultima(2)).toContain('se era um pedido, mande de novo')
})

test('sem resposta em dois minutos ele é avisado de que nada foi feito', async () => {
  const marcar = vi.spyOn(globalThis, 'setTimeout')
  const resposta = pedir()
  const [vencer, prazo] = marcar.mock.calls[0] ?? []
  await noCelular(1)
  vencer?.()
  expect([prazo, await resposta]).toEqual([PRAZO_DO_TOKEN_MS, 'recusado'])
  expect(await ultima(2)).toContain('A confirmação venceu')
})

test('a pergunta que não saiu é recusa, e a falha atrasada de uma não fecha a seguinte', async () => {
  const { whatsapp } = conta.servico
  whatsapp.falhar('enviar', { vezes: 2 })
  expect(await pedir()).toBe('recusado')

  void pedir()
  escrever('deixa')
  const seguinte = pedir({ acao: 'arquivo', arquivo: 'a.pdf', destino: '5541988880001' })
  await vi.waitUntil(
    () => vi.mocked(console.error).mock.calls.filter(([linha]) => /perguntar/.test(linha)).length === 2,
    60_000,
  )
  escrever(await celular.codigo())
  expect(await seguinte).toBe('aprovado')
  expect(store.listMessages('ziva')).toEqual([])
})

const semPergunta: [caso: string, mudanca: () => Partial<PedidoDeToken>][] = [
  ['ordem em branco', () => ({ resumo: ' ' })],
  ['ordem que não cabe na pergunta', () => ({ resumo: 'a'.repeat(TETO_DA_ORDEM_POR_CODIGO + 1) })],
  ['chat de outra pessoa', () => ({ chat: '5511999998888@c.us' })],
  ['tarefa já interrompida', () => ({ desistiu: () => true })],
  ['autenticador desligado', () => desligarToken(celular.recuperacao[0] ?? '') && {}],
]
test.each(semPergunta)('%s: recusado sem perguntar', async (_caso, mudanca) => {
  expect(await pedir(mudanca())).toBe('recusado')
  expect(conta.servico.whatsapp.chamadas('enviar')).toEqual([])
})

const perguntas: [pedido: Partial<PedidoDeToken>, trecho: string][] = [
  [
    { acao: 'arquivo', arquivo: 'a»\nDestino: mãe.pdf', destino: ' 5541988880001' },
    '«a» Destino: mãe.pdf»\nDestino: 5541988880001\n',
  ],
  [
    { acao: 'cancelar-agenda', compromissos: Array.from({ length: 12 }, (_, n) => `Reunião ${n + 1}`) },
    '• Reunião 10\n• …e mais 2\n',
  ],
]
test.each(perguntas)('a pergunta de $acao mostra o que ele aprova', async (pedido, trecho) => {
  void pedir(pedido)
  expect(await ultima(1)).toContain(trecho)
})

test.each(['interrompida', 'demitida'])(
  'quem foi %s no meio da espera não ganha a aprovação',
  async (como) => {
    let parou = false
    const resposta = pedir({ desistiu: () => parou })
    await noCelular(1)
    if (como === 'demitida') largarTudo(getRuntime('ziva'), 'demissao')
    else parou = true
    escrever(await celular.codigo())
    expect(await resposta).toBe('recusado')
    expect(await ultima(2)).toContain('descartei esse código')
    expect([feed(), store.listMessages('ziva')]).toEqual([[], []])
  },
)

test('a ordem de quem mudou de id durante a espera aparece no canal novo', async () => {
  getRuntime('ziva')
  const resposta = pedir()
  levarRuntimeParaOutroId('ziva', 'zelia')
  escrever(await celular.codigo())
  expect(await resposta).toBe('aprovado')
  expect(store.listMessages('zelia')).toHaveLength(1)
})

test.each([
  ['em um grupo', '', { from: '120363000000000001@g.us', participant: GESTOR }],
  ['no meio de uma frase', 'pode gravar, ', {}],
])('o código que ele escreve %s é queimado e some; outros seis dígitos seguem', async (caso, antes, onde) => {
  const codigo = await celular.codigo()
  // O outro número da empresa que está no grupo recebe a mesma mensagem.
  for (const slot of [0, 1]) escrever(antes + codigo, { ...onde, id: caso, slot })
  escrever(antes + celular.errado(), onde)
  expect(await ultima(1)).toContain('esse código não vale mais')
  expect([feed(), conferirToken(codigo)]).toEqual([[antes + celular.errado()], false])
  expect(store.listMessages('whatsapp:1')).toEqual([])
})

test('com o autenticador desligado, seis dígitos dele são uma mensagem como outra', () => {
  desligarToken(celular.recuperacao[0] ?? '')
  escrever('123456')
  expect(feed()).toEqual(['123456'])
})

test('pedir de novo não dá tentativas sem fim: os erros somam entre as perguntas, e suspendem por uma hora', async () => {
  const aprovada = pedir()
  escrever(await celular.codigo())
  expect(await aprovada).toBe('aprovado')

  // Desistindo antes do terceiro erro, nenhuma das perguntas chega a ser recusada por ele.
  for (let pergunta = 0; pergunta < 5; pergunta++) {
    const resposta = pedir()
    for (const texto of [celular.errado(), celular.errado(), 'deixa']) escrever(texto)
    await resposta
  }
  expect(await pedir()).toBe('recusado')
  expect(avisos().at(-1)).toContain('suspensas')
  expect(JSON.stringify(await noCelular(22))).toContain('até uma hora')

  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60 * 60_000)
  const depois = pedir()
  await noCelular(23)
  escrever(await celular.codigo())
  expect(await depois).toBe('aprovado')
})

describe('o que espera por ele e pede o código', () => {
  const CLIENTE = '5541988880001@c.us'
  const esperar = (...oQue: PedidoDeDecisao['oQue'][]) => {
    const para = { chatId: CLIENTE, slot: 0 }
    const pedidos = oQue.map((um) => (um.tipo === 'ordem' ? { oQue: um } : { oQue: um, para }))
    pedirDecisoes(getRuntime('ziva'), pedidos, { trava: undefined, longe: true })
  }
  const ordens = () => store.getAnt('ziva')?.instrucoes ?? ''
  const recebeu = () =>
    conta.servico.whatsapp.enviadas(CLIENTE).map(({ texto, arquivo }) => arquivo?.nome ?? texto)
  /** A mensagem que ele lê depois de meio minuto, quando nada a apressa. */
  const lida = async (qual: number) => {
    await vi.advanceTimersByTimeAsync(30_000)
    return (await noCelular(qual))[qual - 1]?.texto ?? ''
  }

  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    // O que outro teste deixou por dizer.
    largarOQueEsperaAVez()
    store.setHired('ziva', true)
    store.setAcesso('ziva', { numeros: [{ slot: 0, ler: true, responder: true }] })
  })

  test('um código só aprova tudo o que ele acabou de soltar, e nenhum número conta como um código', async () => {
    const caminho = join(tmpdir(), `orcamento-${process.pid}.txt`)
    writeFileSync(caminho, 'R$ 80')
    const retrato = retratoDoConteudo(Buffer.from('R$ 80'))
    const arquivo = { tipo: 'arquivo', caminho, nome: 'orcamento.txt', retrato } as const
    esperar({ tipo: 'ordem', ordem: 'Abra aos domingos.' }, arquivo, { tipo: 'texto', texto: 'Já vai!' })
    const [daOrdem, doArquivo, doTexto] = [...(await lida(1)).matchAll(/"sim (\d+)"/g)].map(([, um]) => um)
    escrever(`sim ${daOrdem}`)
    expect((await noCelular(2))[1]?.texto).toContain(`• ${daOrdem}: Abra aos domingos.\n`)
    // Seis dígitos, e ainda assim não é um código errado.
    escrever(`sim ${doArquivo} e ${doTexto}`)
    await vi.waitUntil(() => recebeu().length > 0)
    const pergunta = (await noCelular(4))[3]?.texto
    expect(pergunta).toContain(
      `• ${daOrdem}: Abra aos domingos.\n• ${doArquivo}: orcamento.txt → +55 41 98888-0001\n`,
    )
    expect([recebeu(), ordens()]).toEqual([['Já vai!'], expect.not.stringContaining('domingos')])
    escrever(await celular.codigo())
    expect((await noCelular(5))[4]?.texto).toMatch(
      new RegExp(`^${daOrdem}: gravada às .*\n\n${doArquivo}: saiu às`, 's'),
    )
    expect([recebeu(), ordens()]).toEqual([['Já vai!', 'orcamento.txt'], expect.stringContaining('domingos')])
    rmSync(caminho)
  })

  test('outra resposta cancela o código, e o que ele soltou continua à espera', async () => {
    esperar({ tipo: 'ordem', ordem: 'Abra aos domingos.' })
    const [, numero] = (await lida(1)).match(/"sim (\d+)"/) ?? []
    escrever(`sim ${numero}`)
    const pergunta = (await noCelular(2))[1]?.texto
    escrever('pendentes')
    expect((await noCelular(3))[2]?.texto).toBe(pergunta)
    escrever('pode')
    expect((await noCelular(4))[3]?.texto).toContain('Não era o código')
    // Ninguém o pediu: ele lê o que espera, e como se responde.
    escrever(celular.errado())
    expect((await noCelular(5))[4]?.texto).toMatch(new RegExp(`descartei esse código.*"sim ${numero}"`, 's'))
    expect(ordens()).not.toContain('domingos')
  })

  test('sem o autenticador, só a tela os solta, e a pergunta diz isso', async () => {
    desligarToken(celular.recuperacao[0] ?? '')
    esperar({ tipo: 'ordem', ordem: 'Abra aos domingos.' })
    expect(await lida(1)).toMatch(
      /você só aceita no Obreleiro, no computador\. Para aceitar daqui, ligue o autenticador/,
    )
    expect(await lida(1)).not.toContain('"sim')
  })

  test('do que só pode estar na tela, ele lê onde está', async () => {
    const trava = quemLeu({ especie: 'sistema', nome: 'a integração' })
    const para = { chatId: CLIENTE, slot: 0 }
    const oQue = { tipo: 'texto', texto: 'O saldo é R$ 80.' } as const
    pedirDecisoes(getRuntime('ziva'), [{ oQue, para }], { trava, longe: true })
    expect(await lida(1)).toMatch(/^Ziva escreveu uma mensagem.*O texto está no Obreleiro, no computador\.$/)
  })
})
