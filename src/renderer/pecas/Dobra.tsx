import { type ReactNode, useState } from 'react'
import { Seta } from '../desenhos/Seta'
import './dobra.css'

type Props = { titulo: string; nasceAberta?: boolean; children: ReactNode }

/** A explicação comprida, que só ocupa a tela de quem a abre. */
export function Dobra({ titulo, nasceAberta = false, children }: Props) {
  const [aberta] = useState(nasceAberta)
  return (
    <details className="dobra" open={aberta}>
      <summary>
        <Seta />
        {titulo}
      </summary>
      {children}
    </details>
  )
}
