import { useState } from 'react'
import type { NaoLidas } from '#shared/chat'
import { useLeitura } from '../pecas/useLeitura'

/** Os grupos das Obrelas e quantas mensagens de cada canal o gestor ainda não viu. */
export function useCanais() {
  const [naoLidas, contar] = useState<NaoLidas>({})
  const grupos = useLeitura({
    ler: talvim.chat.grupos,
    relerCom: talvim.on.antsChanged,
    rastro: '[conversa] não consegui ler os grupos',
  })
  return { naoLidas, contar, grupos: grupos.valor ?? [] }
}
