import type { ReactNode } from 'react'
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
        <Salvamento andamento={andamento} />
      </header>
      {children}
    </section>
  )
}

const ROTULOS: Record<Andamento, string> = {
  parado: '',
  pendente: 'alterações pendentes',
  salvando: 'salvando...',
  salvo: 'salvo ✓',
  falhou: 'Não consegui salvar. Tente de novo.',
}

export function Salvamento({ andamento }: { andamento: Andamento }) {
  return (
    <span className="salvamento" role="status" data-andamento={andamento}>
      {ROTULOS[andamento]}
    </span>
  )
}
