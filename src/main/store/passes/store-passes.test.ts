import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import { marcaDeTexto } from '#main/store/atendimento/ofertas'
import { TEXTO_VOU_CHAMAR_ALGUEM } from '#main/store/atendimento/quem-atende'
import { Store } from '#main/store/store'

const CLIENTE = '5541999998888@c.us'
const DO_CLIENTE = conversaCom(CLIENTE)
const OUTRO = '777777@lid'
const HORA = 3_600_000
const INICIO = Date.parse('2026-03-10T12:00:00.000Z')

const em = pastaDeTeste(INICIO)
let falhas: string[] = []

beforeEach(() => {
  falhas = []
  vi.mocked(console.error).mockImplementation((...linha) => void falhas.push(linha.join(' ')))
})

const abrir = () => new Store(em)
const emTodosOsArquivos = () =>
  readdirSync(em('.'))
    .map((nome) => readFileSync(em(nome), 'utf8'))
    .join()
/** Uma gravação para o arquivo, e outra para a cópia. */
async function sairDoDisco(store: Store): Promise<void> {
  for (let vez = 0; vez < 2; vez++) await deixarGravar(store, 2 * 60_000)
}
const passesNoRelatorio = (store: Store) =>
  store.state.logs
    .filter((registro) => registro.kind === 'passe-para-humano')
    .map(({ summary }) => summary.slice(0, 20))

function equipeComAtendente(store: Store): string {
  const id = store.listAnts()[0]?.id ?? ''
  store.setHired(id, true)
  store.setInstrucoes(id, 'Atenda os clientes.')
  return id
}

function escrever(store: Store, chatId: string, channelId: string, name = ' Cliente '): void {
  const from = { kind: 'sistema' as const, id: chatId, name }
  store.appendMessage({
    id: crypto.randomUUID(),
    channelId,
    from,
    text: 'oi',
    createdAt: new Date().toISOString(),
  })
}

test('um cliente passa para uma pessoa, volta no prazo, cai no piloto e some do disco', async () => {
  let store = abrir()
  const ana = equipeComAtendente(store)
  store.adicionarNumeroWhatsApp('Loja')
  escrever(store, CLIENTE, 'whatsapp:1')

  expect(store.passarParaHumano(CLIENTE, { por: 'obrela', obrelaId: ana, motivo: 'desconto' })).toMatchObject(
    {
      obrelaId: ana,
      slot: 1,
      devolveEm: '2026-03-10T18:00:00.000Z',
    },
  )
  store.passarParaHumano(CLIENTE, { por: 'gestor' })
  expect(passesNoRelatorio(store)).toEqual(['Passou uma conversa '])
  const passes = store.conversasComHumano()

  store.gravarAgora()
  store = abrir()
  expect(store.conversasComHumano()).toEqual(passes)

  vi.setSystemTime(INICIO + 6 * HORA - 1)
  expect(store.donoDaConversa(DO_CLIENTE)).toBe('humano')
  vi.setSystemTime(INICIO + 6 * HORA)
  expect([store.donoDaConversa(DO_CLIENTE), store.donoDaConversa(DO_CLIENTE)]).toEqual(['obrela', 'obrela'])
  expect(passesNoRelatorio(store)).toEqual(['Passou uma conversa ', 'Uma conversa do What'])
  await sairDoDisco(store)
  expect(emTodosOsArquivos()).not.toContain('devolveEm')
  vi.setSystemTime(INICIO + 6 * HORA)

  const contatos = [{ numero: '41 99999-8888', apelido: 'Rui' }]
  store.setConfigPiloto({ ligadoEm: [1], contatos: [] })
  expect(store.portaoDoPiloto(DO_CLIENTE).porque).toBe('modo-desligado')
  const segurado = { bloqueado: true, porque: 'fora-da-lista', semPasse: false }
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1))).toEqual({ ...segurado, reservouAgora: true })
  vi.setSystemTime(INICIO + 7 * HORA)
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1))).toEqual({ ...segurado, reservouAgora: false })
  expect(store.conversasComHumano()).toMatchObject([
    { desde: '2026-03-10T18:00:00.000Z', por: 'gestor', slot: 1 },
  ])

  store.setConfigPiloto({ ligadoEm: [1], contatos })
  expect(store.donoDaConversa(conversaCom(CLIENTE, 1))).toBe('humano')
  expect(store.devolverParaObrela(CLIENTE, 'gestor')).toBe(true)
  // O piloto o segurou, e o que ele escreveu pode ter ficado sem ninguém.
  expect(store.emAberto()).toHaveLength(2)
  expect(store.devolverParaObrela(CLIENTE, 'gestor')).toBe(false)
  expect(store.portaoDoPiloto(conversaCom(CLIENTE, 1))).toMatchObject({
    bloqueado: false,
    porque: 'na-lista',
  })

  writeFileSync(
    store.resgate,
    JSON.stringify({ aviso: 'a', piloto: { contatos: [...contatos, { numero: '4133334444' }] } }),
  )
  store.setConfigPiloto({ ligadoEm: [1], contatos: [] })
  expect(JSON.parse(readFileSync(store.resgate, 'utf8')).piloto.contatos).toEqual([{ numero: '4133334444' }])

  // Entre os que esperam, ele fica uma semana desde que a conversa voltou.
  vi.setSystemTime(INICIO + (7 * 24 + 7) * HORA)
  store.podarFeedWhatsApp()
  await sairDoDisco(store)
  expect(emTodosOsArquivos()).not.toMatch(/99999-?8888|Rui/)
  expect(falhas).toEqual([])
})

const PERGUNTA = marcaDeTexto('tem telha')
const RESPOSTA = 'Rui Prado'
type Remocao = [caso: string, rastro: string, remover: (store: Store) => unknown]
const semOGestor: Remocao[] = [
  ['a resposta à opção que terminou', RESPOSTA, (store) => store.concluirOpcao(DO_CLIENTE)],
  ['a resposta a quem foi atendido', RESPOSTA, (store) => store.lembrarFala(DO_CLIENTE, 'resposta')],
  ['a resposta de quem passou a uma pessoa', RESPOSTA, (store) => store.passarParaHumano(CLIENTE)],
  [
    'a resposta de quem pediu o menu',
    RESPOSTA,
    (store) => store.avaliarMensagemDoCliente(DO_CLIENTE, 'menu'),
  ],
  [
    'a resposta que ele vai dar de novo',
    RESPOSTA,
    (store) => store.anotarNaOpcao(DO_CLIENTE, 'pedido', { mensagens: 2, pergunta: 'nome', respostas: [] }),
  ],
  ['a pergunta de quem escolheu', PERGUNTA, (store) => store.avaliarMensagemDoCliente(DO_CLIENTE, '1')],
  [
    'a pergunta de quem recomeçou',
    PERGUNTA,
    (store) => store.avaliarMensagemDoCliente(DO_CLIENTE, 'oi', INICIO + 4 * HORA),
  ],
  ['a conversa calada há três dias', 'menuVisto', (store) => store.podarFeedWhatsApp(INICIO + 73 * HORA)],
]
const doGestor: Remocao[] = [
  ['o passe devolvido', 'pediu desconto', (store) => store.devolverParaObrela(OUTRO, 'gestor')],
  [
    'o apelido tirado do piloto',
    'Dona Lia',
    (store) => store.setConfigPiloto({ contatos: [{ numero: '4133334444' }] }),
  ],
]

test.each(doGestor)('sai na hora do arquivo e da cópia: %s', (_, rastro, remover) => {
  const store = comRastro(rastro)
  remover(store)
  expect(emTodosOsArquivos()).not.toContain(rastro)
})

test.each(semOGestor)('sai do arquivo e da cópia sem que mais nada mude: %s', async (_, rastro, remover) => {
  const store = comRastro(rastro)
  remover(store)
  await sairDoDisco(store)
  expect(emTodosOsArquivos()).not.toContain(rastro)
})

function comRastro(rastro: string): Store {
  const store = abrir()
  const ana = equipeComAtendente(store)
  store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: ana }] })
  store.setConfigPiloto({ contatos: [{ numero: '4133334444', apelido: 'Dona Lia' }] })
  const menu = store.avaliarMensagemDoCliente(DO_CLIENTE, 'oi') ?? expect.fail('sem menu')
  store.registrarMenuEnviado(DO_CLIENTE, menu)
  // Só depois de ler o menu ele pode errar a escolha.
  vi.setSystemTime(Date.now() + 60_000)
  store.avaliarMensagemDoCliente(DO_CLIENTE, 'Tem telha?')
  store.abrirOpcao(DO_CLIENTE, 'pedido', { mensagens: 2, respostas: [['nome', RESPOSTA]] })
  store.passarParaHumano(OUTRO, { por: 'gestor', motivo: 'pediu desconto' })
  // Nada disso tirou dado de ninguém: espera a gravação em lote.
  expect(emTodosOsArquivos()).not.toContain(rastro)
  store.gravarRemocao()
  expect(emTodosOsArquivos()).toContain(rastro)
  return store
}

test('o relatório conta cada passe em nome de quem atenderia, e encurtar o prazo vale para os que já existem', () => {
  const store = abrir()
  const ana = equipeComAtendente(store)
  store.setConfigPiloto({ ligadoEm: [0] })
  store.portaoDoPiloto(conversaCom(OUTRO))
  expect(store.passarParaHumano(CLIENTE, { obrelaId: 'ninguem' })).not.toHaveProperty('obrelaId')

  store.setConfigAtendimento({ minutosComHumano: 90 })
  vi.setSystemTime(INICIO + 1.5 * HORA)
  expect(store.conversasComHumano()).toEqual([])
  store.passarParaHumano(CLIENTE, { por: 'gestor' })
  const relatados = store.state.logs.map(({ antId, summary }) => `${antId} ${/\d+ h/.exec(summary)}`)
  expect(relatados).toEqual([`${ana} 6 h`, 'sistema 6 h', 'sistema 2 h'])
})

test('quem conta com uma pessoa ainda está com ela de manhã, quando já não dava tempo de alguém ver a conversa', () => {
  // Uma terça-feira, com gente das 8 às 18 no relógio do computador.
  const as = (dia: number, hora: number, minuto = 0) => new Date(2026, 2, dia, hora, minuto)
  const casos: [quando: Date, por: string, devolve: Date][] = [
    [as(10, 16, 59), 'obrela', as(10, 22, 59)],
    [as(10, 17), 'obrela', as(11, 13)],
    [as(10, 20), 'obrela', as(11, 14)],
    [as(10, 20), 'gestor', as(11, 2)],
  ]
  for (const [quando, por, devolve] of casos) {
    const store = abrir()
    store.setConfigAtendimento({})
    const passe = store.passarParaHumano(CLIENTE, { por }, quando.getTime())
    expect(passe?.devolveEm, `${quando}`).toBe(devolve.toISOString())
  }
})

test('o horário das pessoas que o gestor nunca escolheu não é dito nem aplicado, mesmo que ele salve outra coisa', async () => {
  const sabado = new Date(2026, 2, 14, 21).getTime()
  vi.setSystemTime(sabado)
  const naNoiteDeSabado = (store: Store) => [
    store.avisoDaPassagem(sabado).texto,
    store.passarParaHumano(CLIENTE, {}, sabado)?.devolveEm,
  ]
  const semHorario = [TEXTO_VOU_CHAMAR_ALGUEM, new Date(sabado + 6 * HORA).toISOString()]
  let store = abrir()
  expect(naNoiteDeSabado(store)).toEqual(semHorario)

  const outraCoisa = { ...store.getConfigAtendimento(), tetoDaFila: 5, horarioPorEscolher: true }
  store.setConfigAtendimento(outraCoisa)
  await deixarGravar(store)
  store = abrir()
  expect(store.getConfigAtendimento()).toMatchObject({ tetoDaFila: 5, horarioPorEscolher: true })
  expect(naNoiteDeSabado(store)).toEqual(semHorario)

  store.setConfigAtendimento({ ...outraCoisa, horarioPorEscolher: false })
  expect(naNoiteDeSabado(store)).toEqual([
    expect.stringContaining('seg a sex, 08:00 às 18:00'),
    new Date(2026, 2, 16, 14).toISOString(),
  ])
})

test('quando o relógio do computador volta, a conversa continua com a pessoa, pelo prazo de sempre', () => {
  const aberta = abrir()
  aberta.passarParaHumano(CLIENTE, { por: 'gestor' })
  aberta.gravarAgora()
  // O aplicativo é reaberto no dia anterior.
  const ontem = INICIO - 24 * HORA
  vi.setSystemTime(ontem)
  const store = abrir()
  store.podarFeedWhatsApp()
  expect(store.conversasComHumano()).toMatchObject([{ devolveEm: new Date(ontem + 6 * HORA).toISOString() }])
  vi.setSystemTime(ontem + 6 * HORA - 1)
  expect(store.donoDaConversa(DO_CLIENTE)).toBe('humano')
  vi.setSystemTime(ontem + 6 * HORA)
  expect(store.donoDaConversa(DO_CLIENTE)).toBe('obrela')
})

test('assumir de novo uma conversa calada há tempo a mantém no número dela', () => {
  const store = abrir()
  escrever(store, CLIENTE, 'whatsapp:1')
  store.passarParaHumano(CLIENTE, { por: 'gestor' })
  vi.setSystemTime(INICIO + HORA)
  store.podarFeedWhatsApp()
  expect(store.listMessages('whatsapp:1')).toEqual([])
  expect(store.passarParaHumano(CLIENTE, { por: 'gestor' })?.slot).toBe(1)
})

test('o portão deixa passar o gestor e o grupo guardado, e segura o resto', () => {
  const store = abrir()
  store.setConfigPiloto({ ligadoEm: [0] })
  store.setContatoDoGestor({ ativo: true, numero: '41 99999-8888' })
  const grupo = '554133334444-16@g.us'
  const porque = (chat: string) => Object.values(store.portaoDoPiloto(conversaCom(chat))).join(' ')

  expect(porque(grupo)).toBe('true grupo true false')
  store.definirGruposGuardados(() => new Set([grupo]))
  expect(porque(grupo)).toBe('false grupo-guardado false false')
  store.definirGruposGuardados(() => {
    throw new Error('disco')
  })
  expect(porque(grupo)).toBe('true grupo false false')
  expect(porque('554199998888@c.us')).toBe('false gestor false false')
  expect(porque(OUTRO)).toBe('true sem-numero true false')
  expect(porque('qualquer coisa')).toBe('true sem-numero false true')
})

test('o número digitado errado não apaga o gestor, e o que sai do cadastro sai do disco', () => {
  const store = abrir()
  store.setContatoDoGestor({ ativo: true, numero: '41 99999-8888' })
  expect(store.setContatoDoGestor({ ativo: true, numero: '9999-8888', nome: 'Rui' })).toMatchObject({
    config: { ativo: true, numero: '5541999998888', nome: 'Rui' },
    numeroRecusado: true,
    identidadeSaiu: false,
  })
  expect(store.setContatoDoGestor({ ativo: true, numero: '4133334444' }).identidadeSaiu).toBe(true)
  expect(emTodosOsArquivos()).not.toContain('99998888')
})

test('quem escreveu há pouco: uma linha por pessoa, e para "Sou eu" só o número principal', () => {
  const store = abrir()
  escrever(store, OUTRO, 'whatsapp')
  escrever(store, '554133334444-16@g.us', 'whatsapp')
  vi.setSystemTime(INICIO + 1)
  escrever(store, CLIENTE, 'whatsapp:1')
  vi.setSystemTime(INICIO + 2)
  escrever(store, OUTRO, 'whatsapp:1')

  const outro = { chatId: OUTRO, numero: '', nome: 'Cliente' }
  const cliente = {
    chatId: CLIENTE,
    numero: '5541999998888',
    nome: 'Cliente',
    quando: '2026-03-10T12:00:00.001Z',
  }
  expect(store.numerosDoFeed()).toEqual([{ ...outro, quando: '2026-03-10T12:00:00.002Z' }, cliente])
  expect(store.numerosDoFeed(0)).toHaveLength(1)
  expect(store.chatsDoFeed()).toEqual([{ ...outro, quando: '2026-03-10T12:00:00.000Z' }])

  // Quem não pôs nome no WhatsApp chega ao feed com o número no lugar.
  vi.setSystemTime(INICIO + 3)
  escrever(store, CLIENTE, 'whatsapp', cliente.numero)
  expect(store.chatsDoFeed()[0]).toMatchObject({ chatId: CLIENTE, nome: '' })
})

test('cada campo dos contatos trocado por cada tipo de valor ainda abre e responde', () => {
  const inteira = abrir()
  const ana = equipeComAtendente(inteira)
  inteira.passarParaHumano(CLIENTE, { por: 'obrela', obrelaId: ana, motivo: 'desconto' })
  inteira.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '4133334444' }] })
  inteira.setContatoDoGestor({ ativo: true, numero: '41 98888-7777' })
  inteira.lembrarConversaDoGestor(ana)
  // Uma conversa sob um id antigo: a abertura a devolve mexendo nos contatos ainda não conferidos.
  const from = { kind: 'ant' as const, id: 'antiga', name: inteira.getAnt(ana)?.name ?? '' }
  inteira.appendMessage({
    id: 'm1',
    channelId: 'antiga',
    from,
    text: 'oi',
    createdAt: new Date().toISOString(),
  })
  inteira.gravarAgora()
  const texto = readFileSync(inteira.file, 'utf8')
  const chaves = ['passesParaHumano', 'piloto', 'gestor', 'conversaDoGestor']

  for (const caminho of chaves.flatMap((chave) => caminhosEm(JSON.parse(texto)[chave], [chave]))) {
    for (const valor of [null, 1e300, 'x', [null], { toString: 1 }]) {
      writeFileSync(inteira.file, JSON.stringify(trocar(JSON.parse(texto), caminho, valor)))
      const store = abrir()
      store.donoDaConversa(DO_CLIENTE)
      store.pontoDoMenu(DO_CLIENTE)
      store.portaoDoPiloto(conversaCom(OUTRO))
      store.quemOGestorChamou('oi')
      expect(falhas, `${caminho.join('.')} = ${JSON.stringify(valor)}`).toEqual([])
    }
  }
})

test('na abertura o gestor fica sabendo do que não deu para ler', () => {
  const antes = abrir()
  equipeComAtendente(antes)
  antes.gravarAgora()
  const estado = JSON.parse(readFileSync(antes.file, 'utf8'))
  estado.piloto = { ativo: 'sim', contatos: [{ numero: '9999-8888' }] }
  estado.gestor = { ativo: true, numero: '9999-8888' }
  writeFileSync(antes.file, JSON.stringify(estado))
  writeFileSync(antes.resgate, JSON.stringify({ piloto: estado.piloto, gestor: estado.gestor }))

  const store = abrir()
  expect(store.pilotoLigadoEm(0)).toBe(true)
  expect(store.porApagar()).toEqual([{ ate: expect.any(Number) }])
  const avisos = store.state.logs.filter((registro) => registro.kind === 'erro').map(({ summary }) => summary)
  expect(avisos.map((aviso) => aviso.slice(0, 25))).toEqual([
    '1 número(s) da lista do m',
    'O modo piloto está gravad',
    'O seu número em Configura',
  ])
  expect(emTodosOsArquivos()).not.toContain('9999-8888')
})

function caminhosEm(valor: unknown, ate: string[]): string[][] {
  const filhos = typeof valor === 'object' && valor !== null ? Object.entries(valor) : []
  return [ate, ...filhos.flatMap(([chave, filho]) => caminhosEm(filho, [...ate, chave]))]
}

function trocar(estado: Record<string, unknown>, caminho: string[], valor: unknown): Record<string, unknown> {
  const [chave = '', ...resto] = caminho
  const novo = resto.length > 0 ? trocar(estado[chave] as Record<string, unknown>, resto, valor) : valor
  estado[chave] = novo
  return estado
}
