import { MARCA_VALOR_CORTADO, primeirosCaracteres } from '#main/base/texto'

/** O que um banco ou uma planilha responde. */
export type Tabela = {
  colunas: string[]
  linhas: string[][]
  /** Ficou de fora alguma linha ou coluna. */
  truncado: boolean
  /** Quantos registros uma escrita mudou. */
  afetadas?: number | undefined
  /** O que estas linhas não mostram, e muda o que se pode dizer delas; também o que ficou de fora. */
  aviso?: string | undefined
  /** No lugar do resultado: o que falta saber para que haja um. */
  pergunta?: string | undefined
  /** O que a planilha traz escrito acima da tabela. */
  titulo?: string | undefined
  /** Veio no lugar da aba que o gestor disse ser de todos. */
  deOutraAba?: boolean
}

const TETO_COLUNAS = 30
const TETO_CELULA = 200

/** O que cabe nos tetos, e quantos caracteres isso soma com os nomes das colunas. */
export function recortarTabela(
  tabela: Tabela,
  tetoLinhas: number,
  tetoBytes: number,
  tetoColunas = TETO_COLUNAS,
): { tabela: Tabela; bytes: number } {
  const recortarLinha = (celulas: string[]) => celulas.slice(0, tetoColunas).map(textoDeCelula)
  const colunas = recortarLinha(tabela.colunas)
  const linhas: string[][] = []
  let bytes = tamanhoDaLinha(colunas)
  for (const inteira of tabela.linhas.slice(0, tetoLinhas)) {
    const linha = recortarLinha(inteira)
    if (bytes + tamanhoDaLinha(linha) > tetoBytes) break
    bytes += tamanhoDaLinha(linha)
    linhas.push(linha)
  }
  const truncado =
    tabela.truncado || tabela.colunas.length > tetoColunas || linhas.length < tabela.linhas.length
  return { tabela: { ...tabela, colunas, linhas, truncado }, bytes }
}

export function textoDeCelula(valor: unknown): string {
  // Só o começo interessa: uma célula de muitos megabytes não é percorrida inteira.
  let texto = ''
  for (const [palavra] of String(valor ?? '').matchAll(/\S+/g)) {
    texto = texto ? `${texto} ${palavra}` : palavra
    if (texto.length > TETO_CELULA) return primeirosCaracteres(texto, TETO_CELULA) + MARCA_VALOR_CORTADO
  }
  return texto
}

export const tamanhoDaLinha = (celulas: string[]): number =>
  celulas.reduce((soma, { length }) => soma + length, 0)
