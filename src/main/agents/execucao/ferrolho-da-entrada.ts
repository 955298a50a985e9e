import { armarFerrolho, type Ferrolho, type Leitura, levarContato } from '#main/agents/origens/ferrolho'
import type { DetalhesDaExecucao } from '#main/agents/runtime/contratos'

/** O que já chega de fora com o pedido prende a execução antes do primeiro passo dela. */
export function armarNaEntrada(ferrolho: Ferrolho, detalhes: DetalhesDaExecucao): void {
  const { chatId: liberaChat = '', audioDeTerceiro, historicoDeGrupo, travaDeQuemChamou } = detalhes
  Object.assign(ferrolho, detalhes.travaAnterior)
  if (audioDeTerceiro) armarFerrolho(ferrolho, { motivo: 'um áudio que veio de fora', liberaChat })
  else if (historicoDeGrupo) {
    armarFerrolho(ferrolho, { motivo: 'o histórico de um grupo (conversa de outras pessoas)', liberaChat })
  }
  if (!travaDeQuemChamou) return
  levarContato(ferrolho, travaDeQuemChamou.trava)
  if (travaDeQuemChamou.trava.motivo) armarFerrolho(ferrolho, leituraDaColega(travaDeQuemChamou))
}

function leituraDaColega({ trava, quem }: NonNullable<DetalhesDaExecucao['travaDeQuemChamou']>): Leitura {
  if (trava.sistemaAlemDeArquivo) {
    return { motivo: `o que ${quem} me passou dos sistemas da empresa`, liberaChat: '', deSistema: true }
  }
  if (trava.sistema) {
    const motivo = `o arquivo da empresa que ${quem} me passou`
    return { motivo, liberaChat: '', deSistema: true, soArquivoDaEmpresa: true }
  }
  return { motivo: `o que ${quem} me passou de fora`, liberaChat: trava.respostaAoChat ?? '' }
}
