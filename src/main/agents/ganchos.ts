import type { Coleta } from './coleta'
import type { GanchosDaExecucao } from './contratos'
import type { AntRuntime } from './runtime'

const TAMANHO_NO_REGISTRO = 140

/** O que a execução anota quando as ferramentas e a guarda contam o que aconteceu. */
export function ganchosDaExecucao(runtime: AntRuntime, coleta: Coleta): GanchosDaExecucao {
  return {
    aoPedirAprovacao(assunto, mensagem) {
      runtime.events.onNeedsApproval(`${assunto} — ${mensagem}`)
      const resumo = mensagem.slice(0, TAMANHO_NO_REGISTRO)
      runtime.log('aprovacao-solicitada', `Pediu autorização para ${assunto}: ${resumo}`)
    },
    aoAutorizarEscrita(uso, arquivo, copia) {
      coleta.autorizadas.set(uso, { arquivo, copia })
    },
    aoFalarComColega(colega) {
      coleta.colegas.add(colega)
    },
    aoAnotarOrdem(ordem) {
      coleta.efeitos.push({ tipo: 'ordem', ordem })
    },
  }
}
