import { useCallback } from 'react'
import type { ListaDePasses, MudancaDePasse } from '#shared/passes'
import { avisarFalha, mostrarAviso } from './avisos'
import { useLeitura } from './useLeitura'

const NAO_ASSUMI = 'Não consegui assumir esta conversa.'
const NAO_DEVOLVI = 'Não consegui devolver esta conversa.'
const NENHUM: ListaDePasses['passes'] = []

/** As conversas do WhatsApp que estão com o gestor. */
export function usePasses() {
  const { valor, falhou, trocar } = useLeitura({
    ler: talvim.whatsapp.passes,
    ouvir: talvim.on.passes,
    rastro: '[conversa] não consegui ler as conversas que estão com o gestor',
  })

  const mudar = useCallback(
    async (pedido: Promise<MudancaDePasse>, recusa: string) => {
      const mudanca = await pedido.catch(avisarFalha(recusa))
      if (!mudanca) return
      trocar({ sabemos: mudanca.sabemos, passes: mudanca.passes })
      if (!mudanca.ok) mostrarAviso(mudanca.erro || recusa)
    },
    [trocar],
  )

  const assumir = useCallback(
    async (chatId: string, slot: number, contato: string) => {
      if (await talvim.ui.confirmar(`Assumir a conversa com ${contato}?`, O_QUE_MUDA_AO_ASSUMIR))
        await mudar(talvim.whatsapp.assumirConversa(chatId, slot), NAO_ASSUMI)
    },
    [mudar],
  )
  const devolver = useCallback(
    (chatId: string) => void mudar(talvim.whatsapp.devolverConversa(chatId), NAO_DEVOLVI),
    [mudar],
  )
  return { ...(valor ?? { sabemos: !falhou, passes: NENHUM }), assumir, devolver }
}

const O_QUE_MUDA_AO_ASSUMIR = `As Obrelas param de receber as mensagens deste contato — elas não veem o que ele escrever, então nenhuma responde por cima de você. Quem responde é você, pelo WhatsApp da empresa no seu celular.

A conversa volta para elas quando você a devolver aqui, ou disser que já respondeu, ou sozinha no fim do prazo (a hora aparece na lista). Elas não recebem o que chegou nesse período.

Se alguma Obrela estiver respondendo neste exato momento, essa resposta ainda pode sair: o bloqueio vale para as mensagens seguintes.`

export type Passes = ReturnType<typeof usePasses>
