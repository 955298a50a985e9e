import type { Ant } from '#shared/obrelas'

/** O nome do catálogo; quem saiu da lista aparece pelo id. */
export function nomeDaObrela(id: string, obrelas: Ant[]): string {
  return obrelas.find((obrela) => obrela.id === id)?.name ?? id
}
