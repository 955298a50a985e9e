import type { ComponentProps } from 'react'
import { soNoPrimeiroClique } from './cliques'

type Props = Omit<ComponentProps<'button'>, 'type' | 'onClick' | 'disabled'> & {
  fazer: () => unknown
  /** Não aceita cliques, mas segura o foco, que `disabled` tiraria de quem usa o teclado. */
  travado?: boolean
}

/** O botão que trava depois de apertado. Em uma lista que encolhe, o clique duplo não acerta a linha de baixo. */
export function Botao({ fazer, travado, className = 'botao', ...resto }: Props) {
  return (
    <button
      type="button"
      className={className}
      aria-disabled={travado || undefined}
      onClick={soNoPrimeiroClique(() => travado || fazer())}
      {...resto}
    />
  )
}
