import type { ReactNode } from 'react'

/** Uma palavra ao lado do nome de uma conexão ou de uma consulta. */
export function Marca({ atencao, children }: { atencao?: boolean; children: ReactNode }) {
  return <span className={atencao ? 'etiqueta conexoes-atencao' : 'etiqueta'}>{children}</span>
}
