import { cancelarEvento, criarEvento, lerEvento, listarEventos } from '#main/agenda/agenda'
import { NAO_EXISTE_MAIS } from '#main/agenda/chamada'
import { quando } from '#main/agenda/descricao'
import {
  type EventoDaAgenda,
  type PedidoDeEvento,
  type Recusa,
  type RespostaDaAgenda,
  recusa,
} from '#main/agenda/eventos'
import { normalizarParaComparar } from '#shared/comparar'

// Quando a resposta se perde, a mudança pode ter valido: quem sabe é a própria agenda.

export async function criarConferindo(
  pedido: PedidoDeEvento,
  fuso: string,
): Promise<RespostaDaAgenda<EventoDaAgenda>> {
  const criado = await criarEvento(pedido, fuso)
  if (criado.ok || !criado.podeTerValido) return criado
  const igual = await acharIgual(pedido)
  if (!igual.ok) return naoSei(`se "${pedido.titulo}" foi marcado`)
  if (!igual.dados) return recusa(`"${pedido.titulo}" NÃO foi marcado. ${criado.motivo}`)
  // A lista do Outlook não traz o link da sala.
  const inteiro = await lerEvento(igual.dados.id)
  return inteiro.ok ? inteiro : { ok: true, dados: igual.dados }
}

export async function cancelarConferindo(
  { id, titulo }: Pick<EventoDaAgenda, 'id' | 'titulo'>,
  avisar: boolean,
): Promise<{ ok: true } | Recusa> {
  const cancelado = await cancelarEvento(id, avisar)
  if (cancelado.ok || !cancelado.podeTerValido) return cancelado
  const agora = await lerEvento(id)
  if (agora.ok) return recusa(`ele continua na agenda. ${cancelado.motivo}`)
  return agora.motivo === NAO_EXISTE_MAIS ? { ok: true } : naoSei(`se "${titulo}" saiu dela`)
}

/** O que tem o mesmo título e começa na mesma hora. */
export async function acharIgual({
  titulo,
  inicio,
  fim,
}: PedidoDeEvento): Promise<RespostaDaAgenda<EventoDaAgenda | undefined>> {
  const lista = await listarEventos(inicio, fim)
  if (!lista.ok) return lista
  const igual = lista.dados.eventos.find(
    (evento) =>
      !evento.diaInteiro &&
      Date.parse(evento.inicio) === Date.parse(inicio) &&
      paraComparar(evento.titulo) === paraComparar(titulo),
  )
  return { ok: true, dados: igual }
}

/**
 * Vazio quando não há. Sem os títulos: lê-los seria ler a agenda, e depois disso a resposta já não vai ao celular
 * dele.
 */
export async function outrosNaMesmaHora(evento: EventoDaAgenda, fuso: string): Promise<string> {
  if (!evento.ocupaAHora) return ''
  const lista = await listarEventos(evento.inicio, evento.fim)
  if (!lista.ok) return ' Não consegui ver se ele já tinha outro compromisso nessa hora: diga isso a ele.'
  const outros = lista.dados.eventos.filter(({ id, ocupaAHora }) => id !== evento.id && ocupaAHora)
  const horas = outros.map(({ inicio, fim }) => quando(inicio, fim, fuso)).join(', ')
  return horas && ` ATENÇÃO: nessa hora ele já tem compromisso (${horas}). Diga isso a ele.`
}

export const naoSei = (oQue: string): Recusa => ({
  ...recusa(`A agenda não respondeu, e NÃO SEI ${oQue}. Ele precisa olhar nela antes de pedir de novo.`),
  podeTerValido: true,
})

// De um título só de emojis, ou em outro alfabeto, não sobraria nada: todos seriam iguais.
const paraComparar = (titulo: string): string => normalizarParaComparar(titulo) || titulo.trim()
