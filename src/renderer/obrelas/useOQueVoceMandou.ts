import { useRef, useState } from 'react'
import { avisarFalha } from '../pecas/avisos'
import { useGestos } from '../pecas/useGestos'

/** `texto` é `null` quando o áudio venceu ou foi apagado depois de a lista ser lida. */
type AudioAberto = { n: number; texto: string | null }

export type GestosNoQueEleMandou = {
  ocupado: boolean
  aberto: AudioAberto | undefined
  guardar: (ligado: boolean) => Promise<void>
  alternarTexto: (n: number) => Promise<void>
  /** Sem número, tudo. */
  apagar: (n: number | null) => Promise<void>
}

/** Uma mudança por vez, e depois dela a lista é lida de novo. */
export function useOQueVoceMandou(
  id: string,
  reler: () => Promise<unknown>,
  aoApagar: () => void,
): GestosNoQueEleMandou {
  const { ocupado, fazer } = useGestos(reler)
  const [aberto, setAberto] = useState<AudioAberto>()
  const ultimoPedido = useRef<number>(undefined)

  async function alternarTexto(n: number): Promise<void> {
    ultimoPedido.current = n
    if (aberto?.n === n) return setAberto(undefined)
    const texto = await talvim.ants
      .doGestorTexto(id, n)
      .catch(avisarFalha('Não consegui abrir o texto do áudio.'))
    if (texto !== undefined && ultimoPedido.current === n) setAberto({ n, texto })
  }

  async function apagar(n: number | null): Promise<void> {
    if (!(await talvim.ants.doGestorApagar(id, n)).ok) return
    setAberto((antes) => (n === null || antes?.n === n ? undefined : antes))
    aoApagar()
  }

  return {
    ocupado,
    aberto,
    alternarTexto,
    guardar: (ligado) =>
      fazer('guardar', 'Não consegui mudar o que ela guarda do seu WhatsApp.', () =>
        talvim.ants.setGuardarWhatsApp(id, ligado),
      ),
    apagar: (n) => fazer('apagar', 'Não consegui apagar o que você mandou.', () => apagar(n)),
  }
}
