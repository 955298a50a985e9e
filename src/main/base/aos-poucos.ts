import { setImmediate } from 'node:timers/promises'

const ITENS_POR_VEZ = 250
const FOLEGO_MS = 8

/** Um `flatMap` que larga o processo entre um punhado e outro: a lista longa não segura as outras conversas. */
export async function aosPoucos<T, R>(itens: readonly T[], mapear: (item: T) => R[]): Promise<R[]> {
  const feitos: R[] = []
  for (let inicio = 0; inicio < itens.length; inicio += ITENS_POR_VEZ) {
    if (inicio > 0) await setImmediate()
    feitos.push(...itens.slice(inicio, inicio + ITENS_POR_VEZ).flatMap(mapear))
  }
  return feitos
}

/** Os mesmos itens, um por um, para o trabalho em que cada um custa o que custar: quem conta é o relógio. */
export async function* comFolego<T>(itens: Iterable<T> | AsyncIterable<T>): AsyncGenerator<T> {
  const folego = novoFolego()
  for await (const item of itens) {
    yield item
    if (folego.acabou()) await folego.tomar()
  }
}

export type Folego = { acabou: () => boolean; tomar: () => Promise<void> }

/** Para quem precisa parar também no meio de um item. */
export function novoFolego(): Folego {
  let desde = performance.now()
  return {
    acabou: () => performance.now() - desde > FOLEGO_MS,
    async tomar() {
      await setImmediate()
      desde = performance.now()
    },
  }
}
