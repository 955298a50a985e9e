import { roteiroDeExemplo } from '#main/store/atendimento/atendimento'
import type { Roteiro } from '#shared/atendimento'

/** No horário das pessoas da equipe. */
export const TEXTO_DA_EQUIPE =
  'Registrei a sua mensagem, e a nossa equipe vai ler. Para ver as opções, escreva "menu".'
export const INFORMACOES = 'Das 8 às 18, na praça.'

/** O menu de fábrica, com a resposta que o gestor precisa escrever. */
export function roteiroEscrito(): Roteiro {
  const roteiro = roteiroDeExemplo()
  const [primeira, ...outras] = roteiro.opcoes
  if (!primeira) throw new Error('O menu de fábrica está sem opções.')
  return { ...roteiro, opcoes: [{ ...primeira, acao: { tipo: 'responder', texto: INFORMACOES } }, ...outras] }
}
