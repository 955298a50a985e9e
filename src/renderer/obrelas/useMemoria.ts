import { useCallback, useEffect, useState } from 'react'
import type { MemoriaDaObrela } from '#shared/canais'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import { type DaObrela, useMudanca } from './useMudanca'

/** Quantos dias de conversa ela relê, e o que isso guarda hoje. */
export function useMemoria(obrela: DaObrela) {
  const { andamento, mudar } = useMudanca(obrela)
  const [memoria, setMemoria] = useState<MemoriaDaObrela>()
  const [escolhidos, setEscolhidos] = useState<number>()
  const [falhou, setFalhou] = useState(false)

  const { id } = obrela.ant

  const ler = useCallback(async () => {
    setFalhou(false)
    try {
      setMemoria(await talvim.ants.memoria(id))
    } catch (erro) {
      console.error('[equipe] não consegui ler a memória:', erro)
      setFalhou(true)
    }
  }, [id])
  useEffect(() => void ler(), [ler])

  async function mudarDias(dias: number): Promise<void> {
    setEscolhidos(dias)
    await mudar(async () => {
      const gravada = await talvim.ants.setMemoria(id, dias)
      await ler()
      return gravada
    })
    setEscolhidos((ultimos) => (ultimos === dias ? undefined : ultimos))
  }
  return {
    andamento,
    memoria,
    falhou,
    ler,
    mudarDias,
    dias: escolhidos ?? memoria?.dias ?? MEMORIA_DIAS_PADRAO,
  }
}
