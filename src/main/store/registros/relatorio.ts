import type { ActionLog, DailyReport } from '#shared/mensagens'
import { emPalavras } from './em-palavras'
import { soDizQueAtendeu } from './prompts-citados'

const DESTAQUES_DO_DIA = 5

/** Do mesmo tipo das tarefas que ela terminou, e nenhuma tarefa terminou aqui. */
const NAO_E_TAREFA_FEITA =
  /^Tarefa (?:interrompida|não coube nos passos)|(?:iniciou|encerrou) o expediente\.$/

/** O que ele já viu quando aconteceu: só é destaque quando sobra lugar. */
const FOI_COM_ELE = /^(?:Tarefa executada: apresentação a você$|Respondi você )/

/** As outras linhas de erro são passos, que ela pode ter refeito. */
const FALHOU_COM_ALGUEM =
  /^(?:Não consegui |Tarefa (?:agendada não concluída|não executada|passou de |interrompida: o app)|O app foi fechado)/
/** Os clientes que ainda esperam a tela lê da lista deles: de lá, os respondidos saem. */
const COM_UM_CLIENTE = /^Não consegui atender a mensagem de /
/** A linha seguinte diz de quem era. */
const SO_DIZ_QUE_FALHOU = /^Tarefa (?:não executada|passou de )/
const DIZ_DE_QUEM = /^(?:Não consegui atender |Tarefa agendada não concluída)/

const PASSOU = /^Passou uma conversa do WhatsApp para atendimento humano/
const PASSOU_FORA_DO_HORARIO = /^Uma conversa do WhatsApp precisou de uma pessoa FORA do horário/
const PASSOU_PELO_MENU = /^Atendimento por menu: passei uma conversa para uma pessoa/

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
  const dela = registrosDoDia(logs, date).filter((registro) => registro.antId === antId)
  const doDia = semPassagemRepetida(dela)
  const concluidas = doDia.filter(
    ({ kind, summary }) => kind === 'tarefa-concluida' && !NAO_E_TAREFA_FEITA.test(summary),
  )
  const destaques = concluidas
    .filter(({ summary }) => !soDizQueAtendeu(summary))
    .toSorted((a, b) => Number(FOI_COM_ELE.test(a.summary)) - Number(FOI_COM_ELE.test(b.summary)))
  return {
    antId,
    date,
    headline:
      doDia.length === 0
        ? 'Sem atividades registradas hoje.'
        : `${contar(doDia.length, 'ação registrada', 'ações registradas')}, ${contar(concluidas.length, 'tarefa concluída', 'tarefas concluídas')}.`,
    highlights: destaques.slice(0, DESTAQUES_DO_DIA).map(({ summary }) => emPalavras(summary)),
    falhas: [...new Set(falhasDe(doDia).map(emPalavras))],
    logs: doDia.map((registro) => ({ ...registro, summary: emPalavras(registro.summary) })),
  }
}

function falhasDe(logs: ActionLog[]): string[] {
  const falhas = logs.map(({ summary }) => summary).filter((resumo) => FALHOU_COM_ALGUEM.test(resumo))
  return falhas.filter(
    (resumo, posicao) =>
      !COM_UM_CLIENTE.test(resumo) &&
      !(SO_DIZ_QUE_FALHOU.test(resumo) && DIZ_DE_QUEM.test(falhas[posicao + 1] ?? '')),
  )
}

/** A linha do menu diz por que a conversa passou; as que o passe gravou antes dela contam o mesmo. */
function semPassagemRepetida(logs: ActionLog[]): ActionLog[] {
  const repetidas = new Set<ActionLog>()
  let doPasse: ActionLog[] = []
  for (const registro of logs) {
    if (PASSOU.test(registro.summary)) doPasse = [registro]
    else if (PASSOU_FORA_DO_HORARIO.test(registro.summary)) doPasse.push(registro)
    else if (PASSOU_PELO_MENU.test(registro.summary)) {
      for (const linha of doPasse) repetidas.add(linha)
      doPasse = []
    }
  }
  return logs.filter((registro) => !repetidas.has(registro))
}

const contar = (quantas: number, uma: string, varias: string): string =>
  `${quantas} ${quantas === 1 ? uma : varias}`
