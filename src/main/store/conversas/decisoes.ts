import { horaDe } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import { type Decisao, type EstadoDoDestino, quemEspera } from '#shared/decisoes'

/** Com todos decididos, ela diz o que houve; a quem falhou ela continua à espera. */
export const concluida = (decisao: Decisao): Decisao =>
  quemEspera(decisao).length > 0 ? decisao : { ...decisao, desfecho: oQueHouve(decisao) }

export function oQueHouve({ destinos }: Decisao): string {
  const nomes = (qual: EstadoDoDestino) =>
    enumerar(destinos.flatMap(({ nome, fora, estado = fora && 'nao-foi' }) => (estado === qual ? nome : [])))
  const frases = [
    nomes('saiu') && `Saiu às ${horaDe(new Date())} para ${nomes('saiu')}.`,
    nomes('incerto') &&
      `Não sei se chegou a ${nomes('incerto')}: confira no celular da empresa antes de mandar de novo.`,
    nomes('nao-foi') && `Não foi para ${nomes('nao-foi')}.`,
    nomes('ja-cuidou') && `Não foi para ${nomes('ja-cuidou')}: você já cuidou dessa conversa.`,
    ...destinos.flatMap(({ nome, falha }) => (falha ? `Não saiu para ${nome}: ${falha}` : [])),
  ]
  return frases.filter(Boolean).join(' ')
}
