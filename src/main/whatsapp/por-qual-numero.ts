import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { podeResponderWhatsApp } from '#shared/acessos'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { ehAConversaDoGestor } from './celular-dele'
import { saiuDoWhatsApp } from './saidas'
import { chatDaPessoa } from './telefone-do-lid'

type ComAcesso = Pick<Ant, 'permissoes' | 'acessoCliente'>

/**
 * O que ela escreve a quem não atende agora sai por onde essa pessoa perguntou ou, sem uma `pergunta`, escreveu por
 * último; ao gestor, pelo principal. `senao`, quando isso não se sabe ou não serve.
 */
export function porQualNumero(ant: ComAcesso, para: string, senao: number, pergunta?: EmAberto): number {
  if (pergunta) return pergunta.slot
  const doGestor = ehAConversaDoGestor(para)
  const pessoa = chatDaPessoa(para)
  const slot = doGestor ? SLOT_PADRAO : store.ultimaVezDe((chatId) => chatDaPessoa(chatId) === pessoa)?.slot
  const serve = slot !== undefined && !saiuDoWhatsApp(slot) && (doGestor || podeResponderWhatsApp(ant, slot))
  return serve ? slot : senao
}

/** Um grupo recebe pelo primeiro destes que está nele: o da pergunta, ou um em que ela responde. */
export function numerosParaUmGrupo(ant: ComAcesso, pergunta: EmAberto | undefined): number[] {
  const vez = (slot: number) => (slot === pergunta?.slot ? 0 : podeResponderWhatsApp(ant, slot) ? 1 : 2)
  const slots = store.numerosDeWhatsApp().map(({ slot }) => slot)
  return slots.sort((um, outro) => vez(um) - vez(outro))
}
