import type { ReactNode } from 'react'
import { EstadoDoSalvamento } from '../pecas/EstadoDoSalvamento'
import type { Andamento } from './useMudanca'
import './painel.css'

type Props = { titulo: ReactNode; etiqueta?: string; andamento: Andamento; children: ReactNode }

/** Um assunto da linha aberta de uma Obrela. */
export function Painel({ titulo, etiqueta, andamento, children }: Props) {
  return (
    <section className="painel">
      <header>
        <h3>{titulo}</h3>
        {etiqueta && <span className="etiqueta">{etiqueta}</span>}
        <EstadoDoSalvamento andamento={andamento} />
      </header>
      {children}
    </section>
  )
}
