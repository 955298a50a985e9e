import type { ProvedorNaTela } from '#shared/agenda'
import type {
  EventoDaAgenda,
  ListaDeEventos,
  MudancasDoEvento,
  PedidoDeEvento,
  Recusa,
  RespostaDaAgenda,
} from './eventos'

/** O que o OAuth precisa saber de um provedor. */
export type ConfigDoProvedor = Pick<ProvedorNaTela, 'id' | 'nome'> & {
  /** Com os nomes do formulário; um cliente público não tem segredo. */
  cliente(): { client_id: string; client_secret?: string }
  autorizar: string
  trocar: string
  /** Ausente quando só o dono da conta consegue tirar o acesso. */
  revogar?: string
  escopos: string[]
  escopoObrigatorio: string
  recusaSemEscopo: string
  extras: Record<string, string>
}

export type ProvedorDeAgenda = ConfigDoProvedor & {
  aviso: string
  ondeRevogar: string
  configurado(): boolean
  listar(de: string, ate: string): Promise<RespostaDaAgenda<ListaDeEventos>>
  criar(evento: PedidoDeEvento, fuso: string): Promise<RespostaDaAgenda<EventoDaAgenda>>
  alterar(id: string, mudancas: MudancasDoEvento, fuso: string): Promise<RespostaDaAgenda<EventoDaAgenda>>
  cancelar(id: string): Promise<{ ok: true } | Recusa>
}
