import { normalizarParaComparar } from '#shared/comparar'

const SO_UM_NUMERO = /^["'“”‘’(]*\s*([0-9]{1,2})\s*["'“”‘’.)\]]*$/
const SAI = /^(?:nao (?:quero |precisa )?(?:muito )?obrigad[ao]|(?:quero |prefiro )?sair(?: da fila)?)$/

/** "2.", "(2)" e "não, obrigada" são uma escolha; "2 pessoas" é conversa. */
export function escolhaNaFila(texto: string): number | null {
  const digitos = SO_UM_NUMERO.exec(texto.trim())?.[1]
  if (digitos !== undefined) return Number(digitos)
  return SAI.test(normalizarParaComparar(texto)) ? 2 : null
}
