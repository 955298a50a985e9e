import { horaDe } from '#main/base/tempo'
import { enumerar } from '#main/base/texto'
import { type Decisao, type EstadoDoDestino, quemEspera } from '#shared/decisoes'
import type { HillMessage } from '#shared/mensagens'

/** Como a Obrela chama o que espera por ele. Não é um número: os números são dele, e ela não os vê. */
export const codigoDoPedido = ({ id }: Pick<HillMessage, 'id'>): string => id.slice(0, 8)

/** Com todos decididos, ela diz o que houve; a quem falhou ela continua à espera. */
export const concluida = (decisao: Decisao, hora?: string): Decisao =>
  quemEspera(decisao).length > 0 ? decisao : { ...decisao, desfecho: oQueHouve(decisao, hora) }

/** Acabou sem a palavra dele: a quem ainda não tinha ido, não vai. */
export function semElaSair(decisao: Decisao, porque: string): Decisao {
  const destinos = decisao.destinos.map((um) =>
    um.estado ? um : { ...um, estado: 'nao-foi' as const, falha: undefined },
  )
  const houve = oQueHouve({ ...decisao, destinos }, '') || 'Nada foi gravado.'
  return { ...decisao, destinos, desfecho: `${porque} ${houve}` }
}

/** Sem hora, quando já não se sabe a que horas foi. */
export function oQueHouve({ destinos }: Decisao, hora = horaDe(new Date())): string {
  const nomes = (qual: EstadoDoDestino) =>
    enumerar(destinos.flatMap(({ nome, fora, estado = fora && 'nao-foi' }) => (estado === qual ? nome : [])))
  const frases = [
    nomes('saiu') && `Saiu${hora && ` às ${hora}`} para ${nomes('saiu')}.`,
    nomes('incerto') &&
      `Não sei se chegou a ${nomes('incerto')}: confira no celular da empresa antes de mandar de novo.`,
    nomes('nao-foi') && `Não foi para ${nomes('nao-foi')}.`,
    nomes('ja-cuidou') && `Não foi para ${nomes('ja-cuidou')}: você já cuidou dessa conversa.`,
    ...destinos.flatMap(({ nome, falha }) => (falha ? `Não saiu para ${nome}: ${falha}` : [])),
  ]
  return frases.filter(Boolean).join(' ')
}
