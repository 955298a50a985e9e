export const TIPOS_DE_CONEXAO = ['banco', 'api', 'planilha'] as const
export const DIALETOS = ['postgres', 'mysql', 'sqlserver'] as const
export const METODOS_DE_API = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const
export const LUGARES_DO_PARAMETRO = ['caminho', 'consulta', 'corpo'] as const
export const TIPOS_DE_CREDENCIAL = ['bearer', 'basic', 'cabecalho'] as const
export const EXTENSOES_DE_PLANILHA = ['xlsx', 'csv', 'tsv', 'txt'] as const

export type TipoDeConexao = (typeof TIPOS_DE_CONEXAO)[number]
export type Dialeto = (typeof DIALETOS)[number]
export type MetodoDeApi = (typeof METODOS_DE_API)[number]
export type LugarDoParametro = (typeof LUGARES_DO_PARAMETRO)[number]
export type TipoDeCredencial = (typeof TIPOS_DE_CREDENCIAL)[number]
type ModoDaConexao = 'leitura' | 'leitura-escrita'

export const PORTA_PADRAO: Record<Dialeto, number> = { postgres: 5432, mysql: 3306, sqlserver: 1433 }

export const FERRAMENTA_DO_TIPO = {
  banco: 'consultar_banco',
  planilha: 'ler_planilha',
  api: 'chamar_api',
} as const satisfies Record<TipoDeConexao, string>

/** Vale também para o nome de uma consulta salva. */
export const NOME_DE_CONEXAO = /^[a-z][a-z0-9_]{2,39}$/
export const NOME_DE_PARAMETRO = /^[a-z][a-z0-9_]{0,29}$/

export type ParametroDeConsulta = { nome: string; obrigatorio: boolean; descricao: string }
/** `grafia`: o nome como o outro sistema o escreve; o `nome`, em minúsculas, é só como o Talvim o chama. */
export type ParametroDeEndpoint = ParametroDeConsulta & { grafia: string; onde: LugarDoParametro }

export const nomePelaGrafia = (grafia: string): string => grafia.trim().toLowerCase()

export type DadosDoBanco = {
  motor: Dialeto
  host: string
  porta: number
  base: string
  usuario: string
  confiarNoCertificado: boolean
}

/** `aba` vazia: a primeira. */
export type DadosDaPlanilha = { caminho: string; aba: string }

export type CredencialDaApi = { tipo: TipoDeCredencial; usuario: string; cabecalho: string }

type DadosDaApi = {
  metodo: MetodoDeApi
  parametros: ParametroDeEndpoint[]
  /** `null`: a chamada vai sem autenticação. */
  credencial: CredencialDaApi | null
}

/** Quem pode ler as linhas de uma planilha ou de uma consulta: só o gestor sabe, e ele o diz uma vez. */
export type LinhasDe =
  /**
   * Ele ainda não disse: um cliente só recebe uma linha, e com mais de uma responde uma pessoa. As de `aba` eram de
   * todos, e a planilha passou a ler outra.
   */
  | { de: 'a-dizer'; aba?: string }
  /** As que têm o mesmo valor nesta coluna são de uma pessoa só. */
  | { de: 'pessoa'; coluna: string }
  /** Qualquer um, como em uma lista de preços. `aba`: a que ele viu ao dizer isso, em um arquivo do Excel. */
  | { de: 'todos'; aba?: string }

/** Só existe no que uma Obrela cadastrou. */
type Revisavel = { autoria?: { por: 'obrela'; obrelaId: string; em: string }; revisadoEm?: string }

export type ConsultaNaTela = Revisavel & {
  nome: string
  descricao: string
  sql: string
  parametros: ParametroDeConsulta[]
  escrita: boolean
  somenteGestor: boolean
  linhasDe: LinhasDe
  problema?: string
}

type Conexao = {
  id: string
  nome: string
  tipo: TipoDeConexao
  descricao: string
  modo: ModoDaConexao
  obrelas: string[]
  somenteGestor: boolean
  /** Só em bancos. Ao salvar, ausente deixa como está. */
  sqlLivre?: boolean
  banco?: DadosDoBanco
  planilha?: DadosDaPlanilha
}

/** Nunca leva o segredo: só diz se há um guardado. */
export type ConexaoNaTela = Conexao &
  Revisavel & {
    temCredencial: boolean
    consultas: ConsultaNaTela[]
    /** Só em planilhas: em um banco, cada consulta diz as dela. */
    linhasDe?: LinhasDe
    /** Por que ela não está valendo. */
    problema?: string
    /** A da planilha que nenhuma das Obrelas dela alcança: liberada, a planilha passa a valer. */
    pastaALiberar?: string
    api?: DadosDaApi & { destinoVisivel: string }
  }

export type AcaoDoSegredo = { acao: 'manter' } | { acao: 'trocar'; valor: string } | { acao: 'apagar' }

/** `id` vazio: uma conexão nova. */
export type EntradaDeConexao = Conexao & { segredo?: AcaoDoSegredo; api?: DadosDaApi & { url: string } }

export type ListaDeConexoes = {
  conexoes: ConexaoNaTela[]
  problemas: string[]
  /** `null` quando o arquivo não pôde ser lido: a tela não sabe quem pode criar. */
  criadoras: string[] | null
}

export type RespostaDeConexoes = ListaDeConexoes & ({ ok: true } | { ok: false; erro: string })

export type PedidoDeRevisao = {
  acao: 'conferir' | 'somenteGestor' | 'linhasDe' | 'apagarConsulta'
  conexaoId: string
  /** Ausente: a ação é sobre a própria conexão. */
  consulta?: string
  ligado?: boolean
  linhasDe?: LinhasDe
}

export type TesteDeConexao = {
  ok: boolean
  mensagem: string
  /** As que uma Obrela vê, só da planilha que abriu. */
  colunas?: string[]
  /** As de `colunas` em que há telefones sem DDD. */
  semDDD?: string[]
  /** A que ela leu, de um arquivo do Excel. */
  aba?: string
  /** Só de uma API: o que ela devolveu a um número que não é de ninguém. */
  respostas?: { campos: string[]; status: number; corpo: string }[]
}
