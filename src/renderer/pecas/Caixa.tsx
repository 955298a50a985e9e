import type { ReactNode } from 'react'
import { trazerAVista } from './a-vista'
import './caixa.css'

type Props = {
  tom: 'neutro' | 'sucesso' | 'aviso' | 'erro'
  titulo?: ReactNode
  /** Rola até ela quando aparece. */
  aVista?: boolean
  children?: ReactNode
}

/** O que o gestor precisa ver no meio de uma tela, enquanto for verdade. */
export function Caixa({ tom, titulo, aVista, children }: Props) {
  return (
    <div
      ref={aVista ? trazerAVista : undefined}
      className="caixa"
      data-tom={tom}
      role={tom === 'erro' ? 'alert' : undefined}
    >
      {titulo && <strong className="caixa-titulo">{titulo}</strong>}
      {children && <div>{children}</div>}
    </div>
  )
}
