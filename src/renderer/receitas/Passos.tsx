import type { ReactNode } from 'react'
import type { PassoDaReceita } from '#shared/receitas'
import { EscolhaDoQual } from './EscolhaDoQual'

type Props = {
  passos: PassoDaReceita[]
  /** As linhas deles, já numeradas. */
  legiveis: string[]
  /** O passo, contado de zero, e a opção dele. */
  aoEscolher: (indice: number, opcao: number) => void
  /** Contado de zero. */
  emDestaque?: number | null
  naPonta?: (indice: number, linha: string) => ReactNode
}

export function Passos({ passos, legiveis, aoEscolher, emDestaque, naPonta }: Props) {
  if (legiveis.length === 0) return null
  return (
    <>
      <h3>A receita, em passos</h3>
      <ol className="painel-linhas receitas-passos">
        {legiveis.map((linha, indice) => (
          <li key={linha} aria-current={indice === emDestaque ? 'step' : undefined}>
            <span className="painel-item">{linha}</span>
            <EscolhaDoQual alvo={passos[indice]?.alvo} mudar={(opcao) => aoEscolher(indice, opcao)} />
            {naPonta?.(indice, linha)}
          </li>
        ))}
      </ol>
    </>
  )
}
