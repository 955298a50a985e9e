import type { PasseParaHumano, QuemPediu } from '#shared/passes'
import { notificarSemVazar } from './notificacoes'
import { store } from './store/store'

export type Passagem = { ok: true; passe: PasseParaHumano } | { ok: false; erro: string }

type PedidoDePassagem = { chatId: string; obrelaId?: string; por: QuemPediu; motivo?: string }

const NAO_GRAVEI =
  'Não consegui gravar que esta conversa está com uma pessoa. As Obrelas continuam atendendo este contato — tente de novo antes de responder por elas.'
const NAO_RECONHECI =
  'Não reconheci esse contato do WhatsApp, então não passei a conversa para ninguém. Use o chatId exato que veio com a mensagem (ex.: 554199990000@c.us).'

/** Reserva a conversa para uma pessoa da empresa, e conta ao gestor quando quem pediu foi uma Obrela. */
export function passarConversaParaHumano({ chatId, ...pedido }: PedidoDePassagem): Passagem {
  let passe: PasseParaHumano | null
  try {
    passe = store.passarParaHumano(chatId, pedido)
  } catch (erro) {
    console.error('[passe] não consegui gravar o passe para humano:', erro)
    return { ok: false, erro: NAO_GRAVEI }
  }
  if (!passe) return { ok: false, erro: NAO_RECONHECI }
  if (passe.por === 'obrela') avisarDaPassagem(passe)
  return { ok: true, passe }
}

/** `null` quer dizer que não deu para ler, e então ninguém pode receber nada. */
export function conversasComHumano(): string[] | null {
  try {
    return store.conversasComHumano().map((passe) => passe.chatId)
  } catch (erro) {
    console.error('[passe] não consegui ler quais conversas estão com atendimento humano:', erro)
    return null
  }
}

function avisarDaPassagem({ obrelaId, motivo }: PasseParaHumano): void {
  const quem = store.getAnt(obrelaId ?? '')?.name ?? 'Uma Obrela'
  const titulo = `${quem} passou uma conversa para você`
  notificarSemVazar({
    noWindows: { titulo, corpo: 'Abra o Obreleiro, no canal WhatsApp, para ver qual é.' },
    naJanela: { titulo, corpo: motivo ?? 'Ela não disse o motivo.' },
  })
}
