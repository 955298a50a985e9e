import { diaLocal, maisDias } from '#shared/dias'
import type { ActionLog, DailyReport } from '#shared/mensagens'

const DESTAQUES_DO_DIA = 5

/** Começo e fim do dia deste computador, escritos como a hora dos registros: em Greenwich, e se comparam como texto. */
export function limitesDoDia(dia: string): [inicio: string, fim: string] {
  const data = new Date(`${dia}T00:00`)
  if (Number.isNaN(data.getTime())) return ['', '']
  return [data.toISOString(), maisDias(data, 1).toISOString()]
}

export function registrosDoDia(logs: ActionLog[], dia: string): ActionLog[] {
  const [inicio, fim] = limitesDoDia(dia)
  return logs.filter(({ at }) => at >= inicio && at < fim)
}

export function montarRelatorio(
  todos: ActionLog[],
  antId: string,
  date: string,
  hoje = diaLocal(new Date()),
): DailyReport {
  const logs = registrosDoDia(todos, date).filter((registro) => registro.antId === antId)
  const resumosDe = (tipo: ActionLog['kind']) =>
    logs.flatMap(({ kind, summary }) => (kind === tipo ? [summary] : []))
  const concluidas = [...resumosDe('tarefa-concluida'), ...resumosDe('tarefa-com-o-gestor')]
  return {
    antId,
    date,
    headline:
      logs.length === 0
        ? `Sem atividades registradas ${date === hoje ? 'hoje' : 'neste dia'}.`
        : `${contar(logs.length, 'ação registrada', 'ações registradas')}, ${contar(concluidas.length, 'tarefa concluída', 'tarefas concluídas')}.`,
    highlights: concluidas.slice(0, DESTAQUES_DO_DIA),
    falhas: [...new Set(resumosDe('falha'))],
    logs,
  }
}

const contar = (quantas: number, uma: string, varias: string): string =>
  `${quantas} ${quantas === 1 ? uma : varias}`
