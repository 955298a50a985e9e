import { useMemo } from 'react'
import type { HillMessage } from '#shared/mensagens'
import { avisarFalha } from '../pecas/avisos'
import { perguntaDeApagar } from './perguntas'
import type { ConversaAberta } from './useConversa'

const NAO_APAGUEI = 'Não consegui apagar esta mensagem. Tente de novo.'

/** O que se faz com uma mensagem de qualquer conversa. A apagada leva o botão apertado: `retomar` diz aonde vai o foco. */
export function useAcoes({ marcar, tirar }: ConversaAberta, retomar: () => void) {
  return useMemo(() => {
    async function apagar(mensagem: HillMessage): Promise<void> {
      if (!(await talvim.ui.confirmar(...perguntaDeApagar(mensagem)))) return
      await talvim.chat.delete(mensagem.id)
      tirar(mensagem.id)
      retomar()
    }
    return {
      favoritar: (id: string) => marcar(talvim.chat.favorite(id)),
      fixar: (id: string) => marcar(talvim.chat.pin(id)),
      apagar: (mensagem: HillMessage) => apagar(mensagem).catch(avisarFalha(NAO_APAGUEI)),
    }
  }, [marcar, tirar, retomar])
}
