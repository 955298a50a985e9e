import type { ReactNode } from 'react'
import './interruptor.css'

type Props = {
  rotulo: ReactNode
  ajuda?: ReactNode
  ligado: boolean
  mudar: (ligado: boolean) => void
  /** Não aceita cliques, mas segura o foco, que `disabled` tiraria de quem usa o teclado. */
  ocupado?: boolean
  disabled?: boolean
  title?: string
}

export function Interruptor({ rotulo, ajuda, ligado, mudar, ocupado, disabled, title }: Props) {
  return (
    <label className="interruptor" title={title}>
      <input
        type="checkbox"
        checked={ligado}
        disabled={disabled}
        aria-disabled={ocupado || undefined}
        onChange={({ target }) => ocupado || mudar(target.checked)}
      />
      <span>
        {rotulo}
        {ajuda && <small>{ajuda}</small>}
      </span>
    </label>
  )
}
