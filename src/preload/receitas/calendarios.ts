import { diaLocal } from '#shared/dias'
import { lerData } from './datas'
import { pedacosDe } from './pedacos'

/** Menos números seguidos que isto são as páginas de uma lista. */
const DIAS_DE_UM_MES = 28

type Mes = { dias: Element[]; primeiro: Date }

/** A data do dia em que se clicou, se ele é de um calendário. */
export function diaEm(clicado: Element): string | undefined {
  for (const mes of mesesAVista()) {
    const dele = mes.dias.filter((dia) => clicado.contains(dia))
    if (dele.length === 1 && dele[0]) return diaDo(mes, dele[0])
  }
  return undefined
}

export const acharDia = (procurado: string): Element[] =>
  mesesAVista().flatMap((mes) => mes.dias.filter((dia) => diaDo(mes, dia) === procurado))

const diaDo = ({ dias, primeiro }: Mes, dia: Element): string =>
  diaLocal(new Date(primeiro.getFullYear(), primeiro.getMonth(), dias.indexOf(dia) + 1))

/** Cada um é uma corrida de números que começa no 1. */
function mesesAVista(): Mes[] {
  const pedacos = pedacosDe(document.body)
  const corridas: number[][] = []
  for (const [lugar, { texto }] of pedacos.entries()) {
    const atual = corridas.at(-1)
    if (atual && texto === String(atual.length + 1)) atual.push(lugar)
    else if (texto === '1') corridas.push([lugar])
  }
  const meses: Mes[] = []
  let aoLado = false
  for (const dias of corridas.filter(({ length }) => length >= DIAS_DE_UM_MES).toReversed()) {
    const [comeco = 0] = dias
    const antes = pedacos.slice(0, comeco).findLastIndex(({ texto }) => ehMes(texto))
    const data = lerData(pedacos[antes]?.texto ?? '')
    const doNome = data ? new Date(data.ano, data.mes - 1) : new Date()
    const seguinte = meses[0]?.primeiro
    // De dois meses lado a lado, os nomes podem vir antes dos dois.
    const primeiro = aoLado && seguinte ? new Date(seguinte.getFullYear(), seguinte.getMonth() - 1) : doNome
    const anterior = corridas.findLast(
      (corrida) => corrida.length >= DIAS_DE_UM_MES && (corrida[0] ?? 0) < comeco,
    )
    aoLado = antes < (anterior?.[0] ?? -1)
    meses.unshift({ dias: dias.flatMap((lugar) => pedacos[lugar]?.elemento ?? []), primeiro })
  }
  return meses
}

const ehMes = (texto: string): boolean => !/^\d{1,2}\D/.test(texto) && lerData(texto)?.dia === 1
