import { primeirosCaracteres } from '#main/base/texto'
import { CARACTERES_POR_TOKEN } from '#shared/memoria'

const MARCA_CORTE = ' […cortado por tamanho]'

/** A medida de todo orçamento de memória e do prompt. */
export function estimarTokens(texto: string): number {
  return Math.ceil(texto.length / CARACTERES_POR_TOKEN)
}

/** O resultado, com a marca do corte, nunca passa do teto; vazio quando só a marca caberia. */
export function truncar(texto: string, teto: number): string {
  if (estimarTokens(texto) <= teto) return texto
  const limite = Math.floor(teto * CARACTERES_POR_TOKEN) - MARCA_CORTE.length
  if (limite <= 0) return ''
  const pedaco = primeirosCaracteres(texto, limite)
  const espaco = pedaco.lastIndexOf(' ')
  return (espaco > limite * 0.6 ? pedaco.slice(0, espaco) : pedaco) + MARCA_CORTE
}
