import type { ReactNode } from 'react'
import './caixa.css'

type Props = { tom: 'neutro' | 'aviso' | 'erro'; titulo?: ReactNode; children?: ReactNode }

/** O que o gestor precisa ver no meio de uma tela, enquanto for verdade. */
export function Caixa({ tom, titulo, children }: Props) {
  return (
    <div className="caixa" data-tom={tom} role={tom === 'erro' ? 'alert' : undefined}>
      {titulo && <strong className="caixa-titulo">{titulo}</strong>}
      {children && <div>{children}</div>}
    </div>
  )
}
