/** O que as Obrelas e os prompts veem de uma conexão cadastrada; nunca a credencial. */

import type {
  Dialeto,
  LinhasDe,
  MetodoDeApi,
  ParametroDeConsulta,
  ParametroDeEndpoint,
} from '#shared/conexoes'

/** O que toda conexão tem, e também cada consulta salva. */
type Publica = { nome: string; descricao: string; somenteGestor: boolean }

/** O que se alcança pela rede. */
type SistemaPublico = Publica & {
  destinoVisivel: string
  escrita: boolean
  prazoMs: number
  autenticado: boolean
}

export type EndpointPublico = SistemaPublico & {
  metodo: MetodoDeApi
  parametros: ParametroDeEndpoint[]
  tetoRespostaBytes: number
}

export type BancoPublico = SistemaPublico & {
  dialeto: Dialeto
  sqlLivre: boolean
  tetoLinhas: number
  tetoBytes: number
}

export type ConsultaPublica = Publica & {
  conexao: string
  escrita: boolean
  parametros: ParametroDeConsulta[]
  linhasDe: LinhasDe
  tetoLinhas: number
}

export type PlanilhaPublica = Publica & {
  arquivo: string
  aba: string
  temCabecalho: boolean
  colunasVisiveis: string[]
  linhasDe: LinhasDe
  tetoLinhas: number
}
