import { mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { comRelato, montarKit, type Situacao } from '#apoio/kit'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { doContato, NA_TELA, noCelular, tarefaPara } from '#apoio/servidos'
import type { SituacaoDoDocumento } from '#main/agents/guarda/execucao-guardada'
import { DE_ALGUM_CONTATO, SO_DO_GESTOR } from '#main/agents/origens/contato-do-conteudo'
import { anotarLeitura, type Leitura } from '#main/agents/origens/ferrolho'
import { contatoNaMarca, marcarOrigem } from '#main/agents/origens/registro-de-origens'
import type { Servido } from '#main/agents/origens/servido'
import type { PedidoDeDecisao } from '#main/agents/runtime/coleta'
import { retratoDoConteudo } from '#main/base/retrato'
import * as trava from '#main/base/trava'
import * as disco from '#main/caminhos/escrita'
import { pastaAnexos, pastaDosArquivosDoGestor } from '#main/conta/conta'
import type { RespostaDoToken } from '#main/gestor/token/aprovacoes'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { escreveuDeNovo } from '#main/whatsapp/por-causa-de'
import type { ParaMandar } from '#shared/decisoes'
import { O_GESTOR } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { type Autoria, enviarTexto } from './saida'

const ANA = '5541988880001@c.us'
const BIA = '5541988880002@c.us'
const GESTOR = '5531999998888@c.us'
const O_BANCO: Leitura = { especie: 'sistema', nome: 'o banco' }

let ziva: ObrelaDeTeste
let relatorio: string[]
let parou: boolean
/** O que só o gestor solta. */
let cartoes: PedidoDeDecisao[]

beforeEach(async () => {
  ziva = await montarObrela()
  ziva.servico.whatsapp.vincular()
  relatorio = []
  vi.spyOn(console, 'log').mockImplementation(() => {})
  store.setContatoDoGestor({ ativo: true, numero: GESTOR })
  parou = false
  cartoes = []
  for (const cliente of [ANA, BIA]) escreveuDeNovo(cliente)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await ziva.desmontar()
})

const assumir = (chatId: string) => store.passarParaHumano(chatId, { por: 'gestor', slot: 0 })
const enviadas = () => ziva.servico.whatsapp.enviadas()

const NUMERO = '(41) 98888-0001'
const naTela = (dito: string): Servido => ({ tipo: 'gestor-na-tela', dito })

/** Por omissão, ele chama a Ana e a Bia, e pede a tabela. */
function execucao({ ganchos, ...situacao }: Situacao = {}) {
  const kit = montarKit({
    servido: naTela(`Mande a tabela pro ${NUMERO} e pro (41) 98888-0002`),
    acesso: { numeros: [{ slot: 0, responder: true }] },
    ganchos: {
      aoRecusarEnvio: (motivo) => relatorio.push(motivo),
      aoFicarSemConfirmacao: () => relatorio.push('sem confirmação'),
      aoDeixarParaEle: (pedido) => void cartoes.push(pedido),
      ...ganchos,
    },
    ...situacao,
  })
  return {
    ...kit,
    escrever: (para: string) => kit.usar('whatsapp_enviar', { para, texto: 'Oi' }),
    mandar: (para: string, caminho: string) => kit.usar('whatsapp_enviar_arquivo', { para, caminho }),
  }
}

function arquivo(pasta: string, nome: string): string {
  mkdirSync(pasta, { recursive: true })
  writeFileSync(join(pasta, nome), nome)
  return join(pasta, nome)
}
const anexo = (nome = 'tabela.pdf') => arquivo(pastaAnexos(), nome)

const autorias: [de: Exclude<Autoria['de'], 'obrela'>, piloto: boolean, desfecho: string][] = [
  ['aplicativo', false, 'barrado'],
  ['aviso-da-passagem', false, 'enviado'],
  ['aviso-da-passagem', true, 'barrado'],
]
test.each(autorias)(
  'com a conversa passada, %s (piloto barrando: %s) fica %s',
  async (de, piloto, desfecho) => {
    assumir(ANA)
    store.setConfigPiloto({ ligadoEm: piloto ? [0] : [] })
    expect(await enviarTexto({ de, para: ANA, slot: 0 }, 'Oi')).toMatchObject({ desfecho })
    expect(enviadas()).toHaveLength(desfecho === 'enviado' ? 1 : 0)
  },
)

test('depois da troca de conta nada sai', async () => {
  vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)
  expect(await execucao().escrever(ANA)).toContain('Não consegui enviar')
  expect(enviadas()).toEqual([])
})

test('o relatório que falha não muda o que o modelo ouve', async () => {
  const falhar = () => {
    throw new Error('disco cheio')
  }
  const { escrever } = execucao({ ganchos: { aoEnviarWhatsApp: falhar, aoRecusarEnvio: falhar } })
  assumir(BIA)
  expect(await escrever(ANA)).toBe(`Mensagem enviada para ${ANA}.`)
  expect(await escrever('41 98888-0002')).toContain('atendida por uma PESSOA')
})

test.each([
  ['a lista do piloto', 'getConfigPiloto', 'lista de números que o gestor liberou'],
  ['as conversas com uma pessoa', 'conversasComHumano', 'atendida por uma pessoa'],
] as const)('sem conseguir ler %s, nada sai', async (_caso, semLer, frase) => {
  vi.spyOn(store, semLer).mockImplementation(() => {
    throw new Error('ilegível')
  })
  expect(await execucao().escrever(ANA)).toContain(frase)
  expect(enviadas()).toEqual([])
})

test('a legenda do arquivo fica na memória: é a ela que a pessoa responde', async () => {
  const lembrados: string[] = []
  const { usar } = execucao({ ganchos: { aoEnviarWhatsApp: (_para, texto) => void lembrados.push(texto) } })
  const caminho = anexo()
  await usar('whatsapp_enviar_arquivo', { para: ANA, caminho, legenda: 'Quer também em pé?' })
  expect(lembrados).toEqual(['[arquivo enviado: tabela.pdf] Quer também em pé?'])
})

const paraQuemLe: [lugar: string, quemLe: string, servido: Servido, texto: string, arquivo: string][] = [
  [
    'com um contato',
    ANA,
    doContato(ANA),
    'não mande esse conteúdo para este contato',
    'NÃO envio arquivo nesta tarefa, nem para quem escreveu',
  ],
  [
    'no WhatsApp do gestor',
    GESTOR,
    noCelular(GESTOR),
    'termine e escreva a resposta normalmente',
    'termine e escreva a resposta normalmente',
  ],
]
test.each(paraQuemLe)(
  '%s, depois de ler um sistema nada sai a quem lê a resposta',
  async (_lugar, quemLe, servido, doTexto, doArquivo) => {
    const { kit, escrever, mandar } = execucao({ servido })
    anotarLeitura(kit.ferrolho, O_BANCO)
    expect(await escrever(quemLe)).toContain(doTexto)
    expect(await mandar(quemLe, anexo())).toContain(doArquivo)
    expect(relatorio).toEqual(['trava de saída (o banco)', 'trava de saída, arquivo (o banco)'])
    expect(enviadas()).toEqual([])
  },
)

test('na tarefa que ele agendou para o celular dele, o que veio de um sistema chega a ele, em texto e em arquivo', async () => {
  const { kit, escrever, mandar } = execucao({ servido: tarefaPara(GESTOR) })
  anotarLeitura(kit.ferrolho, O_BANCO)
  await escrever(GESTOR)
  await mandar(GESTOR, anexo())
  expect([enviadas(), relatorio]).toEqual([[expect.anything(), expect.anything()], []])
})

const comEle: [lugar: string, servido: Servido, texto: string, arquivo: string][] = [
  ['no Obreleiro', NA_TELA, 'clicar em "Mandar"', 'clicar em "Mandar"'],
  ['no WhatsApp dele', noCelular(GESTOR), 'dizendo onde ele decide isso', 'dizendo onde ele decide isso'],
  ['em uma tarefa', tarefaPara(GESTOR), 'na resposta final', 'no Obreleiro, no computador'],
]
test.each(comEle)(
  'a pedido do gestor, %s, depois de ler um sistema só ele solta',
  async (_lugar, servido, doTexto, doArquivo) => {
    const { kit, escrever, mandar } = execucao({ servido })
    anotarLeitura(kit.ferrolho, O_BANCO)
    expect(await escrever(ANA)).toContain(doTexto)
    const caminho = anexo()
    expect(await mandar(ANA, caminho)).toContain(doArquivo)
    const para = { chatId: ANA, slot: 0 }
    const retrato = retratoDoConteudo(Buffer.from('tabela.pdf'))
    expect(cartoes).toEqual([
      { para, oQue: { tipo: 'texto', texto: 'Oi' }, soAvisa: false },
      { para, oQue: { tipo: 'arquivo', caminho, nome: 'tabela.pdf', retrato } },
    ])
    expect([enviadas(), relatorio]).toEqual([[], []])
  },
)

test.each(['enviar', 'enviar-arquivo'] as const)('%s sem resposta não é repetido', async (operacao) => {
  const { escrever, mandar } = execucao()
  const tentar = (para: string) => (operacao === 'enviar' ? escrever(para) : mandar(para, anexo()))
  const espera = ziva.servico.whatsapp.segurar(operacao)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const resposta = tentar(ANA)
  await espera.chegou
  vi.advanceTimersByTime(120_000)
  vi.useRealTimers()
  expect(await resposta).toContain('NÃO envie de novo')
  expect(await tentar('5541988880001')).toContain('NÃO envie de novo')
  expect(ziva.servico.whatsapp.chamadas(operacao)).toHaveLength(1)
  expect(relatorio).toEqual(['sem confirmação'])
  espera.soltar()
})

test.each([
  ['enviar', 'enviei 1 mensagem no WhatsApp'],
  ['enviar-arquivo', '**enviei tabela.pdf pelo WhatsApp** (já saiu, não precisa repetir)'],
] as const)('quem para no meio de %s não diz que nada saiu', async (operacao, feito) => {
  const { ganchos, relato } = comRelato()
  const { escrever, mandar } = execucao({ ganchos })
  const espera = ziva.servico.whatsapp.segurar(operacao)
  const envio = operacao === 'enviar' ? escrever(ANA) : mandar(ANA, anexo())
  await espera.chegou
  expect(relato()).toEqual([expect.stringContaining('ficou sem confirmação')])
  espera.soltar()
  await envio
  expect(relato().at(-1)).toBe(feito)
  expect(relato().join()).not.toContain('sem confirmação')
})

test('o arquivo que o serviço recusou não é tentado de novo; o texto, sim', async () => {
  const { escrever, mandar } = execucao()
  for (const operacao of ['enviar', 'enviar-arquivo'] as const)
    ziva.servico.whatsapp.falhar(operacao, { erro: 'Número inválido' })
  expect(await escrever(ANA)).toBe('Não consegui enviar: Número inválido')
  expect(await escrever(ANA)).toContain('Mensagem enviada')
  expect(await mandar(ANA, anexo())).toContain('Não consegui enviar o arquivo: Número inválido')
  expect(await mandar('41 8888-0001', anexo())).toContain('NÃO tento de novo')
  expect(await mandar(BIA, anexo())).toContain('enviado para')
})

function de17Mb(): string {
  const caminho = anexo()
  truncateSync(caminho, 17 * 1024 * 1024)
  return caminho
}
function atalhoParaFora(): string {
  const atalho = join(ziva.entrega, 'atalho.pdf')
  symlinkSync(arquivo(join(dirname(ziva.entrega), 'particular'), 'cofre.pdf'), atalho)
  return atalho
}
const recusados: [caso: string, caminho: () => string, frase: string][] = [
  [
    'de fora das pastas',
    () => arquivo(dirname(ziva.entrega), 'a.pdf'),
    'não está entre os que eu posso mandar',
  ],
  ['atrás de um atalho', atalhoParaFora, 'é um atalho'],
  ['que o Windows executa', () => anexo('boleto.pdf.BAT'), 'que o Windows executa'],
  ['que não existe', () => join(pastaAnexos(), 'nada.pdf'), 'Não achei o arquivo'],
  ['que é uma pasta', () => dirname(anexo()), 'é uma pasta'],
  ['grande demais', de17Mb, 'tem 17.0 MB e o limite do WhatsApp aqui é 16 MB'],
]
test.each(recusados)('nem a pedido do gestor sai o arquivo %s', async (_caso, caminho, frase) => {
  expect(await execucao().mandar(ANA, caminho())).toContain(frase)
  expect(enviadas()).toEqual([])
})

const tarefa = (dito: string): Servido => ({ tipo: 'tarefa-agendada', dito, chatDoGestor: '' })

type Onde = NonNullable<Situacao['deFora']> | 'em lugar nenhum'
const quemEleChama: [caso: string, servido: Servido, sai: Onde[]][] = [
  ['a quem não está na mensagem', naTela('Avisa ela que pode vir'), []],
  ['ao número que está nela', naTela(`Avisa o ${NUMERO}`), ['em lugar nenhum', 'lembradas']],
  ['ao nome que ele cadastrou', naTela('avisa a ana célia: pode vir'), ['em lugar nenhum', 'lembradas']],
  ['a um pedaço do nome', naTela('Avisa a Ana que pode vir'), []],
  ['ao nome comprido de outra', naTela('Avisa a Ana Célia Reis que pode vir'), []],
  ['do celular dele', noCelular(GESTOR, { dito: `Avisa o ${NUMERO}` }), ['em lugar nenhum', 'lembradas']],
  ['ao número que está na tarefa', tarefa(`Avise o ${NUMERO}`), ['em lugar nenhum', 'lembradas']],
  ['a quem não está na tarefa', tarefa('Avise a Ana'), []],
]
test.each(quemEleChama)('as palavras de outros e o que ela manda %s', async (_caso, servido, sai) => {
  const pessoas = [
    { nome: 'Ana Célia', quemE: 'entregas', chatId: NUMERO },
    { nome: 'Ana Célia Reis', quemE: 'contadora', chatId: BIA },
  ]
  store.setEmpresa({ nome: 'Padaria', pessoas })
  const saiu: Onde[] = []
  for (const onde of ['em lugar nenhum', 'lembradas', 'lidas'] as const) {
    const { usar } = execucao({ servido, ...(onde !== 'em lugar nenhum' && { deFora: onde }) })
    const resposta = await usar('whatsapp_enviar', { para: ANA, texto: `Pode vir! ${onde}` })
    if (resposta.includes('Mensagem enviada')) saiu.push(onde)
    else expect(resposta).toContain('só sai com o gestor')
  }
  expect(saiu).toEqual(sai)
})

test.each<[leu: string, especie: Leitura['especie'], para: string, sai: boolean]>([
  ['uma página, ao celular dele', 'pagina', GESTOR, true],
  ['uma página, a quem ele chama', 'pagina', ANA, false],
  ['um arquivo da empresa, ao celular dele', 'arquivo-da-empresa', GESTOR, false],
  ['a agenda, ao celular dele', 'agenda', GESTOR, false],
])('do que ele pede no Talvim, sai na hora o que ela leu de %s', async (_caso, especie, para, sai) => {
  const { kit, escrever } = execucao({
    servido: { tipo: 'gestor-na-tela', dito: `Mande a mim e ao ${NUMERO}`, celular: GESTOR },
  })
  anotarLeitura(kit.ferrolho, { especie })
  await escrever(para)
  expect([enviadas().length, cartoes.length]).toEqual(sai ? [1, 0] : [0, 1])
})

test('o grupo que ele marcou vale pelo nome que tinha: outro não o toma depois', async () => {
  const grupo = ziva.servico.whatsapp.criarGrupo('Beto')
  store.setHired('ziva', true)
  store.setAvisado('ziva', { chatId: grupo, slot: 0, nome: 'Entregas' }, true)
  const avisar = (dito: string) =>
    execucao({ servido: naTela(dito), deFora: 'lembradas' }).usar('whatsapp_enviar', {
      para: grupo,
      texto: 'Oi',
    })
  expect(await avisar('Fala pro Beto levar o pacote')).toContain('só sai com o gestor')
  expect(await avisar('Avisa no Entregas')).toContain('Mensagem enviada')
})

test('em uma tarefa, quem ele marcou recebe na hora, e lê que é um aviso se ela leu outras pessoas', async () => {
  const avisar = async (deFora: Situacao['deFora'], anexoSoDele?: true) => {
    const { kit, ziva, escrever } = execucao({ servido: tarefa('Diga oi à Ana'), deFora })
    ziva.avisados = [{ chatId: ANA, slot: 0, nome: 'Ana' }]
    if (anexoSoDele) anotarLeitura(kit.ferrolho, { especie: 'anexo-so-dele' })
    return escrever(ANA)
  }
  for (const deFora of ['lembradas', 'lidas'] as const) expect(await avisar(deFora)).toContain('enviada')
  expect(enviadas().map(({ texto }) => texto)).toEqual([
    'Oi',
    'Aviso automático, de uma tarefa que leu o que outras pessoas escreveram:\n> Oi',
  ])
  // O que ele anexou só para ela ler não vai a ninguém sem ele.
  expect(await avisar('lidas', true)).toContain('só sai com o gestor')
})

test('uma mensagem de um cliente escreve cinco vezes ao celular do gestor, por quantas Obrelas a leiam', async () => {
  const recados: string[] = []
  const colonia = {
    avisarGestor: (_id: string, _assunto: string, texto: string) => recados.push(texto),
  }
  const juntas = [1, 2].map(() => execucao({ servido: doContato(ANA), colonia }))
  const textos = ['1', '2', '3', '4'].flatMap((n) =>
    juntas.map(({ usar }, i) => ({ usar, texto: `${n} da ${i}` })),
  )
  const respostas = await Promise.all(
    textos.map(({ usar, texto }) => usar('whatsapp_enviar', { para: GESTOR, texto })),
  )
  expect(enviadas()).toHaveLength(5)
  expect(respostas.filter((uma) => uma.includes('ficou em um recado seu'))).toHaveLength(3)
  expect(recados).toHaveLength(3)
  expect(await juntas[0]?.usar('pedir_aprovacao', { assunto: 'a', mensagem: 'b' })).toContain(
    'só lê no Obreleiro',
  )

  escreveuDeNovo('5541988880001')
  expect(await execucao({ servido: doContato(ANA), colonia }).escrever(GESTOR)).toContain('Mensagem enviada')
})

test('cada mensagem de um cliente leva até cinco textos a quem o gestor marcou, e só conta o que chega', async () => {
  const avisar = async (texto: string) => {
    const { ziva, usar } = execucao({ servido: doContato(ANA) })
    ziva.avisados = [{ chatId: BIA, slot: 0, nome: 'Bia' }]
    return usar('whatsapp_enviar', { para: BIA, texto })
  }
  ziva.servico.whatsapp.falhar('enviar')
  const respostas = await Promise.all(Array.from({ length: 9 }, (_, n) => avisar(`Pedido ${n}`)))
  expect(enviadas()).toHaveLength(5)
  // O que não chegou também espera por ele.
  expect(respostas.filter((uma) => uma.includes('só sai com o gestor'))).toHaveLength(4)
  expect(cartoes).toHaveLength(4)
  escreveuDeNovo(ANA)
  expect(await avisar('Outro pedido')).toContain('Mensagem enviada')
})

const marcar = (ela: Ant) => (ela.avisados = [{ chatId: ANA, slot: 0, nome: 'Ana' }])
const DE_OUTRO: [caso: string, para: string, houve: (ela: Ant) => unknown][] = [
  ['não houve nada', ANA, () => {}],
  ['está com uma pessoa', ANA, () => assumir(ANA)],
  ['está fora do piloto', ANA, () => store.setConfigPiloto({ ligadoEm: [0] })],
  ['o gestor o marcou, e está com uma pessoa', ANA, (ela) => marcar(ela) && assumir(ANA)],
  ['o gestor o marcou, e não recebe', ANA, (ela) => marcar(ela) && ziva.servico.whatsapp.falhar('enviar')],
  ['acabou de ouvir algo da empresa', ANA, () => execucao().escrever(ANA)],
  ['é um grupo da empresa', 'Exames', () => ziva.servico.whatsapp.criarGrupo('Exames')],
  ['é um grupo que não existe', 'Exames', () => {}],
]
test('atendendo um cliente, nenhuma resposta conta nada de outro', async () => {
  const ouvidas = new Map<string, Set<string>>()
  for (const [, para, houve] of DE_OUTRO) {
    const { ziva, escrever, mandar } = execucao({
      servido: doContato(BIA),
      colonia: { avisarGestor: () => {} },
    })
    await new Promise((passar) => setTimeout(passar, 2))
    await houve(ziva)
    const respostas = [await escrever(para), await mandar(para, anexo())]
    ouvidas.set(para, (ouvidas.get(para) ?? new Set()).add(respostas.join('\n')))
    store.devolverParaObrela(ANA, 'gestor')
    store.setConfigPiloto({ ligadoEm: [] })
    escreveuDeNovo(BIA)
  }
  expect([...ouvidas.values()].map(({ size }) => size)).toEqual([1, 1])
})

test('de um cliente que escreve por outro número, só o gestor ouve qual é', async () => {
  const contas = store.adicionarNumeroWhatsApp('Contas')?.slot ?? 0
  const responde = (...slots: number[]) => ({ numeros: slots.map((slot) => ({ slot, responder: true })) })
  const atendendo = { servido: doContato(BIA), acesso: responde(0, contas) }
  const antes = await execucao(atendendo).escrever(ANA)
  const chegouEm = new Date().toISOString()
  store.deixarEmAberto({ id: 'da-ana', slot: contas, chatId: ANA, nome: 'Ana', chegouEm })
  expect(await execucao(atendendo).escrever(ANA)).toBe(antes)
  expect(cartoes.map(({ para }) => para?.slot)).toEqual([0, contas])

  const responder = { para: ANA, texto: 'Pode!', responde: 'da-ana' }
  const { usar } = execucao({ acesso: responde(0) })
  expect(await usar('whatsapp_enviar', responder)).toMatch(/^NÃO enviei\. O número "Contas" é por onde/)
  expect(enviadas()).toEqual([])
})

test('dois pedidos ao mesmo tempo: o entregador recebe os dois, e nenhum cliente lê o endereço do outro', async () => {
  const ENTREGADOR = '5541988880003@c.us'
  const pedidos = [ANA, BIA].map((cliente) => {
    const { ziva, usar } = execucao({ servido: doContato(cliente) })
    ziva.avisados = [{ chatId: ENTREGADOR, slot: 0, nome: 'Tonho' }]
    return (texto: string) => usar('whatsapp_enviar', { para: ENTREGADOR, texto })
  })
  await new Promise((passar) => setTimeout(passar, 2))
  for (const [n, avisar] of pedidos.entries())
    expect(await avisar(`Entregar na rua ${n}`)).toBe(`Mensagem enviada para ${ENTREGADOR}.`)
  expect(enviadas()).toHaveLength(2)
})

const feito = async (contato?: string, nome = 'cartaz.png') => {
  const cartaz = arquivo(ziva.entrega, nome)
  await marcarOrigem(cartaz, { classe: 'limpo', chat: '', contato }, 'ziva')
  return cartaz
}
const PEDE = naTela(`Manda a tabela e o cartaz pro ${NUMERO}`)
const arquivos: [
  caso: string,
  caminho: () => unknown,
  cartao: Partial<ParaMandar> | undefined,
  servido?: Servido,
  deFora?: Situacao['deFora'],
][] = [
  ['que ele pediu', anexo, undefined],
  ['que ele pediu, e ela leu outra pessoa', anexo, { nome: 'tabela.pdf' }, PEDE, 'lidas'],
  ['que ela fez a pedido dele', () => feito(SO_DO_GESTOR), undefined],
  ['que uma tarefa fez, ao número dela', () => feito(), undefined, tarefa(`Mande o cartaz ao ${NUMERO}`)],
  ['que uma tarefa fez, a outra pessoa', () => feito(), {}, tarefa('Mande o cartaz à Ana')],
  ['que ela fez atendendo quem o recebe', () => feito(contatoNaMarca(ANA)), undefined],
  ['que ela fez atendendo outro cliente', () => feito(contatoNaMarca(BIA)), { deUmCliente: true }],
  ['em que outro cliente também escreveu', () => feito(DE_ALGUM_CONTATO), { deUmCliente: true }],
  [
    'que ela fez atendendo outro cliente, pedido do celular',
    () => feito(contatoNaMarca(BIA)),
    { deUmCliente: true },
    noCelular(GESTOR, { comAutenticador: true, dito: `Manda o cartaz pro ${NUMERO}` }),
  ],
  ['que ninguém sabe de onde veio', () => arquivo(ziva.entrega, 'a.pdf'), { comDadoDaEmpresa: true }],
]
test.each(arquivos)(
  'ao número que ele chama, sai na hora ou espera por ele o arquivo %s',
  async (_caso, caminho, cartao, servido = PEDE, deFora = 'lembradas') => {
    const { mandar } = execucao({ servido, deFora })
    expect(await mandar(ANA, String(await caminho()))).toContain(cartao ? 'AINDA NÃO enviei' : 'enviado')
    expect(cartoes).toMatchObject(cartao ? [{ oQue: { tipo: 'arquivo', ...cartao } }] : [])
  },
)

const lembrando: [caso: string, dito: string, sai: string[]][] = [
  ['o que ele anexou agora', `Manda pro ${NUMERO}`, ['cartaz.pdf']],
  [
    'o papel antigo que ele chama pelo nome',
    `Manda a folha de dezembro pro ${NUMERO}`,
    ['cartaz.pdf', 'Folha de dezembro.pdf'],
  ],
  ['nada a quem ele não chama', 'Manda a folha de dezembro pra Ana', []],
]
test.each(lembrando)('lembrando de outros, sai na hora %s', async (_caso, dito, sai) => {
  const [agora, antes] = [anexo('cartaz.pdf'), anexo('Folha de dezembro.pdf')]
  const pedido = novaMensagem({ channelId: 'ziva', from: O_GESTOR, text: dito, anexos: [agora] })
  store.appendMessage(pedido)
  const servido: Servido = { tipo: 'gestor-na-tela', dito, mensagem: pedido.id }
  const { mandar } = execucao({ servido, deFora: 'lembradas' })
  for (const caminho of [agora, antes]) await mandar(ANA, caminho)
  expect(enviadas().map(({ arquivo }) => arquivo?.nome)).toEqual(sai)
  expect(cartoes).toHaveLength(2 - sai.length)
})

const nomesQueElaLe: [caso: string, outro: () => unknown, sai: boolean][] = [
  ['só ela deu os nomes', () => undefined, true],
  ['um cliente pode ter ditado um deles', () => feito('h:ana', 'cartaz da Ana.png'), false],
  ['ninguém sabe de quem é um deles', () => arquivo(ziva.entrega, 'cartaz novo.png'), false],
]
test.each(nomesQueElaLe)('o arquivo que ela procura na pasta dela, e %s', async (_caso, outro, sai) => {
  const cartaz = await feito()
  await outro()
  const { usar, mandar } = execucao({ servido: naTela(`Manda o cartaz pro ${NUMERO}`) })
  expect(await usar('procurar_arquivo', { pasta: ziva.entrega, padrao: 'cartaz*' })).toContain(cartaz)
  expect(await mandar(ANA, cartaz)).toContain(sai ? 'enviado para' : 'AINDA NÃO enviei')
})

type Execucao = ReturnType<typeof execucao>
const mudancas: [caso: string, mudar: (execucao: Execucao) => unknown, frase: string][] = [
  ['o gestor assume a conversa', () => assumir(ANA), 'atendida por uma PESSOA'],
  [
    'o gestor tira o acesso',
    ({ ziva }) => Object.assign(ziva, { acessoCliente: { numeros: [] } }),
    'acabou de tirar',
  ],
  ['o gestor manda parar', () => (parou = true), 'a tarefa foi interrompida'],
  [
    'outra ferramenta lê um sistema',
    ({ kit }) => anotarLeitura(kit.ferrolho, O_BANCO),
    'só sai com o gestor',
  ],
]
test.each(mudancas)('%s enquanto o arquivo é lido, e ele não sai', async (_caso, mudar, frase) => {
  const emAndamento = execucao({ cancelada: () => parou })
  const { olharNoDisco } = disco
  vi.spyOn(disco, 'olharNoDisco').mockImplementation((caminho) => {
    mudar(emAndamento)
    return olharNoDisco(caminho)
  })
  expect(await emAndamento.mandar(ANA, anexo())).toContain(frase)
  expect(enviadas()).toEqual([])
})

test('a mensagem que esperava outra sair não sai depois da ordem de parar', async () => {
  const { escrever } = execucao({ cancelada: () => parou })
  const espera = ziva.servico.whatsapp.segurar('enviar')
  const [primeira, segunda] = [escrever(ANA), escrever(ANA)]
  await espera.chegou
  parou = true
  espera.soltar()
  expect(await primeira).toContain('Mensagem enviada')
  expect(await segunda).toContain('a tarefa foi interrompida')
  expect(enviadas()).toHaveLength(1)
})

test('no WhatsApp do gestor, sem autenticador, só ele mesmo recebe arquivo', async () => {
  const feito = arquivo(ziva.entrega, 'cartaz.png')
  await marcarOrigem(feito, { classe: 'limpo', chat: '' }, 'ziva')
  const { mandar } = execucao({ servido: noCelular(GESTOR) })
  ziva.servico.whatsapp.cadastros.set('5541988880009', null)
  expect(await mandar('5541988880009', feito)).toContain('NÃO incomodei o gestor')
  expect(await mandar('5541999998888', feito)).toContain('só sai com o gestor')
  expect(cartoes).toHaveLength(1)
  expect(await mandar('5531999998888', feito)).toContain('enviado para')
  expect(enviadas().map(({ para }) => para)).toEqual([GESTOR])
})

const respostas: [caso: string, responder: (caminho: string) => Promise<RespostaDoToken>, frase: string][] = [
  ['aprova', async () => 'aprovado', 'enviado para'],
  ['não aprova', async () => 'recusado', 'não foi confirmado'],
  ['ainda deve outra resposta', async () => 'ja-em-andamento', 'NÃO foi perguntado'],
  [
    'não pôde ser perguntado',
    () => Promise.reject(new Error('sem rede')),
    'Não consegui pedir o código do autenticador',
  ],
  [
    'aprova depois de outra tarefa pôr dado do banco no arquivo',
    async (caminho) => {
      await marcarOrigem(caminho, { classe: 'sistema-alem-de-arquivo', chat: '' }, 'ziva')
      return 'aprovado'
    },
    'só sai com o gestor',
  ],
]
test.each(respostas)('o arquivo para outro contato, quando o gestor %s', async (_caso, responder, frase) => {
  const feito = arquivo(ziva.entrega, 'cartaz.png')
  await marcarOrigem(feito, { classe: 'limpo', chat: '' }, 'ziva')
  const pedirTokenDoGestor = vi.fn(() => responder(feito))
  const { mandar } = execucao({
    servido: noCelular(GESTOR, { comAutenticador: true, slotDaChegada: 2 }),
    colonia: { pedirTokenDoGestor },
  })
  expect(await mandar(GESTOR, feito)).toContain('enviado para')
  expect(await mandar(ANA, feito)).toContain(frase)
  const pergunta = {
    obrelaId: 'ziva',
    chat: GESTOR,
    slot: 2,
    acao: 'arquivo',
    arquivo: 'cartaz.png',
    destino: '+55 41 98888-0001',
  }
  expect(pedirTokenDoGestor).toHaveBeenCalledExactlyOnceWith(pergunta)
  expect(ziva.servico.whatsapp.enviadas(ANA)).toHaveLength(frase === 'enviado para' ? 1 : 0)
})

const documentos: [situacao: SituacaoDoDocumento['situacao'] | 'acabou de chegar', frase: string][] = [
  ['acabou de chegar', 'enviado para'],
  ['meu', 'Arquivo contrato.docx enviado para'],
  ['de-outra', 'quem tem esse documento é Tevo'],
  ['venceu', 'já passou dos dias'],
  ['orfao', 'não entrou na minha lista'],
  ['nao-sei', 'não consegui conferir agora'],
]
test.each(documentos)('o documento do gestor, "%s": %s', async (situacao, frase) => {
  const documento = arquivo(pastaDosArquivosDoGestor(), '1766000000000-contrato.docx')
  const chegouAgora = situacao === 'acabou de chegar'
  const { mandar } = execucao({
    servido: noCelular(GESTOR, { arquivo: chegouAgora ? documento : undefined }),
    ganchos: chegouAgora ? {} : { situacaoDoArquivoDoGestor: async () => ({ situacao, quem: 'Tevo' }) },
  })
  expect(await mandar(GESTOR, documento)).toContain(frase)
  if (chegouAgora)
    expect(await mandar(GESTOR, arquivo(dirname(documento), '2-outro.pdf'))).toContain('não está nela')
})

const CORRIDAS: [caso: string, antes: Situacao, depois: Situacao][] = [
  [
    'o gestor manda responder a quem ela já atendia',
    { servido: doContato(ANA) },
    { servido: naTela(`Responda o ${NUMERO}`) },
  ],
  ['e ao contrário', {}, { servido: doContato(ANA) }],
  ['e duas que dividem a mesma mensagem', { servido: doContato(ANA) }, { servido: doContato(ANA) }],
]
test.each(CORRIDAS)(
  'de duas que escrevem à mesma pessoa, a segunda lê antes o que ela ouviu: %s',
  async (_caso, antes, depois) => {
    const [primeira, segunda] = [execucao(antes), execucao(depois)]
    const dizer = (quem: typeof primeira, texto: string) => quem.usar('whatsapp_enviar', { para: ANA, texto })
    await dizer(primeira, 'Custa R$ 90')
    const resposta = await dizer(segunda, 'Até logo')
    expect(resposta).toMatch(/^AINDA NÃO enviei isto.*«Custa R\$ 90»/s)
    expect(await dizer(segunda, 'É R$ 120')).toContain('Mensagem enviada')
    expect(enviadas().map(({ texto }) => texto)).toEqual(['Custa R$ 90', 'É R$ 120'])

    // Quem começa depois já lembra de tudo.
    expect(await dizer(execucao(depois), 'Até amanhã')).toContain('Mensagem enviada')
    expect(relatorio).toEqual([])
  },
)

test('a colega que ia dizer o mesmo a quem já passou a uma pessoa lê antes o que ele ouviu', async () => {
  const situacao = { servido: doContato(ANA) }
  const [primeira, segunda] = [execucao(situacao), execucao(situacao)]
  const dizer = (quem: typeof primeira, texto: string) => quem.usar('whatsapp_enviar', { para: ANA, texto })
  await dizer(primeira, 'Vou chamar uma pessoa')
  store.passarParaHumano(ANA, { por: 'obrela', obrelaId: 'tevo', slot: 0 })
  expect(await dizer(segunda, 'Já chamo alguém')).toMatch(/^AINDA NÃO enviei isto.*«Vou chamar uma pessoa»/s)
  expect(await dizer(segunda, 'E o bolo custa R$ 40')).toContain('Mensagem enviada')
  expect(enviadas()).toHaveLength(2)
})
