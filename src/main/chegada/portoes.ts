import { escritaPelaEmpresa } from '#main/whatsapp/numeros-da-empresa'
import { podeEntregarAsObrelas } from '#main/whatsapp/passes'
import { pilotoBloqueia } from '#main/whatsapp/piloto'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { slotDoPedido } from '#shared/numeros'
import type { Recebida } from './recebida'

/** Ficaria em um canal que nenhuma tela mostra, e a resposta poderia sair pelo número principal. */
export const slotDesconhecido = (slot: number): boolean => slotDoPedido(slot) !== slot

export const estaComHumano = (recebida: Recebida): boolean => !podeEntregarAsObrelas(recebida)

/** Para quem esperou a vez: o que os portões disseram na chegada pode já não valer. */
export function porQueNaoSegue(recebida: Recebida, comHumano: PorQueParou): PorQueParou | undefined {
  // Antes do piloto, que gravaria um passe com o número do cliente apagado.
  if (recebida.foiLimpa()) return 'limpa'
  if (escritaPelaEmpresa(recebida.evento)) return 'numero-da-empresa'
  if (estaComHumano(recebida)) return comHumano
  return pilotoBloqueia(recebida)
}
