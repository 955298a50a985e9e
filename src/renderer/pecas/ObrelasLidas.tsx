import type { ReactNode } from 'react'
import type { Casca } from './casca'
import { Lido } from './Lido'

/** Uma lista vazia não é o mesmo que uma ainda não lida. */
export function ObrelasLidas({ casca, children }: { casca: Casca; children: ReactNode }) {
  return (
    <Lido leitura={casca.leitura} espera="Chamando as Obrelas..." falha="Não consegui ler as Obrelas.">
      {() => children}
    </Lido>
  )
}
