import { useEffect, useState } from 'react'
import { aoDispensar } from '../sobre/dispensa'

export type Versao = { instalada: string; nova: string | null; dispensar: () => void }

/** A versão nova só aparece quando o processo principal a anuncia, nunca pela leitura da abertura. */
export function useVersao(): Versao {
  const [instalada, setInstalada] = useState('')
  const [nova, setNova] = useState<string | null>(null)

  useEffect(() => {
    talvim.atualizacoes.estado().then(
      (estado) => setInstalada(estado.instalada),
      (erro) => console.error('[versao] não consegui ler a versão instalada:', erro),
    )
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
  return { instalada, nova, dispensar }
}
