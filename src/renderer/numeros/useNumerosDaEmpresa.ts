import { type NumeroWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import { useLeitura } from '../pecas/useLeitura'

const SO_O_PRINCIPAL: NumeroWhatsApp[] = [{ slot: SLOT_PADRAO, rotulo: 'WhatsApp', criadoEm: '' }]

/** O número principal sempre existe: vale enquanto a lista não chega, e quando ela falha. */
export function useNumerosDaEmpresa() {
  const { valor, reler } = useLeitura({
    ler: talvim.numeros.listar,
    relerCom: talvim.on.antsChanged,
    rastro: '[numeros] não consegui ler os números da empresa',
  })
  return { numeros: valor ?? SO_O_PRINCIPAL, sabemos: valor !== undefined, reler }
}
