import type { ActionLog, DailyReport } from '#shared/mensagens'
import { emPalavras } from './em-palavras'
import { soDizQueAtendeu } from './prompts-citados'

const DESTAQUES_DO_DIA = 5

/** Do mesmo tipo das tarefas que ela terminou, e nenhuma tarefa terminou aqui. */
const NAO_E_TAREFA_FEITA =
  /^Tarefa (?:interrompida|não coube nos passos)|(?:iniciou|encerrou) o expediente\.$/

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
  const doDia = registrosDoDia(logs, date).filter((registro) => registro.antId === antId)
  const concluidas = doDia.filter(
    ({ kind, summary }) => kind === 'tarefa-concluida' && !NAO_E_TAREFA_FEITA.test(summary),
  )
  const destaques = concluidas.filter(({ summary }) => !soDizQueAtendeu(summary))
  return {
    antId,
    date,
    headline:
      doDia.length === 0
        ? 'Sem atividades registradas hoje.'
        : `${contar(doDia.length, 'ação registrada', 'ações registradas')}, ${contar(concluidas.length, 'tarefa concluída', 'tarefas concluídas')}.`,
    highlights: destaques.slice(0, DESTAQUES_DO_DIA).map(({ summary }) => emPalavras(summary)),
    logs: doDia.map((registro) => ({ ...registro, summary: emPalavras(registro.summary) })),
  }
}

const contar = (quantas: number, uma: string, varias: string): string =>
  `${quantas} ${quantas === 1 ? uma : varias}`
