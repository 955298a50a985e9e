const AMOSTRA = 8_000
/** A linha com que o Excel e outros programas dizem o separador; ela não é a dos nomes das colunas. */
const SEPARADOR_DITO = /^"?sep=([;,\t|])"?(?:\r?\n|$)/i
const ENTRE_ASPAS = /"[^"]*"?/g
/** "49,90" é um preço, e não duas células; "10,20,30" são três. */
const VIRGULA_DECIMAL = /(?<!,\d*)(?<=\d),(?=\d+(?![\d,]))/g
/** A de "Rua Augusta, 10", quando há outro separador. */
const VIRGULA_DE_TEXTO = /, /g
/** Na ordem em que vencem um empate. */
const SEPARADORES = [';', '\t', ',', '|']

export const linhaDoSeparador = (texto: string): string => SEPARADOR_DITO.exec(texto)?.[0] ?? ''

export const separadorDoTexto = (texto: string): string =>
  SEPARADOR_DITO.exec(texto)?.[1] ?? descobrirSeparador(texto)

/** Vence o que está em mais linhas e, no empate, o mais frequente: "Camiseta;P,M,G" é uma de duas células. */
function descobrirSeparador(texto: string): string {
  const semAspas = texto.slice(0, AMOSTRA).replace(ENTRE_ASPAS, '').replace(VIRGULA_DECIMAL, '')
  const amostra = /[;\t]/.test(semAspas) ? semAspas.replace(VIRGULA_DE_TEXTO, '') : semAspas
  const linhas = amostra.split('\n')
  const votos = (separador: string) =>
    linhas.filter((linha) => linha.includes(separador)).length * AMOSTRA + amostra.split(separador).length
  return SEPARADORES.reduce((melhor, outro) => (votos(outro) > votos(melhor) ? outro : melhor))
}
