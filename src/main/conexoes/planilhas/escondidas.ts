import { type Grade, type Linha, TETO_COLUNAS_LIDAS } from './grade'
import { type Atributos, lerRelacoes, type Pacote, visitarParte } from './pacote'

const CRITERIO = /^(?:filters|customFilters|top10|(?:dynamic|color|icon)Filter)$/
const TABELA = /(?:^|\/)tables\/[^/]+$/

/** Anota o que ele escondeu no Excel, enquanto a aba é lida. */
export function procurarEscondidas() {
  const colunas = new Set<number>()
  const linhas: number[] = []
  const daAba = procurarFiltros()
  return {
    abriu(nome: string, atributos: Atributos, numeroDaLinha: number): void {
      daAba.abriu(nome, atributos)
      if (!ehVerdadeiro(atributos.hidden)) return
      if (nome === 'row') linhas.push(numeroDaLinha)
      if (nome === 'col') esconder(atributos, colunas)
    },
    /** Uma linha que um filtro tirou da vista volta quando ele sai: essa, ele não escondeu. */
    async achar(
      pacote: Pacote,
      parte: string,
      porNumero: ReadonlyMap<number, Linha>,
    ): Promise<Grade['escondidas']> {
      const escondidas = new Set<number | Linha>(colunas)
      const filtros = linhas.length > 0 ? [...daAba.emUso, ...(await filtrosDasTabelas(pacote, parte))] : []
      for (const numero of linhas) {
        const linha = porNumero.get(numero)
        if (linha && !filtros.some(([de, ate]) => numero >= de && numero <= ate)) escondidas.add(linha)
      }
      return escondidas
    },
  }
}

export const ehVerdadeiro = (atributo: string | undefined): boolean => atributo === '1' || atributo === 'true'

/** As colunas vizinhas de mesma aparência vêm juntas, contadas a partir de 1. */
function esconder({ min, max }: Atributos, escondidas: Set<number>): void {
  const ultima = Math.min(Number(max), TETO_COLUNAS_LIDAS)
  for (let coluna = Number(min); coluna <= ultima; coluna++) escondidas.add(coluna - 1)
}

/** Os que têm um critério, com a primeira e a última linha de cada um: as setas sozinhas não escondem nada. */
function procurarFiltros() {
  const emUso: (readonly [de: number, ate: number])[] = []
  let intervalo = ''
  return {
    emUso,
    abriu(nome: string, { ref = '' }: Atributos): void {
      if (nome === 'autoFilter') intervalo = ref
      if (!intervalo || !CRITERIO.test(nome)) return
      const [de = 0, ate = 0] = (intervalo.match(/\d+/g) ?? []).map(Number)
      emUso.push([de, ate])
    },
  }
}

/** O filtro de uma tabela do Excel fica na parte dela. */
async function filtrosDasTabelas(pacote: Pacote, parte: string) {
  const filtros = procurarFiltros()
  for (const outra of (await lerRelacoes(pacote, parte)).values())
    if (TABELA.test(outra)) await visitarParte(pacote, outra, filtros)
  return filtros.emUso
}
