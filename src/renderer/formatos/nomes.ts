import type { Ant } from '#shared/obrelas'

/** O nome do catálogo; quem saiu da lista aparece pelo id. */
export function nomeDaObrela(id: string, obrelas: Ant[]): string {
  return obrelas.find((obrela) => obrela.id === id)?.name ?? id
}

export const nomesDasObrelas = (ids: string[], obrelas: Ant[]): string =>
  ids.map((id) => nomeDaObrela(id, obrelas)).join(', ')

/** Os nomes como se diz em uma frase: Ziva, Tevo e Sula. */
export function nomear(nomes: string[]): string {
  const ultimo = nomes.at(-1)
  if (ultimo === undefined) return 'a Obrela'
  return nomes.length === 1 ? ultimo : `${nomes.slice(0, -1).join(', ')} e ${ultimo}`
}
