import type { Dialeto } from '#shared/conexoes'

/** Os campos com um telefone ou um documento, e as formas dele que ainda diferem só com os algarismos e o "+". */
export type Formas = Record<string, string[] | undefined>

const PARENTESES_DENTRO_DE_OUTROS = 9
const entreParenteses = (niveis: number): string =>
  String.raw`\((?:[^()']|'[^']*'${niveis > 0 ? `|${entreParenteses(niveis - 1)}` : ''})*\)`
const PEDACO = String.raw`(?:[\w\u0080-\uFFFF$.:]|'[^']*'|"[^"]*"|\x60[^\x60]*\x60|\[[^\]]*\]|\b\s*${entreParenteses(PARENTESES_DENTRO_DE_OUTROS)})+`
const LADO = String.raw`(${PEDACO}(?:\s*(?:\|\||\+)\s*${PEDACO})*)`
/** Inteira: a palavra ou o parêntese de antes diz onde começa o lado da coluna. */
const COMPARACAO = new RegExp(
  String.raw`'[^']*'|(?<=(?:\b(?:where|and|or|on|when|not|having)\s|\()\s*)${LADO}\s*(=|\bi?like\b)\s*${LADO}`,
  'gi',
)

const SO_ALGARISMOS = "'[^0-9+]', ''"

/** Em um SQL Server, e em um MySQL de alguns anos, nenhuma função troca por expressão regular. */
const semSinais = (coluna: string): string =>
  [...' ()-./x'].reduce((dentro, sinal) => `replace(${dentro}, '${sinal}', '')`, coluna)

/** O servidor mais velho lê isto como um comentário. */
const noMySqlNovo = (sql: string): string => `/*!80004 ${sql} */ /*M!100005 ${sql} */`

const ALGARISMOS_DA: Record<Dialeto, (coluna: string) => string> = {
  postgres: (coluna) => `regexp_replace(cast(${coluna} as text), ${SO_ALGARISMOS}, 'g')`,
  mysql: (coluna) =>
    `${noMySqlNovo('regexp_replace(')} ${semSinais(coluna)} ${noMySqlNovo(`, ${SO_ALGARISMOS})`)}`,
  sqlserver: semSinais,
}

/** Cada um escreve um telefone de um jeito: é o banco que deixa só os algarismos da coluna, e a compara com cada forma. */
export function compararAlgarismos(
  sql: string,
  dialeto: Dialeto,
  formas: Formas,
): { sql: string; valores: Record<string, string> } {
  const valores: Record<string, string> = {}
  const comparar = (trecho: string, coluna?: string, operador = '', valor = '') => {
    const [marcador = '', campo = ''] = /(?<!:):([a-z]\w*)/i.exec(valor) ?? []
    const dele = formas[campo.toLowerCase()]
    if (!coluna || !dele) return trecho
    const lados = dele.map((forma, posicao) => {
      // O nome de um parâmetro não começa assim.
      const nome = `_${posicao}_${campo}`
      valores[nome.toLowerCase()] = forma
      return valor.replaceAll(marcador, `:${nome}`)
    })
    const algarismos = ALGARISMOS_DA[dialeto](coluna)
    return operador === '='
      ? `${algarismos} in (${lados.join(', ')})`
      : `(${lados.map((lado) => `${algarismos} ${operador} ${lado}`).join(' or ')})`
  }
  return { sql: sql.replace(COMPARACAO, comparar), valores }
}
