import { useState } from 'react'
import type { HillMessage } from '#shared/mensagens'
import { useLeitura } from '../pecas/useLeitura'

export type SenhaPedida = {
  /** Como "senha de loja". */
  rotulo: string
  /** O aplicativo parou de esperar com a senha pela metade. */
  encerrada: boolean
  setDigitando: (digitando: boolean) => void
  enviar: (senha: string) => Promise<void>
}

/** A senha que o aplicativo espera neste canal, se espera alguma. */
export function useSenhaPedida(
  canal: string,
  aoGuardar: (mensagem: HillMessage) => void,
): SenhaPedida | null {
  const { valor: pedida, reler } = useLeitura({
    ler: () => talvim.chat.senhaPedida(canal),
    // A pergunta e cada final dela chegam como mensagem.
    relerCom: (ouvinte) => talvim.on.message(({ channelId }) => channelId === canal && ouvinte()),
    rastro: '[conversa] não consegui saber se há senha sendo pedida',
  })
  // Se o campo sumisse no meio da digitação, o resto da senha e o Enter cairiam na caixa de mensagem.
  const [emDigitacao, setEmDigitacao] = useState<string>()
  const rotulo = emDigitacao ?? pedida
  if (!rotulo) return null

  return {
    rotulo,
    encerrada: rotulo !== pedida,
    setDigitando: (digitando) => setEmDigitacao(digitando ? rotulo : undefined),
    async enviar(senha) {
      setEmDigitacao(undefined)
      const mascarada = await talvim.chat.enviarSenha(canal, rotulo, senha)
      if (mascarada) aoGuardar(mascarada)
      await reler()
    },
  }
}
