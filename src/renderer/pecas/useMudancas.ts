import { useEffect, useRef, useState } from 'react'
import { pendentes } from './pendentes'
import type { Andamento } from './salvador'

/** Pede uma mudança a partir do registro mais novo e responde o que ficou gravado, se souber. */
type Mudanca<T> = (atual: T) => Promise<T | null | undefined>

type Mudancas<T> = {
  andamento: Andamento
  /** Responde se deu certo; nunca rejeita. */
  mudar: (mudanca: Mudanca<T>) => Promise<boolean>
}

/**
 * Para o que se salva a cada gesto, como um acesso ou um portão: a falha é dita, mas ninguém insiste.
 * Uma mudança por vez: a que saísse de um registro velho desfaria a anterior, presa em um disco lento.
 */
export function useMudancas<T>(registro: T, aoSalvar?: (gravado: T) => unknown): Mudancas<T> {
  const [andamento, setAndamento] = useState<Andamento>('parado')
  const gravado = useRef(registro)
  const fila = useRef(Promise.resolve(true))
  const naFila = useRef(0)
  useEffect(() => {
    // No meio da fila, uma leitura pode ser mais velha do que a última resposta.
    if (naFila.current === 0) gravado.current = registro
  }, [registro])

  async function fazer(mudanca: Mudanca<T>): Promise<boolean> {
    try {
      gravado.current = (await mudanca(gravado.current)) ?? gravado.current
      if (naFila.current === 1) setAndamento((antes) => (antes === 'falhou' ? antes : 'salvo'))
      aoSalvar?.(gravado.current)
      return true
    } catch (erro) {
      console.error('[salvamento] a mudança não foi salva:', erro)
      setAndamento('falhou')
      return false
    } finally {
      naFila.current--
    }
  }

  function mudar(mudanca: Mudanca<T>): Promise<boolean> {
    naFila.current++
    setAndamento('salvando')
    const feita = fila.current.then(() => fazer(mudanca))
    fila.current = feita
    const pendente = { salvarAgora: () => feita }
    pendentes.add(pendente)
    return feita.finally(() => pendentes.delete(pendente))
  }
  return { andamento, mudar }
}
