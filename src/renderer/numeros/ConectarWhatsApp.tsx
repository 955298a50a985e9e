import { canalDoNumero, SLOT_PADRAO } from '#shared/numeros'
import type { Casca } from '../pecas/casca'

type Props = { casca: Casca; className: string; slot?: number }

/** Leva ao código que se lê com o celular da empresa. */
export function ConectarWhatsApp({ casca, className, slot = SLOT_PADRAO }: Props) {
  return (
    <button type="button" className={className} onClick={() => casca.abrir('obreleiro', canalDoNumero(slot))}>
      Conectar o WhatsApp
    </button>
  )
}
