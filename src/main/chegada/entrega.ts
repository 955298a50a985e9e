import { store } from '#main/store/store'
import { responderMenuDaFila } from './filas'
import { freiarAbuso } from './freio'
import { atenderOGestorNoWhatsApp } from './gestor'
import { atenderChamada, donaDoGrupo, responderDoHistoricoDoGrupo } from './grupo'
import { conduzirAtendimentoPorMenu } from './menu'
import { acionarPorOrdensDaVez } from './ordens'
import type { Recebida } from './recebida'

/** Escolhe quem atende, sem esperar por nenhuma execução. Uma mensagem de cada vez em cada conversa. */
export async function entregarMensagem(recebida: Recebida): Promise<void> {
  const { emGrupo } = recebida
  if (!emGrupo && responderMenuDaFila(recebida, recebida.texto)) return
  if (freiarAbuso(recebida)) return
  if (!emGrupo && conduzirAtendimentoPorMenu(recebida)) return
  if (!emGrupo && atenderOGestorNoWhatsApp(recebida)) return

  const chamada = emGrupo ? atenderChamada(recebida) : undefined
  const dona = emGrupo ? donaDoGrupo(recebida) : undefined
  for (const { id } of store.listAnts())
    if (id !== chamada && id !== dona) acionarPorOrdensDaVez(id, recebida)
  if (!dona || dona === chamada) return

  // A busca é esperada: senão a mensagem seguinte do grupo chegaria à dona antes desta.
  if (await responderDoHistoricoDoGrupo(dona, recebida)) return
  acionarPorOrdensDaVez(dona, recebida)
}
