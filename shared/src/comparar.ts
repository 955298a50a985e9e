/** A forma em que se comparam textos de cliente, rótulos, gatilhos e nomes de Obrela. */
export function normalizarParaComparar(valor: unknown): string {
  return typeof valor === 'string'
    ? semAcentos(valor)
        .replace(/[^a-z0-9]+/g, ' ')
        .trim()
    : ''
}

// Aos pedaços: decompor reordena os sinais, em tempo quadrático quando o texto inteiro é de acentos.
export function semAcentos(texto: string): string {
  return texto
    .toLowerCase()
    .replace(/[\u00C0-\u1EFF]{1,32}/g, (letras) => letras.normalize('NFD'))
    .replace(/[\u0300-\u036F]/g, '')
}
