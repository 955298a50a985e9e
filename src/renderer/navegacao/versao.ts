import { useEffect, useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'
import { aoDispensar } from '../sobre/dispensa'

export type Versao = { instalada: string; nova: string | null; dispensar: () => void }

/** A versão nova só aparece quando o processo principal a anuncia, nunca pela leitura da abertura. */
export function useVersao(): Versao {
  const estado = useLeitura({
    ler: talvim.atualizacoes.estado,
    rastro: '[versao] não consegui ler a versão instalada',
  })
  const [nova, setNova] = useState<string | null>(null)

  useEffect(() => {
    const pararDeOuvir = talvim.on.atualizacao(({ temNova, disponivel }) =>
      setNova(temNova ? disponivel : null),
    )
    const pararDeVerDispensas = aoDispensar(() => setNova(null))
    return () => {
      pararDeOuvir()
      pararDeVerDispensas()
    }
  }, [])

  function dispensar(): void {
    if (nova === null) return
    setNova(null)
    talvim.atualizacoes
      .dispensar(nova)
      .catch((erro) => console.error('[versao] não consegui guardar a dispensa:', erro))
  }
  return { instalada: estado.valor?.instalada ?? '', nova, dispensar }
}
