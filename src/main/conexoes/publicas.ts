/** O que as Obrelas e os prompts veem de uma conexão cadastrada; nunca a credencial. */

export type ParametroDeEndpoint = {
  nome: string
  onde: 'caminho' | 'consulta' | 'corpo'
  obrigatorio: boolean
  descricao: string
}

export type EndpointPublico = {
  nome: string
  descricao: string
  metodo: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  destinoVisivel: string
  parametros: ParametroDeEndpoint[]
  escrita: boolean
  somenteGestor: boolean
  tetoRespostaBytes: number
  prazoMs: number
  autenticado: boolean
}

export type BancoPublico = {
  nome: string
  dialeto: 'postgres' | 'mysql' | 'sqlserver'
  descricao: string
  destinoVisivel: string
  escrita: boolean
  sqlLivre: boolean
  somenteGestor: boolean
  prazoMs: number
  tetoLinhas: number
  tetoBytes: number
  autenticado: boolean
}

export type ConsultaPublica = {
  nome: string
  conexao: string
  descricao: string
  escrita: boolean
  somenteGestor: boolean
  parametros: { nome: string; obrigatorio: boolean; descricao: string }[]
  tetoLinhas: number
}

export type PlanilhaPublica = {
  nome: string
  descricao: string
  arquivo: string
  aba: string
  temCabecalho: boolean
  colunasVisiveis: string[]
  somenteGestor: boolean
  tetoLinhas: number
}

/** O que o acesso de uma Obrela pergunta ao cadastro de conexões. */
export type RegistroDeConexoes = {
  /** Falso quando o cadastro existe e não pôde ser lido: as listas vazias não provam nada. */
  legivel: () => boolean
  apisDaObrela: (obrelaId: string) => EndpointPublico[]
  consultasDaObrela: (obrelaId: string) => ConsultaPublica[]
  bancosDaObrela: (obrelaId: string) => BancoPublico[]
  /** Só os bancos liberados para ela, nunca todos os cadastrados. */
  bancosLivresDaObrela: (obrelaId: string) => BancoPublico[]
  planilhasDaObrela: (obrelaId: string) => PlanilhaPublica[]
  podeCriarConexoes: (obrelaId: string) => boolean
}

export const registroSemConexoes: RegistroDeConexoes = {
  legivel: () => true,
  apisDaObrela: () => [],
  consultasDaObrela: () => [],
  bancosDaObrela: () => [],
  bancosLivresDaObrela: () => [],
  planilhasDaObrela: () => [],
  podeCriarConexoes: () => false,
}
