/** O primeiro campo com texto entre os nomes dados; o que o modelo manda pode ter qualquer forma. */
export function campoDeTexto(entrada: unknown, ...nomes: string[]): string {
  if (typeof entrada !== 'object' || entrada === null) return ''
  const campos = entrada as Record<string, unknown>
  const textos = nomes.map((nome) => campos[nome]).filter((valor) => typeof valor === 'string')
  return textos.map((texto) => texto.trim()).find(Boolean) ?? ''
}
