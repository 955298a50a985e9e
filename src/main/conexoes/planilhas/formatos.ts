import { doisDigitos } from '#main/base/tempo'
import { ANO_QUE_NAO_APARECE } from './datas'
import { type Celula, Numero } from './grade'

/** No arquivo, data e hora são um número de dias: só o formato da célula diz o que ele é. */
export type Formato =
  'numero' | 'porcentagem' | 'data' | 'data-e-hora' | 'dia' | 'dia-e-hora' | 'mes' | 'hora' | 'duracao'

const IDS_DE_DATA = [14, 15, 27, 30, 36, 50, 51, 52, 53, 54, 57, 58]
const IDS_DE_HORA = [18, 19, 20, 21, 45, 47]

export const FORMATOS_EMBUTIDOS: ReadonlyMap<number, Formato> = new Map([
  ...IDS_DE_DATA.map((id) => [id, 'data'] as const),
  ...IDS_DE_HORA.map((id) => [id, 'hora'] as const),
  [9, 'porcentagem'],
  [10, 'porcentagem'],
  [16, 'dia'],
  [17, 'mes'],
  [22, 'data-e-hora'],
  [46, 'duracao'],
])

/** Texto entre aspas, cor ou moeda entre colchetes, letra escapada ou de enchimento. */
const ENFEITE = /"[^"]*"?|\[[^\]]*\]?|[\\_*]./g
const TEMPO_CORRIDO = /^\[(?:h+|m+|s+)\]$/

const DIAS_ATE_1970 = { 1900: 25_569, 1904: 24_107 }
const MS_POR_DIA = 86_400_000
const MINUTOS_POR_DIA = 1_440
const ALGARISMOS_DO_EXCEL = 15

/** O ano de onde a pasta de trabalho conta os dias. */
export type AnoBase = keyof typeof DIAS_ATE_1970

export function classificarFormato(codigo: string): Formato {
  const minusculo = codigo.toLowerCase()
  const letras = minusculo.replace(ENFEITE, '')
  const temHora = /[hs]/.test(letras)
  if (letras.includes('y') && (letras.includes('d') || temHora)) return temHora ? 'data-e-hora' : 'data'
  if (letras.includes('d')) return temHora ? 'dia-e-hora' : 'dia'
  if (minusculo.match(ENFEITE)?.some((enfeite) => TEMPO_CORRIDO.test(enfeite))) return 'duracao'
  if (temHora) return 'hora'
  if (/[ym]/.test(letras)) return 'mes'
  return letras.includes('%') ? 'porcentagem' : 'numero'
}

/** O número sai como está gravado, só sem as sobras da conta: arredondar mudaria um preço. */
export function celulaDoNumero(valor: string, formato: Formato, anoBase: AnoBase): Celula {
  const gravado = valor.trim()
  const dias = Number(gravado)
  if (!gravado || !Number.isFinite(dias)) return gravado
  if (formato === 'numero') return new Numero(semSobras(gravado))
  if (formato === 'porcentagem') return new Numero(`${comAlgarismosDoExcel(dias * 100)}%`)
  if (formato === 'hora') return horasEMinutos(dias % 1)
  if (formato === 'duracao') return horasEMinutos(dias)
  return dataDoSerial(dias, formato, anoBase) ?? gravado
}

/**
 * O Excel grava 0,58 como 0.57999999999999996 e só confia em 15 algarismos; um programa em Java, 1234 como 1234.0 e um
 * telefone como 4.1988000002E10. Um código inteiro fica como está.
 */
export function semSobras(gravado: string): string {
  const [algarismos = ''] = gravado.toLowerCase().split('e')
  const significativos = algarismos.replace(/\D/g, '').replace(/^0+/, '').length
  if (significativos > ALGARISMOS_DO_EXCEL && gravado.includes('.'))
    return comAlgarismosDoExcel(Number(gravado))
  return /e/i.test(gravado) ? String(Number(gravado)) : gravado.replace(/\.0+$/, '')
}

const comAlgarismosDoExcel = (numero: number): string =>
  String(Number(numero.toPrecision(ALGARISMOS_DO_EXCEL)))

export function horasEMinutos(dias: number): string {
  const minutos = Math.round(Math.abs(dias) * MINUTOS_POR_DIA)
  const sinal = dias < 0 && minutos > 0 ? '-' : ''
  return `${sinal}${doisDigitos(Math.floor(minutos / 60))}:${doisDigitos(minutos % 60)}`
}

function dataDoSerial(dias: number, formato: Formato, anoBase: AnoBase): string | null {
  const instante = new Date(Math.round((dias - DIAS_ATE_1970[anoBase]) * MS_POR_DIA))
  if (Number.isNaN(instante.getTime())) return null
  const [data = '', hora = ''] = instante.toISOString().split('T')
  // "nov/26" não diz um dia: uma validade vai até o fim do mês.
  if (formato === 'mes') return data.slice(0, -3)
  const comHora = formato.endsWith('-e-hora') ? `${data} ${hora.slice(0, 5)}` : data
  return formato.startsWith('dia') ? comHora + ANO_QUE_NAO_APARECE : comHora
}
