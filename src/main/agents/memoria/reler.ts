import { leiturasDoQueDisse } from '#main/agents/origens/ferrolho'
import { codigoDoPedido } from '#main/store/conversas/decisoes'
import type { HillMessage } from '#shared/mensagens'

/** Do que ela disse ao gestor e não cabe na memória, ou prenderia quem o relesse, fica um código: por ele, volta inteiro. */

const MARCA = ' [reler: '

export const COMO_RELER =
  'Nas linhas abaixo, "[reler: código]" está onde falta, ou foi cortado, algo que você disse. Se o pedido de agora depende disso ("faz sim", "o segundo"), leia antes com reler_o_que_eu_disse, em vez de perguntar do que ele fala.\n\n'

export const temOQueReler = (memoria: string): boolean => memoria.includes(MARCA)

/** Vazia na fala de uma colega, e na que não diz o que ela tinha lido. */
export const marcaDeReler = (dita: HillMessage, obrelaId: string | undefined): string =>
  podeReler(dita, obrelaId) ? `${MARCA}${codigoDoPedido(dita)}]` : ''

export const podeReler = (dita: HillMessage, obrelaId: string | undefined): boolean =>
  dita.from.id === obrelaId && leiturasDoQueDisse(dita) !== undefined
