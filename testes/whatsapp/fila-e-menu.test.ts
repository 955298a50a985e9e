import { beforeAll, expect, test } from 'vitest'
import { eco, esperar, lojaDeTeste, menuDoNumero } from '#apoio/loja'
import { TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { TEXTO_DO_FREIO } from '#main/agents/fila/freio'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import { TEXTO_VOU_CHAMAR_ALGUEM } from '#main/store/atendimento/quem-atende'
import type { OpcaoDoMenu } from '#shared/atendimento'

const loja = lojaDeTeste()
let filial: number

const PESSOA: OpcaoDoMenu = { id: 'pessoa', rotulo: 'Falar com a equipe', acao: { tipo: 'humano' } }
const pronta = (rotulo: string, texto: string): OpcaoDoMenu => ({
  id: rotulo.toLowerCase(),
  rotulo,
  acao: { tipo: 'responder', texto },
})
const DA_MATRIZ = menuDoNumero(0, 'Aqui é a matriz.', [pronta('Horários', 'Das 6 às 20.'), PESSOA])
const MENU_DA_MATRIZ =
  'Aqui é a matriz.\n\n1 - Horários\n2 - Falar com a equipe\n\nResponda com o número da opção.'
const entrouNaFila = (naFrente: number) => TEXTOS_DA_FILA.entrouNaFila('Lia', naFrente)

beforeAll(async () => {
  loja.whatsapp.vincular()
  filial = await loja.adicionarNumero('Filial')
  await loja.configurar({ atendimentosSimultaneos: 1, tetoDaFila: 3, minutosParaResponderNaFila: 5 })
  await loja.contratar('lia')
})

test('com a fila cheia, um aguarda e é chamado, um desiste, um se cala e o último nem entra', async () => {
  const modelo = await loja.deixarNoMeio(loja.cliente('Ana'), 'Um pedido demorado')
  const [desiste, calada] = [loja.cliente('Beto'), loja.cliente('Cida')]
  const [aguarda, ultima] = [loja.cliente('Davi', filial), loja.cliente('Eva')]
  const todos = [desiste, calada, aguarda, ultima]
  for (const cliente of todos) cliente.escrever('Tem sonho?')
  await esperar(() => todos.flatMap(({ recebidas }) => recebidas())).toEqual([
    ...[0, 1, 2].map(entrouNaFila),
    TEXTOS_DA_FILA.filaCheia,
  ])
  await loja.registrou('Fila de atendimento CHEIA (3 pessoas esperando)')
  // Mais uma ida ao serviço: o aplicativo só aceita a escolha depois de ler que o menu saiu.
  await loja.talvim.whatsapp.status()

  desiste.escrever('2')
  aguarda.escrever('1')
  await esperar(() => [desiste.recebidas()[1], aguarda.recebidas()[1]]).toEqual([
    TEXTOS_DA_FILA.saiuDaFila,
    TEXTOS_DA_FILA.vaiAguardar,
  ])
  await loja.passarCincoMinutos()
  await esperar(() => calada.recebidas()[1]).toBe(TEXTOS_DA_FILA.saiuPorSilencio)
  const feed = await loja.abrirFeed('Empresa')
  await feed.getByText('não disse a tempo se queria aguardar, e saiu da fila de Lia').waitFor()

  modelo.soltar()
  const ditas = [entrouNaFila(2), TEXTOS_DA_FILA.vaiAguardar, TEXTOS_DA_FILA.posicaoMudou(0)]
  await esperar(() => loja.whatsapp.enviadas(aguarda.chatId)).toEqual(
    [...ditas, TEXTOS_DA_FILA.suaVez, eco('Tem sonho?')].map((texto) => ({
      slot: filial,
      para: aguarda.chatId,
      texto,
    })),
  )
  await loja.sossegar()
  expect([desiste, calada, ultima].flatMap(({ chatId }) => loja.servico.pedidos(chatId))).toEqual([])
})

test('passado o limite por hora, o contato é avisado uma vez, o gestor também, e ela não é mais acionada', async () => {
  await loja.configurar({ limiteMensagensPorHora: 2 })
  await loja.passarCincoMinutos()
  const feed = await loja.abrirFeed('Empresa')
  const insistente = loja.cliente('Fábio')
  const modelo = await loja.deixarNoMeio(insistente, 'alô 1')
  for (const n of [2, 3]) insistente.escrever(`alô ${n}`)
  await loja.pagina.getByText('3 mensagens na última hora').waitFor()
  await feed.getByText('alô 3').waitFor()

  modelo.soltar()
  await esperar(() => insistente.recebidas().slice(1)).toEqual([eco('alô 1'), eco('alô 2')])
  await loja.sossegar()
  expect(insistente.recebidas()[0]).toBe(TEXTO_DO_FREIO)
  expect(loja.servico.pedidos('alô 3')).toEqual([])
  await loja.configurar({ limiteMensagensPorHora: 30 })
  await loja.passarCincoMinutos()
})

test('no modo piloto ela só atende quem está na lista, e o outro fica com o gestor', async () => {
  const [liberada, deFora] = [loja.cliente('Gina'), loja.cliente('Hugo')]
  const [numero = ''] = liberada.chatId.split('@')
  const desligado = await loja.talvim.piloto.obter()
  const contatos = [{ numero, apelido: '', chatId: '', em: '' }]
  await loja.talvim.piloto.salvar({ ...desligado, ligadoEm: [0], contatos })
  deFora.escrever('Tem torta?')
  liberada.escrever('Tem broa?')
  await loja.pagina.getByText('Modo piloto: uma conversa está esperando você').waitFor()
  const comEle = await loja.abrirComVoce('Empresa')
  await comEle.getByText('Hugo').waitFor()
  await esperar(liberada.recebidas).toEqual([eco('Tem broa?')])
  expect([deFora.recebidas(), loja.servico.pedidos('Tem torta?')]).toEqual([[], []])

  await loja.talvim.piloto.salvar(desligado)
  await comEle.getByRole('button', { name: /^Devolver/ }).click()
  await comEle.waitFor({ state: 'detached' })
  deFora.escrever('E pudim?')
  await esperar(deFora.recebidas).toEqual([eco('E pudim?')])
})

test('o menu leva a um texto pronto e a uma pessoa, que devolve a conversa; o modelo nunca é chamado', async () => {
  await loja.configurar({ roteiros: [DA_MATRIZ] })
  const feed = await loja.abrirFeed('Empresa')
  const iara = loja.cliente('Iara')
  for (const texto of ['oi', '1', '2']) iara.escrever(texto)
  const ateAPessoa = [MENU_DA_MATRIZ, 'Das 6 às 20.', TEXTO_VOU_CHAMAR_ALGUEM]
  await loja.pagina.getByText('Lia passou uma conversa para você').waitFor()
  await loja.pagina.getByText('Iara — A opção que ele escolheu no menu').waitFor()
  await esperar(iara.recebidas).toEqual(ateAPessoa)

  iara.escrever('1, só para o gestor')
  const soDele = feed.getByRole('listitem').filter({ hasText: '1, só para o gestor' })
  await soDele.getByText('🙋 com você').waitFor()
  const devolver = (await loja.abrirComVoce('Empresa')).getByRole('button', { name: 'Devolver para Lia' })
  await devolver.click()
  await devolver.waitFor({ state: 'detached' })
  await soDele.getByText('as Obrelas não receberam esta mensagem').waitFor()
  // O que a pessoa lhe escreveu pelo celular, o menu não sabe.
  for (const texto of ['1', 'menu', '1']) iara.escrever(texto)
  const deVolta = [TEXTO_DA_EQUIPE, expect.stringMatching(/^1 - /), 'Das 6 às 20.']
  await esperar(iara.recebidas).toEqual([...ateAPessoa, ...deVolta])
  expect(loja.servico.pedidos(iara.chatId)).toEqual([])
})

test('quem escreve aos dois números anda no menu de cada um, sem que um desfaça o outro', async () => {
  const daFilial = menuDoNumero(filial, 'Aqui é a filial.', [pronta('Entregas', 'Só no bairro.')])
  await loja.configurar({ roteiros: [DA_MATRIZ, daFilial] })
  const joel = loja.cliente('Joel')
  const por = (slot: number) =>
    loja.whatsapp.enviadas(joel.chatId).flatMap((enviada) => (enviada.slot === slot ? [enviada.texto] : []))
  const primeiroMenu = loja.whatsapp.segurar('enviar')
  joel.escrever('oi')
  await primeiroMenu.chegou
  joel.escrever('oi', { slot: filial })
  await esperar(() => por(filial)).toHaveLength(1)
  primeiroMenu.soltar()
  for (const slot of [0, filial]) joel.escrever('1', { slot })

  await esperar(joel.recebidas).toHaveLength(4)
  expect([por(0), por(filial)]).toEqual([
    [MENU_DA_MATRIZ, 'Das 6 às 20.'],
    [expect.stringMatching(/^Aqui é a filial\.\n\n1 - Entregas/), 'Só no bairro.'],
  ])
})
