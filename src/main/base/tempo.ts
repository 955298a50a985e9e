import { maisDias } from '#shared/dias'
import { deveTrabalhar } from '#shared/expediente'
import type { Expediente } from '#shared/obrelas'

const HA_QUANTO = new Intl.RelativeTimeFormat('pt-BR')

/** "hoje 09:10", "ontem 18:05" ou "24/09 18:05", na hora deste computador; vazio para o que não é data. */
export function quandoCurto(iso: string, agora: number): string {
  const data = new Date(iso)
  if (Number.isNaN(data.getTime())) return ''
  const hoje = new Date(agora)
  if (data.toDateString() === hoje.toDateString()) return `hoje ${horaDe(data)}`
  if (data.toDateString() === maisDias(hoje, -1).toDateString()) return `ontem ${horaDe(data)}`
  return diaEHora(data)
}

/** "há 40 minutos", "há 18 horas" ou "há 3 dias". */
export function haQuantoTempo(iso: string, agora: number): string {
  const minutos = Math.round((agora - Date.parse(iso)) / 60_000)
  const horas = Math.round(minutos / 60)
  if (minutos < 60) return HA_QUANTO.format(-minutos, 'minute')
  return horas < 48 ? HA_QUANTO.format(-horas, 'hour') : HA_QUANTO.format(-Math.round(horas / 24), 'day')
}

export const diaEHora = (data: Date): string =>
  `${doisDigitos(data.getDate())}/${doisDigitos(data.getMonth() + 1)} ${horaDe(data)}`

/** Como o WhatsApp mostra, "0:41"; vazio quando não se sabe. */
export function formatarDuracao(segundos: number | undefined): string {
  if (segundos === undefined || !Number.isFinite(segundos) || segundos <= 0) return ''
  const inteiros = Math.round(segundos)
  return `${Math.floor(inteiros / 60)}:${doisDigitos(inteiros % 60)}`
}

export const horaDe = (data: Date): string =>
  `${doisDigitos(data.getHours())}:${doisDigitos(data.getMinutes())}`

/** No relógio deste computador. */
export const estaNoHorario = (horas: Expediente, quando: Date): boolean =>
  deveTrabalhar(horas, horaDe(quando), quando.getDay())

export const doisDigitos = (numero: number): string => String(numero).padStart(2, '0')
