/** Os pesos vão de 2 até este, da direita para a esquerda, e recomeçam. */
const MAIOR_PESO: Record<number, number> = { 11: 11, 14: 9 }

/** Um CPF ou um CNPJ, com ou sem pontuação, cujos dois últimos dígitos conferem com os outros. */
export function documentoValido(documento: string): boolean {
  const digitos = documento.replace(/\D/g, '')
  const maiorPeso = MAIOR_PESO[digitos.length]
  // Um dígito só, repetido, passaria na conta.
  if (!maiorPeso || /^(\d)\1+$/.test(digitos)) return false
  const base = digitos.slice(0, -2)
  const primeiro = verificador(base, maiorPeso)
  return digitos === base + primeiro + verificador(base + primeiro, maiorPeso)
}

function verificador(digitos: string, maiorPeso: number): string {
  const soma = [...digitos]
    .reverse()
    .reduce((total, digito, i) => total + Number(digito) * (2 + (i % (maiorPeso - 1))), 0)
  const resto = soma % 11
  return String(resto < 2 ? 0 : 11 - resto)
}
