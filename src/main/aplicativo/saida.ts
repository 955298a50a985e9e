import { avisarQueOAppFechou } from '#main/agents/execucao/relato'
import { runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'

/** Síncrono do começo ao fim: o processo termina logo depois. */
export function encerrarTrabalhos(): void {
  avisarDasTarefasInterrompidas()
  store.gravarAgora()
}

/** Antes da gravação: o aviso no canal dela é o que o gestor lê quando abrir de novo. */
function avisarDasTarefasInterrompidas(): void {
  for (const runtime of runtimes.values()) {
    try {
      avisarQueOAppFechou(runtime)
    } catch (erro) {
      console.error('[equipe] não consegui avisar sobre a tarefa interrompida:', erro)
    }
  }
}
