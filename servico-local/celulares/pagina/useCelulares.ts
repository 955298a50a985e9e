/*
 * Keeps the page in step with the local service by reading a snapshot over and over, and sends the
 * user's gestures to it. A gesture does not change the snapshot itself: its effect shows up in a
 * later reading. Both paths feed the single `problema` text, where an unreachable service hides an
 * earlier refusal.
 */
import { useEffect, useState } from 'react'
import type { Gesto, Retrato } from '../tipos'

/** Responde se deu certo; o motivo de um não fica em `recusa`. */
export type Fazer = (gesto: Gesto) => Promise<boolean>

const INTERVALO_DO_RETRATO = 400
const SEM_SERVICO =
  'O serviço local não responde. Se o npm start foi aberto de novo, o endereço desta página mudou: veja no terminal.'

export function useCelulares(contaEscolhida: string) {
  const [retrato, setRetrato] = useState<Retrato>()
  const [semServico, setSemServico] = useState(false)
  const [recusa, setRecusa] = useState('')

  useEffect(() => {
    const saida = new AbortController()
    // The next reading is scheduled only after the current one ends, so slow answers do not pile
    // up.
    const olhar = async () => {
      const visto = await lerRetrato(contaEscolhida, saida.signal)
      // Without this check, a late answer for the previous account could replace the new one's
      // snapshot, and the old loop would go on.
      if (saida.signal.aborted) return
      // A failed reading keeps the last snapshot on screen and only raises the warning.
      if (visto) setRetrato(visto)
      setSemServico(!visto)
      setTimeout(olhar, INTERVALO_DO_RETRATO)
    }
    void olhar()
    return () => saida.abort()
  }, [contaEscolhida])

  // Uses the account of the snapshot being shown, not the one just chosen. An accepted gesture
  // also clears the previous refusal.
  const fazer: Fazer = async (gesto) => {
    const motivo = await mandarGesto(retrato?.conta ?? '', gesto)
    setRecusa(motivo)
    return motivo === ''
  }
  return { retrato, problema: semServico ? SEM_SERVICO : recusa, fazer }
}

async function lerRetrato(conta: string, signal: AbortSignal): Promise<Retrato | null> {
  try {
    const resposta = await fetch(`retrato?conta=${conta}`, { signal })
    return resposta.ok ? await resposta.json() : null
  } catch {
    return null
  }
}

async function mandarGesto(conta: string, gesto: Gesto): Promise<string> {
  try {
    const resposta = await fetch(`gesto?conta=${conta}`, { method: 'POST', body: JSON.stringify(gesto) })
    return resposta.ok ? '' : (await resposta.json()).error
  } catch {
    return SEM_SERVICO
  }
}
