import type { ActionLog, DailyReport } from '#shared/mensagens'
import { semPromptCitado, soDizQueAtendeu } from './prompts-citados'

const DESTAQUES_DO_DIA = 5

/** Começo e fim do dia deste computador, escritos como a hora dos registros: em Greenwich, e se comparam como texto. */
export function limitesDoDia(dia: string): [inicio: string, fim: string] {
  const data = new Date(`${dia}T00:00`)
  if (Number.isNaN(data.getTime())) return ['', '']
  const seguinte = new Date(data.getFullYear(), data.getMonth(), data.getDate() + 1)
  return [data.toISOString(), seguinte.toISOString()]
}

export function registrosDoDia(logs: ActionLog[], dia: string): ActionLog[] {
  const [inicio, fim] = limitesDoDia(dia)
  return logs.filter(({ at }) => at >= inicio && at < fim)
}

export function montarRelatorio(logs: ActionLog[], antId: string, date: string): DailyReport {
  const doDia = registrosDoDia(logs, date)
    .filter((registro) => registro.antId === antId)
    .map((registro) => ({ ...registro, summary: semPromptCitado(registro.summary) }))
  const concluidas = doDia.filter((registro) => registro.kind === 'tarefa-concluida')
  const destaques = concluidas.filter(({ summary }) => !soDizQueAtendeu(summary))
  return {
    antId,
    date,
    headline:
      doDia.length === 0
        ? 'Sem atividades registradas hoje.'
        : `${doDia.length} ações registradas, ${concluidas.length} tarefas concluídas.`,
    highlights: destaques.slice(0, DESTAQUES_DO_DIA).map((registro) => registro.summary),
    logs: doDia,
  }
}
