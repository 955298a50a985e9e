import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { descreverExpediente } from '#shared/expediente'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { CONTROLES, TELAS } from '#shared/telas'

export const PARADAS: PorQueParou[] = ['fora-do-expediente', 'pausada']

/** Só para quem não está trabalhando. */
export function porQueEstaParada({ hired, status }: Ant) {
  if (!hired) return 'nao-contratada'
  return status === 'pausada' ? 'pausada' : 'fora-do-expediente'
}

/** Como começa a linha do relatório sobre quem ela não atendeu. */
export const comoEstavaParada = ({ status, schedule }: Ant): string =>
  status === 'pausada' ? 'Pausada' : `Fora do expediente (${descreverExpediente(schedule)})`

/** Por que ela não pegou um pedido do gestor, e o que ele pode fazer. */
export function paradaParaOGestor(ant: Ant): string {
  const { hired, status, schedule } = ant
  const nome = nomeDaObrela(ant)
  if (!hired) return `${nome} não está mais na sua equipe e não atendeu este pedido.`
  if (status === 'pausada')
    return `${nome} está pausada e não atendeu este pedido. Em "${TELAS.equipe}", clique em "${CONTROLES.iniciarTrabalho}" e peça de novo.`
  return `${nome} está fora do expediente (${descreverExpediente(schedule)}). Em "${TELAS.equipe}" você pode mudar o horário dela ou clicar em "${CONTROLES.iniciarTrabalho}" para ela atender agora. Este pedido não fica à espera dela: peça de novo quando ela estiver trabalhando.`
}

export function paradaParaOGrupo(ant: Ant): string {
  const { hired, status } = ant
  const nome = nomeDaObrela(ant)
  if (!hired) return `${nome} não está mais na equipe e não pôde responder.`
  return status === 'pausada'
    ? `${nome} está pausada agora e não pôde responder.`
    : `${nome} está fora do expediente agora e não pôde responder.`
}
