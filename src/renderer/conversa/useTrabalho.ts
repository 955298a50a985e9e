import { useCallback, useEffect, useRef, useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'

const PENSANDO = 'pensando'
const PERIODO = 5_000
/** Logo depois de um envio a tarefa ainda pode não ter começado. */
const GRACA_DO_ENVIO = 10_000

/** O que se faz para ele no canal aberto; `fazendo` é `undefined` quando nada, mesmo que ela atenda clientes. */
export function useTrabalho(canal: string) {
  const [fazendo, setFazendo] = useState<string>()
  const [comPedidoSeu, setComPedidoSeu] = useState(false)
  const enviadoEm = useRef(0)

  useLeitura({
    async ler() {
      const { trabalha, comPedido } = await lerTrabalho(canal)
      const acabouDeEnviar = Date.now() - enviadoEm.current < GRACA_DO_ENVIO
      if (trabalha) setFazendo((atual) => atual ?? PENSANDO)
      else if (!acabouDeEnviar) setFazendo(undefined)
      setComPedidoSeu((antes) => comPedido || (antes && acabouDeEnviar))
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
    setComPedidoSeu(true)
  }, [])
  /** Uma fala dela, ou um "Parar", não quer dizer que acabou: pode ser um recado, ou haver outro pedido na fila. */
  const conferirSeParou = useCallback(async () => {
    const envio = enviadoEm.current
    setFazendo((atual) => atual && PENSANDO)
    const { trabalha, comPedido } = await lerTrabalho(canal).catch(() => PARADO)
    if (envio !== enviadoEm.current) return
    if (!trabalha) setFazendo(undefined)
    setComPedidoSeu(comPedido)
  }, [canal])
  return { fazendo, comPedidoSeu, comecou, conferirSeParou }
}

const PARADO = { trabalha: false, comPedido: false }

async function lerTrabalho(canal: string): Promise<typeof PARADO> {
  const [paraQuem, comPedido] = await Promise.all([
    talvim.chat.trabalhando(canal),
    talvim.chat.comPedidoSeu(canal),
  ])
  return { trabalha: paraQuem === 'gestor', comPedido }
}
