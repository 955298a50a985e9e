import { levarObrelaParaOutroId } from '#main/equipe/equipe'
import { levarTarefasParaOutroId } from '#main/tarefas/tarefas'

/** As tarefas vão antes, porque o disco pode recusá-las e o resto não tem volta. */
export function levarTudoParaOutroId(de: string, para: string): void {
  const devolverAsTarefas = levarTarefasParaOutroId(de, para)
  try {
    levarObrelaParaOutroId(de, para)
  } catch (erro) {
    // Ela continua no id antigo: no novo, as tarefas dela deixariam de rodar.
    devolverAsTarefas()
    throw erro
  }
}
