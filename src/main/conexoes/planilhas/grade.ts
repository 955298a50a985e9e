/** Acima do que cabe em um arquivo comum do tamanho que se abre: as linhas mais novas costumam ser as do fim. */
export const TETO_LINHAS_LIDAS = 300_000
/** De um .xlsx; é também o máximo de itens de cada tabela do arquivo. */
export const TETO_CELULAS_LIDAS = 2_000_000
/** O Excel vai até a coluna XFD. */
export const TETO_COLUNAS_LIDAS = 16_384
/** O máximo que o Excel deixa escrever em uma célula. */
export const TETO_TEXTO_DA_CELULA = 32_767

/** Uma lista de textos serve; a coluna sem célula lê como ausente. */
export type Linha = {
  length: number
  at: (coluna: number) => string | undefined
  keys: () => Iterable<number>
  values: () => Iterable<string>
}

/** `truncado`: a leitura bateu em um teto, e o arquivo tem mais do que está aqui. */
export type Grade = { linhas: Linha[]; truncado: boolean }
/** Em um arquivo de várias abas, sem uma escolhida no cadastro. */
export type Abas = {
  lida: string
  /** As que também têm algo. */
  outras: string[]
  /** Uma delas continua a tabela lida, como em uma aba por mês. */
  continua: boolean
}
export type LeituraDaGrade = ({ ok: true; abas?: Abas | undefined } & Grade) | { ok: false; recusa: string }

/** Uma célula na última coluna custa uma célula, e não a linha inteira. */
export class LinhaEsparsa implements Linha {
  length = 0
  readonly #celulas: string[] = []

  escrever(coluna: number, texto: string): void {
    this.#celulas[coluna] = texto
    this.length = this.#celulas.length
  }

  at(coluna: number): string | undefined {
    return this.#celulas[coluna]
  }

  keys(): Iterable<number> {
    return Object.keys(this.#celulas).map(Number)
  }

  values(): Iterable<string> {
    return Object.values(this.#celulas)
  }
}

export function temConteudo(linha: Linha): boolean {
  for (const texto of linha.values()) if (texto.trim()) return true
  return false
}

/** "A1" é a coluna 0, e "AA7" é a 26. */
export function colunaDaReferencia(referencia = ''): number | null {
  const [letras] = /[a-z]+/i.exec(referencia) ?? []
  if (!letras) return null
  let coluna = 0
  for (const letra of letras) coluna = coluna * 26 + Number.parseInt(letra, 36) - 9
  return Math.min(coluna, TETO_COLUNAS_LIDAS) - 1
}
