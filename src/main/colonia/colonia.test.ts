import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta } from '#apoio/conexoes'
import { daColega, doContato, NA_TELA, QUEM_CHAMA, quemLeu } from '#apoio/servidos'
import { ganchosDaExecucao } from '#main/agents/execucao/ganchos'
import { contexto } from '#main/agents/memoria/contexto'
import { novaColeta } from '#main/agents/runtime/coleta'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { conversasComHumano } from '#main/whatsapp/passes'
import { pilotoBarraEnvio } from '#main/whatsapp/piloto'

const computador = computadorDeTeste()

beforeEach(() => {
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  store.setHired('tevo', true)
  for (const nivel of ['warn', 'log'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
})
afterEach(() => {
  comConexoes({})
  vi.useRealTimers()
  vi.restoreAllMocks()
})
afterAll(computador.apagar)

const GRUPO = 'grupo:tevo+ziva'
const falas = () => store.listMessages(GRUPO).map(({ from, text }) => [from.name, text])

function liberarConsulta(obrelaId: string, somenteGestor = false): void {
  const consultas = [linhaDeConsulta({ nome: 'vendas', somenteGestor })]
  comConexoes({ conexoes: [linhaDeBanco({ obrelas: [obrelaId], consultas })] })
}

// Cada linha desfaz só o motivo dela: os de baixo continuam de pé, e é o de cima que responde.
const recusas: [frase: string, resolver: () => void][] = [
  ['Você não está mais na equipe', () => store.setHired('ziva', true)],
  ['desmarcado nos seus acessos', () => store.setAcesso('ziva', { falarComObrelas: true })],
  ['Tevo ainda não foi contratada', () => store.setHired('tevo', true)],
  ['desmarcado nos acessos dela', () => store.setAcesso('tevo', { falarComObrelas: true })],
  ['Não posso levar esse pedido para Tevo', () => liberarConsulta('tevo', true)],
]

test('entre várias razões para não chamar a colega, ela lê a primeira', async () => {
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, false)
    store.setAcesso(id, { falarComObrelas: false })
  }
  liberarConsulta('tevo')
  expect(await colonia.falarCom('ze', 'ze', 'Oi', QUEM_CHAMA)).toContain('(id "ze"), então não aciono')
  for (const [frase, resolver] of recusas) {
    expect(await colonia.falarCom('ziva', 'tevo', 'Oi', QUEM_CHAMA)).toContain(frase)
    resolver()
  }
  expect(await colonia.falarCom('ziva', 'ze', 'Oi', QUEM_CHAMA)).toContain('Não existe Obrela com id "ze"')
  expect(await colonia.falarCom('ziva', 'ziva', 'Oi', QUEM_CHAMA)).toContain('Essa é você mesma')
  store.marcarApresentada('tevo')
  store.dispensar('tevo', true)
  expect(await colonia.falarCom('ziva', 'tevo', 'Oi', QUEM_CHAMA)).toBe(
    'Tevo não está mais na equipe do gestor.',
  )
  expect(falas()).toEqual([])

  const doDia = store.buildDailyReport('ziva', new Date().toISOString().slice(0, 10))
  expect(doDia.logs.map((registro) => registro.summary)).toEqual([
    'Recusei o pedido de Ziva a Tevo: a consulta de banco "vendas" está liberada para Tevo e não para Ziva.',
  ])
})

test('a lista das colegas diz o que cada uma faz quando ele pede, e quem não dá para chamar', () => {
  store.setAcesso('tevo', { numeros: [{ slot: 0, ler: true, responder: true }] })
  const deCadaUma = () => colonia.trabalhosDaEquipe().map(({ nome, comOGestor }) => [nome, ...comOGestor])
  expect(deCadaUma()).toEqual([
    ['Ziva', 'imagem e arte'],
    ['Tevo', 'mensagem ou arquivo pelo WhatsApp', 'imagem e arte'],
  ])
  expect(colonia.porQueNaoChamar('ziva', 'tevo')).toBe('ela está pausada agora')
  for (const id of ['ziva', 'tevo']) store.setStatus(id, 'trabalhando')
  expect(colonia.porQueNaoChamar('ziva', 'tevo')).toBeNull()
  liberarConsulta('tevo')
  expect(deCadaUma()?.[1]).toContain('consultar "vendas"')
  expect(colonia.porQueNaoChamar('ziva', 'tevo')).toContain('que o gestor não liberou para você')
  expect(colonia.porQueNaoChamar('tevo', 'ziva')).toBeNull()
  // Olhar a lista não é pedir: ele não ouve falar de recusa nenhuma.
  expect(store.buildDailyReport('ziva', new Date().toISOString().slice(0, 10)).logs).toEqual([])
})

test('duas perguntas à mesma colega andam juntas, e o gestor lê cada resposta com a sua', async () => {
  const trava = quemLeu({ especie: 'sistema' })
  const respostas = await Promise.all([
    colonia.falarCom('ziva', 'tevo', 'Tem vaga?', { ...QUEM_CHAMA, trava, audios: [3, 1, 3, 0] }),
    colonia.falarCom('ziva', 'tevo', 'E o preço?', QUEM_CHAMA),
    colonia.falarCom('tevo', 'ziva', 'E aí?', QUEM_CHAMA),
  ])
  const pausada = (nome: string) => `${nome} está pausada agora e não pôde responder.`
  expect(respostas).toEqual(['Tevo', 'Tevo', 'Ziva'].map((nome) => ({ texto: pausada(nome) })))
  const mensagens = store.listMessages(GRUPO)
  const pergunta = (resposta?: string) => mensagens.find(({ id }) => id === resposta)?.text
  expect(mensagens.map(({ text, respondeA }) => [text, pergunta(respondeA)])).toEqual([
    ...['Tem vaga?', 'E o preço?', 'E aí?'].map((texto) => [texto, undefined]),
    [pausada('Tevo'), 'Tem vaga?'],
    [pausada('Tevo'), 'E o preço?'],
    [pausada('Ziva'), 'E aí?'],
  ])
  expect(mensagens[0]).toMatchObject({ semMemoria: true, conteudoDeAudio: [1, 3] })
})

test('só quem já espera a resposta não pode ser perguntada', async () => {
  store.setHired('sula', true)
  const perguntar = (quem: string) =>
    colonia.falarCom('tevo', quem, 'E o prazo?', {
      ...QUEM_CHAMA,
      // A Ziva perguntou à Sula, que perguntou ao Tevo.
      atendendo: daColega(daColega(NA_TELA, 'ziva'), 'sula'),
    })
  expect(await perguntar('ziva')).toContain('Ziva está esperando justamente a sua resposta')
  expect(await perguntar('sula')).toContain('Sula está esperando')
  expect(falas()).toEqual([])
})

test('quem atende a pessoa depois sabe o que ela já ouviu de uma colega ou do aplicativo', () => {
  const [CLIENTE, GESTOR] = ['5541988880000@c.us', '5541977770000@c.us']
  for (const id of ['ziva', 'tevo']) store.setAcesso(id, { whatsappLer: true, whatsappEnviar: true })
  store.setContatoDoGestor({ ativo: true, nome: 'Ana', numero: '41977770000' })
  const tevo = getRuntime('tevo')
  const { aoEnviarWhatsApp } = ganchosDaExecucao(tevo, novaColeta(NA_TELA))
  const ouvido = (chatId: string, slot = 0) =>
    contexto(getRuntime('ziva'), doContato(chatId, slot)).match(/(?<=\[WhatsApp\] ).+/g)

  aoEnviarWhatsApp?.('5541988880000', 'Fazemos por R$ 160')
  aoEnviarWhatsApp?.('41 97777-0000', 'O saldo é R$ 900')
  colonia.contarEnvioAEquipe({ chatId: CLIENTE, slot: 0 }, 'Registrei o seu recado.')
  colonia.contarEnvioAEquipe({ chatId: CLIENTE, slot: 1 }, 'Em outro número')
  expect(ouvido(CLIENTE)).toEqual([
    'Tevo, sua colega, respondeu: «Fazemos por R$ 160»',
    'o aplicativo respondeu: «Registrei o seu recado.»',
  ])
  expect([ouvido(GESTOR), ouvido(CLIENTE, 1), ouvido('5541988880001@c.us')]).toEqual([null, null, null])

  // O que termina depois de uma limpeza não volta pela memória das colegas.
  tevo.descartado = true
  aoEnviarWhatsApp?.(CLIENTE, 'Atrasada')
  expect(ouvido(CLIENTE)).toHaveLength(2)
})

test('uma ordem entra uma vez, e nunca muda o que o gestor escreveu', () => {
  expect(colonia.salvarOrdem('tevo', ' Avise   a Rita ')).toBe('gravada')
  store.setInstrucoes('ziva', 'Atenda com calma.\n- Feche às 18h!')
  expect(colonia.salvarOrdem('ziva', '• feche às 18h.')).toBe('repetida')
  expect(colonia.salvarOrdem('ziva', 'Feche às 19h')).toBe('gravada')
  expect(colonia.salvarOrdem('ze', 'Oi')).toBe('repetida')
  expect([store.getAnt('tevo')?.instrucoes, store.getAnt('ziva')?.instrucoes]).toEqual([
    '- Avise a Rita',
    'Atenda com calma.\n- Feche às 18h!\n- Feche às 19h',
  ])
  const paraQuem = () => paraQuemVale('ziva', store.listAnts())
  expect(paraQuem()).toMatch(/só para Ziva.*escreva-a em Minha Empresa\.$/)
  store.setHired('tevo', false)
  expect(paraQuem()).toBe('Ela vale a partir de agora e está em Minha Equipe.')
})

test('o recado fica no canal dela e fora da memória', () => {
  colonia.avisarGestor('ziva', 'Nota', 'Falta o CNPJ', {})
  expect(store.listMessages('ziva').map((mensagem) => mensagem.text)).toEqual(['🔔 **Nota**\nFalta o CNPJ'])
  expect(store.mensagensParaMemoria('ziva', 7)).toEqual([])
})

test('o piloto barra quem não está na lista, no número em que está ligado', () => {
  store.setConfigPiloto({ ligadoEm: [0], contatos: [{ numero: '41999990000', apelido: 'Rita' }] })
  const casos: [para: string, slot: number, barra: boolean][] = [
    ['+55 41 99999-0000', 0, false],
    ['5541988880000@c.us', 0, true],
    ['5541988880000@c.us', 1, false],
    ['a Rita', 0, true],
  ]
  for (const [para, slot, barra] of casos) expect(pilotoBarraEnvio(para, slot), para).toBe(barra)
})

test('o passe fica no número por onde a conversa chega e, à noite, espera a manhã, venha da ferramenta ou do menu', () => {
  vi.setSystemTime(new Date(2026, 2, 10, 20))
  store.setConfigAtendimento({})
  colonia.passarParaHumano('ziva', '5541988880000@c.us', 'desconto', 2)
  expect(getRuntime('tevo').events.aoPassarParaHumano('5541977770000@c.us', 'pediu alguém', 3)).toBe(true)
  expect(store.conversasComHumano()).toMatchObject([
    { obrelaId: 'ziva', por: 'obrela', slot: 2, soNoHorario: true },
    { obrelaId: 'tevo', por: 'obrela', slot: 3, soNoHorario: true },
  ])
})

test('sem ler os passes não se sabe de ninguém, e isso não é uma lista vazia', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(colonia.passarParaHumano('ziva', '5541988880000@c.us', 'desconto', 0).frase).toMatch(
    /até (?:\d\d\/\d\d )?\d\d:\d\d, ou até/,
  )
  expect(colonia.passarParaHumano('ziva', 'Rita', 'desconto', 0).frase).toContain(
    'Não reconheci esse contato',
  )
  expect(conversasComHumano(0)).toEqual(['5541988880000@c.us'])
  vi.spyOn(store, 'conversasComHumano').mockImplementation(() => {
    throw new Error('estado ilegível')
  })
  expect(conversasComHumano(0)).toBeNull()
})
