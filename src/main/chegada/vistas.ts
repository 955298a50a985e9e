import { ehGrupo } from '#main/base/chats'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'

type Vista = {
  chegouEm: string
  /** Em um grupo, cada número da empresa que está nele recebe a sua cópia, com o mesmo id. */
  temCopias: boolean
  slots: Set<number>
  /** Por quem já cuidou dela, o slot da cópia que lhe coube. */
  cuidaram: Map<string, number>
  freada?: boolean
}

const TETO_DE_VISTAS = 500
const VISTAS_DEPOIS_DA_PODA = 400

/** Pelo id, na ordem de chegada. */
const mensagensVistas = new Map<string, Vista>()

/** A mesma mensagem pode vir pelo relay e pelo webhook, ou de novo depois de uma queda. */
export function mensagemNova({ id, from, slot }: Pick<EventoWhatsApp, 'id' | 'from' | 'slot'>): boolean {
  if (!id) return true
  const vista = mensagensVistas.get(id)
  if (vista) {
    const nova = vista.temCopias && !vista.slots.has(slot)
    vista.slots.add(slot)
    return nova
  }
  mensagensVistas.set(id, {
    chegouEm: new Date().toISOString(),
    temCopias: ehGrupo(from),
    slots: new Set([slot]),
    cuidaram: new Map(),
  })
  if (mensagensVistas.size > TETO_DE_VISTAS) {
    for (const antiga of [...mensagensVistas.keys()].slice(0, -VISTAS_DEPOIS_DA_PODA))
      mensagensVistas.delete(antiga)
  }
  return true
}

/** A mesma para todas as cópias: é por ela que o histórico do grupo reconhece a linha. */
export const horaDaChegada = ({ id = '' }: EventoWhatsApp): string =>
  mensagensVistas.get(id)?.chegouEm ?? new Date().toISOString()

/** De todas as cópias de uma mensagem, só uma cabe a cada um. */
export function cabeA(quem: string, { id = '', slot }: EventoWhatsApp): boolean {
  const vista = mensagensVistas.get(id)
  if (!vista) return true
  const coube = vista.cuidaram.get(quem) ?? slot
  vista.cuidaram.set(quem, coube)
  return coube === slot
}

/** O freio conta a mensagem, e não as cópias: o que ele disser da primeira vale para todas. */
export function frearUmaVez({ id = '' }: EventoWhatsApp, frear: () => boolean): boolean {
  const vista = mensagensVistas.get(id)
  if (!vista) return frear()
  vista.freada ??= frear()
  return vista.freada
}

export function largarAsOutrasCopias({ id = '' }: EventoWhatsApp): void {
  const vista = mensagensVistas.get(id)
  if (vista) vista.temCopias = false
}

export function esquecerMensagensVistas(): void {
  mensagensVistas.clear()
}
