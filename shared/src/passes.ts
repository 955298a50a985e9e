export type QuemPediu = 'gestor' | 'obrela'

/** Reserva uma conversa do WhatsApp para uma pessoa: nenhuma Obrela recebe as mensagens dela. */
export type PasseParaHumano = {
  chatId: string
  desde: string
  /** Só para mostrar: o prazo é sempre contado de `desde`. */
  devolveEm: string
  por: QuemPediu
  obrelaId?: string
  motivo?: string
  slot: number
}

export type PasseNaTela = PasseParaHumano & { obrelaNome: string | null }

/** `sabemos` falso: não deu para ler os passes, e nenhuma Obrela recebe nada. */
export type ListaDePasses = { sabemos: boolean; passes: PasseNaTela[] }

export type MudancaDePasse = ListaDePasses & { ok: boolean; erro?: string }
