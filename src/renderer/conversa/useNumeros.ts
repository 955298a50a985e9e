import type { StatusDoNumero } from '#shared/numeros'
import { useForaDoWhatsApp } from '../numeros/useForaDoWhatsApp'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'

/** Os números de WhatsApp da empresa e como está a ligação de cada um. */
export function useNumeros() {
  const { numeros, sabemos } = useNumerosDaEmpresa()
  const { status, ...ligacao } = useForaDoWhatsApp()

  /** O painel do número aberto pergunta mais vezes: sem isto, o ponto dele na lista diria o contrário do painel. */
  function anotar(numero: StatusDoNumero): void {
    const antes = status.valor?.find(({ slot }) => slot === numero.slot)
    if (!status.valor || (antes?.status === numero.status && !antes.saiu === !numero.saiu)) return
    status.trocar([...status.valor.filter((outro) => outro !== antes), numero])
  }
  return { numeros, sabemos, status: status.valor ?? [], anotar, ...ligacao }
}

export type Numeros = ReturnType<typeof useNumeros>
