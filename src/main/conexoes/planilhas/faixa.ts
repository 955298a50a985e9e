import { aosPoucos } from '#main/base/aos-poucos'
import { leitorDeMomentos, type Momento } from './datas'
import type { Linha } from './grade'
import { leitorDeNumeros } from './numeros'

/** Entre dois dias, duas horas ou dois números, os dois inclusive; vazio não limita. */
export type Faixa = { de: string; ate: string }
/** `semLer`: quantas têm na coluna algo que não se compara. */
type NaFaixa = { linhas: Linha[]; semLer: number }
/** `undefined`: a célula não se compara com os limites. */
type EstaDentro = (celula: string) => boolean | undefined

export const citarFaixa = ({ de, ate }: Faixa): string =>
  [de && `a partir de "${de}"`, ate && `até "${ate}"`].filter(Boolean).join(' e ')

/** `null` quando os limites não são do mesmo tipo. */
export async function filtrarPelaFaixa(
  linhas: Linha[],
  coluna: number,
  faixa: Faixa,
  doExcel: boolean,
): Promise<NaFaixa | null> {
  const celulas = linhas.map((linha) => linha.at(coluna) ?? '')
  const estaDentro = entreMomentos(faixa, celulas) ?? entreNumeros(faixa, celulas, doExcel)
  if (!estaDentro) return null
  const dentro = await aosPoucos(celulas, (celula) => [estaDentro(celula)])
  return {
    linhas: linhas.filter((_, posicao) => dentro[posicao]),
    semLer: celulas.filter((celula, posicao) => celula.trim() && dentro[posicao] === undefined).length,
  }
}

function entreMomentos({ de, ate }: Faixa, celulas: string[]): EstaDentro | undefined {
  const lerLimite = leitorDeMomentos([], new Date())
  const [desde, fim] = [lerLimite(de), lerLimite(ate)]
  const limites = [desde, fim].filter((limite) => limite !== undefined)
  const comDia = limites.filter(({ dia }) => dia)
  if ((de && !desde) || (ate && !fim) || (comDia.length > 0 && comDia.length < limites.length))
    return undefined

  const soHoras = comDia.length === 0
  const meio = comDia.reduce((soma, { dia }) => soma + Date.parse(dia), 0) / comDia.length
  const ler = leitorDeMomentos(celulas, soHoras ? new Date() : new Date(meio))
  const escrever = ({ dia, hora }: Momento) => (soHoras ? hora : dia && `${dia} ${hora}`)
  const minimo = desde ? escrever(desde) : ''
  // O último dia vai até o fim.
  const maximo = fim ? escrever({ ...fim, hora: fim.hora || '24:00' }) : undefined
  return (celula) => {
    const momento = ler(celula)
    const escrito = momento && escrever(momento)
    return escrito ? escrito >= minimo && (!maximo || escrito <= maximo) : undefined
  }
}

function entreNumeros({ de, ate }: Faixa, celulas: string[], doExcel: boolean): EstaDentro | undefined {
  const lerLimite = leitorDeNumeros([], false)
  const [minimo, maximo] = [lerLimite(de), lerLimite(ate)]
  if ((de && minimo === undefined) || (ate && maximo === undefined)) return undefined
  const ler = leitorDeNumeros(celulas, doExcel)
  return (celula) => {
    const numero = ler(celula)
    return numero === undefined ? undefined : numero >= (minimo ?? numero) && numero <= (maximo ?? numero)
  }
}
