import { semEsperar } from '#main/base/sem-esperar'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { store } from '#main/store/store'
import { escreveuDeNovo } from '#main/whatsapp/por-causa-de'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { responderMenuDaFila } from './filas'
import { freiarAbuso } from './freio'
import { atenderOGestorNoWhatsApp } from './gestor'
import { atenderChamadas, donaDoGrupo, quemFoiChamada, responderDoHistoricoDoGrupo } from './grupo'
import { conduzirAtendimentoPorMenu } from './menu'
import { acionarNoGrupo, atenderPelasOrdens } from './ordens'
import { quemRecebePorOutroNumero } from './outro-numero'
import type { Recebida } from './recebida'
import { contarSeNinguemRespondeu } from './sem-resposta'

/** Escolhe quem atende, sem esperar por nenhuma execução. Uma mensagem de cada vez em cada conversa. */
export async function entregarMensagem(recebida: Recebida): Promise<PorQueParou | undefined> {
  // O expediente tem o seu próprio tique: sem isto, ninguém atenderia no primeiro minuto dele.
  sincronizarExpediente()
  return recebida.emGrupo ? entregarNoGrupo(recebida) : entregarNaConversaDireta(recebida)
}

function entregarNaConversaDireta(recebida: Recebida): PorQueParou | undefined {
  if (responderMenuDaFila(recebida, recebida.texto)) return 'resposta-a-fila'
  if (freiarAbuso(recebida)) return 'freio'
  escreveuDeNovo(recebida.chatId)
  // Antes do menu: o que ele começou nele como cliente não segura o que pede como gestor.
  const parou = atenderOGestorNoWhatsApp(recebida) ?? conduzirAtendimentoPorMenu(recebida)
  if (parou) return parou

  semEsperar(
    atenderPelasOrdens(recebida).then((desfechos) => contarSeNinguemRespondeu(recebida, desfechos)),
    '[whatsapp] não contei por que ninguém respondeu:',
  )
  return undefined
}

/** Em um grupo ninguém espera resposta a cada mensagem: o silêncio não é contado ao gestor. */
async function entregarNoGrupo(recebida: Recebida): Promise<PorQueParou | undefined> {
  if (freiarAbuso(recebida)) return 'freio'
  escreveuDeNovo(recebida.chatId)
  const porOutroNumero = await quemRecebePorOutroNumero(recebida)
  const chamadas = quemFoiChamada(recebida, porOutroNumero)
  const atendidas = atenderChamadas(recebida, porOutroNumero, chamadas)
  const dona = donaDoGrupo(recebida)
  const jaSabe = (id: string) => porOutroNumero.has(id) || atendidas.has(id)
  // A busca é esperada: senão a mensagem seguinte do grupo chegaria às Obrelas antes desta.
  const doHistorico =
    dona && !jaSabe(dona) && chamadas.length === 0 && (await responderDoHistoricoDoGrupo(dona, recebida))
      ? dona
      : undefined
  acionarNoGrupo(
    recebida,
    (id) => id !== doHistorico && !jaSabe(id),
    chamadas,
    store.getAnt(doHistorico ?? ''),
  )
  return doHistorico ? 'do-historico' : undefined
}
