/** Com as reticências, nunca passa do teto. */
export function cortar(texto: string, teto: number): string {
  const letras = [...texto]
  return letras.length > teto ? `${letras.slice(0, teto - 1).join('')}…` : texto
}
