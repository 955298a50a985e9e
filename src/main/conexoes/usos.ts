import type { BancoPublico, EndpointPublico, PlanilhaPublica } from './publicas'

/** `comoGestor`: a execução alcança o que só o gestor usa. */
export type QuemUsa = { obrelaId: string; comoGestor: boolean }

/** O que fica de cada contato com um sistema da empresa: medidas e desfecho, nunca o conteúdo. */
type Registro = { destino: string; desfecho: 'ok' | 'recusado' | 'falhou'; motivo?: string }
/** `idas`: quantas vezes se perguntou a mesma coisa, escrita de outro jeito. */
export type Medido = Registro & { duracaoMs: number; bytes: number; idas?: number }
/** `consulta` vazia: a conexão inteira. */
type DeConexao = { conexao: string; consulta: string }

export type RegistroDeChamada = Medido & {
  endpoint: string
  metodo: string
  status?: number | undefined
  idempotencia?: string | undefined
}
export type RegistroDeConexao = Medido &
  DeConexao & { tipo: 'banco' | 'planilha'; escrita: boolean; linhas: number }
export type RegistroDeCadastro = Registro & DeConexao & { acao: string; obrelas: string[] }

const SEM_DESTINO = '(destino não cadastrado)'

/** O ponto de partida de um uso: recusado e sem medidas, até que o banco ou o arquivo responda. */
export const registroSemConexao = (consulta: string, tipo: RegistroDeConexao['tipo']): RegistroDeConexao => ({
  tipo,
  conexao: '',
  consulta,
  destino: '',
  escrita: false,
  duracaoMs: 0,
  linhas: 0,
  bytes: 0,
  desfecho: 'recusado',
})

export const registroDeBanco = (
  banco: BancoPublico,
  consulta: string,
  escrita: boolean,
): RegistroDeConexao => ({
  ...registroSemConexao(consulta, 'banco'),
  conexao: banco.nome,
  destino: banco.destinoVisivel,
  escrita,
})

export const registroDePlanilha = (nome: string, planilha?: PlanilhaPublica): RegistroDeConexao => ({
  ...registroSemConexao('', 'planilha'),
  conexao: nome,
  destino: planilha?.arquivo ?? '',
})

export const registroDeChamada = (nome: string, endpoint?: EndpointPublico): RegistroDeChamada => ({
  endpoint: nome,
  metodo: endpoint?.metodo ?? 'GET',
  destino: endpoint?.destinoVisivel ?? '',
  duracaoMs: 0,
  bytes: 0,
  desfecho: 'recusado',
})

export function linhaDeRegistro(registro: RegistroDeChamada): string {
  const { metodo, endpoint, destino, status } = registro
  const resposta = status === undefined ? 'sem resposta' : `HTTP ${status}`
  return linha(registro, `${metodo} ${endpoint}`, destino || SEM_DESTINO, resposta, ...medidas(registro))
}

export function linhaDeRegistroDeConexao(registro: RegistroDeConexao): string {
  const { tipo, destino, escrita, linhas } = registro
  const uso = [escrita ? 'ESCRITA' : 'leitura', `${linhas} linha(s)`]
  return linha(registro, `${tipo} ${alvo(registro)}`, destino || SEM_DESTINO, ...uso, ...medidas(registro))
}

export function linhaDeRegistroDeCadastro(registro: RegistroDeCadastro): string {
  const { acao, destino, obrelas, desfecho } = registro
  const liberacao = obrelas.length > 0 ? `liberada para ${obrelas.join(', ')}` : 'sem liberação nova'
  return linha(registro, `${acao} ${alvo(registro)}`, destino || '(sem destino)', liberacao, desfecho)
}

/** Não achar a linha não é uma recusa, e o "0 linha(s)" já o diz. */
const linha = ({ motivo }: Registro, ...partes: string[]): string =>
  [...partes, ...(motivo && motivo !== 'vazia' ? [`recusa: ${motivo}`] : [])].join(' · ')

const medidas = ({ duracaoMs, bytes, idas = 1 }: Medido): string[] => [
  ...(idas > 1 ? [`${idas} buscas`] : []),
  `${duracaoMs} ms`,
  ...(bytes > 0 ? [`${bytes} B`] : []),
]

const alvo = ({ conexao, consulta }: DeConexao): string => (consulta ? `${conexao}/${consulta}` : conexao)
