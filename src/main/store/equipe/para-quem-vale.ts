import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'

/** Uma ordem recém-gravada: ele a disse a uma Obrela só, e pode contar que as outras também a sigam. */
export function paraQuemVale(obrelaId: string, equipe: readonly Ant[]): string {
  const dela = equipe.find(({ id }) => id === obrelaId)
  const sozinha = !equipe.some(({ id, hired }) => hired && id !== obrelaId)
  if (!dela || sozinha) return `Ela vale a partir de agora e está em ${TELAS.equipe}.`
  return `Ela vale a partir de agora, só para ${nomeDaObrela(dela)}, e está em ${TELAS.equipe}. Para valer para toda a equipe, escreva-a em ${TELAS.empresa}.`
}
