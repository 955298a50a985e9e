import { mensagemDoErro } from '#main/base/erros'
import type { Atendentes } from '#shared/canais'
import { diaLocal } from '#shared/dias'
import type { Tarefa, TarefaRodada } from '#shared/tarefas'
import { TELAS } from '#shared/telas'
import { temQuemFaca } from './desfecho'
import { estaRodando, executar, liberar, reservar } from './execucao'
import { deveRodar, jaReservou } from './horario'
import { acharTarefa, apagarTarefa, listarTarefasNaTela, salvarTarefa } from './tarefas'

export const canaisDasTarefas = {
  'tarefas:listar': listarTarefasNaTela,
  'tarefas:salvar': (entrada) => salvarTarefa(entrada),
  'tarefas:apagar': apagarTarefa,
  'tarefas:agora': (id, forcar) =>
    rodarAgora(id, forcar).catch((erro: unknown) => ({ ok: false, texto: mensagemDoErro(erro) })),
} satisfies Atendentes

async function rodarAgora(id: string, forcar: boolean): Promise<TarefaRodada> {
  const agora = new Date()
  const tarefa = acharTarefa(id)
  if (!tarefa) return { ok: false, texto: 'tarefa não encontrada.' }
  if (estaRodando(id)) return { ok: false, texto: 'essa tarefa já está rodando agora.' }
  if (!temQuemFaca(tarefa)) return { ok: false, texto: 'a Obrela responsável não está na equipe.' }
  if (jaReservou(tarefa, agora) && !forcar)
    return { ok: false, jaRodou: true, texto: comoFoiHoje(tarefa, agora) }

  // Se já era a hora, esta é a execução do dia: senão o tique entregaria outra um minuto depois.
  const ehADoDia = deveRodar(tarefa, agora) !== 'nao' && reservar(id, agora)
  const rodada = await executar(tarefa, 'a-pedido')
  if (ehADoDia) liberar(tarefa, rodada)
  return rodada
}

/** O dia fica gasto também quando ela falha ou o aplicativo cai no meio, e então nada foi entregue. */
function comoFoiHoje({ ultima }: Tarefa, agora: Date): string {
  if (!ultima || diaLocal(new Date(ultima.em)) !== diaLocal(agora))
    return 'Esta tarefa já começou hoje, mas não sei se chegou ao fim. Executar de novo pode repetir o que ela já tinha feito ou enviado.'
  const hora = new Date(ultima.em).toLocaleTimeString('pt-BR')
  if (ultima.semEntrega)
    return `Esta tarefa já rodou hoje (${hora}), e o resultado está na conversa com ela, no ${TELAS.obreleiro}. ${ultima.semEntrega} Executar de novo vai gerar e enviar outra vez.`
  return ultima.ok
    ? `Esta tarefa já rodou hoje (${hora}) e o resultado já foi entregue. Executar de novo vai gerar e enviar outra vez.`
    : `Esta tarefa já rodou hoje (${hora}) e ${ultima.interrompida ? 'foi interrompida' : 'falhou'}. Executar de novo pode repetir o que ela já tinha feito ou enviado.`
}
