import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { responderMenuDaFila } from './filas'
import { freiarAbuso } from './freio'
import { atenderOGestorNoWhatsApp } from './gestor'
import { atenderChamada, donaDoGrupo, responderDoHistoricoDoGrupo } from './grupo'
import { conduzirAtendimentoPorMenu } from './menu'
import { acionarPorOrdensDaVez } from './ordens'
import type { Recebida } from './recebida'

/** Escolhe quem atende, sem esperar por nenhuma execução. Uma mensagem de cada vez em cada conversa. */
export async function entregarMensagem(recebida: Recebida): Promise<PorQueParou | undefined> {
  const { emGrupo } = recebida
  if (!emGrupo && responderMenuDaFila(recebida, recebida.texto)) return 'resposta-a-fila'
  if (freiarAbuso(recebida)) return 'freio'
  if (!emGrupo && conduzirAtendimentoPorMenu(recebida)) return 'menu-guiado'
  const doGestor = emGrupo ? undefined : atenderOGestorNoWhatsApp(recebida)
  if (doGestor) return doGestor

  const chamada = emGrupo ? atenderChamada(recebida) : undefined
  const dona = emGrupo ? donaDoGrupo(recebida) : undefined
  for (const { id, hired } of store.listAnts())
    if (hired && id !== chamada && id !== dona) acionarPorOrdensDaVez(id, recebida)
  if (!dona || dona === chamada) return undefined

  // A busca é esperada: senão a mensagem seguinte do grupo chegaria à dona antes desta.
  if (await responderDoHistoricoDoGrupo(dona, recebida)) return 'do-historico'
  acionarPorOrdensDaVez(dona, recebida)
  return undefined
}
