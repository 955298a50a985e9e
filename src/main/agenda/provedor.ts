import type { ProvedorNaTela } from '#shared/agenda'
import type {
  EventoDaAgenda,
  ListaDeEventos,
  MudancasDoEvento,
  PedidoDeEvento,
  Recusa,
  RespostaDaAgenda,
} from './eventos'
import type { TextoDoCompromisso } from './texto'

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
  /** O que dizer da renovação recusada quando a autorização dele continua de pé. */
  porQueNaoRenova?(detalhe: string): string | undefined
  extras: Record<string, string>
}

export type ProvedorDeAgenda = ConfigDoProvedor & {
  aviso: string
  ondeRevogar: string
  configurado(): boolean
  listar(de: string, ate: string, pular: number): Promise<RespostaDaAgenda<ListaDeEventos>>
  ler(id: string): Promise<RespostaDaAgenda<EventoDaAgenda>>
  lerTexto(id: string): Promise<RespostaDaAgenda<TextoDoCompromisso>>
  criar(evento: PedidoDeEvento, fuso: string): Promise<RespostaDaAgenda<EventoDaAgenda>>
  /** `avisar` manda um e-mail aos convidados; o Outlook manda sempre. */
  alterar(
    id: string,
    mudancas: MudancasDoEvento,
    fuso: string,
    avisar: boolean,
  ): Promise<RespostaDaAgenda<EventoDaAgenda>>
  cancelar(id: string, avisar: boolean): Promise<{ ok: true } | Recusa>
}
