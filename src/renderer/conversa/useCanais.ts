import { useEffect, useState } from 'react'
import type { CanalDeGrupo, NaoLidas } from '#shared/chat'

/** Os grupos das Obrelas e quantas mensagens de cada canal o gestor ainda não viu. */
export function useCanais() {
  const [naoLidas, contar] = useState<NaoLidas>({})
  const [grupos, setGrupos] = useState<CanalDeGrupo[]>([])

  useEffect(() => {
    const ler = () =>
      talvim.chat
        .grupos()
        .then(setGrupos, (erro) => console.error('[conversa] não consegui ler os grupos:', erro))
    ler()
    return talvim.on.antsChanged(ler)
  }, [])
  return { naoLidas, contar, grupos }
}
