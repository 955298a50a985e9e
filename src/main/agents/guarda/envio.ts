import { destinoDeEnvio, mesmoDestino } from '#main/base/destinatario'
import { ENVIO_SEM_SABER, ENVIO_SEM_SABER_DO_PILOTO, envioForaDoPiloto, envioParaHumano } from './recusas'

/** O que o portão de envio pergunta à colônia; `null` é "não consegui ler". */
export type PortoesDoEnvio = {
  pilotoBarraEnvio: (para: string, slot: number) => boolean | null
  conversasComHumano: (slot: number) => string[] | null
}

/** A frase da recusa, ou `null` quando o piloto e os passes deixam o envio seguir. */
export function envioBarrado(colonia: PortoesDoEnvio, destino: string, slot: number): string | null {
  // O que não é um destino não chega ao serviço: a saída o recusa.
  const para = destinoDeEnvio(destino)
  if (!para) return null

  const barra = lerOuNulo(
    () => colonia.pilotoBarraEnvio(para, slot),
    '[piloto] não consegui conferir a lista antes de enviar:',
  )
  if (barra === null) return ENVIO_SEM_SABER_DO_PILOTO
  if (barra) return envioForaDoPiloto(para)

  const comHumano = lerOuNulo(
    () => colonia.conversasComHumano(slot),
    '[passe] não consegui saber quais conversas estão com atendimento humano:',
  )
  if (comHumano === null) return ENVIO_SEM_SABER
  return comHumano.some((chat) => mesmoDestino(chat, para)) ? envioParaHumano(para) : null
}

function lerOuNulo<T>(ler: () => T | null, falha: string): T | null {
  try {
    return ler()
  } catch (erro) {
    console.error(falha, erro)
    return null
  }
}
