import { O_TALVIM } from '#shared/mensagens'
import { useLeitura } from './useLeitura'

const NADA: Record<string, number> = {}

/** Quantas decisões esperam por ele em cada conversa, também as de dias atrás. */
export function useAEspera(): Record<string, number> {
  const { valor } = useLeitura({
    ler: talvim.decisoes.aEspera,
    relerCom: (reler) => talvim.on.message(({ from }) => from.id === O_TALVIM.id && reler()),
    rastro: '[decisoes] não consegui ler as que esperam por ele',
  })
  return valor ?? NADA
}

export const esperamPorVoce = (quantas: number): string =>
  quantas === 1 ? '1 decisão espera por você' : `${quantas} decisões esperam por você`
