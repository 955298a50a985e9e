import { setImmediate as umaVolta } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { escolhaNaFila } from './escolha-na-fila'
import { type EventoDaFila, FilaDeAtendimento, type MensagemDaFila, type OpcoesDaFila } from './fila'
import { TEXTOS_DA_FILA } from './textos'

const MINUTO = 60_000
const de = (chatId: string, slot = 0) => ({ chatId, slot })

/** Cada lote fica em andamento até o teste terminá-lo. */
function montar(opcoes: Partial<OpcoesDaFila> = {}) {
  const relogio = { agora: 0, trabalhando: true }
  const passadas: string[] = []
  const lotes: string[][] = []
  const avisos: string[] = []
  const eventos: EventoDaFila[] = []
  const concluidas: string[] = []
  const emAndamento = new Map<string, (erro?: Error) => void>()
  const emVigor = { simultaneos: 1, tetoDeEspera: 20, minutosParaResponder: 1, ...opcoes }
  const fila = new FilaDeAtendimento<MensagemDaFila & { texto: string }>(emVigor, {
    agora: () => relogio.agora,
    temQuemAtenda: () => relogio.trabalhando,
    deixarEsperando: async ({ chatId }) => void passadas.push(chatId),
    executar: ({ chatId }, lote) =>
      new Promise((resolver, rejeitar) => {
        lotes.push(lote.map(({ texto }) => texto))
        emAndamento.set(chatId, (erro) => (erro ? rejeitar(erro) : resolver(undefined)))
      }),
    async avisar({ chatId, slot }, texto) {
      if (chatId === 'sem-sinal') throw new Error('caiu')
      avisos.push(`${slot}|${chatId}: ${texto}`)
    },
    registrar: (evento) => void eventos.push(evento),
  })
  const escrever = (
    chatId: string,
    texto = chatId,
    { slot = 0, trabalho = 'ordens', semFila = false, pessoa = chatId } = {},
  ) => {
    const concluir = () => void concluidas.push(texto)
    return fila.entrar(de(chatId, slot), { pessoa, texto, trabalho, concluir }, semFila)
  }
  const esperarComMenu = (...chats: string[]) => {
    for (const chatId of chats) {
      escrever(chatId)
      fila.marcarPerguntado(de(chatId))
    }
  }
  const terminar = (chatId: string, erro?: Error) => {
    emAndamento.get(chatId)?.(erro)
    return umaVolta()
  }
  const passar = (ms: number) => {
    relogio.agora += ms
    fila.tique()
  }
  return {
    relogio,
    passadas,
    fila,
    emVigor,
    lotes,
    avisos,
    eventos,
    concluidas,
    escrever,
    esperarComMenu,
    terminar,
    passar,
  }
}

test('as vagas, a espera e o teto: quem não cabe não fica, e ninguém sai por causa dele', () => {
  const { fila, escrever, concluidas } = montar({ simultaneos: 2, tetoDeEspera: 3 })
  expect([...'123456'].map((chat) => escrever(chat))).toEqual([
    { tipo: 'atender-agora' },
    { tipo: 'atender-agora' },
    { tipo: 'entrou-na-fila', naFrente: 0 },
    { tipo: 'entrou-na-fila', naFrente: 1 },
    { tipo: 'entrou-na-fila', naFrente: 2 },
    { tipo: 'fila-cheia', naFrente: 3 },
  ])
  expect(fila.estado()).toEqual({
    servindo: ['0|1', '0|2'],
    espera: ['0|3', '0|4', '0|5'],
    pendentes: { '0|1': 0, '0|2': 0, '0|3': 1, '0|4': 1, '0|5': 1 },
  })
  expect(concluidas).toEqual([])
})

test('parada, ela não chama ninguém: volta de onde estava, ou quem ia ser chamado fica com uma pessoa', async () => {
  const { relogio, passadas, fila, lotes, avisos, eventos, escrever, esperarComMenu, terminar, passar } =
    montar()
  escrever('a')
  esperarComMenu('b', 'c')
  escrever('grupo')
  relogio.trabalhando = false
  await terminar('a')
  passar(MINUTO)
  passar(4 * MINUTO)
  // Ninguém sai por não ter respondido a quem não o chamaria, e quem não sabe da fila não ouve da pausa.
  expect(fila.estado().espera).toHaveLength(3)
  expect(avisos).toEqual([`0|b: ${TEXTOS_DA_FILA.pausa}`, `0|c: ${TEXTOS_DA_FILA.pausa}`])

  relogio.trabalhando = true
  fila.ajustar({ simultaneos: 1, tetoDeEspera: 20, minutosParaResponder: 1 })
  expect(lotes).toEqual([['a'], ['b']])
  passar(MINUTO / 2)

  relogio.trabalhando = false
  passar(MINUTO)
  passar(5 * MINUTO)
  expect([passadas, fila.estado().espera]).toEqual([['c'], []])
  expect(eventos.filter((evento) => evento.tipo === 'saiu' && evento.motivo !== 'parada')).toEqual([])
})

test('o gestor é atendido por cima das vagas, mesmo sem fila de espera', () => {
  const { escrever, lotes } = montar({ tetoDeEspera: 0 })
  escrever('a')
  expect(escrever('gestor', 'ordem', { semFila: true })).toEqual({ tipo: 'atender-agora' })
  expect(escrever('b')).toEqual({ tipo: 'fila-cheia', naFrente: 0 })
  expect(lotes).toEqual([['a'], ['ordem']])
})

test('a rajada vira um lote sem perder a vaga, e o que passa de 20 é solto, do mais antigo', async () => {
  const { escrever, terminar, lotes, concluidas } = montar()
  escrever('a')
  escrever('b')
  const rajada = Array.from({ length: 25 }, (_, n) => `m${n}`)
  expect(rajada.map((texto) => escrever('a', texto)).at(-1)).toEqual({ tipo: 'juntou', pendentes: 20 })
  expect(concluidas).toEqual(rajada.slice(0, 5))
  expect(lotes).toHaveLength(1)
  await terminar('a')
  await terminar('a')
  expect(lotes).toEqual([['a'], rajada.slice(5), ['b']])
})

test('a conversa animada de um grupo não leva a chamada que veio antes dela', async () => {
  const { escrever, terminar, lotes, concluidas } = montar()
  escrever('g')
  escrever('g', 'Ziva, e a nota?', { trabalho: 'chamada' })
  for (let n = 0; n < 25; n++) escrever('g', `m${n}`)
  expect(concluidas).toEqual(['m0', 'm1', 'm2', 'm3', 'm4'])
  await terminar('g')
  expect(lotes.at(-1)).toEqual(['Ziva, e a nota?'])
})

test('trabalhos diferentes saem em lotes diferentes, em ordem, e a falha de um não leva os outros', async () => {
  const { escrever, terminar, lotes, eventos, concluidas } = montar()
  escrever('g')
  escrever('b')
  escrever('g', 'Ziva, 1', { trabalho: 'chamada' })
  escrever('g', 'Ziva, 2', { trabalho: 'chamada' })
  escrever('g', 'conversa')
  escrever('g', 'Ziva, 3', { trabalho: 'chamada' })
  await terminar('g')
  await terminar('g', new Error('quebrou'))
  await terminar('g')
  await terminar('g')
  expect(lotes).toEqual([['g'], ['Ziva, 1', 'Ziva, 2'], ['conversa'], ['Ziva, 3'], ['b']])
  expect(concluidas).toEqual(['g', 'Ziva, 1', 'Ziva, 2', 'conversa', 'Ziva, 3'])
  expect(eventos[0]).toEqual({ tipo: 'erro', chatId: 'g', detalhe: 'quebrou' })
})

test('o mesmo contato em outro número é outra conversa, com o seu menu e os seus avisos', () => {
  const { fila, escrever, avisos } = montar()
  escrever('b')
  expect(escrever('a', 'na loja', { slot: 2 })).toEqual({ tipo: 'entrou-na-fila', naFrente: 0 })
  fila.marcarPerguntado(de('a', 2))
  expect(fila.lerMenuDaFila(de('a'), '2')).toBe('nao-se-aplica')
  expect(fila.lerMenuDaFila(de('a', 2), '2')).toBe('sair')
  expect(avisos).toEqual([`2|a: ${TEXTOS_DA_FILA.saiuDaFila}`])
})

test('o "2" que chega logo depois de ele ser chamado ainda é para a fila; o resto, e o de mais tarde, não', async () => {
  const { fila, escrever, esperarComMenu, terminar, passar } = montar()
  escrever('a')
  esperarComMenu('b')
  await terminar('a')
  const ler = (texto: string) => fila.lerMenuDaFila(de('b'), texto)
  expect(['2', '1', '3', 'oi'].map(ler)).toEqual([
    'ja-chamado',
    'ja-chamado',
    'nao-se-aplica',
    'nao-se-aplica',
  ])
  await terminar('b')
  expect(ler('2')).toBe('ja-chamado')
  passar(MINUTO)
  expect(ler('2')).toBe('nao-se-aplica')
})

test('o menu da fila é lido uma vez, e só de quem o recebeu', () => {
  const { fila, escrever, esperarComMenu, passar, eventos, concluidas } = montar()
  escrever('atendido')
  esperarComMenu('fica', 'sai', 'conversa')
  escrever('sem-menu')
  const ler = (chatId: string, texto: string) => fila.lerMenuDaFila(de(chatId), texto)
  expect([ler('fica', '1'), ler('sai', '2.'), ler('conversa', 'quanto custa?')]).toEqual([
    'aguardar',
    'sair',
    'outra-coisa',
  ])
  for (const chatId of ['fica', 'sai', 'sem-menu', 'atendido']) expect(ler(chatId, '2')).toBe('nao-se-aplica')
  passar(10 * MINUTO)
  expect(fila.estado().espera).toEqual(['0|fica', '0|conversa', '0|sem-menu'])
  expect(eventos).toEqual([{ tipo: 'saiu', chatId: 'sai', motivo: 'desistiu' }])
  expect(concluidas).toEqual(['sai'])
})

test('quem cala até o prazo sai, e o aviso que falha não para a fila', async () => {
  const { fila, escrever, esperarComMenu, passar, avisos, eventos, concluidas } = montar()
  escrever('a')
  esperarComMenu('sem-sinal', 'b')
  passar(MINUTO - 1)
  expect(fila.estado().espera).toHaveLength(2)
  passar(1)
  await umaVolta()
  expect(concluidas).toEqual(['sem-sinal', 'b'])
  expect(avisos).toEqual([`0|b: ${TEXTOS_DA_FILA.saiuPorSilencio}`])
  expect(eventos).toEqual([
    { tipo: 'saiu', chatId: 'sem-sinal', motivo: 'silencio' },
    { tipo: 'saiu', chatId: 'b', motivo: 'silencio' },
    { tipo: 'erro', chatId: 'sem-sinal', detalhe: 'não consegui avisar sobre a fila: caiu' },
  ])
})

test('quem termina o pedido enquanto a pergunta ainda sai não se calou, e ainda pode desistir', () => {
  const { fila, escrever, passar } = montar()
  escrever('a')
  escrever('b', 'oi')
  escrever('b', 'quero 2 calabresas pra retirar')
  fila.marcarPerguntado(de('b'))
  passar(10 * MINUTO)
  expect(fila.estado().espera).toEqual(['0|b'])
  expect(fila.lerMenuDaFila(de('b'), '2')).toBe('sair')
})

test('o tempo em que o computador dormiu não é silêncio de ninguém', () => {
  const { fila, escrever, esperarComMenu, passar } = montar()
  escrever('a')
  passar(0)
  esperarComMenu('b')
  passar(20 * MINUTO)
  expect(fila.estado().espera).toEqual(['0|b'])
  expect(fila.lerMenuDaFila(de('b'), '1')).toBe('aguardar')
  esperarComMenu('c')
  passar(MINUTO)
  expect(fila.estado().espera).toEqual(['0|b'])
})

test('a posição só é dita quando muda, e no máximo a cada 5 minutos', async () => {
  const { fila, escrever, esperarComMenu, terminar, passar, avisos } = montar()
  escrever('a')
  esperarComMenu('b', 'c', 'd')
  escrever('grupo')
  for (const chatId of 'bcd') fila.lerMenuDaFila(de(chatId), '1')
  const doUltimo = () => avisos.filter((aviso) => aviso.startsWith('0|d'))
  passar(5 * MINUTO)
  expect(avisos).toEqual([])

  await terminar('a')
  expect(avisos).toEqual([`0|b: ${TEXTOS_DA_FILA.suaVez}`])
  passar(5 * MINUTO)
  expect(doUltimo()).toEqual(['0|d: Continuo na fila com você: agora há 1 pessoa na sua frente.'])
  await terminar('b')
  passar(5 * MINUTO - 1)
  expect(doUltimo()).toHaveLength(1)
  passar(1)
  passar(5 * MINUTO)
  expect(doUltimo().slice(1)).toEqual(['0|d: Você é o próximo da fila — já falo com você.'])
  expect(avisos.join()).not.toContain('grupo')
})

test('mais vagas promovem na hora; menos vagas não interrompem ninguém', async () => {
  const { fila, emVigor, escrever, terminar, lotes } = montar()
  for (const chat of 'abcd') escrever(chat)
  fila.ajustar({ ...emVigor, simultaneos: 3 })
  expect(lotes.flat()).toEqual([...'abc'])
  fila.ajustar(emVigor)
  await terminar('a')
  await terminar('b')
  expect(fila.naFrenteDe(de('d'))).not.toBe(-1)
  await terminar('c')
  expect(lotes.flat()).toEqual([...'abcd'])
})

test('20 contatos em 2 vagas: cada um uma vez, em ordem, e nada sobra', async () => {
  const { fila, escrever, terminar, lotes, concluidas } = montar({ simultaneos: 2 })
  const chats = Array.from({ length: 20 }, (_, n) => `c${n}`)
  for (const chat of chats) escrever(chat)
  expect([fila.emAtendimento, fila.estado().espera.length]).toEqual([2, 18])
  for (const chat of chats) await terminar(chat)
  expect(lotes.flat()).toEqual(chats)
  expect(concluidas).toEqual(chats)
  expect(fila.ocupada).toBe(false)
})

test('quem escreve em muitas conversas tem um lugar só, e as outras dele não contam na frente de ninguém', async () => {
  const { escrever, terminar, lotes, avisos } = montar({ simultaneos: 2, tetoDeEspera: 1 })
  const doX = { pessoa: 'x' }
  const decisoes = ['g1', 'g2', 'g3', 'x'].map((chat) => escrever(chat, chat, doX).tipo)
  expect(decisoes).toEqual(['atender-agora', 'vem-depois', 'vem-depois', 'vem-depois'])
  expect(escrever('ana')).toEqual({ tipo: 'atender-agora' })
  expect(escrever('bia')).toEqual({ tipo: 'entrou-na-fila', naFrente: 0 })
  await terminar('g1')
  expect(lotes.flat()).toEqual(['g1', 'ana', 'bia'])
  for (const chat of ['ana', 'bia', 'g2', 'g3', 'x']) await terminar(chat)
  expect(lotes.flat()).toEqual(['g1', 'ana', 'bia', 'g2', 'g3', 'x'])
  expect(avisos).toEqual([])
})

test('em um grupo, quem ainda não tem lugar é atendido na hora, e a conversa do grupo anda em ordem', async () => {
  const { escrever, terminar, lotes } = montar({ simultaneos: 8 })
  escrever('x')
  escrever('grupo', 'do x', { pessoa: 'x' })
  escrever('grupo', 'da ana', { pessoa: 'ana' })
  expect(lotes).toEqual([['x'], ['do x', 'da ana']])
  // Quem não para de escrever no grupo não deixa para trás a própria conversa.
  escrever('ana')
  escrever('grupo', 'de novo', { pessoa: 'ana' })
  await terminar('grupo')
  expect(lotes.slice(2)).toEqual([['ana']])
  await terminar('ana')
  expect(lotes.slice(3)).toEqual([['de novo']])
})

test('esvaziada, a fila solta tudo sem avisar nem atender mais ninguém', async () => {
  const { fila, escrever, esperarComMenu, terminar, lotes, avisos, concluidas } = montar()
  escrever('a')
  escrever('a', 'mais uma')
  esperarComMenu('b')
  fila.esvaziar()
  await terminar('a')
  expect(concluidas).toEqual(['mais uma', 'b', 'a'])
  expect([lotes, avisos, fila.ocupada]).toEqual([[['a']], [], false])
})

test.each([
  [' 2 ', 2],
  ['1.', 1],
  ['(2)', 2],
  ['"1"', 1],
  ['“2”', 2],
  ['10', 10],
  ['100', null],
  ['1 pessoa', null],
  ['quero a 1', null],
  ['', null],
  ['1️⃣', null],
  ['Não, obrigada!', 2],
  ['não quero, muito obrigado', 2],
  ['Sair da fila', 2],
  ['Sim, por favor', 1],
  ['aguardar na fila', 1],
  ['sim, de chocolate', null],
  ['obrigada', null],
  ['não demora, obrigada', null],
])('a resposta %j é lida como %j', (texto, numero) => expect(escolhaNaFila(texto)).toBe(numero))
