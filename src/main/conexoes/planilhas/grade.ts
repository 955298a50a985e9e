/** Acima do que cabe em um arquivo comum do tamanho que se abre: as linhas mais novas costumam ser as do fim. */
export const TETO_LINHAS_LIDAS = 300_000
/** De um .xlsx; é também o máximo de itens de cada tabela do arquivo. */
export const TETO_CELULAS_LIDAS = 2_000_000
/** O Excel vai até a coluna XFD. */
export const TETO_COLUNAS_LIDAS = 16_384
/** O máximo que o Excel deixa escrever em uma célula. */
export const TETO_TEXTO_DA_CELULA = 32_767

/** O que o arquivo guarda como número, com os centavos depois de um ponto. */
export class Numero {
  /** Nas fórmulas da coluna dele: soma outras linhas, ou é uma das somadas. */
  naConta?: 'total' | 'parcela'

  constructor(readonly escrito: string) {}

  /** De "15.5%", 15,5. */
  get valor(): number {
    return Number.parseFloat(this.escrito)
  }

  toString(): string {
    return this.escrito
  }
}

export type Celula = string | Numero

/** Com buracos: uma célula na última coluna custa uma célula, e não a linha inteira. */
export type Linha = Celula[]

/** As colunas que ele riscou no Excel, em cada linha que tem alguma. */
export type Riscadas = ReadonlyMap<Linha, ReadonlySet<number>>

/** `truncado`: a leitura bateu em um teto, e o arquivo tem mais do que está aqui. */
export type Grade = {
  linhas: Linha[]
  truncado: boolean
  /** As colunas e as linhas que ele escondeu no Excel. */
  escondidas?: ReadonlySet<number | Linha>
  riscadas?: Riscadas
  /** As linhas que têm uma fórmula. */
  contas?: ReadonlySet<Linha>
  /** As de fundo, em cada linha que tem alguma. */
  cores?: ReadonlyMap<Linha, string>
}
export type LeituraDaGrade = ({ ok: true } & Grade & Partial<DeOnde>) | { ok: false; recusa: string }
export type DeOnde = {
  /** A que foi lida, de um arquivo do Excel, e as que também se veem nele, sem uma escolhida no cadastro. */
  aba: string
  outras: string
  /** As contas são de outro dia, ou há letras que se perderam. */
  ressalva: string | undefined
}

export const recusar = (recusa: string) => ({ ok: false, recusa }) as const

/** O que o Excel mostra riscado sai assim também daqui. */
export const comRisco = (texto: string): string => (texto ? `~~${texto}~~` : texto)

export const textoDa = (linha: Linha | undefined, coluna: number): string => String(linha?.[coluna] ?? '')

/** As que têm algo escrito. */
export const colunasCheias = (linha: Linha): number[] =>
  Object.keys(linha)
    .map(Number)
    .filter((coluna) => textoDa(linha, coluna).trim())

/** "A1" é a coluna 0, e "AA7" é a 26. */
export function colunaDaReferencia(referencia = ''): number | null {
  const [letras] = /[a-z]+/i.exec(referencia) ?? []
  if (!letras) return null
  let coluna = 0
  for (const letra of letras) coluna = coluna * 26 + Number.parseInt(letra, 36) - 9
  return Math.min(coluna, TETO_COLUNAS_LIDAS) - 1
}
