import type { FaltaNoCelular } from '#shared/gestor'
import { TELAS } from '#shared/telas'
import { irATela } from '../pecas/ir-a-tela'

/** Para o que ele pediu no WhatsApp dele. */
export function SoNoObreleiro({ porque, gesto, vai }: FaltaNoCelular) {
  return (
    <p className="nota aviso">
      Por enquanto, o resultado fica só no {TELAS.obreleiro}: {porque}{' '}
      <button type="button" className="link" onClick={() => irATela(vai)}>
        {gesto}
      </button>
    </p>
  )
}
