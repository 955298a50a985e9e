import { type Ant, nomeDaObrela } from '#shared/obrelas'

/** `obrelas`: o catálogo inteiro, para a que já saiu da equipe não aparecer pelo id. */
export function nomePeloId(id: string, obrelas: Ant[]): string {
  const obrela = obrelas.find((uma) => uma.id === id)
  if (!obrela) return id
  return obrela.hired ? nomeDaObrela(obrela) : `${nomeDaObrela(obrela)} (fora da equipe)`
}

export const nomesDasObrelas = (ids: string[], obrelas: Ant[]): string =>
  ids.map((id) => nomePeloId(id, obrelas)).join(', ')

/** Os nomes como se diz em uma frase: Ziva, Tevo e Sula. */
export function nomear(nomes: string[]): string {
  const ultimo = nomes.at(-1)
  if (ultimo === undefined) return 'a Obrela'
  return nomes.length === 1 ? ultimo : `${nomes.slice(0, -1).join(', ')} e ${ultimo}`
}
