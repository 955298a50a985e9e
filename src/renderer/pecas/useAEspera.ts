import { O_TALVIM } from '#shared/mensagens'
import { useLeitura } from './useLeitura'

const NADA: Record<string, string[]> = {}

/** O que espera por ele em cada conversa, também o de dias atrás. */
export function useAEspera(): Record<string, string[]> {
  const { valor } = useLeitura({
    ler: talvim.decisoes.aEspera,
    // As do feed não mudam nada disto.
    relerCom: (reler) =>
      talvim.on.message(({ from }) => (from.kind !== 'sistema' || from.id === O_TALVIM.id) && reler()),
    rastro: '[decisoes] não consegui ler as que esperam por ele',
  })
  return valor ?? NADA
}

export const esperamPorVoce = (quantas: number): string =>
  quantas === 1 ? '1 decisão espera por você' : `${quantas} decisões esperam por você`
