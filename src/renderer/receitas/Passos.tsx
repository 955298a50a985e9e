import type { ReactNode } from 'react'

type Props = {
  /** Já vêm numeradas. */
  legiveis: string[]
  /** Contado de zero. */
  emDestaque?: number | null
  naPonta?: (indice: number, linha: string) => ReactNode
}

export function Passos({ legiveis, emDestaque, naPonta }: Props) {
  if (legiveis.length === 0) return null
  return (
    <>
      <h3>A receita, em passos</h3>
      <ol className="painel-linhas receitas-passos">
        {legiveis.map((linha, indice) => (
          <li key={linha} aria-current={indice === emDestaque ? 'step' : undefined}>
            <span className="painel-item">{linha}</span>
            {naPonta?.(indice, linha)}
          </li>
        ))}
      </ol>
    </>
  )
}
