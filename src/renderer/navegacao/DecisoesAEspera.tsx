import { Botao } from '../pecas/Botao'
import type { Casca } from '../pecas/casca'
import { esperamPorVoce, useAEspera } from '../pecas/useAEspera'
import './faixa-fixa.css'

/** Sai sozinha quando a última é decidida. */
export function DecisoesAEspera({ abrir }: Pick<Casca, 'abrir'>) {
  const aEspera = Object.entries(useAEspera())
  const [primeira] = aEspera
  if (!primeira) return null
  const quantas = aEspera.reduce((soma, [, dela]) => soma + dela.length, 0)
  return (
    <section className="faixa-fixa" data-tom="acao" aria-label="Decisões à sua espera">
      <strong>{esperamPorVoce(quantas)}</strong>
      <Botao className="link" fazer={() => abrir('obreleiro', primeira[0])}>
        Ver e decidir
      </Botao>
    </section>
  )
}
