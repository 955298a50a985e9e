import { estaNoHorario } from '#main/base/tempo'
import type { ConfigAtendimento } from '#shared/atendimento'
import { descreverExpediente } from '#shared/expediente'
import { horarioDasPessoas } from './atendimento'

export const TEXTO_VOU_CHAMAR_ALGUEM =
  'Vou chamar uma pessoa da nossa equipe para continuar seu atendimento por aqui.'
export const TEXTO_SEM_PREVISAO =
  'Agora não há uma pessoa aqui para te atender. Avisei a nossa equipe de que você escreveu.'

/** `humanoNoHorario` é pelo relógio do computador, como o expediente das Obrelas; sem horário escolhido, sempre. */
export type AvisoDaPassagem = { texto: string; humanoNoHorario: boolean }

/** O que lê quem vai ficar com uma pessoa: só se promete o próximo horário onde há um. */
export function avisoDaPassagem(config: ConfigAtendimento, agora: number): AvisoDaPassagem {
  const horario = horarioDasPessoas(config)
  if (!horario || estaNoHorario(horario, new Date(agora)))
    return { texto: TEXTO_VOU_CHAMAR_ALGUEM, humanoNoHorario: true }
  const texto =
    horario.days.length === 0
      ? TEXTO_SEM_PREVISAO
      : config.foraDoHorarioTexto.replaceAll('{horario}', () => descreverExpediente(horario))
  return { texto, humanoNoHorario: false }
}
