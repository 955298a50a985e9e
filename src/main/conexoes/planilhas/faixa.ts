import { aosPoucos } from '#main/base/aos-poucos'
import type { Linha } from './grade'
import { type Leitor, leitorDeDias, leitorDeNumeros } from './medidas'

/** Entre dois dias ou dois números, os dois inclusive; vazio não limita. */
export type Faixa = { de: string; ate: string }
/** `semLer`: quantas têm na coluna algo que não se compara. */
type NaFaixa = { linhas: Linha[]; semLer: number }

export const citarFaixa = ({ de, ate }: Faixa): string =>
  [de && `a partir de "${de}"`, ate && `até "${ate}"`].filter(Boolean).join(' e ')

/** `null` quando os limites não são dois dias nem dois números. */
export async function filtrarPelaFaixa(
  linhas: Linha[],
  coluna: number,
  faixa: Faixa,
  doExcel: boolean,
): Promise<NaFaixa | null> {
  const celulas = linhas.map((linha) => linha.at(coluna) ?? '')
  return (
    (await filtrar(linhas, celulas, faixa, leitorDeDias([]), leitorDeDias(celulas))) ??
    (await filtrar(linhas, celulas, faixa, leitorDeNumeros([], false), leitorDeNumeros(celulas, doExcel)))
  )
}

async function filtrar<Valor extends string | number>(
  linhas: Linha[],
  celulas: string[],
  { de, ate }: Faixa,
  lerLimite: Leitor<Valor>,
  lerCelula: Leitor<Valor>,
): Promise<NaFaixa | null> {
  const [minimo, maximo] = [lerLimite(de), lerLimite(ate)]
  if ((de && minimo === undefined) || (ate && maximo === undefined)) return null
  const valores = await aosPoucos(celulas, (celula) => [lerCelula(celula)])
  const dentro = (valor: Valor | undefined) =>
    valor !== undefined &&
    (minimo === undefined || valor >= minimo) &&
    (maximo === undefined || valor <= maximo)
  return {
    linhas: linhas.filter((_, posicao) => dentro(valores[posicao])),
    semLer: celulas.filter((celula, posicao) => celula.trim() && valores[posicao] === undefined).length,
  }
}
