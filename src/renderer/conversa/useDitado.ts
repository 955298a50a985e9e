import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { useLeitura } from '../pecas/useLeitura'

const RASTRO = '[conversa] não consegui perguntar pelo ditado'

/** O ditado é do Windows: sem ele, o microfone não aparece. */
export function useDitado() {
  const disponivel = useLeitura({ ler: talvim.ditado.disponivel, rastro: RASTRO })
  const estado = useLeitura({ ler: talvim.ditado.estado, rastro: RASTRO })

  function alternar(): void {
    talvim.ditado.alternar().then((novo) => {
      estado.trocar(novo)
      if (novo.erro) mostrarAviso(novo.erro)
    }, avisarFalha('Não consegui falar com o ditado do Windows. Tente de novo.'))
  }
  return { disponivel: disponivel.valor ?? false, ditando: estado.valor?.ditando ?? false, alternar }
}

export type Ditado = ReturnType<typeof useDitado>
