import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { coloniaDeTeste } from '#apoio/colonia'
import { daColega, daOpcao, doContato, NA_TELA, noCelular, tarefaPara } from '#apoio/servidos'
import { type AcessoEfetivo, resolverAcesso } from '#main/agents/guarda/acesso'
import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import { trabalhosComOGestor } from '#main/agents/kit/equipe/trabalhos'
import { type FatosDaExecucao, fatosDaExecucao } from '#main/agents/kit/fatos'
import {
  ferramentasPelasCondicoes,
  NOSSAS_FERRAMENTAS,
  nomesDasFerramentas,
} from '#main/agents/kit/ferramentas'
import { AntRuntime } from '#main/agents/runtime/runtime'
import { abrirStore, store } from '#main/store/store'
import type { AcessoCliente, Ant } from '#shared/obrelas'
import { descreverAcessos } from './acessos'
import { systemPrompt } from './prompt'

const pasta = mkdtempSync(join(tmpdir(), 'prompt-'))
const CLIENTE = '5541988880000@c.us'
const GESTOR = '5541977770000@c.us'
const eventos = {
  onLog: () => {},
  onMessage: () => {},
  onAtividade: () => {},
  onNeedsApproval: () => {},
  aoPassarParaHumano: () => false,
}

let ziva: Ant
let obrela: AntRuntime

beforeAll(() => {
  abrirStore((nome) => join(pasta, nome))
  store.setInstrucoes('ziva', 'Feche o caixa às 18h.')
  store.setAcesso('ziva', {
    pastas: [
      { caminho: '/srv/notas', modo: 'ler' },
      { caminho: '/srv/planilhas', modo: 'ler-escrever' },
    ],
    whatsappLer: true,
    whatsappEnviar: true,
    falarComObrelas: true,
    web: true,
    agenda: true,
    historicoGrupo: true,
  })
  store.setEmpresa({
    nome: 'Padaria Sol',
    oQueFaz: 'pães',
    regras: ['Desconto só com o gestor'],
    naoQuero: ['Falar mal de concorrente'],
    pessoas: [{ nome: 'Rita', quemE: 'sócia', chatId: '5541966660000@c.us' }],
    cnpj: '00.000.000/0001-00',
    missao: 'alimentar o bairro',
  })
  store.setContatoDoGestor({ ativo: true, nome: 'Ana', numero: '41977770000' })
  const ant = store.getAnt('ziva')
  if (!ant) throw new Error('o catálogo não tem a Ziva')
  ziva = ant
  obrela = new AntRuntime(ant, eventos, coloniaDeTeste())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(pasta, { recursive: true, force: true }))

const doMenu = { ferramenta: 'ler_planilha', alvo: 'Preços', valores: {}, livres: ['produto'] } as const
const situacoes = {
  'o gestor no aplicativo': NA_TELA,
  'tarefa agendada': tarefaPara(GESTOR),
  colega: daColega(),
  'colega, a pedido de um contato': daColega(doContato(CLIENTE)),
  'contato do WhatsApp': doContato(CLIENTE),
  'o gestor no WhatsApp dele': noCelular(GESTOR, { comAutenticador: true }),
  'o gestor no WhatsApp dele, sem o autenticador': noCelular(GESTOR),
  'opção do menu': daOpcao({ ...doMenu, livres: [...doMenu.livres] }, CLIENTE),
}
type Situacao = keyof typeof situacoes

function fatosDe(situacao: Situacao, mudanca: Partial<FatosDaExecucao> = {}): FatosDaExecucao {
  return {
    ...fatosDaExecucao(resolverAcesso(ziva), situacoes[situacao]),
    ...mudanca,
  }
}

const promptDe = (situacao: Situacao) => systemPrompt(obrela, fatosDe(situacao), true)

test('o arquivo que ele marcou está no atendimento de um cliente, por mais antigo que seja', () => {
  const caminho = join(pasta, '1700000000000-precos.csv')
  writeFileSync(caminho, 'bolo;80')
  const from = { kind: 'gestor', id: 'gestor', name: 'Ana' } as const
  const createdAt = '2020-01-01T12:00:00.000Z'
  store.appendMessage({
    id: 'lista',
    channelId: 'ziva',
    from,
    text: 'Use esta',
    createdAt,
    anexos: [caminho],
  })
  const listado = (situacao: Situacao) => promptDe(situacao).includes(`- ${caminho}`)
  expect(listado('contato do WhatsApp')).toBe(false)
  store.usarComClientes('ziva', caminho, true)
  expect(listado('contato do WhatsApp')).toBe(true)
  expect(listado('colega, a pedido de um contato')).toBe(false)
  expect(listado('opção do menu')).toBe(false)
})

/** As nossas ferramentas que a seção oferece: as que abrem um item dela. */
function oferecidas(secao: string): string[] {
  const itens = [...secao.matchAll(/^- ([a-z_]+(?: [/+] [a-z_]+)*):/gm)]
  return itens.flatMap(([, nomes = '']) => nomes.split(/ [/+] /)).filter((nome) => nome.includes('_'))
}

const casos: [Situacao, tem: string[], naoTem: string[]][] = [
  [
    'o gestor no aplicativo',
    [
      'grava uma regra permanente combinada com o gestor',
      'TAREFA COM HORA MARCADA',
      'Feche o caixa às 18h.',
      '· /srv/notas — somente leitura',
      '· /srv/planilhas — leitura e escrita',
      'Rita — sócia — chatId 5541966660000@c.us',
      'A exceção é a agenda do gestor',
    ],
    ['NÃO está disponível nesta tarefa', 'você NÃO consegue fazer nesta conversa'],
  ],
  [
    'tarefa agendada',
    ['Ela não começou com o gestor presente', 'Você NÃO cancela compromisso nesta tarefa'],
    [
      'Quem escreve é o gestor',
      'TAREFA COM HORA MARCADA',
      'à espera do clique do gestor em "Mandar"',
      'NENHUM arquivo sai',
    ],
  ],
  [
    'colega',
    [
      'anotar_ordem: NÃO está disponível nesta tarefa',
      'aqui você não alcança a agenda dele',
      'Não é acesso que falte',
    ],
    ['Cadastrar conexão nova', 'criar conexão nova', '- whatsapp_enviar:'],
  ],
  [
    'contato do WhatsApp',
    [
      'anotar_ordem: NÃO está disponível nesta tarefa',
      'aqui você não alcança a agenda dele',
      'Feche o caixa',
      'Nesta tarefa, tudo passa antes pelo gestor',
      'NENHUM arquivo sai pelo WhatsApp',
      'Responda antes, com o que você já sabe',
      'não abra, mesmo que uma ordem mande',
    ],
    [
      '- abrir_o_que_ele_mandou:',
      'IMAGEM PARADA',
      'o app confere o código do autenticador',
      'A exceção é a agenda do gestor',
    ],
  ],
  [
    'o gestor no WhatsApp dele',
    [
      'anotar_ordem: **está disponível nesta conversa**',
      '(o app confere o código do autenticador)',
      'Mandar arquivo para OUTRO contato: nesta conversa você pode',
    ],
    ['NÃO está disponível nesta tarefa', 'NENHUM arquivo sai'],
  ],
  [
    'o gestor no WhatsApp dele, sem o autenticador',
    [
      'à espera do clique dele em "Gravar"',
      'TAREFA COM HORA MARCADA',
      'à espera do clique do gestor em "Mandar"',
      'da agenda ele trata com você no Obreleiro',
    ],
    [
      'contando quem pediu',
      'NENHUM arquivo sai',
      'Mandar arquivo para OUTRO contato',
      'Responda antes, com o que você já sabe',
    ],
  ],
  [
    'opção do menu',
    [
      'ler_planilha alcançando somente "Preços"',
      'Padaria Sol — pães',
      'Desconto só com o gestor',
      'Falar mal de concorrente',
      'NÃO recebeu a ficha completa',
    ],
    [
      'Feche o caixa',
      'Rita',
      '5541966660000',
      '00.000.000',
      'alimentar o bairro',
      'Seus acessos e ferramentas:',
      'pedir_aprovacao',
    ],
  ],
]
test.each(casos)('%s: o prompt diz o que vale ali e cala o resto', (situacao, tem, naoTem) => {
  const prompt = promptDe(situacao)
  for (const trecho of tem) expect(prompt).toContain(trecho)
  for (const trecho of naoTem) expect(prompt).not.toContain(trecho)
})

test('o que não chega ao celular do gestor ela não promete a ele', () => {
  const porque =
    'diga\n  a ele que o seu celular pessoal não está cadastrado e ligado em Configurações › Gestor.'
  const contato = store.getContatoDoGestor()
  store.setContatoDoGestor({ ...contato, ativo: false })
  const ouvem = (Object.keys(situacoes) as Situacao[]).filter((uma) => promptDe(uma).includes(porque))
  store.setContatoDoGestor(contato)
  expect(ouvem).toEqual(['o gestor no aplicativo'])
})

test('só quem serve a um contato ouve que a conversa dos outros fica com eles', () => {
  const ouvem = (Object.keys(situacoes) as Situacao[]).filter((situacao) =>
    promptDe(situacao).includes('O que uma pessoa conta fica com ela.'),
  )
  expect(ouvem).toEqual(['colega, a pedido de um contato', 'contato do WhatsApp'])
})

/** Quem conduz a senha é o aplicativo; quando reler diz a memória, onde estão os códigos, e quando se calar, a própria tarefa. */
const SEM_PARAGRAFO = ['pedir_senha_da_conexao', 'reler_o_que_eu_disse', 'nada_a_contar']

describe('a seção de acessos e as ferramentas que existem', () => {
  const comTudo = (situacao: Situacao): FatosDaExecucao => {
    const acesso = resolverAcesso(ziva)
    const conexao = {
      nome: 'Estoque',
      somenteGestor: false,
      escrita: true,
      parametros: [],
      colunasVisiveis: [],
    }
    const [apis, consultas, bancos, planilhas] = Array(4).fill([conexao]) as never[]
    const conexoes = { apis, consultas, bancos, planilhas } as unknown as AcessoEfetivo
    return fatosDe(situacao, {
      acesso: { ...acesso, ...conexoes, criarConexoes: true, pastasEntrega: ['/srv/entrega'] },
      oQueEleMandou: situacao.startsWith('o gestor'),
      navegacaoLigada: true,
    })
  }
  const secaoDe = (fatos: FatosDaExecucao, ferramentas: ReadonlySet<NomeDaFerramenta>) =>
    descreverAcessos({
      ant: ziva,
      fatos,
      ferramentas,
      gestor: { nome: 'Ana', numero: GESTOR, comAutenticador: false },
      colonia: coloniaDeTeste(),
    })
  const semOpcao = (Object.keys(situacoes) as Situacao[]).filter((situacao) => situacao !== 'opção do menu')

  test.each(semOpcao)('%s: só oferece o que a execução tem', (situacao) => {
    const fatos = comTudo(situacao)
    const ferramentas = nomesDasFerramentas(fatos)
    const nomes = new Set<string>(ferramentas)
    const secao = secaoDe(fatos, ferramentas)
    expect(oferecidas(secao).filter((nome) => !nomes.has(nome))).toEqual([])
    expect([...nomes].filter((nome) => !secao.includes(nome) && !SEM_PARAGRAFO.includes(nome))).toEqual([])
  })

  test('diz o acesso que falta e quem já faz aquilo, e a colega perguntada não pede um que ela tem', () => {
    const [ENVIO, AGENDA] = ['mensagem ou arquivo pelo WhatsApp', 'a agenda do gestor']
    const lia = { id: 'lia', nome: 'Lia', comOGestor: [ENVIO, 'consultar "fiado"'] }
    const fimDe = (situacao: Situacao, acessoCliente: AcessoCliente) => {
      const ant = { ...ziva, acessoCliente }
      const fatos = { ...fatosDe(situacao), acesso: resolverAcesso(ant) }
      const ferramentas = nomesDasFerramentas(fatos)
      const trabalhosDaEquipe = () => [
        { id: ant.id, nome: 'Ziva', comOGestor: trabalhosComOGestor(ant) },
        lia,
        { ...lia, id: 'ana', nome: 'Ana', parada: 'pausada' },
      ]
      return descreverAcessos({ ant, fatos, ferramentas, gestor: undefined, colonia: { trabalhosDaEquipe } })
        .split('Quem faz o que você não faz')
        .at(1)
    }
    const semNada = fimDe('o gestor no aplicativo', {})
    const quem = 'Lia, Ana \\(pausada: antes, ele clica em "Iniciar trabalho", em Minha Equipe\\)\\.'
    expect(semNada).toMatch(new RegExp(`- ${ENVIO}: ${quem} A você falta o acesso "Responder"`))
    expect(semNada).toMatch(new RegExp(`- consultar "fiado": ${quem}`))

    const comTudo = { agenda: true, numeros: [{ slot: 0, ler: true, responder: true }] }
    expect(fimDe('o gestor no aplicativo', comTudo)).not.toContain(ENVIO)
    expect(fimDe('colega', comTudo)).toContain(`- ${ENVIO}: você mesma (não falta acesso nenhum), Lia, Ana (`)
    expect(fimDe('colega', comTudo)).toMatch(new RegExp(`imagem e arte; ${AGENDA}: você mesma`))
    expect(fimDe('contato do WhatsApp', {})).toBeUndefined()
  })

  const faltas: Record<string, Partial<AcessoEfetivo>> = {
    nada: {},
    'o WhatsApp': { numeros: [], whatsappLer: false, whatsappEnviar: false },
    'responder no WhatsApp': { numeros: [{ slot: 0, ler: true, responder: false }], whatsappEnviar: false },
    'as colegas': { falarComObrelas: false },
    'a web': { web: false },
    'a agenda': { agenda: false },
    'o histórico de grupos': { historicoGrupo: false },
    'as conexões': { apis: [], consultas: [], bancos: [], planilhas: [], criarConexoes: false },
  }
  /** As frases que a citam para dizer que ela falta. */
  const SO_NEGAM = /você NÃO tem falar_com_obrela|sem ter usado whatsapp_enviar/
  test.each(semOpcao)('%s: nada do que ela lê cita uma ferramenta que ali não existe', (situacao) => {
    const citadas = Object.entries(faltas).flatMap(([falta, semAcesso]) => {
      const completo = comTudo(situacao)
      const fatos = { ...completo, acesso: { ...completo.acesso, ...semAcesso } }
      const execucao = { fatos, obterAnt: () => ziva, obterAcesso: () => fatos.acesso } as never
      const ferramentas = ferramentasPelasCondicoes(fatos)
      const descricoes = ferramentas.map(({ definir }) => definir(execucao).description)
      const linhas = [systemPrompt(obrela, fatos, true), ...descricoes].join('\n').split('\n')
      return NOSSAS_FERRAMENTAS.filter((uma) => !ferramentas.includes(uma))
        .flatMap(({ nome }) => linhas.filter((linha) => new RegExp(`(?<!\\w)${nome}(?!\\w)`).test(linha)))
        .filter((linha) => !SO_NEGAM.test(linha))
        .map((linha) => `sem ${falta}: ${linha}`)
    })
    expect(citadas).toEqual([])
  })

  const recusamTudo: [Situacao, NomeDaFerramenta][] = [
    ['tarefa agendada', 'anotar_ordem'],
    ['colega', 'anotar_ordem'],
    ['contato do WhatsApp', 'anotar_ordem'],
    ['contato do WhatsApp', 'whatsapp_enviar_arquivo'],
  ]
  test.each(recusamTudo)('%s: %s só é citada para dizer que ali ela não serve', (situacao, nome) => {
    const linhas = promptDe(situacao).split('\n')
    expect(linhas.filter((linha) => linha.includes(nome))).toEqual([
      expect.stringMatching(new RegExp(`^- ${nome}: .*(NÃO está disponível|NENHUM arquivo sai)`)),
    ])
  })

  test('a conexão que só o gestor usa não passa por inexistente', () => {
    const secao = (situacao: Situacao, mudanca = {}) => {
      const fatos = fatosDe(situacao, { acesso: { ...resolverAcesso(ziva), ...mudanca } })
      return secaoDe(fatos, nomesDasFerramentas(fatos))
    }
    const planilhas = [{ nome: 'custos', somenteGestor: true } as never]
    expect(secao('o gestor no WhatsApp dele', { planilhas })).toContain('só funcionam quando o gestor pede')
    expect(secao('o gestor no WhatsApp dele')).not.toContain('só funcionam quando o gestor pede')
    expect(secao('o gestor no WhatsApp dele', { planilhas })).not.toContain('conexão com sistema nenhum')

    const comUmaAberta = { planilhas: [...planilhas, { nome: 'precos', somenteGestor: false } as never] }
    expect(secao('o gestor no WhatsApp dele', comUmaAberta)).toContain('As suas outras conexões')
    expect(secao('o gestor no aplicativo', comUmaAberta)).not.toContain('As suas outras conexões')
  })

  test('ao lado de cada conexão, só quem serve a um contato lê que usá-la fecha o envio', () => {
    const avisos = (situacao: Situacao) => {
      const fatos = comTudo(situacao)
      return secaoDe(fatos, nomesDasFerramentas(fatos)).split('responda ANTES de usar').length - 1
    }
    expect(semOpcao.filter(avisos)).toEqual(['colega, a pedido de um contato', 'contato do WhatsApp'])
    expect(avisos('contato do WhatsApp')).toBe(3)
  })

  test('sem o acesso à agenda, o gestor ouve o caminho também no celular, e só quando ele existe', () => {
    const agenda = (situacao: Situacao) => {
      const fatos = fatosDe(situacao, { acesso: { ...resolverAcesso(ziva), agenda: false } })
      return secaoDe(fatos, nomesDasFerramentas(fatos)).match(/^- Agenda: .*/m)?.[0]
    }
    const celular = 'o gestor no WhatsApp dele, sem o autenticador'
    vi.stubEnv('TALVIM_GOOGLE_CLIENT_SECRET', '')
    vi.stubEnv('TALVIM_MICROSOFT_CLIENT_ID', '')
    expect(agenda(celular)).toContain('esta versão do Talvim ainda não se liga')
    vi.stubEnv('TALVIM_MICROSOFT_CLIENT_ID', 'de-teste')
    expect(agenda(celular)).toContain('você NÃO tem acesso à agenda')
    expect(agenda('contato do WhatsApp')).toBeUndefined()
  })

  test('com a navegação desligada, ela diz ao gestor onde ligar; e do celular, onde mandar o endereço', () => {
    const [naTela, noCelular] = [comTudo('o gestor no aplicativo'), comTudo('o gestor no WhatsApp dele')]
    expect(secaoDe(naTela, new Set())).toMatch(
      /a leitura de páginas está desligada[\s\S]*"Configurações › Segurança"/,
    )
    expect(secaoDe(naTela, nomesDasFerramentas(naTela))).not.toMatch(
      /desligada|fora do Obreleiro, você não abre/,
    )
    expect(secaoDe(noCelular, nomesDasFerramentas(noCelular))).toContain('fora do Obreleiro, você não abre')
  })

  test('as regras de equipe dizem quando ela não tem como chamar uma colega', () => {
    const ressalva = 'você NÃO tem falar_com_obrela'
    expect(promptDe('colega')).not.toContain(ressalva)
    const sozinha = fatosDe('colega', { acesso: { ...resolverAcesso(ziva), falarComObrelas: false } })
    expect(secaoDe(sozinha, nomesDasFerramentas(sozinha))).toContain(ressalva)
  })

  test('quem responde só em outro número não ouve que falta o acesso', () => {
    const acesso = { ...resolverAcesso(ziva), numeros: [{ slot: 2, ler: true, responder: true }] }
    const secao = (slot: number) => {
      const fatos = fatosDe('contato do WhatsApp', { acesso, servido: doContato(CLIENTE, slot) })
      return secaoDe(fatos, nomesDasFerramentas(fatos))
    }
    expect(secao(0)).not.toMatch(/- whatsapp_enviar:|NÃO pode enviar mensagem/)
    expect(secao(2)).toContain('- whatsapp_enviar:')
  })
})

test('o que muda de uma mensagem para outra não muda um byte do prompt', () => {
  const antes = promptDe('contato do WhatsApp')
  vi.useFakeTimers({ now: Date.now() + 3 * 86_400_000, toFake: ['Date'] })
  const from = { kind: 'gestor', id: 'gestor', name: 'Gestor' } as const
  store.appendMessage({ id: 'm1', channelId: 'ziva', from, text: 'Oi', createdAt: new Date().toISOString() })
  store.setResumo('ziva', 'DECIDIDO: abrir aos sábados', new Date().toISOString())
  expect(promptDe('contato do WhatsApp')).toBe(antes)
})

test('um modelo que só lê texto ouve o limite dele; os outros, não', () => {
  const fatos = fatosDe('o gestor no aplicativo')
  expect(systemPrompt(obrela, fatos, false)).toContain('LIMITE SEU nesta tarefa:')
  expect(systemPrompt(obrela, fatos, true)).not.toContain('LIMITE SEU nesta tarefa:')
})
