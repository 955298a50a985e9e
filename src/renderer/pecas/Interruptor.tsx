import type { ReactNode, Ref } from 'react'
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
  tabIndex?: number
  ref?: Ref<HTMLInputElement>
}

export function Interruptor({
  rotulo,
  ajuda,
  ligado,
  mudar,
  ocupado,
  disabled,
  title,
  tabIndex,
  ref,
}: Props) {
  return (
    <label className="interruptor" title={title}>
      <input
        ref={ref}
        type="checkbox"
        checked={ligado}
        disabled={disabled}
        tabIndex={tabIndex}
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
