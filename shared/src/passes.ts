export type QuemPediu = 'gestor' | 'obrela'

/** Reserva uma conversa do WhatsApp para uma pessoa: nenhuma Obrela recebe as mensagens dela. */
export type PasseParaHumano = {
  chatId: string
  desde: string
  /** Só para mostrar: o prazo é sempre contado de `desde`. */
  devolveEm: string
  /** O contato conta com uma pessoa, e não havia uma: o prazo só corre enquanto há gente. */
  soNoHorario?: true
  por: QuemPediu
  obrelaId?: string
  motivo?: string
  /** Como a pessoa se chama no WhatsApp. */
  nome?: string
  /** A última vez antes de a conversa ficar com uma pessoa. */
  escreveuEm?: string
  slot: number
  /** Foi o piloto que a reservou, e ele só vale no número em que está ligado. */
  origem?: 'piloto'
}

/** A pessoa que assume um contato o assume em todos os números da empresa; o piloto, só no dele. */
export const valeNoNumero = (passe: PasseParaHumano, slot: number): boolean =>
  passe.origem !== 'piloto' || passe.slot === slot

/** `nome`: como o gestor lê o contato, com o telefone. */
export type PasseNaTela = PasseParaHumano & { nome: string; obrelaNome: string | null }

/** `sabemos` falso: não deu para ler os passes, e nenhuma Obrela recebe nada. */
export type ListaDePasses = { sabemos: boolean; passes: PasseNaTela[] }

export type MudancaDePasse = ListaDePasses & { ok: boolean; erro?: string }
