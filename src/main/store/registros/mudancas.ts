import { rastrosDe, semCitacoes } from '#main/store/conversas/citacoes'
import type { MudancaNosMeses } from '#main/store/estado/estado'
import { esquecerRegistrosDerivados } from '#main/store/retencao/derivados'
import type { ActionLog, HillMessage } from '#shared/mensagens'
import { mesDe } from './meses'

/** O que fica no lugar de um registro. Refeita sobre o que já mudou, não muda mais nada. */
export function refazer(
  mudanca: MudancaNosMeses,
  registro: ActionLog,
  mensagensQueFicam: HillMessage[],
): ActionLog[] {
  if (mudanca.tipo === 'esquecer') return esquecerRegistrosDerivados([registro]).logs
  if (mudanca.tipo === 'apagar') return [semCitacoes(registro, [mudanca.mensagem], mensagensQueFicam)]
  return [registro.antId === mudanca.de ? { ...registro, antId: mudanca.para } : registro]
}

/** Nenhum registro cita uma mensagem de um mês depois do dele. */
export const alcanca = (mudanca: MudancaNosMeses, mes: string): boolean =>
  mudanca.tipo !== 'apagar' || mes >= mesDe(mudanca.mensagem.createdAt)

/** Só muda o mês em que um destes textos aparece; sem a lista, qualquer um pode mudar. */
export function rastrosDaMudanca(mudanca: MudancaNosMeses): string[] | undefined {
  if (mudanca.tipo === 'esquecer') return undefined
  if (mudanca.tipo === 'trocar-id') return [`"antId":${JSON.stringify(mudanca.de)}`]
  return rastrosDe(mudanca.mensagem).map((rastro) => JSON.stringify(rastro).slice(1, -1))
}
