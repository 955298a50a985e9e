import { type Tabela, tamanhoDaLinha } from '#main/conexoes/tabela'

/** Junta as linhas conforme chegam. Quem o usa para na primeira recusa: `truncado` prova que havia mais uma. */
export class Coletor {
  readonly tabela: Tabela = { colunas: [], linhas: [], truncado: false }
  readonly #tetoLinhas: number
  #folga: number

  constructor({ tetoLinhas, tetoBytes }: { tetoLinhas: number; tetoBytes: number }) {
    this.#tetoLinhas = tetoLinhas
    this.#folga = tetoBytes
  }

  aceitar(celulas: unknown[]): boolean {
    const { tabela } = this
    tabela.truncado ||= tabela.linhas.length >= this.#tetoLinhas
    if (tabela.truncado) return false

    const linha = celulas.map(emTexto)
    this.#folga -= tamanhoDaLinha(linha)
    // A primeira entra sempre: com as células cortadas, ela ainda pode caber.
    tabela.truncado = this.#folga < 0 && tabela.linhas.length > 0
    if (!tabela.truncado) tabela.linhas.push(linha)
    return !tabela.truncado
  }
}

/** Um número de quatro bytes gravado como 19,9 chega do cliente como 19,899999618530273. */
export function comoFoiGravado(real: unknown): unknown {
  if (typeof real !== 'number') return real
  for (let digitos = 1; digitos < 9; digitos++) {
    const curto = Number(real.toPrecision(digitos))
    if (Math.fround(curto) === real) return curto
  }
  return real
}

function emTexto(valor: unknown): string {
  if (valor === null || valor === undefined) return ''
  if (typeof valor !== 'object') return String(valor)
  if (valor instanceof Uint8Array) return `[${valor.length} bytes]`
  try {
    return valor instanceof Date ? valor.toISOString() : JSON.stringify(valor)
  } catch {
    return '[valor que não consegui ler]'
  }
}
