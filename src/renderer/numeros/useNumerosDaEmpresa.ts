import { useEffect, useState } from 'react'
import { type NumeroWhatsApp, SLOT_PADRAO } from '#shared/numeros'

const SO_O_PRINCIPAL: NumeroWhatsApp[] = [{ slot: SLOT_PADRAO, rotulo: 'WhatsApp', criadoEm: '' }]

/** O número principal sempre existe: vale enquanto a lista não chega, e quando ela falha. */
export function useNumerosDaEmpresa(): NumeroWhatsApp[] {
  const [numeros, setNumeros] = useState(SO_O_PRINCIPAL)
  useEffect(() => {
    const ler = () =>
      talvim.numeros
        .listar()
        .then(setNumeros, (erro) => console.error('[numeros] não consegui ler os números da empresa:', erro))
    ler()
    return talvim.on.antsChanged(ler)
  }, [])
  return numeros
}
