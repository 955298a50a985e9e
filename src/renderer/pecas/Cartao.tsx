import type { ReactNode } from 'react'
import { EstadoDoSalvamento } from './EstadoDoSalvamento'
import type { Andamento } from './salvador'
import './cartao.css'

type Props = {
  titulo: ReactNode
  etiqueta?: string
  andamento?: Andamento
  /** Um botão na ponta da linha do título. */
  acao?: ReactNode
  /** O de um cartão dentro de outro é 3. */
  nivel?: 2 | 3
  /** Um assunto dentro de outro cartão: só um traço o separa do anterior. */
  embutido?: boolean
  className?: string
  children: ReactNode
}

/** Um assunto de uma tela, com o seu título. */
export function Cartao({
  titulo,
  etiqueta,
  andamento,
  acao,
  nivel = 2,
  embutido,
  className = '',
  children,
}: Props) {
  const Titulo = `h${nivel}` as const
  return (
    <section className={`assunto ${embutido ? 'embutido' : 'cartao'} ${className}`}>
      <header>
        <Titulo>{titulo}</Titulo>
        {etiqueta && <span className="etiqueta">{etiqueta}</span>}
        {andamento && <EstadoDoSalvamento andamento={andamento} />}
        {acao}
      </header>
      {children}
    </section>
  )
}
