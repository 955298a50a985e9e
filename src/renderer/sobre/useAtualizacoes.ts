import { useState } from 'react'
import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { avisarDispensa } from './dispensa'

const NAO_ABRIU = 'Não consegui abrir o instalador. Busque as atualizações e tente de novo.'

export function useAtualizacoes() {
  const leitura = useLeitura({
    ler: talvim.atualizacoes.estado,
    // Senão o aviso que chega com esta tela aberta levaria a uma tela que não sabe dele.
    ouvir: talvim.on.atualizacao,
    rastro: '[sobre] não consegui ler a versão',
  })
  const { ocupado: buscando, fazer } = useGestos()
  const [buscou, setBuscou] = useState(false)
  const [dispensada, setDispensada] = useState<string>()

  const buscar = () =>
    fazer('buscar', 'Não consegui buscar atualizações. Tente de novo.', async () => {
      leitura.trocar(await talvim.atualizacoes.verificar())
      setDispensada(undefined)
      setBuscou(true)
    })

  const baixar = () =>
    talvim.atualizacoes.baixar().then((abriu) => {
      if (!abriu) mostrarAviso(NAO_ABRIU)
    }, avisarFalha(NAO_ABRIU))

  const dispensar = (versao: string) =>
    talvim.atualizacoes.dispensar(versao).then(() => {
      setDispensada(versao)
      avisarDispensa()
    }, avisarFalha('Não consegui deixar esta versão para depois. Tente de novo.'))

  return { leitura, buscando, buscou, dispensada, buscar, baixar, dispensar }
}

export type Atualizacoes = ReturnType<typeof useAtualizacoes>
