import { useCallback, useEffect, useRef, useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'

const PENSANDO = 'pensando'
const PERIODO = 5_000
/** Logo depois de um envio a tarefa ainda pode não ter começado. */
const GRACA_DO_ENVIO = 10_000

/** O que se faz para ele no canal aberto; `fazendo` é `undefined` quando nada, mesmo que ela atenda clientes. */
export function useTrabalho(canal: string) {
  const [fazendo, setFazendo] = useState<string>()
  const enviadoEm = useRef(0)
  const ler = useCallback(async () => (await talvim.chat.trabalhando(canal)) === 'gestor', [canal])

  useLeitura({
    async ler() {
      if (await ler()) setFazendo((atual) => atual ?? PENSANDO)
      else if (Date.now() - enviadoEm.current >= GRACA_DO_ENVIO) setFazendo(undefined)
    },
    aCada: PERIODO,
    rastro: '[conversa] não consegui saber se há trabalho em andamento',
  })

  useEffect(
    () =>
      talvim.on.atividade(({ canalId, oQue }) => {
        if (canalId === canal) setFazendo(oQue || PENSANDO)
      }),
    [canal],
  )

  const comecou = useCallback(() => {
    enviadoEm.current = Date.now()
    setFazendo((atual) => atual ?? PENSANDO)
  }, [])
  /** Uma fala dela, ou um "Parar", não quer dizer que acabou: pode ser um recado, ou haver outro pedido na fila. */
  const conferirSeParou = useCallback(async () => {
    const envio = enviadoEm.current
    setFazendo((atual) => atual && PENSANDO)
    const trabalha = await ler().catch(() => false)
    if (!trabalha && envio === enviadoEm.current) setFazendo(undefined)
  }, [ler])
  return { fazendo, comecou, conferirSeParou }
}
