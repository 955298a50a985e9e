import { horaDe } from '#main/base/tempo'
import type { ConfigAtendimento } from '#shared/atendimento'
import { descreverExpediente, deveTrabalhar } from '#shared/expediente'

export const TEXTO_VOU_CHAMAR_ALGUEM =
  'Vou chamar uma pessoa da nossa equipe para continuar seu atendimento por aqui.'
export const TEXTO_SEM_PREVISAO =
  'Agora não há uma pessoa aqui para te atender. Avisei a nossa equipe de que você escreveu.'

/** `humanoNoHorario` é pelo relógio do computador, como o expediente das Obrelas. */
export type AvisoDaPassagem = { texto: string; humanoNoHorario: boolean }

/** O que lê quem vai ficar com uma pessoa: só se promete o próximo horário onde há um. */
export function avisoDaPassagem(config: ConfigAtendimento, agora: number): AvisoDaPassagem {
  const { horarioHumano, foraDoHorarioTexto } = config
  const data = new Date(agora)
  if (deveTrabalhar(horarioHumano, horaDe(data), data.getDay()))
    return { texto: TEXTO_VOU_CHAMAR_ALGUEM, humanoNoHorario: true }
  const texto =
    horarioHumano.days.length === 0
      ? TEXTO_SEM_PREVISAO
      : foraDoHorarioTexto.replaceAll('{horario}', () => descreverExpediente(horarioHumano))
  return { texto, humanoNoHorario: false }
}
