import { randomUUID } from 'node:crypto'
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ANA, atendenteDeTeste, NAO_CONSEGUI } from '#apoio/atendente'
import { abrirMariaDb, portaLivre } from '#apoio/bancos'
import { comConexoes, linhaDeBanco, linhaDeConsulta, linhaDeEndpoint, linhaDePlanilha } from '#apoio/conexoes'
import { conversaCom } from '#apoio/conversa'
import { TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { pastasDeEntregaDaObrela } from '#main/entregas/pastas-de-entrega'
import { COMO_VOLTAR } from '#main/store/atendimento/ofertas'
import { store } from '#main/store/store'
import type { ConsultaDaOpcao, OrigemDoParametro, ParametroDaOpcao } from '#shared/atendimento'
import { executarAtendimento } from './menu'
import { resolverParametros } from './parametros-da-opcao'
import { testarOpcao } from './teste-da-opcao'

const { servico, ziva, registros, enviadas, execucoes, esperarEnvios, ocuparAVaga } = atendenteDeTeste()

const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00' }
const NA_OPCAO = 'escolheu a opção "Meu pedido"'
const INVISIVEL = '\u200b'
const CONTATO = { de: 'contato' } as const

const campo = (nome: string, origem: OrigemDoParametro): ParametroDaOpcao => ({ nome, origem })
const pergunta = (nome: string) => campo(nome, { de: 'resposta', pergunta: `Qual ${nome}?` })
const consulta = (...parametros: ParametroDaOpcao[]): ConsultaDaOpcao => ({
  tipo: 'consultar',
  ferramenta: 'chamar_api',
  alvo: 'pedidos',
  instrucao: 'Diga só a situação.',
  parametros,
})

let limpo: boolean
beforeEach(() => {
  limpo = false
  comConexoes({ endpoints: [linhaDeEndpoint({ nome: 'pedidos' })] })
})

/** Nos dois números, com a Ana já diante do menu. */
async function comMenu(...parametros: ParametroDaOpcao[]): Promise<void> {
  await comOpcao(consulta(...parametros))
}

const comOpcao = (acao: ConsultaDaOpcao) => comOpcoes(acao)

async function comOpcoes(...acoes: ConsultaDaOpcao[]): Promise<void> {
  const opcoes = acoes.map((acao, i) => ({ rotulo: i === 0 ? 'Meu pedido' : `Meu pedido ${i + 1}`, acao }))
  const gatilhos = { palavras: ['atendente'] }
  const roteiros = [0, 1].map((slot) => ({ slot, ativo: true, obrelaId: 'ziva', opcoes, gatilhos }))
  store.setConfigAtendimento({ roteiros, horarioHumano: SEMPRE })
  for (const slot of [0, 1]) await escrever('oi', slot)
}

async function escrever(texto: string, slot = 1, midia: object = {}) {
  const veredicto = store.avaliarMensagemDoCliente(conversaCom(ANA, slot), texto)
  if (!veredicto) throw new Error('o menu não se aplica')
  const mensagem = { chatId: ANA, slot, de: 'Ana', texto, ...midia, foiLimpa: () => limpo }
  return executarAtendimento(ziva(), { ...mensagem, chegouEm: new Date().toISOString(), veredicto })
}

const perguntou = (pergunta: string, slot = 1) => `${slot}: ${pergunta}\n\n${COMO_VOLTAR}`
const depoisDosMenus = () => enviadas(ANA).slice(2)
const noPonto = (slot = 1) => store.pontoDoMenu(conversaCom(ANA, slot)).ponto
const respostas = (slot?: number) => noPonto(slot)?.naOpcao?.respostas
const motivosDosPasses = () => store.conversasComHumano().map(({ motivo }) => motivo)

describe('de onde vem cada valor', () => {
  test('o app preenche tudo, menos o texto livre', () => {
    const parametros = [
      campo('__proto__', CONTATO),
      campo('loja', { de: 'fixo', valor: 'centro' }),
      pergunta('constructor'),
      campo('item', { de: 'texto-livre' }),
    ]
    const resolucao = resolverParametros(ANA, consulta(...parametros), [['constructor', '77']])
    expect(resolucao).toMatchObject({
      tipo: 'pronto',
      perguntas: 1,
      escopo: { respostas: { constructor: '77' }, livres: ['item'] },
    })
    expect(resolucao.tipo === 'pronto' && Object.entries(resolucao.escopo.valores)).toEqual([
      ['__proto__', '5541999990001'],
      ['loja', 'centro'],
    ])
  })

  test.each<[string, string, ParametroDaOpcao, string]>([
    [
      'um "@lid" com os dígitos de um telefone',
      '5541999990001@lid',
      campo('tel', CONTATO),
      'contato-sem-numero',
    ],
    ['um campo sem nome', ANA, campo('', CONTATO), 'opcao-mal-configurada'],
    ['um valor fixo vazio', ANA, campo('loja', { de: 'fixo', valor: '' }), 'opcao-mal-configurada'],
    ['uma pergunta vazia', ANA, campo('cpf', { de: 'resposta', pergunta: '' }), 'opcao-mal-configurada'],
  ])('%s não vira valor', (_caso, chatId, parametro, motivo) => {
    expect(resolverParametros(chatId, consulta(parametro), [])).toEqual({ tipo: 'falhou', motivo })
  })
})

describe('as perguntas', () => {
  test('vêm uma por vez, sem IA; a resposta conclui a opção e leva o que foi colhido', async () => {
    await comMenu(pergunta('cpf'), pergunta('cep'), campo('item', { de: 'texto-livre' }))
    servico().roteirizar(NA_OPCAO, [{ texto: ' Passará amanhã. ' }])
    for (const texto of ['1', '111.222\n333']) await escrever(texto)
    expect([respostas(), execucoes()]).toEqual([[['cpf', '111.222 333']], []])

    await escrever('80000')
    expect(depoisDosMenus()).toEqual([perguntou('Qual cpf?'), perguntou('Qual cep?'), '1: Passará amanhã.'])
    expect(execucoes()).toEqual([
      expect.stringMatching(
        /mensagem 3 de no máximo 6.*Diga só a situação.*Só cpf, cep, item sai.*- cpf: «111\.222 333»/s,
      ),
    ])
    expect(registros().at(-1)).toContain('respondi. O texto pode ter dados de "pedidos"')
    expect([noPonto()?.naOpcao, noPonto()?.opcaoId]).toEqual([undefined, undefined])
  })

  test.each<[caso: string, texto: string, midia?: object]>([
    ['um texto invisível', INVISIVEL],
    ['um emoji', '🙂'],
    ['um traço', '-'],
    ['um CPF de zeros', '000.000.000-00'],
    ['um curinga', '%a%'],
    ['um texto que não cabe inteiro', 'x'.repeat(161)],
    ['uma foto', 'É o número 12, no papelzinho', { tipo: 'imagem' }],
    ['um áudio que não deu para entender', '[áudio]', { tipo: 'áudio' }],
  ])('%s não se lê como resposta, e já na primeira vez vai para uma pessoa', async (_caso, texto, midia) => {
    await comMenu(pergunta('cpf'))
    await escrever('1')
    await escrever(texto, 1, midia)
    expect([depoisDosMenus(), execucoes()]).toEqual([[perguntou('Qual cpf?'), `1: ${NAO_CONSEGUI}`], []])
    expect(motivosDosPasses()).toEqual([expect.stringContaining('algo que a opção não lê')])
  })

  test('a resposta falada vale como a escrita', async () => {
    await comMenu(pergunta('cpf'))
    await escrever('1')
    await escrever('é 1201', 1, { tipo: 'áudio', audioTranscrito: true })
    expect(execucoes()).toEqual([expect.stringContaining('- cpf: «é 1201»')])
  })

  test('ela pergunta de novo até o limite, que cresce com as perguntas do aplicativo', async () => {
    await comMenu(pergunta('cpf'))
    for (const dito of ['a', 'b', 'c', 'd'])
      servico().roteirizar(`| ${dito}`, [{ texto: 'PERGUNTAR cpf: Qual é mesmo?' }])
    for (const texto of ['1', 'a', 'b', 'c', 'd', 'e']) await escrever(texto)
    expect(execucoes().map((pedido) => pedido.includes('É a última mensagem desta opção'))).toEqual([
      false,
      false,
      false,
      true,
    ])
    expect(motivosDosPasses()).toEqual([expect.stringContaining('limite de mensagens')])
  })

  test('quem esperou na fila para ouvir a pergunta não lê que a opção falhou', async () => {
    await comMenu(pergunta('cpf'))
    const soltar = ocuparAVaga()
    const vez = escrever('1')
    await esperarEnvios(ANA, 3)
    store.lembrarFala(conversaCom(ANA, 1), 'aviso')
    soltar()
    expect(await vez).toBe('menu-perguntou')
    expect(noPonto()?.naOpcao?.pergunta).toBe('cpf')
    await escrever('menu')
    expect(depoisDosMenus().slice(2)).toEqual([
      perguntou('Qual cpf?'),
      expect.stringMatching(/^1: 1 - Meu pedido/),
    ])
  })

  test.each(['fora-do-expediente', 'pausada'] as const)(
    'só a consulta espera por ela: com ela %s, a conversa não fica com uma pessoa, e o menu continua',
    async (status) => {
      await comMenu(pergunta('cpf'))
      ziva().stop()
      store.setStatus('ziva', status)
      await escrever('1')
      expect(await escrever('x'.repeat(160))).toBe('uma-pessoa-continua')
      expect([await escrever('é urgente'), await escrever('1')]).toEqual(['para-a-equipe', 'menu-perguntou'])
      const perguntada = perguntou('Qual cpf?')
      expect(depoisDosMenus()).toEqual([
        perguntada,
        `1: ${NAO_CONSEGUI}`,
        `1: ${TEXTO_DA_EQUIPE}`,
        perguntada,
      ])
      expect(motivosDosPasses()).toEqual([])
    },
  )

  test('o que se responde a um número não serve ao outro, nem fica quando ele é removido', async () => {
    await comMenu(pergunta('cpf'), pergunta('cep'))
    await escrever('1', 1)
    await escrever('1', 0)
    await escrever('111', 1)
    expect(depoisDosMenus()).toEqual([
      perguntou('Qual cpf?'),
      perguntou('Qual cpf?', 0),
      perguntou('Qual cep?'),
    ])
    expect([respostas(0), respostas(1)]).toEqual([[], [['cpf', '111']]])
    store.removerNumeroWhatsApp(1)
    expect([noPonto(0)?.naOpcao?.pergunta, noPonto(1)]).toEqual(['cpf', null])
  })

  test('depois de pedir uma pessoa no meio de uma, o número da opção não é a resposta', async () => {
    await comMenu(pergunta('pedido'))
    for (const texto of ['1', 'atendente']) await escrever(texto)
    store.devolverParaObrela(ANA, 'gestor')
    for (const texto of ['menu', '1']) await escrever(texto)
    expect([enviadas(ANA).at(-1), execucoes()]).toEqual([perguntou('Qual pedido?'), []])
  })
})

describe('a conversa dentro da opção', () => {
  const noPedido = () => execucoes().at(-1)

  test('o que ela pergunta volta para ela, com o que já disse; respondido, a opção termina', async () => {
    await comMenu()
    const PERGUNTA = 'Tenho terça às 9h ou quinta às 14h. Qual você prefere?'
    servico().roteirizar('| 1', [{ texto: `PERGUNTAR: ${PERGUNTA}` }])
    servico().roteirizar('| quinta', [{ texto: 'Marcado. Posso ajudar em mais alguma coisa?' }])
    for (const texto of ['1', 'quinta']) await escrever(texto)
    expect(depoisDosMenus()[0]).toBe(`1: ${PERGUNTA}`)
    expect(noPedido()).toMatch(
      /mensagem 2 de no máximo 4[\s\S]*já respondeu[\s\S]*terça às 9h ou quinta às 14h/,
    )
    expect(noPonto()?.opcaoId).toBeUndefined()

    await escrever('1')
    expect(noPedido()).toMatch(/mensagem 1 de no máximo 4(?![\s\S]*terça às 9h)/)
  })

  test('a uma pergunta responde até o número de outra opção, e só "voltar" sai dela', async () => {
    await comOpcoes(consulta(pergunta('mesa')), consulta(pergunta('nome')))
    servico().roteirizar('| 2', [{ texto: 'Livre.' }])
    for (const texto of ['1', '2']) await escrever(texto)
    expect(depoisDosMenus()).toEqual([perguntou('Qual mesa?'), '1: Livre.'])
    for (const texto of ['1', 'Voltar', '1']) await escrever(texto)
    expect(depoisDosMenus().slice(2)).toEqual([
      perguntou('Qual mesa?'),
      expect.stringMatching(/^1: 1 - Meu pedido/),
      perguntou('Qual mesa?'),
    ])
    expect(execucoes()).toHaveLength(1)
  })

  test('o campo que ela pergunta de novo leva só o valor novo à consulta', async () => {
    await comMenu(pergunta('produto'))
    servico().roteirizar('| Aptamil', [{ texto: 'PERGUNTAR Produto: R$ 60. Quer saber o de outro?' }])
    for (const texto of ['1', 'Aptamil']) await escrever(texto)
    expect([depoisDosMenus().at(-1), respostas()]).toEqual(['1: R$ 60. Quer saber o de outro?', []])
    const modelo = servico().segurarModelo('| Ninho')
    const atendimento = escrever('Ninho')
    await modelo.chegou
    expect(respostas()).toEqual([['produto', 'Ninho']])
    modelo.soltar()
    await atendimento
  })

  test('quem agradece em vez de responder foi embora, e a pergunta fecha', async () => {
    await comMenu(pergunta('pedido'))
    for (const texto of ['1', 'muito obrigada']) await escrever(texto)
    expect(depoisDosMenus()).toEqual([perguntou('Qual pedido?')])
    expect([respostas(), execucoes()]).toEqual([undefined, []])
  })

  test('assumida no meio da pergunta e devolvida, o que ele diz depois não é a resposta', async () => {
    await comMenu(pergunta('pedido'))
    await escrever('1')
    store.passarParaHumano(ANA, { por: 'gestor', slot: 1 })
    store.devolverParaObrela(ANA, 'gestor')
    for (const texto of ['obrigada, resolveu!', '1']) await escrever(texto)
    expect(depoisDosMenus()).toEqual([perguntou('Qual pedido?'), `1: ${TEXTO_DA_EQUIPE}`])
    expect(execucoes()).toEqual([])
  })
})

describe('o que a opção consulta', () => {
  const alvos = { consultar_banco: 'situacao', ler_planilha: 'precos', chamar_api: 'pedidos' } as const
  const banco = (muda = {}) => linhaDeBanco({ consultas: [linhaDeConsulta({ nome: 'situacao' })], ...muda })
  const fechado = { credencial: { usuario: 'ana', segredo: { selado: 'AAAA' } } }

  test.each<[string, keyof typeof alvos, Parameters<typeof comConexoes>[0]]>([
    ['a consulta foi removida', 'consultar_banco', { conexoes: [linhaDeBanco()] }],
    ['a conexão foi removida', 'chamar_api', {}],
    ['a consulta ficou só para o gestor', 'consultar_banco', { conexoes: [banco({ somenteGestor: true })] }],
    ['ela perdeu o acesso', 'consultar_banco', { conexoes: [banco({ obrelas: ['lia'] })] }],
    ['o cofre não abre a senha', 'consultar_banco', { conexoes: [banco(fechado)] }],
    ['o cadastro não se lê', 'chamar_api', '{'],
    ['a planilha está fora das pastas dela', 'ler_planilha', { conexoes: [linhaDePlanilha()] }],
  ])('%s: vai para uma pessoa, sem pergunta e sem execução', async (_caso, ferramenta, registro) => {
    await comOpcao({ ...consulta(pergunta('cpf')), ferramenta, alvo: alvos[ferramenta] })
    comConexoes(registro)
    await escrever('1')
    expect([depoisDosMenus(), execucoes()]).toEqual([[`1: ${NAO_CONSEGUI}`], []])
    expect(motivosDosPasses()).toEqual([expect.stringContaining('não alcança')])
    expect(registros()).toContainEqual(expect.stringContaining('"Meu pedido" não pôde ser executada'))
  })

  test.each(['o arquivo', 'a pasta'])(
    '%s da planilha mudou de nome: ele lê qual opção parou e onde escolher o arquivo',
    async (oQue) => {
      const pasta = join(pastasDeEntregaDaObrela('ziva')[0] ?? '', 'loja')
      const arquivo = join(pasta, 'precos.csv')
      mkdirSync(pasta, { recursive: true })
      writeFileSync(arquivo, 'Produto;Preço\nBolo;50')
      comConexoes({ conexoes: [linhaDePlanilha({ arquivo, linhasDe: { de: 'todos', aba: '' } })] })
      await comOpcao({ ...consulta(), ferramenta: 'ler_planilha', alvo: 'precos' })
      const mudou = oQue === 'a pasta' ? pasta : arquivo
      renameSync(mudou, `${mudou}-${randomUUID()}`)
      await escrever('1')
      expect([depoisDosMenus(), execucoes()]).toEqual([[`1: ${NAO_CONSEGUI}`], []])
      expect(motivosDosPasses()).toEqual([
        'opção "Meu pedido": o arquivo da planilha não está mais ali. Escolha-o de novo em Configurações › Conexões',
      ])
    },
  )

  test('"sei lá" não abre a linha de quem está sem CPF, nem se ela repetir tudo o que lê', async ({
    onTestFinished,
  }) => {
    const servidor = await abrirMariaDb()
    onTestFinished(servidor.fechar)
    await servidor.rodar(`create table clientes (cpf bigint, nome text, divida int);
      insert into clientes values (0, 'Bia', 900), (12, 'Ana', 50)`)
    const parametros = [{ nome: 'cpf' }]
    const sql = 'select nome, divida from clientes where cpf = :cpf'
    const consultas = [linhaDeConsulta({ nome: 'situacao', sql, parametros })]
    comConexoes({ conexoes: [linhaDeBanco({ ...servidor.cadastro, prazoMs: 30_000, consultas })] })
    const acao = { ...consulta(pergunta('cpf')), ferramenta: 'consultar_banco', alvo: 'situacao' } as const
    await comOpcao(acao)
    const testar = (cpf: string) => testarOpcao(ziva().ant, acao, { cpf })
    expect(await testar('12')).toMatchObject({ colunas: ['nome', 'divida'], linhas: [['Ana', '50']] })
    expect(await testar('sei lá')).toMatchObject({ mensagem: expect.stringContaining('pessoa'), linhas: [] })

    // Sem roteiro, o modelo local consulta e repete as linhas.
    for (const texto of ['1', 'sei lá']) await escrever(texto)
    expect(depoisDosMenus()).toEqual([perguntou('Qual cpf?'), `1: ${NAO_CONSEGUI}`])
    expect(JSON.stringify(servico().pedidos())).toContain('não entende um dos valores')

    store.devolverParaObrela(ANA, 'gestor')
    const entrada = { consulta: 'situacao', valores: { cpf: '12' } }
    servico().roteirizar('| é 12, eu acho', [
      { ferramentas: [{ nome: 'mcp__talvim__consultar_banco', entrada }] },
    ])
    for (const texto of ['menu', '1', 'é 12, eu acho']) await escrever(texto)
    expect(enviadas(ANA).at(-1)).toContain('Ana | 50')
    expect(JSON.stringify(servico().pedidos())).not.toContain('Bia')
  })

  test('"Testar" mostra o que o cliente receberia: as compras mais novas, também com elas no alto', async () => {
    const [pasta = ''] = pastasDeEntregaDaObrela('ziva')
    mkdirSync(pasta, { recursive: true })
    const arquivo = join(pasta, 'compras.csv')
    const compras = Array.from({ length: 30 }, (_, n) => `${30 - n}/11/2026;777;item ${30 - n}`)
    writeFileSync(arquivo, ['Data;Cliente;Item', ...compras].join('\n'))
    const linhasDe = { de: 'pessoa', coluna: 'Cliente' }
    comConexoes({ conexoes: [linhaDePlanilha({ arquivo, linhasDe })] })
    const acao = { ...consulta(pergunta('Cliente')), ferramenta: 'ler_planilha', alvo: 'precos' } as const
    const { linhas } = await testarOpcao(ziva().ant, acao, { Cliente: '777' })
    expect([linhas.length, linhas[0]]).toEqual([20, ['30/11/2026', '777', 'item 30']])
  })

  test('cai enquanto ela trabalha: o que ela inventar não chega ao contato', async () => {
    await comOpcao({ ...consulta(), ferramenta: 'consultar_banco', alvo: 'situacao' })
    comConexoes({ conexoes: [banco({ porta: await portaLivre() })] })
    const entrada = { consulta: 'situacao' }
    servico().roteirizar(NA_OPCAO, [
      { ferramentas: [{ nome: 'mcp__talvim__consultar_banco', entrada }] },
      { texto: 'O seu bolo fica pronto às 15h!' },
    ])
    await escrever('1')
    expect([depoisDosMenus(), execucoes()]).toEqual([[`1: ${NAO_CONSEGUI}`], [expect.anything()]])
  })
})

describe('o fim da execução', () => {
  test.each(['PASSAR.', ' passar'])('"%s" chama uma pessoa e não chega ao contato', async (texto) => {
    await comMenu()
    servico().roteirizar(NA_OPCAO, [{ texto }])
    await escrever('1')
    expect(depoisDosMenus()).toEqual([`1: ${NAO_CONSEGUI}`])
    expect(motivosDosPasses()).toEqual([expect.stringContaining('não conseguiu concluir a consulta')])
  })

  const assumir = () => store.passarParaHumano(ANA, { por: 'gestor', motivo: 'assumi' })
  const limpar = () => (limpo = true)
  const parar = () => ziva().interrupt('gestor')
  test.each<[string, (() => unknown)[], string[], unknown[]]>([
    ['uma pessoa assumiu: a resposta não sai', [assumir], [], ['assumi']],
    ['uma pessoa assumiu e ela falhou: não há outro passe', [assumir, parar], [], ['assumi']],
    ['ela falhou: vai para uma pessoa', [parar], [`1: ${NAO_CONSEGUI}`], [expect.stringContaining('Obrela')]],
    ['o número foi desconectado: nem resposta, nem passe', [limpar, parar], [], []],
  ])('enquanto ela consultava, %s', async (_caso, passos, envios, passes) => {
    await comMenu()
    const modelo = servico().segurarModelo(NA_OPCAO)
    const atendimento = escrever('1')
    await modelo.chegou
    for (const passo of passos) passo()
    if (!passos.includes(parar)) modelo.soltar()
    await atendimento
    expect([depoisDosMenus(), motivosDosPasses()]).toEqual([envios, passes])
  })

  test('a opção que fechou enquanto ela consultava não abre de novo, nem com uma pergunta dela', async () => {
    await comMenu(pergunta('cpf'))
    await escrever('1')
    servico().roteirizar('| 111', [{ texto: 'PERGUNTAR cpf: Não achei. Tem outro?' }])
    const modelo = servico().segurarModelo('| 111')
    const atendimento = escrever('111')
    await modelo.chegou
    store.passarParaHumano(ANA, { por: 'gestor', slot: 1 })
    store.devolverParaObrela(ANA, 'gestor')
    modelo.soltar()
    await atendimento
    expect(depoisDosMenus().at(-1)).toBe('1: Não achei. Tem outro?')
    expect([noPonto()?.opcaoId, noPonto()?.naOpcao]).toEqual([undefined, undefined])
  })

  test('sem onde guardar o que ela sabe dele, vai para uma pessoa', async () => {
    await comMenu(pergunta('cpf'))
    vi.spyOn(store, 'abrirOpcao').mockImplementationOnce(() => {
      throw new Error('quebrou')
    })
    await escrever('1')
    expect([depoisDosMenus(), motivosDosPasses()]).toEqual([
      [`1: ${NAO_CONSEGUI}`],
      [expect.stringContaining('não consegui guardar o ponto')],
    ])
  })

  test('a resposta que não saiu não conta como dada, e deixa a opção aberta para a mensagem seguinte', async () => {
    await comMenu(campo('telefone', CONTATO))
    servico().roteirizar('| 1', [{ texto: 'Saiu agora.' }])
    servico().roteirizar('| e aí?', [{ texto: 'A caminho.' }])
    servico().whatsapp.falhar('enviar', { erro: 'caiu' })
    expect([await escrever('1'), await escrever('e aí?')]).toEqual(['envio-barrado', undefined])
    expect(depoisDosMenus()).toEqual(['1: A caminho.'])
    expect(execucoes().at(-1)).toContain('mensagem 2 de no máximo 4')
  })
})
