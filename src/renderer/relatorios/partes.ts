import type { ActionLog } from '#shared/mensagens'

const LINHAS_POR_PARTE = 50

export type Parte = { chave: number; linhas: ActionLog[] }

/** O dia em ordem, dividido a partir do começo dele: um registro novo só muda a última parte. */
export function emPartes(logs: ActionLog[], recentesPrimeiro: boolean): Parte[] {
  const sentido = recentesPrimeiro ? -1 : 1
  // Uma hora que não se lê empata com qualquer outra.
  const emOrdem = logs.toSorted((a, b) => sentido * (Date.parse(a.at) - Date.parse(b.at)) || 0)
  const quantas = Math.ceil(logs.length / LINHAS_POR_PARTE)
  const partes = Array.from({ length: quantas }, (_, chave) => {
    const [inicio, fim] = [chave * LINHAS_POR_PARTE, (chave + 1) * LINHAS_POR_PARTE]
    const linhas = recentesPrimeiro
      ? emOrdem.slice(Math.max(0, logs.length - fim), logs.length - inicio)
      : emOrdem.slice(inicio, fim)
    return { chave, linhas }
  })
  return recentesPrimeiro ? partes.reverse() : partes
}

/** Cada leitura traz o dia inteiro de novo, em outros objetos. */
export const saoAsMesmas = (antes: ActionLog[], agora: ActionLog[]): boolean =>
  antes.length === agora.length &&
  antes.every(({ id, at, summary }, posicao) => {
    const outro = agora[posicao]
    return id === outro?.id && at === outro.at && summary === outro.summary
  })
