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

/** Vence o que parte mais linhas do mesmo jeito: o título acima da tabela não tem nenhum. */
function descobrirSeparador(texto: string): string {
  const amostra = texto.slice(0, AMOSTRA)
  const inteiras = amostra.length < texto.length ? amostra.slice(0, amostra.lastIndexOf('\n')) : amostra
  const semAspas = (inteiras || amostra).replace(ENTRE_ASPAS, '').replace(VIRGULA_DECIMAL, '')
  const linhas = (/[;\t]/.test(semAspas) ? semAspas.replace(VIRGULA_DE_TEXTO, '') : semAspas).split(/[\r\n]+/)
  const votos = SEPARADORES.map((separador) => ({ separador, ...votosDe(separador, linhas) }))
  const [vencedor] = votos.sort((um, outro) => outro.linhas - um.linhas || outro.vezes - um.vezes)
  return vencedor?.linhas ? vencedor.separador : ';'
}

/** Em quantas linhas ele aparece o mesmo tanto de vezes. */
function votosDe(separador: string, linhas: string[]): { linhas: number; vezes: number } {
  const contadas = linhas.map((linha) => linha.split(separador).length - 1)
  const [vezes, quantas] = oMaisComum(contadas.filter((quantos) => quantos > 0))
  return { linhas: quantas, vezes }
}

export function oMaisComum(numeros: number[]): [numero: number, vezes: number] {
  const vezes = new Map<number, number>()
  for (const numero of numeros) vezes.set(numero, (vezes.get(numero) ?? 0) + 1)
  return [...vezes].sort(([, a], [, b]) => b - a)[0] ?? [0, 0]
}
