const SO_UM_NUMERO = /^["'“”‘’(]*\s*([0-9]{1,2})\s*["'“”‘’.)\]]*$/

/** "2." e "(2)" são uma escolha; "2 pessoas" é conversa. */
export function numeroDigitado(texto: string): number | null {
  const digitos = SO_UM_NUMERO.exec(texto.trim())?.[1]
  return digitos === undefined ? null : Number(digitos)
}
