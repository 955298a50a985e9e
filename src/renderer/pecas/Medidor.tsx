import { numero } from '../formatos/digitos'
import './medidor.css'

type Props = { rotulo: string; usado: number; teto: number; cheio: boolean }

/** Quanto de uma verba de tokens está em uso. */
export function Medidor({ rotulo, usado, teto, cheio }: Props) {
  const uso = `~${numero(arredondar(usado))} de ${numero(teto)}`
  const parte = Math.min(100, (usado / teto) * 100).toFixed(1)
  return (
    <div className="medidor" data-cheio={cheio}>
      <p>
        <span>{rotulo}</span>
        <span>usando {uso}</span>
      </p>
      <div className="medidor-barra" title={uso}>
        <span style={{ width: `${parte}%` }} />
      </div>
    </div>
  )
}

/** De mil em diante a estimativa não merece dezenas. */
const arredondar = (tokens: number): number => (tokens >= 1000 ? Math.round(tokens / 100) * 100 : tokens)
