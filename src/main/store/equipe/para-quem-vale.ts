import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'

const CITA_UM_ARQUIVO =
  /[\p{L}\p{N}_)-]\.(?:csv|txt|md|json|pdf|xlsx?|docx?|od[st]|png|jpe?g|webp)(?![\p{L}\p{N}])/iu

/** O arquivo que ele anexou a uma não abre para as outras, e em Minha Empresa a ordem falaria do que elas não têm. */
export const citaUmArquivo = (ordem: string): boolean => CITA_UM_ARQUIVO.test(ordem)

/** Uma ordem recém-gravada: ele a disse a uma Obrela só, e pode contar que as outras também a sigam. */
export function paraQuemVale(obrelaId: string, equipe: readonly Ant[], ordem: string): string {
  const dela = equipe.find(({ id }) => id === obrelaId)
  const sozinha = !equipe.some(({ id, hired }) => hired && id !== obrelaId)
  if (!dela || sozinha) return `Ela vale a partir de agora e está em ${TELAS.equipe}.`
  const paraTodas = citaUmArquivo(ordem)
    ? 'Para outra segui-la, anexe o arquivo na conversa dessa outra e peça o mesmo ali.'
    : `Para valer para toda a equipe, escreva-a em ${TELAS.empresa}.`
  return `Ela vale a partir de agora, só para ${nomeDaObrela(dela)}, e está em ${TELAS.equipe}. ${paraTodas}`
}
