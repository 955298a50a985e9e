export type Resumo = Readonly<{
  texto: string
  /** A data da mensagem mais nova que ele cobre. */
  ateEm: string
}>

export const MEMORIA_DIAS_PADRAO = 7
export const emDias = (dias: number): string => (dias === 1 ? 'no último dia' : `nos últimos ${dias} dias`)

/** Quanto da conversa cabe no pedido de uma execução. */
export const TETO_TOKENS_MEMORIA = 3000
export const CARACTERES_POR_TOKEN = 3.6

export const TITULO_DO_RESUMO = /^(?:DECIDIDO|PENDENTE|N[ÃA]O QUER|PESSOAS)\s*:/i

/** Abaixo disso, o que sobrou de um resumo limpo não diz nada. */
export const MINIMO_RESUMO_UTIL = 20
