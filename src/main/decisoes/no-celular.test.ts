import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { quemLeu } from '#apoio/servidos'
import { quantoEsperaDe } from '#main/agents/memoria/recados'
import { type Ferrolho, marcasParaOGestor } from '#main/agents/origens/ferrolho'
import { onWahaMessage } from '#main/chegada/chegada'
import { largarOQueEsperaAVez } from '#main/chegada/limpezas'
import { canaisDaConversa } from '#main/conversa/conversa'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { estadoDe } from '#main/store/estado/estado-do-disco'
import { celularDoDisco, sortearNumero } from '#main/store/gestor/celular'
import { abrirStore, store } from '#main/store/store'
import { O_GESTOR } from '#shared/mensagens'
import { contarOQueFicouSaindo } from './decidir'
import { contarQueEsteveFechado, dizerOQueFalta, levarOQueFicouNaTela } from './no-celular'
import { pedirDecisoes } from './pedir'
import { conferirDecisoes } from './validade'

const GESTOR = '5541999998888@c.us'
const [ANA, BETO, CIDA] = ['5541988880001@c.us', '5541988880002@c.us', '5541988880003@c.us'] as const
const conta = contaComWhatsApp()

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  largarOQueEsperaAVez()
  conta.servico.whatsapp.vincular()
  store.setContatoDoGestor({ ativo: true, chatId: GESTOR })
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, true)
    store.setAcesso(id, { numeros: [{ slot: 0, ler: true, responder: true }] })
  }
})
afterEach(async () => {
  // O que um teste deixou por dizer não chega no meio do seguinte.
  store.largarPorDizer(store.celularDoGestor().porDizer)
  await meioMinuto()
})

const meioMinuto = () => vi.advanceTimersByTimeAsync(30_000)
const enviadas = (para: string) => conta.servico.whatsapp.enviadas(para).map(({ texto }) => texto)
const noFeed = () => store.listMessages('whatsapp').map(({ text }) => text)
const aEla = (id = 'ziva') => store.listMessages(id).flatMap(({ via, text }) => (via ? text : []))
let jaLidas = 0
beforeEach(() => {
  jaLidas = 0
})

/** A próxima mensagem no celular dele. */
async function le(): Promise<string> {
  await vi.waitUntil(() => enviadas(GESTOR).length > jaLidas, 20_000)
  return enviadas(GESTOR)[jaLidas++] ?? ''
}
const numerosDe = (pergunta: string) =>
  [...pergunta.matchAll(/"sim (\d{3})"/g)].map(([, numero]) => numero ?? '')

function espera(
  texto: string,
  paraQuem: readonly string[],
  quem = 'ziva',
  trava?: Ferrolho,
  longe = true,
): void {
  const pedidos = paraQuem.map((chatId) => ({
    oQue: { tipo: 'texto', texto } as const,
    para: { chatId, slot: 0 },
  }))
  pedirDecisoes(getRuntime(quem), pedidos, { trava, longe })
}

function escrever(body: string, de: string = GESTOR): void {
  const semMidia = { temMidia: false, midia: '', midiaNome: '', midiaTipo: '' }
  onWahaMessage({ from: de, body, slot: 0, fromMe: false, ...semMidia })
}

test('o que surge em meio minuto chega em uma mensagem, e o número de cada uma manda só ela', async () => {
  espera('Ana, sai hoje.', [ANA])
  await vi.advanceTimersByTimeAsync(20_000)
  espera('Beto, sai hoje.', [BETO], 'tevo')
  expect(enviadas(GESTOR)).toEqual([])
  await meioMinuto()
  const pergunta = await le()
  const [um = '', outro = ''] = numerosDe(pergunta)
  expect(pergunta).toContain(
    `Ziva escreveu uma mensagem, e só você a manda.\nPara +55 41 98888-0001:\n> Ana, sai hoje.\nPara mandar, responda "sim ${um}". Para não mandar, "não ${um}".\n\nTevo`,
  )
  escrever(`${outro} SIM!`)
  expect(await le()).toMatch(new RegExp(`^${outro}: saiu às \\S+ para \\+55 41 98888-0002\\.$`))
  expect([ANA, BETO].map(enviadas)).toEqual([[], ['Beto, sai hoje.']])
  escrever(`nao, ${um}`)
  expect(await le()).toMatch(new RegExp(`^${um}: não foi para`))
  escrever(`sim ${um} e ${outro}`)
  expect(await le()).toMatch(new RegExp(`^${um}: não foi para .*\\n\\n${outro}: saiu às`))
  // A pergunta não volta sozinha, e nada disso é lido por ninguém.
  await meioMinuto()
  expect([enviadas(GESTOR).length, noFeed(), aEla(), aEla('tevo')]).toEqual([jaLidas, [], [], []])
})

test.each([
  ['só palavras', () => 'para tudo', /^$/, true],
  [
    'o número e mais alguma coisa',
    (n: string) => `pode mandar o ${n}`,
    /^Escreva só "sim \d+" ou "não \d+"\./,
    false,
  ],
  ['um sim e um não', (n: string) => `sim ${n} não ${n}`, /^Escreva só/, false],
  [
    'um número que não é de nada',
    (n: string) => `sim ${n === '999' ? 998 : 999}`,
    /nada espera com este número, e nada saiu\..*"pendentes"/,
    false,
  ],
  ['o preço que ela perguntou', (n: string) => `não, ${n === '999' ? 998 : 999}`, /^$/, true],
  ['quantas caixas', () => 'sim, 20', /^$/, true],
])('não solta nada: %s', async (_caso, dizer, resposta, chegaAEla) => {
  espera('Ana, sai hoje.', [ANA])
  await meioMinuto()
  const [numero = ''] = numerosDe(await le())
  const dito = dizer(numero)
  escrever(dito)
  if (chegaAEla) await vi.waitUntil(() => aEla().includes(dito), 20_000)
  else expect(await le()).toMatch(resposta)
  expect([enviadas(ANA), aEla()]).toEqual([[], chegaAEla ? [dito] : []])
})

test.each([
  [
    'o cliente escreveu depois dela',
    () => escrever('Às 9h não posso mais', ANA),
    /^Isto ainda não saiu\.\nEsta pessoa escreveu de novo depois disto\.$/m,
  ],
  [
    'ela é de ontem',
    () => vi.setSystemTime(Date.now() + 24 * 3_600_000),
    /^Ela escreveu isto ontem \d\d:\d\d\.\nIsto ainda não saiu\.$/m,
  ],
])('a pergunta que envelheceu ele lê de novo, com outro número: %s', async (_caso, envelhecer, porque) => {
  espera('Ana, hoje às 9h.', [ANA])
  await meioMinuto()
  const [antigo = ''] = numerosDe(await le())
  await vi.advanceTimersByTimeAsync(1_000)
  envelhecer()
  await vi.advanceTimersByTimeAsync(1_000)
  escrever(`manda o ${antigo}`)
  expect(await le()).toContain(`Escreva só "sim ${antigo}"`)
  escrever(`sim ${antigo}`)
  const deNovo = await le()
  const [novo = ''] = numerosDe(deNovo)
  expect(deNovo).toContain('> Ana, hoje às 9h.')
  expect(deNovo).toMatch(porque)
  expect([novo === antigo, enviadas(ANA)]).toEqual([false, []])
  escrever(`sim ${novo}`)
  expect(await le()).toContain(`${novo}: saiu às`)
})

test('"pendentes" traz tudo o que espera, também o da tela e o de uma versão antiga', async () => {
  escrever('Pendentes')
  expect(await le()).toBe('Nada espera por você.')
  const para = { chatId: ANA, slot: 0 }
  colonia.pedirDecisoes('ziva', [{ oQue: { tipo: 'texto', texto: 'É às 9h.' }, para }], {
    trava: undefined,
    longe: false,
  })
  const cartao = store.listMessages('ziva').at(-1)
  const antigo = { ...cartao, decisao: { ...cartao?.decisao, numero: 3, respondida: 'sim' } }
  const aberto = estadoDe({
    ants: [],
    messages: [antigo],
    celularDoGestor: { ultima: 'pergunta', perguntados: [{ numero: 3, em: '' }] },
  })
  expect([aberto?.messages[0]?.decisao, aberto?.celularDoGestor]).toEqual([
    cartao?.decisao,
    celularDoDisco({}),
  ])
  await meioMinuto()
  expect(enviadas(GESTOR)).toHaveLength(1)
  escrever('pendentes.')
  const [numero] = numerosDe(await le())
  escrever(`sim ${numero}`)
  await le()
  expect(enviadas(ANA)).toEqual(['É às 9h.'])
})

test('o número que ele escreve onde uma Obrela lê já não solta nada', async () => {
  espera('Ana, sai hoje.', [ANA])
  await meioMinuto()
  const [numero = ''] = numerosDe(await le())
  canaisDaConversa['chat:send']('ziva', `manda o ${numero}`)
  escrever(`sim ${numero}`)
  expect(await le()).toContain('nada espera com este número')
  expect(enviadas(ANA)).toEqual([])
})

test('fechado no meio de um envio, ou sem internet para contar, ele lê depois a quem foi, a quem talvez, e quem falta', async () => {
  espera('A rua está em obras.', [ANA, BETO, CIDA])
  await meioMinuto()
  const [numero = ''] = numerosDe(await le())
  const presa = conta.servico.whatsapp.segurar('enviar', BETO)
  escrever(`sim ${numero}`)
  await presa.chegou
  escrever(`não ${numero}`)
  expect(await le()).toBe(`${numero}: isto já está saindo, e não dá mais para parar.`)
  // O que a próxima abertura acha no disco.
  contarOQueFicouSaindo()
  conta.servico.whatsapp.falhar('enviar')
  await dizerOQueFalta()
  expect(enviadas(GESTOR)).toHaveLength(jaLidas)
  await vi.advanceTimersByTimeAsync(60_000)
  const conto = () => enviadas(GESTOR).find((texto) => texto.includes('Não sei se chegou'))
  await expect
    .poll(conto)
    .toMatch(
      /O aplicativo fechou.*> A rua está em obras\.\nSaiu para \S+ 41 98888-0001\. Não sei se chegou a .*0002:.*Ainda falta .*0003\.\nPara mandar, responda "sim \d+"/s,
    )
  presa.soltar()
})

test('o que ele respondeu com o aplicativo fechado não chega: ao abrir, ele lê isso uma vez, e o que espera', async () => {
  espera('Ana, sai hoje.', [ANA])
  await meioMinuto()
  const [numero] = numerosDe(await le())
  // O que a próxima abertura faz, ainda sem internet.
  contarQueEsteveFechado()
  conta.servico.whatsapp.falhar('enviar')
  await dizerOQueFalta()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await le()).toMatch(
    new RegExp(`> Ana, sai hoje\\.\\nIsto ainda não saiu\\.\\nPara mandar, responda "sim ${numero}"`),
  )
  await dizerOQueFalta()
  expect(enviadas(GESTOR)).toHaveLength(jaLidas)
  // Fechado até ela vencer.
  vi.setSystemTime(Date.now() + 72 * 3_600_000)
  contarQueEsteveFechado()
  conferirDecisoes()
  levarOQueFicouNaTela()
  await meioMinuto()
  expect(await le()).toContain(
    `${numero}: passaram três dias sem a sua resposta. Não foi para um contato.\n> Ana, sai hoje.`,
  )
})

const passarCincoMinutos = async () => {
  vi.setSystemTime(Date.now() + 5 * 60_000)
  levarOQueFicouNaTela()
  await meioMinuto()
}
const lePendentes = () => {
  escrever('pendentes')
  return le()
}
const MEXEU: [caso: string, mexer: (id: string) => unknown, vaiEm: number][] = [
  ['ele não mexeu nele', () => {}, 10],
  ['ele tirou alguém', (id) => canaisDaConversa['decisoes:deixarDeFora'](id, BETO, 0, true), 15],
  ['o aplicativo reabriu', () => store.gravarAgora() && abrirStore(), 10],
  ['ele já decidiu', (id) => canaisDaConversa['decisoes:responder'](id, false), 0],
  ['ele já o leu no celular', lePendentes, 0],
]
test.each(MEXEU)(
  'o cartão pedido na tela espera dez minutos parado antes de ir ao celular: %s',
  async (_caso, mexer, vaiEm) => {
    espera('Sai hoje.', [ANA, BETO], 'ziva', undefined, false)
    await passarCincoMinutos()
    await mexer(store.listMessages('ziva').at(-1)?.id ?? '')
    for (const agora of [10, 15, 20]) {
      await passarCincoMinutos()
      if (agora === vaiEm) expect(await le()).toContain('> Sai hoje.')
      if (agora < vaiEm) expect(store.celularDoGestor().porDizer).toHaveLength(1)
    }
    expect(enviadas(GESTOR)).toHaveLength(jaLidas)
  },
)

test('o que ela quer fazer espera por ele na tela e no celular, até ele escrever a ela', async () => {
  getRuntime('ziva').events.onNeedsApproval('Notas — Junto as duas?', {})
  const { id } = store.listMessages('ziva').at(-1) ?? {}
  expect(canaisDaConversa['decisoes:aEspera']()).toEqual({ ziva: [id] })
  await passarCincoMinutos()
  expect(enviadas(GESTOR)).toEqual([])
  await passarCincoMinutos()
  const pergunta = /^Ziva pergunta:\n> Notas — Junto as duas\?\nPara responder, escreva "Ziva,"/
  expect([await le(), await lePendentes()]).toEqual([
    expect.stringMatching(pergunta),
    expect.stringMatching(pergunta),
  ])
  store.appendMessage(novaMensagem({ channelId: 'grupo:tevo+ziva', from: O_GESTOR, text: 'pode' }))
  expect([canaisDaConversa['decisoes:aEspera'](), await lePendentes()]).toEqual([{}, 'Nada espera por você.'])
})

test('o que ninguém respondeu em três dias é contado hoje, na conversa e no celular, pelo que dizia', async () => {
  espera('Olá, Marcos! Ligue para 41 98888-0001.', [ANA], 'ziva', undefined, false)
  vi.setSystemTime(Date.now() + 72 * 3_600_000)
  for (const _ of [1, 2]) conferirDecisoes()
  const [cartao, hoje, ...mais] = store.listMessages('ziva')
  expect([hoje?.text, mais, JSON.stringify([cartao, hoje]).includes('8888')]).toEqual([
    expect.stringMatching(
      /^Passaram três dias sem a sua resposta\.\n«Olá, Marcos! Ligue para .*\nNão foi para/,
    ),
    [],
    false,
  ])
  levarOQueFicouNaTela()
  await meioMinuto()
  expect(await le()).toMatch(/> Olá, Marcos! .*\nPassaram três dias/)
})

test('o celular dele não pergunta se pode escrever a ele, nem conta que ele escreveu de novo', async () => {
  espera('A sua agenda de amanhã', [GESTOR])
  escrever('Oi')
  await meioMinuto()
  const lidas = [await le(), await lePendentes()].join()
  expect(lidas).toContain('O texto está no Obreleiro')
  expect(lidas).not.toMatch(/"sim|escreveu de novo|agenda de amanhã/)
})

test('o que um cliente a faz perguntar chega em uma mensagem só, e ele sabe como responder a ela', async () => {
  const { events } = getRuntime('ziva')
  const oQue = { tipo: 'texto', texto: 'Sai por R$ 80.' } as const
  const longe = { trava: quemLeu({ especie: 'lembranca', de: ANA }) }
  const para = { chatId: ANA, slot: 0 }
  const espera = colonia.deixarEsperandoOGestor('ziva', para, 'Desconto')
  const resposta = { oQue, para, responde: espera }
  events.onNeedsApproval('Desconto — Ana quer 10%.', { sobre: ANA, espera }, longe, resposta)
  for (const duvida of ['Prazo', 'Cor'])
    events.onNeedsApproval(`${duvida} — Ana pergunta.`, { sobre: ANA }, longe)
  expect([ANA, BETO].map(quantoEsperaDe)).toEqual([3, 0])
  await meioMinuto()
  expect(await le()).toMatch(
    /> Sai por R\$ 80\.\nZiva conta: «Desconto — Ana quer 10%\.»\nPara mandar.*Ziva pergunta:\n> Prazo.*> Cor — Ana pergunta\.\nVeio da conversa com \+55 41 98888-0001\.\nPara responder, escreva "Ziva," e a resposta\.$/s,
  )
})

test('o recado sobre quem espera por ele está em "pendentes", e não como uma pergunta', async () => {
  const espera = colonia.deixarEsperandoOGestor('ziva', { chatId: BETO, slot: 0 }, 'Festa')
  colonia.avisarGestor('ziva', 'Festa', 'O Beto fechou.', { sobre: BETO, espera })
  expect(await lePendentes()).toMatch(/^Ziva conta:\n> O Beto fechou\./)
})

test('a pergunta espera por ele só até haver uma resposta pronta, e a mais nova toma o lugar da outra', async () => {
  const para = { chatId: ANA, slot: 0 }
  const responde = colonia.deixarEsperandoOGestor('ziva', para, 'Prazo')
  getRuntime('ziva').events.onNeedsApproval(
    'Prazo — Sai quando?',
    { sobre: ANA, espera: responde },
    { trava: undefined },
  )
  const responder = (quem: string, ...textos: string[]) =>
    pedirDecisoes(
      getRuntime(quem),
      textos.map((texto) => ({ oQue: { tipo: 'texto', texto }, para, responde })),
      { trava: undefined, longe: true },
    )
  responder('ziva', 'Sai sexta.')
  await meioMinuto()
  const pronta = await le()
  expect([pronta.includes('> Sai sexta.'), pronta.includes('pergunta:')]).toEqual([true, false])
  responder('ziva', 'Sai sábado.', 'Às 9h.')
  const pendentes = await lePendentes()
  expect(pendentes.match(/(?<=^> ).+/gm)).toEqual(['Sai sábado.', 'Às 9h.'])
  // Recusadas, a pessoa continua à espera dele.
  escrever(`não ${numerosDe(pendentes).slice(0, 2).join(' ')}`)
  await le()
  expect(await lePendentes()).toMatch(/^Ziva pergunta:\n> Prazo — Sai quando\?\n.*escreva "Ziva,"/s)
  // Ele também responde na conversa de uma colega.
  responder('ziva', 'Sai domingo.')
  responder('tevo', 'Domingo.')
  escrever(`sim ${numerosDe(await lePendentes())[1]}`)
  await le()
  expect([enviadas(ANA), await lePendentes()]).toEqual([['Domingo.'], 'Nada espera por você.'])
})

test.each([
  ['dito-nesta-conversa', /^Ziva pergunta:\n> Preço — Faço a R\$ 12\?/],
  ['sistema', /^Ziva precisa da sua resposta\. O texto está no Obreleiro/],
  ['agenda', /^Ziva precisa da sua resposta\./],
] as const)('o que ela pergunta depois de ler %s', async (especie, texto) => {
  const trava = quemLeu({ especie })
  getRuntime('ziva').events.onNeedsApproval('Preço — Faço a R$ 12?', marcasParaOGestor(trava), { trava })
  await meioMinuto()
  expect(await le()).toMatch(texto)
})

test('a quem perguntou por um número em que ela não escreve, ele lê que só ele responde', async () => {
  const para = { chatId: ANA, slot: store.adicionarNumeroWhatsApp('Contas')?.slot ?? 0 }
  const espera = colonia.deixarEsperandoOGestor('ziva', para, 'Prazo')
  getRuntime('ziva').events.onNeedsApproval('Prazo — E aí?', { sobre: ANA, espera }, { trava: quemLeu() })
  await meioMinuto()
  expect(await le()).toMatch(/escreva "Ziva," e a resposta\.\nZiva não pode escrever a esta pessoa/)
})

test('dois números que esperam nunca diferem em um dígito só, e nenhum volta na mesma semana', () => {
  const dados: number[] = []
  for (let i = 0; i < 40; i++) {
    const numero = sortearNumero(dados, dados, (quantos) => (i * 37) % quantos)
    if (numero) dados.push(numero)
  }
  const iguais = (um: number, outro: number) =>
    [...String(um)].filter((d, i) => d === String(outro)[i]).length
  for (const um of dados)
    for (const outro of dados) if (um !== outro) expect(iguais(um, outro)).toBeLessThan(2)
  expect(dados.length).toBeGreaterThan(30)
})
