import { type Ant, nomeDaObrela } from '#shared/obrelas'

/** Quem saiu da lista aparece pelo id. */
export function nomePeloId(id: string, obrelas: Ant[]): string {
  const obrela = obrelas.find((uma) => uma.id === id)
  return obrela ? nomeDaObrela(obrela) : id
}

export const nomesDasObrelas = (ids: string[], obrelas: Ant[]): string =>
  ids.map((id) => nomePeloId(id, obrelas)).join(', ')

/** Os nomes como se diz em uma frase: Ziva, Tevo e Sula. */
export function nomear(nomes: string[]): string {
  const ultimo = nomes.at(-1)
  if (ultimo === undefined) return 'a Obrela'
  return nomes.length === 1 ? ultimo : `${nomes.slice(0, -1).join(', ')} e ${ultimo}`
}
