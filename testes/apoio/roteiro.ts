import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import type { Roteiro } from '#shared/atendimento'

export const INFORMACOES = 'Das 8 às 18, na praça.'

/** O menu de fábrica, com a resposta que o gestor precisa escrever. */
export function roteiroEscrito(): Roteiro {
  const roteiro = roteiroDeExemplo()
  const [primeira, ...outras] = roteiro.opcoes
  if (!primeira) throw new Error('O menu de fábrica está sem opções.')
  return { ...roteiro, opcoes: [{ ...primeira, acao: { tipo: 'responder', texto: INFORMACOES } }, ...outras] }
}
