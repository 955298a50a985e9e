import { destinoDeEnvio, mesmoDestino } from '#main/base/destinatario'
import { conversasComHumano, type RespondendoA } from '#main/whatsapp/passes'
import { pilotoBarraEnvio } from '#main/whatsapp/piloto'
import { ENVIO_SEM_SABER, ENVIO_SEM_SABER_DO_PILOTO, envioForaDoPiloto, envioParaHumano } from './recusas'

/** A frase da recusa, ou `null` quando o piloto e os passes deixam o envio seguir. */
export function envioBarrado(destino: string, slot: number, respondendo?: RespondendoA): string | null {
  // O que não é um destino não chega ao serviço: a saída o recusa.
  const para = destinoDeEnvio(destino)
  if (!para) return null
  const peloPiloto = barradoPeloPiloto(para, slot)
  if (peloPiloto !== null) return peloPiloto
  const comHumano = conversasComHumano(slot, respondendo)
  if (comHumano === null) return ENVIO_SEM_SABER
  return comHumano.some((chat) => mesmoDestino(chat, para)) ? envioParaHumano(para) : null
}

export function barradoPeloPiloto(para: string, slot: number): string | null {
  const barra = pilotoBarraEnvio(para, slot)
  if (barra === null) return ENVIO_SEM_SABER_DO_PILOTO
  return barra ? envioForaDoPiloto(para) : null
}
