import { setImmediate } from 'node:timers/promises'

const ITENS_POR_VEZ = 250

/** Um `flatMap` que larga o processo entre um punhado e outro: a lista longa não segura as outras conversas. */
export async function aosPoucos<T, R>(itens: readonly T[], mapear: (item: T) => R[]): Promise<R[]> {
  const feitos: R[] = []
  for (let inicio = 0; inicio < itens.length; inicio += ITENS_POR_VEZ) {
    if (inicio > 0) await setImmediate()
    feitos.push(...itens.slice(inicio, inicio + ITENS_POR_VEZ).flatMap(mapear))
  }
  return feitos
}
