import type { StatusDoNumero } from '#shared/numeros'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { useLeitura } from '../pecas/useLeitura'

const PERIODO_DOS_STATUS = 15_000
const PERIODO_DO_MONITOR = 10_000

/** Os números de WhatsApp da empresa e como está a ligação de cada um. */
export function useNumeros() {
  const { numeros, sabemos } = useNumerosDaEmpresa()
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

  /** O painel do número aberto pergunta mais vezes: sem isto, o ponto dele na lista diria o contrário do painel. */
  function anotar(numero: StatusDoNumero): void {
    const antes = status.valor?.find(({ slot }) => slot === numero.slot)
    if (!status.valor || (antes?.status === numero.status && !antes.saiu === !numero.saiu)) return
    status.trocar([...status.valor.filter((outro) => outro !== antes), numero])
  }
  return { numeros, sabemos, status: status.valor ?? [], monitor: monitor.valor, anotar }
}

export type Numeros = ReturnType<typeof useNumeros>
