import { useEffect, useRef, useState } from 'react'
import type { Ant } from '#shared/obrelas'

/** O registro na tela, e o pedido de lê-lo de novo. */
export type DaObrela = { ant: Ant; recarregar: () => void }

export type Andamento = 'parado' | 'pendente' | 'salvando' | 'salvo' | 'falhou'

/** Pede uma mudança a partir do registro mais novo; sem promessa, não há o que pedir. */
export type Pedido = (ant: Ant) => Promise<Ant | null | undefined> | undefined

/** Uma mudança por vez: a que sai de um registro velho desfaria a anterior, presa em um disco lento. */
export function useMudanca({ ant, recarregar }: DaObrela) {
  const [andamento, setAndamento] = useState<Andamento>('parado')
  const gravada = useRef(ant)
  const fila = useRef(Promise.resolve())
  useEffect(() => {
    gravada.current = ant
  }, [ant])

  async function fazer(pedido: Pedido): Promise<void> {
    const resposta = pedido(gravada.current)
    if (!resposta) return
    setAndamento('salvando')
    try {
      gravada.current = (await resposta) ?? gravada.current
      setAndamento('salvo')
      recarregar()
    } catch (erro) {
      console.error('[equipe] a mudança não foi salva:', erro)
      setAndamento('falhou')
    }
  }

  function mudar(pedido: Pedido): Promise<void> {
    fila.current = fila.current.then(() => fazer(pedido))
    return fila.current
  }
  return { andamento, mudar }
}
