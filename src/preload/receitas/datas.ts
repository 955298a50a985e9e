import { trechosDe } from './trechos'
import { titulosAcimaDe } from './vizinhos'

/** O nome da linha que traz o último dia de uma tabela: é ela que o gestor quer de novo amanhã. */
const MAIS_RECENTE = 'a data mais recente'
const DATA = /^(\d{1,2})[/.](\d{1,2})(?:[/.](\d{4}|\d{2}))?\b/
const COTACAO =
  /cota|c[âa]mbio|d[óo]lar|euro|taxa|[íi]ndice|compra|venda|fechamento|pre[çc]o|saldo|selic|cdi|m[ée]di[ao]/i
const DIA = 24 * 60 * 60 * 1000

/** A data que há no começo de uma linha; vazia, se não há uma. Um vencimento ainda por vir é sempre o mesmo dia. */
export function dataQueDistingue({ texto, dono }: { texto: string; dono: Element }): string {
  const dia = lerDia(texto)
  if (dia === undefined) return ''
  const celula = dono.closest('td, th') ?? dono
  const linha = celula.parentElement
  const dasOutras = [...(linha?.parentElement?.children ?? [])].flatMap((outra) =>
    trechosDe([outra])
      .flatMap((trecho) => lerDia(trecho.texto) ?? [])
      .slice(0, 1),
  )
  const ultimo = dia <= Date.now() && ehCotacao(linha) && dasOutras.every((outro) => outro <= dia)
  return ultimo ? MAIS_RECENTE : (DATA.exec(texto)?.[0] ?? '')
}

/** Em uma lista de boletos ou de vendas, o do último dia é outro boleto. */
function ehCotacao(linha: Element | null): boolean {
  if (!linha) return false
  const alto = linha.closest('table')?.rows[0]?.textContent ?? ''
  return COTACAO.test([alto, ...titulosAcimaDe(linha)].join(' '))
}

/** Sem o ano, vale o mais perto de hoje. */
function lerDia(texto: string): number | undefined {
  const [achada, dia, mes, ano] = DATA.exec(texto) ?? []
  if (!achada || Number(mes) > 12) return undefined
  const hoje = new Date()
  const em = (qual: number) => new Date(qual, Number(mes) - 1, Number(dia)).getTime()
  if (ano) return em(Number(ano) + (ano.length === 2 ? 2000 : 0))
  const anos = [-1, 0, 1].map((diferenca) => em(hoje.getFullYear() + diferenca))
  return anos.find((quando) => Math.abs(quando - hoje.getTime()) < 183 * DIA)
}
