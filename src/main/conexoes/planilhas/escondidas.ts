import { type Linha, TETO_COLUNAS_LIDAS } from './grade'
import { type Atributos, lerRelacoes, type Pacote, visitarParte } from './pacote'

const CRITERIO = /^(?:filters|customFilters|top10|(?:dynamic|color|icon)Filter)$/
const TABELA = /(?:^|\/)tables\/[^/]+$/

/** Anota o que ele escondeu no Excel, enquanto a aba é lida. */
export function procurarEscondidas() {
  const escondidas = new Set<number | Linha>()
  /** `nivel`: em quantos grupos ela está, um dentro do outro. */
  const linhas: { numero: number; nivel: number; escondida: boolean }[] = []
  const filtros = procurarFiltros()
  return {
    abriu(nome: string, atributos: Atributos, numero: number): void {
      filtros.abriu(nome, atributos)
      if (nome !== 'row' && nome !== 'col') return
      const escondida = ehVerdadeiro(atributos.hidden)
      if (nome === 'row') linhas.push({ numero, escondida, nivel: Number(atributos.outlineLevel ?? 0) })
      // As colunas vizinhas de mesma aparência vêm juntas, contadas a partir de 1.
      const ultima = escondida ? Math.min(Number(atributos.max), TETO_COLUNAS_LIDAS) : 0
      for (let coluna = Number(atributos.min); coluna <= ultima; coluna++) escondidas.add(coluna - 1)
    },
    /** Uma linha que um filtro ou um grupo fechado tirou da vista não está escondida. */
    async achar(pacote: Pacote, parte: string, porNumero: ReadonlyMap<number, Linha>) {
      if (!linhas.some(({ escondida }) => escondida)) return escondidas
      // O filtro de uma tabela do Excel fica na parte dela.
      for (const outra of (await lerRelacoes(pacote, parte)).values())
        if (TABELA.test(outra)) await visitarParte(pacote, outra, filtros)
      // De um grupo fechado não se vê nenhuma linha, e só assim se sabe: outros programas calam o "collapsed" do Excel.
      for (const umLado of [linhas, linhas.toReversed()]) {
        let aVista = 0
        for (const { numero, nivel, escondida } of umLado) {
          aVista = escondida ? Math.min(aVista, nivel) : nivel
          const linha = escondida && aVista === nivel ? porNumero.get(numero) : undefined
          if (linha && !filtros.emUso.some(([de, ate]) => numero >= de && numero <= ate))
            escondidas.add(linha)
        }
      }
      return escondidas
    },
  }
}

export const ehVerdadeiro = (atributo: string | undefined): boolean => atributo === '1' || atributo === 'true'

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
