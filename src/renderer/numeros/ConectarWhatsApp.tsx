import { CANAL_WHATSAPP } from '#shared/numeros'
import type { Casca } from '../pecas/casca'

/** Leva ao código que se lê com o celular da empresa. */
export function ConectarWhatsApp({ casca, className }: { casca: Casca; className: string }) {
  return (
    <button type="button" className={className} onClick={() => casca.abrir('obreleiro', CANAL_WHATSAPP)}>
      Conectar o WhatsApp
    </button>
  )
}
