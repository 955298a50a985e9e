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
  const repetiria = !forcar && jaReservou(tarefa, agora) && oQueRepetiria(tarefa, agora)
  if (repetiria) return { ok: false, jaRodou: true, texto: repetiria }

  // Se já era a hora, esta é a execução do dia: senão o tique entregaria outra um minuto depois.
  const ehADoDia = deveRodar(tarefa, agora) !== 'nao' && reservar(id, agora)
  const rodada = await executar(tarefa, 'a-pedido')
  if (ehADoDia) liberar(tarefa, rodada)
  return rodada
}

/** Vazio, quando ela não deu certo antes de fazer qualquer coisa: aí não há o que perguntar. */
function oQueRepetiria({ ultima }: Tarefa, agora: Date): string {
  const deHoje = ultima && diaLocal(new Date(ultima.em)) === diaLocal(agora) ? ultima : undefined
  if (deHoje?.nadaFeito) return ''
  if (!deHoje?.ok || deHoje.semNovidade)
    return 'Esta tarefa já começou hoje. Executar de novo pode repetir o que ela já tinha feito ou enviado.'
  const rodou = `Esta tarefa já rodou hoje (${new Date(deHoje.em).toLocaleTimeString('pt-BR')})`
  return deHoje.semEntrega
    ? `${rodou}, e o resultado está na conversa com ela, no ${TELAS.obreleiro}. ${deHoje.semEntrega} Executar de novo vai gerar e enviar outra vez.`
    : `${rodou} e o resultado já foi entregue. Executar de novo vai gerar e enviar outra vez.`
}
