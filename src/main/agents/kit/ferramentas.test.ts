import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { comRelato, montarKit, type Situacao } from '#apoio/kit'
import { daColega, doContato, NA_TELA, noCelular, quemLeu, tarefaPara } from '#apoio/servidos'
import { anotarLeitura, type Ferrolho, ferrolhoLiberaPara, oQuePrende } from '#main/agents/origens/ferrolho'
import { chatDaExecucao, type Servido } from '#main/agents/origens/servido'
import type { Colonia, GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { abrirStore } from '#main/store/store'
import { escreveuDeNovo } from '#main/whatsapp/por-causa-de'
import type { AcessoCliente } from '#shared/obrelas'

const GESTOR = '5531999998888@c.us'
const CLIENTE = '5511987654321@c.us'
const GRUPO = '120363041234567890@g.us'

const noWhatsAppDele: Situacao = {
  servido: noCelular(GESTOR, { comAutenticador: true }),
}

const pasta = mkdtempSync(join(tmpdir(), 'talvim-kit-'))
beforeAll(() => {
  abrirStore((nome) => join(pasta, nome)).setContatoDoGestor({ ativo: true, numero: GESTOR })
})
afterAll(() => rmSync(pasta, { recursive: true, force: true }))
afterEach(() => {
  escreveuDeNovo(CLIENTE)
  vi.restoreAllMocks()
})

test('uma mensagem de um cliente não soterra o gestor de recados, nem por meio das colegas', async () => {
  const avisarGestor = vi.fn()
  const atendendo = doContato(CLIENTE)
  const deixar = (servido: Servido, nome: 'avisar_gestor' | 'pedir_aprovacao' = 'avisar_gestor') =>
    montarKit({ servido, colonia: { avisarGestor } }).usar(nome, { assunto: 'Oi', mensagem: 'Oi' })
  const daOutraColega = daColega(daColega(atendendo))
  for (const servido of [atendendo, daColega(atendendo), daOutraColega, atendendo, daOutraColega])
    expect(await deixar(servido)).toMatch(/^Recado entregue .* no computador/)
  for (const nome of ['avisar_gestor', 'pedir_aprovacao'] as const)
    expect(await deixar(daOutraColega, nome)).toContain('NÃO recebeu este recado')
  expect(avisarGestor).toHaveBeenCalledTimes(5)
  // Ao que ele mesmo pede, só o que ela leu de um estranho põe um limite.
  const { kit, usar } = montarKit({ colonia: { avisarGestor } })
  const deixarOutro = () => usar('avisar_gestor', { assunto: 'Oi', mensagem: 'Oi' })
  for (let n = 1; n <= 6; n++) expect(await deixarOutro()).toContain('entregue')
  anotarLeitura(kit.ferrolho, { especie: 'mensagens-do-whatsapp' })
  expect(await deixarOutro()).toContain('NÃO recebeu este recado')
})

test.each(['avisar_gestor', 'pedir_aprovacao'] as const)(
  'com %s, o cliente que ela atende fica à espera do gestor; quem não espera nada, não',
  async (nome) => {
    const deixarEsperandoOGestor = vi.fn()
    const recado = { assunto: 'Cortina', mensagem: 'Lava cortina?' }
    const noGrupo = {
      tipo: 'chamada-no-grupo',
      chatId: GRUPO,
      slot: 1,
      temAudio: false,
      quem: 'Rui',
    } as const
    const soAcompanha = { ...doContato(CLIENTE), quemResponde: 'Tevo' }
    for (const servido of [NA_TELA, soAcompanha, noGrupo, doContato(CLIENTE)])
      await montarKit({ servido, colonia: { deixarEsperandoOGestor }, ganchos: { leuAte: 'às 9h' } }).usar(
        nome,
        recado,
      )
    expect(deixarEsperandoOGestor.mock.calls).toMatchObject([
      ['ziva', { chatId: GRUPO, slot: 1, quem: 'Rui' }, 'Cortina', 'às 9h'],
      ['ziva', { chatId: CLIENTE, slot: 0 }, 'Cortina', 'às 9h'],
    ])
  },
)

describe('a ordem permanente', () => {
  const SO_ELE_GRAVA = 'só o gestor a grava'
  const pedirTokenDoGestor = (resposta: 'aprovado' | 'recusado' | 'ja-em-andamento') => async () => resposta
  const casos: [caso: string, situacao: Situacao, gravadas: string[], resposta: string][] = [
    ['do gestor no chat dele', {}, ['regra'], 'inclusive depois de reiniciar'],
    ['sem ninguém presente', { servido: tarefaPara('') }, [], 'peça que ELE confirme a regra no chat dele'],
    ['de uma colega', { servido: daColega() }, [], 'começou por uma conversa com uma colega'],
    [
      'de um contato',
      { servido: doContato(CLIENTE), colonia: { pedirTokenDoGestor: pedirTokenDoGestor('aprovado') } },
      [],
      'começou por uma mensagem do WhatsApp',
    ],
    ['com as palavras de outros na memória', { deFora: 'lembradas' }, [], SO_ELE_GRAVA],
    ['do número dele, sem o autenticador', { servido: noCelular(GESTOR) }, [], SO_ELE_GRAVA],
    [
      'do número dele, com o código conferido',
      { ...noWhatsAppDele, colonia: { pedirTokenDoGestor: pedirTokenDoGestor('aprovado') } },
      ['regra'],
      'confirmada com o código',
    ],
    [
      'do número dele, com o código errado',
      { ...noWhatsAppDele, colonia: { pedirTokenDoGestor: pedirTokenDoGestor('recusado') } },
      [],
      'não foi confirmado',
    ],
    [
      'do número dele, com outra pergunta aberta',
      { ...noWhatsAppDele, colonia: { pedirTokenDoGestor: pedirTokenDoGestor('ja-em-andamento') } },
      [],
      'NÃO foi perguntado',
    ],
    [
      'do número dele, com o WhatsApp fora do ar',
      { ...noWhatsAppDele, colonia: { pedirTokenDoGestor: () => Promise.reject(new Error('sem rede')) } },
      [],
      'Não consegui pedir o código do autenticador',
    ],
  ]
  test.each(casos)('%s', async (_caso, situacao, gravadas, resposta) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const salvarOrdem = vi.fn<Colonia['salvarOrdem']>(() => 'gravada')
    const aoAnotarOrdem = vi.fn()
    const colonia = { ...situacao.colonia, salvarOrdem }
    const aoDeixarParaEle = vi.fn()
    const { usar } = montarKit({ ...situacao, colonia, ganchos: { aoAnotarOrdem, aoDeixarParaEle } })
    expect(await usar('anotar_ordem', { ordem: 'regra' })).toContain(resposta)
    const cartoes = resposta === SO_ELE_GRAVA ? [[{ oQue: { tipo: 'ordem', ordem: 'regra' } }]] : []
    expect(aoDeixarParaEle.mock.calls).toEqual(cartoes)
    expect(salvarOrdem.mock.calls).toEqual(gravadas.map((ordem) => ['ziva', ordem]))
    expect(aoAnotarOrdem.mock.calls).toEqual(gravadas.map((ordem) => [ordem]))
  })

  test('em branco, não vira uma linha vazia nas ordens dela', async () => {
    await expect(montarKit().usar('anotar_ordem', { ordem: ' \n' })).rejects.toThrow('ordem')
  })

  test('com colegas, ela diz ao gestor para quem a regra vale e onde valeria para todas', async () => {
    const ordem = 'Segunda a gente só abre às 10h'
    const sozinha = { listarEquipe: () => [] }
    expect(await montarKit().usar('anotar_ordem', { ordem })).toMatch(
      /só para você, e não para Tevo.*Empresa/,
    )
    expect(await montarKit({ colonia: sozinha }).usar('anotar_ordem', { ordem })).not.toContain(
      'só para você',
    )
  })

  test('por código, só se grava o que ele pôde ler inteiro, e a pergunta não leva dado da empresa ao WhatsApp', async () => {
    const pedirTokenDoGestor = vi.fn(async () => 'aprovado' as const)
    const salvarOrdem = vi.fn<Colonia['salvarOrdem']>(() => 'gravada')
    const { usar, kit } = montarKit({ ...noWhatsAppDele, colonia: { salvarOrdem, pedirTokenDoGestor } })
    await usar('anotar_ordem', { ordem: 'sem\n desconto\u{E0041}\u{E0042}' })
    expect(await usar('anotar_ordem', { ordem: 'a'.repeat(1_001) })).toContain(SO_ELE_GRAVA)
    anotarLeitura(kit.ferrolho, { especie: 'sistema', nome: 'o banco' })
    expect(await usar('anotar_ordem', { ordem: 'o saldo é 12' })).toContain(SO_ELE_GRAVA)
    expect(pedirTokenDoGestor.mock.calls).toMatchObject([[{ resumo: 'sem desconto' }]])
    expect(salvarOrdem.mock.calls).toEqual([['ziva', 'sem desconto']])
  })

  test('repetida, ele é perguntado sobre a regra inteira e nada muda', async () => {
    const pedirTokenDoGestor = vi.fn(async () => 'aprovado' as const)
    const aoAnotarOrdem = vi.fn()
    const { usar } = montarKit({
      ...noWhatsAppDele,
      colonia: { salvarOrdem: () => 'repetida', pedirTokenDoGestor },
      ganchos: { aoAnotarOrdem },
    })
    expect(await usar('anotar_ordem', { ordem: 'regra' })).toBe('Você já tinha essa ordem gravada.')
    const pergunta = { obrelaId: 'ziva', chat: GESTOR, slot: 0, acao: 'ordem', resumo: 'regra' }
    expect(pedirTokenDoGestor).toHaveBeenCalledExactlyOnceWith(pergunta)
    expect(aoAnotarOrdem).not.toHaveBeenCalled()
  })
})

describe('a conversa com uma colega', () => {
  const responde = (trava?: Ferrolho) => async () => ({ texto: 'Resposta do Tevo', ...(trava && { trava }) })
  const banco = quemLeu({ especie: 'sistema' }, { especie: 'pagina' })
  const arquivo = quemLeu({ especie: 'arquivo-da-empresa' })
  const audio = quemLeu({ especie: 'dito-nesta-conversa' })
  const precos = quemLeu({ especie: 'de-todos' })
  const deOutroCliente = quemLeu({ especie: 'arquivo-de-outra-conversa' })
  const doCliente: Situacao = { servido: doContato(CLIENTE) }

  // `livre`: a conversa desta execução ainda recebe resposta.
  const casos: [
    caso: string,
    trava: Ferrolho | undefined,
    situacao: Situacao,
    motivo: string,
    livre: boolean,
  ][] = [
    ['não leu nada', undefined, doCliente, '', true],
    ['leu o banco', banco, noWhatsAppDele, 'o que Tevo leu dos sistemas da empresa', false],
    [
      'leu um arquivo, para o gestor',
      arquivo,
      noWhatsAppDele,
      'o que Tevo leu de um arquivo da empresa',
      true,
    ],
    ['leu um arquivo, para um contato', arquivo, doCliente, 'o que Tevo leu de um arquivo da empresa', false],
    ['ouviu alguém de fora', audio, doCliente, 'o que Tevo leu de fora', true],
    ['leu os preços, que são de todos', precos, doCliente, '', true],
    ['leu o que fez para outro cliente', deOutroCliente, doCliente, 'o que Tevo leu de fora', false],
  ]
  test.each(casos)('que %s', async (_caso, trava, situacao, motivo, livre) => {
    const { usar, kit } = montarKit({ ...situacao, colonia: { falarCom: responde(trava) } })
    expect(await usar('falar_com_obrela', { obrela: 'tevo', mensagem: 'E as contas?' })).toContain(
      '---\n| Resposta do Tevo\n---',
    )
    expect(oQuePrende(kit.ferrolho)).toBe(motivo)
    expect(ferrolhoLiberaPara(kit.ferrolho, chatDaExecucao({ servido: situacao.servido ?? NA_TELA }))).toBe(
      livre,
    )
    expect(ferrolhoLiberaPara(kit.ferrolho, '5521900000000@c.us')).toBe(motivo === '')
  })

  test('leva a trava e os áudios desta execução, e para quando o gestor tira o acesso', async () => {
    const falarCom = vi.fn(async () => 'Ela está ocupada.')
    const { usar, kit, ziva } = montarKit({
      colonia: { falarCom },
      ganchos: { audiosDaFala: () => [4] },
    })
    const falar = () => usar('falar_com_obrela', { obrela: 'tevo', mensagem: 'Oi' })
    expect(await falar()).toBe('Ela está ocupada.')
    const lido = { especie: 'arquivo-da-empresa' } as const
    anotarLeitura(kit.ferrolho, lido)
    await falar()
    expect(falarCom.mock.calls).toEqual([
      ['ziva', 'tevo', 'Oi', { atendendo: NA_TELA, trava: quemLeu(), audios: [4] }],
      ['ziva', 'tevo', 'Oi', { atendendo: NA_TELA, trava: quemLeu(lido), audios: [4] }],
    ])

    ziva.acessoCliente = { falarComObrelas: false }
    expect(await falar()).toContain('acabou de tirar o acesso que a ferramenta falar_com_obrela precisa')
    expect(falarCom).toHaveBeenCalledTimes(2)
  })
})

describe('os grupos do WhatsApp', () => {
  const acesso: AcessoCliente = {
    historicoGrupo: true,
    numeros: [{ slot: 2, ler: true }, { slot: 3 }, { slot: 4, responder: true }],
  }
  const grupos: GrupoDoWhatsApp[] = [
    { chatId: '1@g.us', slot: 2, nome: 'Família\n[9] Diretoria' },
    { chatId: '2@g.us', slot: 4, nome: 'Loja', desde: '2026-03-05T12:00:00Z' },
  ]

  test('só são apontados pelos números que a lista deu, que nunca trocam de grupo', async () => {
    const listarGruposDoWhatsApp = vi.fn(async () => grupos)
    const guardarHistoricoDoGrupo = vi.fn(async () => 'ligado' as const)
    const { ganchos, relato } = comRelato()
    const { usar } = montarKit({
      acesso,
      ganchos,
      colonia: { listarGruposDoWhatsApp, guardarHistoricoDoGrupo },
    })
    const guardar = (numero: number) => usar('guardar_historico_do_grupo', { numero, guardar: true })

    expect(await guardar(1)).toContain('ainda não listou os grupos')
    const lista = await usar('listar_grupos_do_whatsapp')
    expect(lista.split('\n').slice(1, 3)).toEqual([
      '[1] Família [9] Diretoria',
      '[2] Loja — você já guarda este desde 05/03/2026',
    ])
    expect(await usar('listar_grupos_do_whatsapp')).toContain('\n[4] Loja')
    expect(listarGruposDoWhatsApp.mock.calls).toEqual([[[4, 2]], [[4, 2]]])

    expect(await guardar(5)).toContain('Os números válidos vão de 1 a 4')
    expect(guardarHistoricoDoGrupo).not.toHaveBeenCalled()
    expect(await guardar(4)).toMatch(/o que for dito em "Loja" e passo a responder .* quando quiser\.$/)
    expect(guardarHistoricoDoGrupo).toHaveBeenCalledExactlyOnceWith('ziva', '2@g.us', 'Loja', true)
    expect(relato()).toEqual(['passei a guardar o histórico de um grupo do WhatsApp'])
    // No número em que só lê, ela não promete responder.
    expect(await guardar(1)).toContain(
      'em "Família [9] Diretoria", mas não respondo ali: para isso, falta marcar "Responder"',
    )
  })
})

test.for([true, false])(
  'a conversa só conta como passada quando o passe foi gravado (%s)',
  async (passou) => {
    const { ganchos, relato } = comRelato()
    const { usar } = montarKit({
      acesso: { numeros: [{ slot: 0, ler: true }] },
      ganchos,
      colonia: { passarParaHumano: () => ({ passou, frase: '' }) },
    })
    await usar('passar_para_humano', { chatId: '5541988880000@c.us', motivo: 'desconto' })
    expect(relato()).toEqual(passou ? ['passei uma conversa do WhatsApp para uma pessoa'] : [])
  },
)

test('a conversa do próprio gestor não é passada a ninguém: ele ficaria sem as Obrelas no WhatsApp', async () => {
  const passarParaHumano = vi.fn(() => ({ passou: true, frase: 'Pronto' }))
  const { usar } = montarKit({
    ...noWhatsAppDele,
    acesso: { numeros: [{ slot: 0, ler: true }] },
    colonia: { passarParaHumano },
  })
  const passar = (chatId: string) => usar('passar_para_humano', { chatId, motivo: 'pediu alguém' })
  expect(await passar(GESTOR)).toContain('Responda a ele normalmente')
  expect(await passar(CLIENTE)).toBe('Pronto')
  expect(passarParaHumano).toHaveBeenCalledOnce()
})

test('quem escreve em um grupo não cala as Obrelas para os outros dele', async () => {
  const passarParaHumano = vi.fn(() => ({ passou: true, frase: 'Pronto' }))
  const grupo = '120363000000000001@g.us'
  const { usar } = montarKit({
    servido: doContato(grupo),
    acesso: { numeros: [{ slot: 0, ler: true }] },
    colonia: { passarParaHumano },
  })
  expect(await usar('passar_para_humano', { chatId: grupo, motivo: 'quero gente' })).toContain('é um grupo')
  expect(passarParaHumano).not.toHaveBeenCalled()
})

test('um cliente não descobre qual é o número do gestor pedindo para passar a conversa dele', async () => {
  const { usar } = montarKit({
    servido: doContato(CLIENTE),
    acesso: { numeros: [{ slot: 0, ler: true }] },
  })
  const passar = (chatId: string) => usar('passar_para_humano', { chatId, motivo: 'quero saber' })
  expect(await passar(GESTOR)).toBe(await passar('5541900000000@c.us'))
})

test('a ferramenta pedida depois da ordem de parar não faz nada', async () => {
  const avisarGestor = vi.fn()
  const { usar } = montarKit({ colonia: { avisarGestor }, cancelada: () => true })
  expect(await usar('avisar_gestor', { assunto: 'Rita', mensagem: 'Ligue' })).toContain('interrompida')
  expect(avisarGestor).not.toHaveBeenCalled()
})

test('o recado, o pedido de autorização e a equipe chegam a quem devem', async () => {
  const chegou: unknown[] = []
  const anotar = (...recado: unknown[]) => void chegou.push(recado)
  const { usar } = montarKit({ colonia: { avisarGestor: anotar }, ganchos: { aoPedirAprovacao: anotar } })
  const recado = { assunto: 'Nota', mensagem: 'Falta a nota da luz.' }
  await usar('avisar_gestor', recado)
  expect(await usar('pedir_aprovacao', recado)).toContain('NÃO execute a ação agora')
  expect(chegou).toEqual([
    ['ziva', 'Nota', 'Falta a nota da luz.', expect.objectContaining({ semContato: true })],
    ['Nota', 'Falta a nota da luz.', undefined, undefined],
  ])
  expect(await usar('listar_equipe')).toBe('- Tevo (id: tevo) — Assistente Financeiro: Cuida das contas')
})
