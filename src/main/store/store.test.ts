import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { conversaCom } from '#apoio/conversa'
import { deixarGravar, pastaDeTeste } from '#apoio/pasta'
import type { Autor, HillMessage } from '#shared/mensagens'
import { roteiroDeExemplo } from './atendimento/atendimento'
import { MARCA_CONTATO_REMOVIDO } from './retencao/redacao'
import { Store } from './store'

const CLIENTE = '5541999998888@c.us'
const DO_CLIENTE = conversaCom(CLIENTE)
const MINUTO = 60_000
const HORA = 60 * MINUTO
const AGORA = new Date(2026, 2, 10, 12).getTime()

const em = pastaDeTeste(AGORA)

const abrir = () => new Store(em)
const noDisco = () => readdirSync(em('.')).map((nome) => readFileSync(em(nome), 'utf8'))

const AUTORES: Record<string, Autor> = {
  gestor: { kind: 'gestor', id: 'gestor', name: 'Você' },
  obrela: { kind: 'ant', id: 'bia', name: 'Bia' },
  cliente: { kind: 'sistema', id: CLIENTE, name: 'Rui Prado' },
}
function escrever(
  store: Store,
  quem: keyof typeof AUTORES,
  channelId: string,
  text: string,
  idade = 0,
  resto: Partial<HillMessage> = {},
): HillMessage {
  const from = AUTORES[quem] ?? expect.fail(quem)
  const createdAt = new Date(Date.now() - idade).toISOString()
  return store.appendMessage({ id: crypto.randomUUID(), channelId, from, text, createdAt, ...resto })
}
const textos = (store: Store) => store.listMessages().map((mensagem) => mensagem.text)

test('um cliente passa pelo menu, por uma pessoa e pelo piloto; esquecido, não sobra rastro dele no disco', () => {
  const store = abrir()
  const obrela = store.listAnts()[0] ?? expect.fail('sem equipe')
  store.setHired(obrela.id, true)
  store.setConfigAtendimento({ roteiros: [{ ...roteiroDeExemplo(), ativo: true, obrelaId: obrela.id }] })

  const dizer = (texto: string) => {
    escrever(store, 'cliente', 'whatsapp', texto)
    store.appendLog({
      id: crypto.randomUUID(),
      antId: obrela.id,
      at: new Date().toISOString(),
      kind: 'whatsapp-recebido',
      sobre: 'contato',
      summary: `Mensagem de Rui Prado: ${texto}`,
    })
    return store.avaliarMensagemDoCliente(DO_CLIENTE, texto)
  }
  const menu = dizer('oi, preciso de telhas') ?? expect.fail('sem menu')
  store.registrarMenuEnviado(DO_CLIENTE, menu)
  expect(dizer('1')?.opcao?.id).toBe('orcamento')
  expect(dizer('quero falar com uma pessoa')?.motivo).toBe('pediu-gente')
  expect(dizer('alguém aí?')).toBeNull()
  expect(store.devolverParaObrela(CLIENTE, 'gestor')).toBe(true)
  store.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '41 98888-7777', apelido: 'Ana' }] })
  expect(store.portaoDoPiloto(DO_CLIENTE)).toMatchObject({ bloqueado: true, reservouAgora: true })

  escrever(store, 'obrela', obrela.id, '🔔 Ligar para (41) 99999-8888 sobre o orçamento')
  escrever(store, 'obrela', obrela.id, '🔔 **Recado de um cliente**\nRui Prado: telhas', 0, {
    citaContatos: true,
  })
  escrever(store, 'obrela', 'saiu-do-catalogo', 'Rui Prado quer telhas')
  store.setResumo(obrela.id, 'PESSOAS:\n- Rui Prado: quer telhas, 41 99999-8888', new Date().toISOString())
  store.gravarAgora()
  store.gravarAgora()
  expect(noDisco().every((conteudo) => conteudo.includes('Rui Prado'))).toBe(true)

  expect(store.esquecerConteudoDeTerceiros('desconexao')).toEqual({
    mensagensDeCanais: 2,
    resumos: 1,
    logs: 4,
    canaisOrfaos: 1,
    passesParaHumano: 1,
    atendimentos: 1,
  })
  expect(readdirSync(em('.')).sort()).toEqual(['talvim-state.json', 'talvim-state.json.bak'])
  for (const conteudo of noDisco()) {
    for (const rastro of ['99999', '9999-8888', 'Rui', 'Prado', 'telhas', 'alguém aí']) {
      expect(conteudo).not.toContain(rastro)
    }
    expect(conteudo).toContain(`🔔 Ligar para ${MARCA_CONTATO_REMOVIDO} sobre o orçamento`)
    expect(conteudo).toContain('5541988887777')
  }
  expect(abrir().avaliarMensagemDoCliente(DO_CLIENTE, '2')?.situacao).toBe('primeiro-contato')
})

test('o feed vive 30 minutos, em todos os números, e o que sobra de uma gravação vai junto', async () => {
  const store = abrir()
  escrever(store, 'cliente', 'whatsapp', 'velha', 30 * MINUTO)
  escrever(store, 'cliente', 'whatsapp:3', 'quase', 30 * MINUTO - 1)
  escrever(store, 'cliente', 'whatsapp:3', 'do futuro', -2 * MINUTO)
  escrever(store, 'cliente', 'whatsapp:2', 'sem data', 0, { createdAt: 'ontem' })
  for (const canal of ['whatsapp', 'whatsapp:3']) store.marcarVisto(canal)
  expect(store.podarFeedWhatsApp()).toBe(3)
  expect(textos(store)).toEqual(['quase'])
  expect(Object.keys(store.state.vistoEm)).toEqual(['whatsapp:3'])

  store.gravarAgora()
  const sobra = em('talvim-state.json.tmp')
  writeFileSync(sobra, 'quase')
  expect([store.podarFeedWhatsApp(), existsSync(sobra)]).toEqual([0, false])
  vi.advanceTimersByTime(1)
  expect(store.podarFeedWhatsApp()).toBe(1)
  for (let vez = 0; vez < 2; vez++) await deixarGravar(store, 2 * MINUTO)
  expect(noDisco().map((conteudo) => conteudo.includes('quase'))).toEqual([false, false])

  escrever(store, 'cliente', 'whatsapp', 'vence agora', 30 * MINUTO)
  store.gravarAgora()
  store.podarFeedWhatsApp()
  expect(noDisco().join()).toContain('vence agora')
  // Quem manda limpar não espera pelo que já tinha vencido.
  expect([store.limparFeedWhatsApp(), noDisco().join().includes('vence agora')]).toEqual([0, false])
})

test('depois de 24 horas o aviso perde o contato de quem escreveu, e a linha do gestor não', () => {
  const store = abrir()
  const bia = store.listAnts()[0]?.id ?? ''
  const aviso = escrever(store, 'obrela', bia, 'Ligar para 99999-8888', 24 * HORA - 1)
  escrever(store, 'gestor', bia, 'Anote 3222-1234', 48 * HORA)
  store.setResumo(bia, 'PENDENTE: ligar para 99999-8888', new Date(AGORA - 25 * HORA).toISOString())
  store.podarFeedWhatsApp()
  expect(textos(store)).toEqual(['Ligar para 99999-8888', 'Anote 3222-1234'])
  expect(store.getResumo(bia)).toEqual({
    texto: `PENDENTE: ligar para ${MARCA_CONTATO_REMOVIDO}`,
    ateEm: new Date(AGORA - 25 * HORA).toISOString(),
  })
  vi.advanceTimersByTime(1)
  store.podarFeedWhatsApp()
  expect(textos(store)[0]).toBe(`Ligar para ${MARCA_CONTATO_REMOVIDO}`)

  // Já varrida, a linha só volta a ser olhada se o texto mudar.
  store.state.messages[0] = { ...aviso, text: 'Ligar para 98888-7777' }
  store.podarFeedWhatsApp()
  expect(textos(store)[0]).toBe(`Ligar para ${MARCA_CONTATO_REMOVIDO}`)

  store.esquecerConteudoDeTerceiros('numero-novo')
  expect(textos(store)).toContain('Anote 3222-1234')
  store.esquecerConteudoDeTerceiros('pedido-do-gestor')
  expect(textos(store)).toContain(`Anote ${MARCA_CONTATO_REMOVIDO}`)
})

test('o telefone de um fornecedor, que nenhum cliente escreveu, só sai quando o gestor pede', () => {
  const guardada = abrir()
  const bia = guardada.listAnts()[0]?.id ?? ''
  escrever(guardada, 'obrela', bia, 'Farinha: 3222-1234', 48 * HORA, { semContato: true })
  guardada.gravarAgora()
  const store = abrir()
  store.podarFeedWhatsApp()
  store.esquecerConteudoDeTerceiros('numero-novo')
  expect(textos(store)).toEqual(['Farinha: 3222-1234'])
  store.esquecerConteudoDeTerceiros('pedido-do-gestor')
  expect(textos(store)).toEqual([`Farinha: ${MARCA_CONTATO_REMOVIDO}`])
})

test('quem ficou sem resposta continua na lista por uma semana, com o contato inteiro, e a limpeza o leva do disco', () => {
  const store = abrir()
  const deRui = {
    slot: 0,
    chatId: '5541999998888@c.us',
    nome: 'Rui',
    porque: 'Falhou.',
    contado: true,
  } as const
  const deixar = (id: string, idade: number) =>
    store.deixarEmAberto({ ...deRui, id, chegouEm: new Date(AGORA - idade).toISOString() })
  deixar('vencida', 7 * 24 * HORA)
  deixar('de sexta', 7 * 24 * HORA - 1)
  store.podarFeedWhatsApp()
  store.gravarAgora()
  expect(abrir().emAberto()).toMatchObject([{ ...deRui, id: 'de sexta' }])
  store.limparFeedWhatsApp()
  expect(noDisco().join()).not.toContain('Rui')
})

test('apagar o texto de um áudio deixa a linha com o rótulo, e só no feed', () => {
  const store = abrir()
  const audio = escrever(store, 'cliente', 'whatsapp', 'falei de telhas')
  const resposta = escrever(store, 'obrela', 'bia', 'combinado')
  const apagar = (rotulo: string) => store.apagarTextoDoFeed([audio.id, audio.id, resposta.id, 'x'], rotulo)
  expect(apagar(' ')).toEqual([])
  expect(apagar('🎤 áudio (texto apagado)')).toEqual([{ ...audio, text: '🎤 áudio (texto apagado)' }])
  expect(apagar('🎤 áudio (texto apagado)')).toEqual([])
  expect(noDisco().join()).not.toContain('telhas')
})

test('a memória de uma Obrela: os canais dela, na janela, sem avisos nem o que é do gestor', () => {
  const store = abrir()
  const via = { canal: 'whatsapp', slot: 0 } as const
  escrever(store, 'gestor', 'bia', 'sete dias', 7 * 24 * HORA)
  escrever(store, 'gestor', 'bia', 'antes', 7 * 24 * HORA + 1)
  escrever(store, 'obrela', 'grupo:ana+bia', 'grupo')
  escrever(store, 'obrela', 'grupo:ana+rui', 'outro grupo')
  escrever(store, 'cliente', 'whatsapp', 'feed')
  escrever(store, 'obrela', 'bia', '🔔 aviso')
  escrever(store, 'obrela', 'bia', 'com dado da empresa', 0, { semMemoria: true })
  escrever(store, 'gestor', 'bia', 'do celular', 0, { via })
  escrever(store, 'obrela', 'bia', 'do celular, com dado', 0, { via, semMemoria: true })
  escrever(store, 'gestor', 'bia', 'sem data', 0, { createdAt: 'ontem' })
  const lembrar = (...pedido: [number, boolean?]) =>
    store.mensagensParaMemoria('bia', ...pedido).map((mensagem) => mensagem.text)
  expect(lembrar(7)).toEqual(['sete dias', 'grupo', 'sem data'])
  expect(lembrar(7, true)).toEqual([
    'sete dias',
    'grupo',
    'com dado da empresa',
    'do celular',
    'do celular, com dado',
    'sem data',
  ])
  expect(store.mensagensAnterioresAMemoria('bia', 7).map((mensagem) => mensagem.text)).toEqual(['antes'])
})

test('o número removido leva tudo o que era dele, e o próximo no lugar começa do zero', () => {
  const store = abrir()
  const obrela = store.listAnts()[0] ?? expect.fail('sem equipe')
  const slots = () => store.numerosDeWhatsApp().map(({ slot, rotulo }) => `${slot} ${rotulo}`)
  expect(slots()).toEqual(['0 WhatsApp'])
  for (const rotulo of ['', '  Loja   do centro da cidade ', 'c', 'd', 'e', 'f', 'g']) {
    expect(store.adicionarNumeroWhatsApp(rotulo)).not.toBeNull()
  }
  expect(store.adicionarNumeroWhatsApp('h')).toBeNull()
  expect(slots().slice(0, 3)).toEqual(['0 Empresa', '1 Número 2', '2 Loja do centro da ci'])
  expect([store.renomearNumeroWhatsApp(2, ' '), store.renomearNumeroWhatsApp(0, 'x')]).toEqual([true, false])

  store.setHired(obrela.id, true)
  store.setAcesso(obrela.id, { numeros: [2, { slot: 2, ler: true }] })
  store.setConfigAtendimento({ roteiros: [{ slot: 2, ativo: true, obrelaId: obrela.id }, { slot: 1 }] })
  store.setConfigPiloto({ ligadoEm: [1, 2], contatos: [] })
  store.passarParaHumano(CLIENTE, { slot: 2 })
  escrever(store, 'cliente', 'whatsapp:2', 'quero telhas')
  store.marcarVisto('whatsapp:2')

  expect([store.removerNumeroWhatsApp(0), store.removerNumeroWhatsApp(2)]).toEqual([false, true])
  expect(noDisco().join()).not.toMatch(/telhas|5541999998888/)
  expect(store.adicionarNumeroWhatsApp('Nova')).toMatchObject({ slot: 2, rotulo: 'Nova' })
  expect(obrela.acessoCliente?.numeros).toEqual([])
  expect(store.getConfigAtendimento().roteiros.map(({ slot }) => slot)).toEqual([1])
  expect(store.pilotoLigadoEm(2)).toBe(false)
  expect([store.listMessages('whatsapp:2'), store.state.vistoEm]).toEqual([[], {}])
})

test('quem sai do perfil da empresa sai na hora do disco e da cópia', () => {
  const store = abrir()
  const salvar = (pessoas: object[]) =>
    store.setEmpresa({ nome: ' Telhas & Cia ', pessoas, atualizadoEm: 'x' })
  const rui = { nome: 'Rui', quemE: 'contador', chatId: CLIENTE }
  expect(
    salvar([{ nome: 'Ana' }, rui, { nome: ' RUI ', quemE: 'sócio', chatId: CLIENTE }, {}]),
  ).toMatchObject({
    nome: 'Telhas & Cia',
    pessoas: [
      { nome: 'Ana', quemE: '' },
      { nome: 'RUI', quemE: 'sócio', chatId: CLIENTE },
    ],
    atualizadoEm: new Date(AGORA).toISOString(),
  })
  store.gravarAgora()
  salvar([{ nome: 'Ana' }, { nome: 'Rui' }])
  expect(noDisco().map((conteudo) => conteudo.includes(CLIENTE))).toEqual([false, false])
})
