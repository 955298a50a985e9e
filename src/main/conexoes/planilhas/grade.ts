export const TETO_LINHAS_LIDAS = 20_000
/** De um .xlsx; é também o máximo de colunas de uma linha, e de itens de cada tabela do arquivo. */
export const TETO_CELULAS_LIDAS = 200_000
/** O máximo que o Excel deixa escrever em uma célula. */
export const TETO_TEXTO_DA_CELULA = 32_767

/** Uma lista de textos serve; a coluna sem célula lê como ausente. */
export type Linha = {
  length: number
  at: (coluna: number) => string | undefined
  values: () => Iterable<string>
}

/** `truncado`: a leitura bateu em um teto, e o arquivo tem mais do que está aqui. */
export type Grade = { linhas: Linha[]; truncado: boolean }
export type LeituraDaGrade = ({ ok: true } & Grade) | { ok: false; recusa: string }

/** Uma célula na última coluna custa uma célula, e não a linha inteira. */
export class LinhaEsparsa implements Linha {
  length = 0
  readonly #celulas = new Map<number, string>()

  escrever(coluna: number, texto: string): void {
    this.#celulas.set(coluna, texto)
    this.length = Math.max(this.length, coluna + 1)
  }

  at(coluna: number): string | undefined {
    return this.#celulas.get(coluna)
  }

  values(): Iterable<string> {
    return this.#celulas.values()
  }
}

export function temConteudo(linha: Linha): boolean {
  for (const texto of linha.values()) if (texto.trim()) return true
  return false
}
