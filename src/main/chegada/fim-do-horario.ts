import { largarNoMeio } from '#main/agents/entradas/whatsapp/comecadas'
import { semEsperar } from '#main/base/sem-esperar'
import { getRuntime } from '#main/equipe/runtimes'
import { podeResponderWhatsApp } from '#shared/acessos'
import { descreverExpediente } from '#shared/expediente'
import type { Ant, Expediente } from '#shared/obrelas'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Recebida } from './recebida'

const NAO_AVISEI = '[expediente] não consegui dizer ao contato que o horário dela terminou:'

export const textoDoFimDoHorario = (expediente: Expediente): string =>
  `Meu horário de atendimento terminou, e não consigo continuar a nossa conversa agora. Atendo ${descreverExpediente(expediente)}: é só me escrever de novo.`

/** Quem conversava com uma delas lê, uma vez, que ela não vai responder. `fechadas` não responderam pelo horário. */
export function avisarQuemFicouNoMeio(recebida: Recebida, fechadas: Ant[]): void {
  const deixaram = fechadas.filter((ant) => largarNoMeio(getRuntime(ant.id), recebida))
  const ant = deixaram.find((uma) => podeResponderWhatsApp(uma, recebida.slot))
  if (!ant || recebida.emGrupo) return
  semEsperar(avisarQuemEscreveu(recebida, textoDoFimDoHorario(ant.schedule), NAO_AVISEI), NAO_AVISEI)
}
