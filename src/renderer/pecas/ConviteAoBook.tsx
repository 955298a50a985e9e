import { TELAS } from '#shared/telas'
import { Formiga } from '../desenhos/Formiga'
import { Legivel } from '../desenhos/Legivel'
import type { Casca } from './casca'
import './convite-ao-book.css'

/** A tela que só tem o que mostrar depois de ele escolher uma Obrela. */
export function ConviteAoBook({ casca, children }: { casca: Casca; children: string }) {
  return (
    <div className="cartao convite-ao-book">
      <Formiga />
      <p className="secundario">
        <Legivel>{children}</Legivel>
      </p>
      <button type="button" className="botao primario" onClick={() => casca.abrir('book')}>
        Ir ao {TELAS.book}
      </button>
    </div>
  )
}
