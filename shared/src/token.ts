export type EstadoDoToken = {
  ativo: boolean
  desde: string
  recuperacaoRestantes: number
  /** Ligada, mas a chave guardada não abre neste computador: nenhum código do autenticador confere. */
  semChave: boolean
  /** Do que estava guardado nada se lê, e só ligando de novo ela volta a valer. */
  danificado: boolean
}

/** O mesmo segredo de três jeitos: para copiar, para o aplicativo autenticador abrir e para digitar. */
export type ChaveDoToken = { segredo: string; uri: string; grupos: string }

export const DIGITOS = 6
/** De quanto em quanto o autenticador mostra outro código. */
export const SEGUNDOS_DO_CODIGO = 30
export const RECUPERACAO_QTD = 8
export const RECUPERACAO_TAMANHO = 10
