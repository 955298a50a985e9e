import { useState } from 'react'
import { avisarFalha } from './avisos'

export type Gestos = {
  /** O nome do que está em andamento. */
  emCurso: string | undefined
  ocupado: boolean
  /** Nunca rejeita: `falha` é o aviso para quando nem resposta veio. */
  fazer: (nome: string, falha: string, gesto: () => Promise<unknown>) => Promise<void>
}

/** Para os botões que travam enquanto um deles espera a resposta. */
export function useGestos(): Gestos {
  const [emCurso, setEmCurso] = useState<string>()

  async function fazer(nome: string, falha: string, gesto: () => Promise<unknown>): Promise<void> {
    setEmCurso(nome)
    await gesto().catch(avisarFalha(falha))
    setEmCurso(undefined)
  }
  return { emCurso, ocupado: emCurso !== undefined, fazer }
}
