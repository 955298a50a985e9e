import { apara } from '#main/base/texto'
import { type TextoDoCompromisso, textoPuro } from './texto'

/** Um compromisso, seja de que provedor for. */
export type EventoDaAgenda = {
  id: string
  titulo: string
  /** Um instante com o fuso; no dia inteiro, só a data, e `fim` é o dia seguinte ao último. */
  inicio: string
  fim: string
  diaInteiro: boolean
  /** Falso no dia inteiro, e no que ele marcou como livre. */
  ocupaAHora: boolean
  local: string
  convidados: string[]
  linkDaChamada: string
  /** Vazio quando é ele. */
  organizador: string
  /** O provedor diz que foi ele que o marcou: senão, qualquer um pode ter mandado o convite. */
  doGestor: boolean
  /** Mudá-lo muda também a agenda de outras pessoas, e o provedor as avisa. */
  avisaOutros: boolean
  /** Uma data de um compromisso que se repete. */
  daSerie: boolean
}

export type ListaDeEventos = { eventos: EventoDaAgenda[]; cortou: boolean }

/** Não há convidados: um convite escreveria a um terceiro em nome do gestor. */
export type PedidoDeEvento = {
  titulo: string
  inicio: string
  fim: string
  local?: string
  descricao?: string
  videoconferencia?: boolean
}

/** O campo ausente fica como está; o vazio é apagado. O `diaInteiro` já era assim e só muda de dia. */
export type MudancasDoEvento = Partial<Omit<PedidoDeEvento, 'videoconferencia' | 'descricao'>> & {
  texto?: TextoDoCompromisso
  diaInteiro?: boolean
}

/** `motivo` é uma frase pronta para o gestor; `podeTerValido`, a mudança pedida que ficou sem resposta. */
export type Recusa = { ok: false; motivo: string; podeTerValido?: true }
export type RespostaDaAgenda<Dados> = { ok: true; dados: Dados } | Recusa

export const TETO_DE_EVENTOS = 25
/** Um a mais que os mostrados: assim se sabe que a lista foi cortada, sem uma segunda chamada. */
export const eventosPorPedido = (pular: number): string => String(pular + TETO_DE_EVENTOS + 1)

export const recusa = (motivo: string): Recusa => ({ ok: false, motivo })

export const tituloDe = (bruto: unknown): string => apara(bruto) || '(sem título)'

/** Em um compromisso novo não há o que apagar: o texto vazio nem vai. */
export const semOsVazios = ({ titulo, inicio, fim, local, descricao }: PedidoDeEvento): MudancasDoEvento => ({
  titulo,
  inicio,
  fim,
  local: local || undefined,
  texto: descricao ? textoPuro(descricao) : undefined,
})
