import type { Andamento } from './salvador'
import './estado-do-salvamento.css'

const ROTULOS: Record<Andamento, string> = {
  parado: '',
  pendente: 'alterações pendentes',
  salvando: 'salvando...',
  salvo: 'salvo ✓',
  insistindo: 'Não consegui salvar. Continuo tentando...',
  falhou: 'Não consegui salvar. Tente de novo.',
}

export function EstadoDoSalvamento({ andamento }: { andamento: Andamento }) {
  return (
    <span className="salvamento" role="status" data-andamento={andamento}>
      {ROTULOS[andamento]}
    </span>
  )
}
