import type { Execucao } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { primeirasFrases, primeirosCaracteres, umaLinha } from '#main/base/texto'

const TAMANHO_DO_MOTIVO = 120
const TAMANHO_DA_RESPOSTA = 160

/** O fim da linha. O canal do WhatsApp não mostra o que sai: é no relatório que o gestor vê o que foi dito. */
export function oQueFoiDito(dito = ''): string {
  const resposta = umaLinha(dito)
  const trecho = primeirosCaracteres(resposta, TAMANHO_DA_RESPOSTA)
  if (!trecho) return '.'
  return `: "${trecho}${trecho === resposta ? '' : '…'}"`
}

/** Uma mensagem do WhatsApp que ela não respondeu. Parar porque mandaram não é erro, e do que foi apagado nada fica. */
export function registrarQueNaoAtendeu(
  runtime: AntRuntime,
  tipo: 'erro' | 'falha',
  oQue: string,
  { texto, parou }: Execucao,
): void {
  if (parou === 'limpa') return
  const resumo = `${oQue}: ${primeirasFrases(texto, TAMANHO_DO_MOTIVO)}`
  runtime.log(mandaramParar(parou) ? 'whatsapp-recebido' : tipo, 'contato', resumo)
}
