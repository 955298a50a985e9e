/** O que uma Obrela guarda de um contato enquanto conduz um fluxo com ele; vale 72 horas. */
export type EstadoDeContato = {
  chatId: string
  dados: Record<string, string>
  etapa?: string
  criadoEm: string
  atualizadoEm: string
  /** Só para mostrar: o prazo é sempre contado de `atualizadoEm`. */
  expiraEm: string
}
