import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { useLeitura } from '../pecas/useLeitura'

const PERIODO_DOS_STATUS = 15_000
const PERIODO_DO_MONITOR = 10_000

/** Os números de WhatsApp da empresa e como está a ligação de cada um. */
export function useNumeros() {
  const { numeros } = useNumerosDaEmpresa()
  const status = useLeitura({
    ler: talvim.numeros.status,
    // Um número a mais ou a menos pede os status de novo.
    chave: numeros.length,
    aCada: PERIODO_DOS_STATUS,
    rastro: '[conversa] não consegui ler como estão os números',
  })
  const monitor = useLeitura({
    ler: talvim.whatsapp.monitor,
    ouvir: talvim.on.monitor,
    aCada: PERIODO_DO_MONITOR,
    rastro: '[conversa] não consegui ler como está a conexão ao vivo',
  })
  return { numeros, status: status.valor ?? [], monitor: monitor.valor }
}

export type Numeros = ReturnType<typeof useNumeros>
