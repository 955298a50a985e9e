import { semEsperar } from '#main/base/sem-esperar'
import { sincronizarExpediente } from '#main/equipe/expediente'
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
import { contarSeNinguemRespondeu, type Desfecho } from './sem-resposta'

/** Escolhe quem atende, sem esperar por nenhuma execução. Uma mensagem de cada vez em cada conversa. */
export async function entregarMensagem(recebida: Recebida): Promise<PorQueParou | undefined> {
  // O expediente tem o seu próprio tique: sem isto, ninguém atenderia no primeiro minuto dele.
  sincronizarExpediente()
  return recebida.emGrupo ? entregarNoGrupo(recebida) : entregarNaConversaDireta(recebida)
}

function entregarNaConversaDireta(recebida: Recebida): PorQueParou | undefined {
  if (responderMenuDaFila(recebida, recebida.texto)) return 'resposta-a-fila'
  if (freiarAbuso(recebida)) return 'freio'
  const parou = conduzirAtendimentoPorMenu(recebida) ?? atenderOGestorNoWhatsApp(recebida)
  if (parou) return parou

  const desfechos = Promise.all(acionarAEquipe(recebida))
  semEsperar(
    desfechos.then((todos) => contarSeNinguemRespondeu(recebida, todos)),
    '[whatsapp] não contei por que ninguém respondeu:',
  )
  return undefined
}

/** Em um grupo ninguém espera resposta a cada mensagem: o silêncio não é contado ao gestor. */
async function entregarNoGrupo(recebida: Recebida): Promise<PorQueParou | undefined> {
  if (freiarAbuso(recebida)) return 'freio'
  const porOutroNumero = await quemRecebePorOutroNumero(recebida)
  const chamada = atenderChamada(recebida, porOutroNumero)
  const dona = donaDoGrupo(recebida)
  acionarAEquipe(recebida, new Set([...porOutroNumero, chamada, dona]))
  if (!dona || dona === chamada || porOutroNumero.has(dona)) return undefined

  // A busca é esperada: senão a mensagem seguinte do grupo chegaria à dona antes desta.
  if (await responderDoHistoricoDoGrupo(dona, recebida)) return 'do-historico'
  void acionarPorOrdensDaVez(dona, recebida)
  return undefined
}

/** Pelas ordens permanentes de cada contratada, menos `fora`. */
function acionarAEquipe(recebida: Recebida, fora = new Set<string | undefined>()): Promise<Desfecho>[] {
  const acionadas = store.listAnts().filter(({ id, hired }) => hired && !fora.has(id))
  return acionadas.map(async (ant) => ({ ant, parou: await acionarPorOrdensDaVez(ant.id, recebida) }))
}
