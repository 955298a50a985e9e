import { useCallback, useEffect, useState } from 'react'
import type { Ant } from '#shared/obrelas'

const CHAVE_CARRINHO = 'talvim.carrinho'

/** As Obrelas escolhidas no catálogo e ainda não contratadas; sobrevive ao fechar do aplicativo. */
export function useCarrinho(ants: Ant[]) {
  const [carrinho, setCarrinho] = useState(() => lerCarrinho(localStorage.getItem(CHAVE_CARRINHO)))

  useEffect(() => localStorage.setItem(CHAVE_CARRINHO, JSON.stringify(carrinho)), [carrinho])
  useEffect(() => setCarrinho((ids) => podarCarrinho(ids, ants)), [ants])

  const adicionarAoCarrinho = useCallback(
    (id: string) => setCarrinho((ids) => (ids.includes(id) ? ids : [...ids, id])),
    [],
  )
  const removerDoCarrinho = useCallback(
    (id: string) => setCarrinho((ids) => ids.filter((outro) => outro !== id)),
    [],
  )
  const limparCarrinho = useCallback(() => setCarrinho([]), [])
  return { carrinho, adicionarAoCarrinho, removerDoCarrinho, limparCarrinho }
}

export function lerCarrinho(guardado: string | null): string[] {
  try {
    const lista: unknown = JSON.parse(guardado ?? '[]')
    return Array.isArray(lista) ? lista.filter((id) => typeof id === 'string') : []
  } catch {
    return []
  }
}

/** Uma lista vazia ainda não chegou: podar por ela perderia a escolha do gestor. */
export function podarCarrinho(ids: string[], ants: Ant[]): string[] {
  if (ants.length === 0) return ids
  const contrataveis = new Set(ants.filter((ant) => !ant.hired).map((ant) => ant.id))
  const restantes = ids.filter((id) => contrataveis.has(id))
  return restantes.length === ids.length ? ids : restantes
}
