import { normalizarParaComparar } from '#shared/comparar'

const SO_UM_NUMERO = /^["'“”‘’(]*\s*([0-9]{1,2})\s*["'“”‘’.)\]]*$/
const FICA = /^(?:sim(?: quero| por favor| obrigad[ao])?|(?:quero |prefiro )?aguardar(?: na fila)?)$/
const SAI = /^(?:nao (?:quero |precisa )?(?:muito )?obrigad[ao]|(?:quero |prefiro )?sair(?: da fila)?)$/

/** "2.", "(2)" e "não, obrigada" respondem a "Você prefere aguardar?"; "2 pessoas" é conversa. */
export function escolhaNaFila(texto: string): number | null {
  const digitos = SO_UM_NUMERO.exec(texto.trim())?.[1]
  if (digitos !== undefined) return Number(digitos)
  const dito = normalizarParaComparar(texto)
  if (FICA.test(dito)) return 1
  return SAI.test(dito) ? 2 : null
}
