import type { ReactNode } from 'react'
import { DIAS } from '../formatos/dias'
import './dias-e-horas.css'

export const SEG_A_SEX = [1, 2, 3, 4, 5]
const TODOS = DIAS.map(({ n }) => n)

type Props = {
  dias: number[]
  mudar: (dias: number[]) => void
  /** O que vem depois de "Todos". */
  children?: ReactNode
}

export function DiasDaSemana({ dias, mudar, children }: Props) {
  const alternar = (dia: number) =>
    mudar(dias.includes(dia) ? dias.filter((n) => n !== dia) : [...dias, dia].sort((a, b) => a - b))
  return (
    <fieldset className="horario-linha">
      <legend>Dias</legend>
      <span className="horario-dias">
        {DIAS.map(({ n, curto, nome }) => (
          <button
            key={n}
            type="button"
            title={nome}
            aria-label={nome}
            aria-pressed={dias.includes(n)}
            onClick={() => alternar(n)}
          >
            {curto}
          </button>
        ))}
      </span>
      <button type="button" className="link" onClick={() => mudar(SEG_A_SEX)}>
        Seg a sex
      </button>
      <button type="button" className="link" onClick={() => mudar(TODOS)}>
        Todos
      </button>
      {children}
    </fieldset>
  )
}
