import { semEsperar } from '#main/base/sem-esperar'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { responderMenuDaFila } from './filas'
import { freiarAbuso } from './freio'
import { atenderOGestorNoWhatsApp } from './gestor'
import { atenderChamada, donaDoGrupo, responderDoHistoricoDoGrupo } from './grupo'
import { conduzirAtendimentoPorMenu } from './menu'
import { acionarPorOrdensDaVez } from './ordens'
import { quemRecebePorOutroNumero } from './outro-numero'
import type { Recebida } from './recebida'
import { contarSeNinguemRespondeu } from './sem-resposta'

/** Escolhe quem atende, sem esperar por nenhuma execução. Uma mensagem de cada vez em cada conversa. */
export async function entregarMensagem(recebida: Recebida): Promise<PorQueParou | undefined> {
  const { emGrupo } = recebida
  if (!emGrupo && responderMenuDaFila(recebida, recebida.texto)) return 'resposta-a-fila'
  if (freiarAbuso(recebida)) return 'freio'
  const doMenu = emGrupo ? undefined : conduzirAtendimentoPorMenu(recebida)
  if (doMenu) return doMenu
  const doGestor = emGrupo ? undefined : atenderOGestorNoWhatsApp(recebida)
  if (doGestor) return doGestor

  const porOutroNumero = emGrupo ? await quemRecebePorOutroNumero(recebida) : new Set<string>()
  const chamada = emGrupo ? atenderChamada(recebida, porOutroNumero) : undefined
  const dona = emGrupo ? donaDoGrupo(recebida) : undefined
  const acionadas = store
    .listAnts()
    .filter(({ id, hired }) => hired && id !== chamada && id !== dona && !porOutroNumero.has(id))
  const desfechos = acionadas.map(async (ant) => ({
    ant,
    parou: await acionarPorOrdensDaVez(ant.id, recebida),
  }))
  // Em um grupo ninguém espera resposta a cada mensagem.
  if (!emGrupo) {
    const contar = Promise.all(desfechos).then((todos) => contarSeNinguemRespondeu(recebida, todos))
    semEsperar(contar, '[whatsapp] não contei por que ninguém respondeu:')
  }
  if (!dona || dona === chamada || porOutroNumero.has(dona)) return undefined

  // A busca é esperada: senão a mensagem seguinte do grupo chegaria à dona antes desta.
  if (await responderDoHistoricoDoGrupo(dona, recebida)) return 'do-historico'
  void acionarPorOrdensDaVez(dona, recebida)
  return undefined
}
