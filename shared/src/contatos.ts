/** O que uma Obrela guarda de um contato enquanto conduz um fluxo com ele; vale 72 horas. */
export type EstadoDeContato = {
  chatId: string
  dados: Record<string, string>
  etapa?: string
  criadoEm: string
  atualizadoEm: string
  /** Só para quem abre o arquivo: o aplicativo não o lê, e conta o prazo de `atualizadoEm`. */
  expiraEm: string
}

/** Uma linha de "quem escreveu há pouco"; `numero` fica vazio no contato que o WhatsApp não mostra. */
export type QuemEscreveu = { chatId: string; numero: string; nome: string; quando: string }
