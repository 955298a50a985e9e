import { podeEntregarAsObrelas } from '#main/whatsapp/passes'
import { pilotoBloqueia } from '#main/whatsapp/piloto'
import { slotDoPedido } from '#shared/numeros'
import type { Recebida } from './recebida'

const PASSOU_PARA_UMA_PESSOA = {
  entrega: '[passe] mensagem em espera não entregue às Obrelas: a conversa passou para uma pessoa',
  menu: '[atendimento] mensagem em espera não foi atendida: conversa com atendimento humano',
}

/** Ficaria em um canal que nenhuma tela mostra, e a resposta poderia sair pelo número principal. */
export function slotDesconhecido(slot: number): boolean {
  if (slotDoPedido(slot) === slot) return false
  console.warn(`[whatsapp] mensagem descartada: nenhum número da empresa fica no slot ${slot}`)
  return true
}

export function estaComHumano({ chatId, slot }: Recebida): boolean {
  if (podeEntregarAsObrelas(chatId, slot)) return false
  console.log('[passe] mensagem não entregue às Obrelas: conversa com atendimento humano')
  return true
}

/** Para quem esperou a vez: o que os portões disseram na chegada pode já não valer. */
export function aindaPodeSeguir(recebida: Recebida, esperou: keyof typeof PASSOU_PARA_UMA_PESSOA): boolean {
  // Antes do piloto, que gravaria um passe com o número do cliente apagado.
  if (recebida.foiLimpa()) {
    console.log(
      '[whatsapp] mensagem em espera descartada: o WhatsApp foi limpo, ou o aplicativo está fechando',
    )
    return false
  }
  if (!podeEntregarAsObrelas(recebida.chatId, recebida.slot)) {
    console.log(PASSOU_PARA_UMA_PESSOA[esperou])
    return false
  }
  return !pilotoBloqueia(recebida.chatId, recebida.slot)
}
