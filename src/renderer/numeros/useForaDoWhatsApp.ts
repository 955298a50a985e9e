import { FORA_DO_WHATSAPP } from '#shared/numeros'
import { useLeitura } from '../pecas/useLeitura'

const PERIODO = 15_000

/** Os números que não estão em celular nenhum, e em que ninguém é atendido. Enquanto não se sabe, nenhum. */
export function useForaDoWhatsApp() {
  const { valor = [] } = useLeitura({
    ler: talvim.numeros.status,
    relerCom: talvim.on.antsChanged,
    aCada: PERIODO,
    rastro: '[numeros] não consegui ler se o WhatsApp está conectado',
  })
  const fora = valor.filter(({ status }) => FORA_DO_WHATSAPP.includes(status)).map(({ slot }) => slot)
  return { fora, nenhumConectado: fora.length > 0 && fora.length === valor.length }
}
