import { useState } from 'react'
import { avisarFalha } from './avisos'

export type Gestos<Nome = string> = {
  /** O nome do que está em andamento. */
  emCurso: Nome | undefined
  ocupado: boolean
  /** Nunca rejeita: `falha` é o aviso para quando nem resposta veio. */
  fazer: (nome: Nome, falha: string, gesto: () => Promise<unknown>) => Promise<void>
}

/** Para os botões que travam enquanto um deles espera a resposta. `depois` relê, tenha o gesto dado certo ou não. */
export function useGestos<Nome = string>(depois?: () => Promise<unknown>): Gestos<Nome> {
  const [emCurso, setEmCurso] = useState<Nome>()

  async function fazer(nome: Nome, falha: string, gesto: () => Promise<unknown>): Promise<void> {
    setEmCurso(nome)
    await gesto().catch(avisarFalha(falha))
    await depois?.()
    setEmCurso(undefined)
  }
  return { emCurso, ocupado: emCurso !== undefined, fazer }
}
