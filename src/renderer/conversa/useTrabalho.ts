import { useCallback, useEffect, useRef, useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'

const PENSANDO = 'pensando'
const PERIODO = 5_000
/** Logo depois de um envio a tarefa ainda pode não ter começado. */
const GRACA_DO_ENVIO = 10_000

/** O que se faz agora no canal aberto; `undefined` quando ninguém trabalha nele. */
export function useTrabalho(canal: string) {
  const [fazendo, setFazendo] = useState<string>()
  const enviadoEm = useRef(0)

  useLeitura({
    async ler() {
      if (await talvim.chat.trabalhando(canal)) setFazendo((atual) => atual ?? PENSANDO)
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
    const continua = await talvim.chat.trabalhando(canal).catch(() => false)
    if (!continua && envio === enviadoEm.current) setFazendo(undefined)
  }, [canal])
  return { fazendo, comecou, conferirSeParou }
}
