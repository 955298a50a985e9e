/** O que as Obrelas e os prompts veem de uma conexão cadastrada; nunca a credencial. */

import type {
  Dialeto,
  LinhasDe,
  MetodoDeApi,
  ParametroDeConsulta,
  ParametroDeEndpoint,
} from '#shared/conexoes'

export type EndpointPublico = {
  nome: string
  descricao: string
  metodo: MetodoDeApi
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
  dialeto: Dialeto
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
  parametros: ParametroDeConsulta[]
  linhasDe: LinhasDe
  tetoLinhas: number
}

export type PlanilhaPublica = {
  nome: string
  descricao: string
  arquivo: string
  aba: string
  temCabecalho: boolean
  colunasVisiveis: string[]
  linhasDe: LinhasDe
  somenteGestor: boolean
  tetoLinhas: number
}
