import { maisDias } from '#shared/dias'

const DIA_E_HORA = new Intl.DateTimeFormat('pt-BR', {
  day: '2-digit',
  month: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})
const DIA_ANO_E_HORA = new Intl.DateTimeFormat('pt-BR', {
  dateStyle: 'short',
  timeStyle: 'short',
  hourCycle: 'h23',
})
const SO_HORA = new Intl.DateTimeFormat('pt-BR', { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
const HORA_COM_SEGUNDOS = new Intl.DateTimeFormat('pt-BR', { timeStyle: 'medium', hourCycle: 'h23' })
const DIA_POR_EXTENSO = new Intl.DateTimeFormat('pt-BR', { weekday: 'long', day: 'numeric', month: 'long' })
const DIA_DA_SEMANA = new Intl.DateTimeFormat('pt-BR', { weekday: 'long' })
const SO_DIA = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: '2-digit' })

export function minutosEmTexto(minutos: number): string {
  if (minutos < 60) return minutos === 1 ? '1 minuto' : `${minutos} minutos`
  const horas = Math.floor(minutos / 60)
  const resto = minutos % 60
  if (resto !== 0) return `${horas}h${String(resto).padStart(2, '0')}`
  return horas === 1 ? '1 hora' : `${horas} horas`
}

/** Um texto que não é data volta como veio. */
const escritaPor =
  (formato: Intl.DateTimeFormat) =>
  (iso: string): string => {
    const data = new Date(iso)
    return Number.isNaN(data.getTime()) ? iso : formato.format(data)
  }
/** Sem o ano. */
export const formatarQuando = escritaPor(DIA_E_HORA)
export const formatarQuandoComAno = escritaPor(DIA_ANO_E_HORA)
export const hora = escritaPor(SO_HORA)
export const horaComSegundos = escritaPor(HORA_COM_SEGUNDOS)

/** Sem passar por `Date`, que leria 2026-08-29 em Greenwich e mostraria o dia 28. */
export function formatarData(data: string): string {
  const [, ano, mes, dia] = /^(\d{4})-(\d{2})-(\d{2})/.exec(data) ?? []
  return ano ? `${dia}/${mes}/${ano}` : data
}

/** Só a hora, quando foi hoje; vazio para um texto que não é data. */
export function quandoCurto(iso: string, agora = new Date()): string {
  const data = new Date(iso)
  if (Number.isNaN(data.getTime())) return ''
  return diaProximo(data, agora) === 'hoje' ? `hoje\u00a0às\u00a0${hora(iso)}` : formatarQuando(iso)
}

/** "hoje" e "ontem" pelo calendário deste computador; vazio nos outros dias. */
export function diaProximo(data: Date, agora: Date): 'hoje' | 'ontem' | '' {
  const dia = data.toDateString()
  if (dia === agora.toDateString()) return 'hoje'
  return dia === maisDias(agora, -1).toDateString() ? 'ontem' : ''
}

/** "hoje", "amanhã" ou "sexta", para um dia desta semana ou da que vem. */
export function diaQueVem(data: Date, agora: Date): string {
  if (diaProximo(data, agora) === 'hoje') return 'hoje'
  // Visto de amanhã, hoje é ontem.
  return diaProximo(agora, data) === 'ontem' ? 'amanhã' : DIA_DA_SEMANA.format(data).replace('-feira', '')
}

/** "Hoje", "Ontem" ou "sexta, 18 de dezembro", com o ano quando ele é outro; vazio para um texto que não é data. */
export function diaPorExtenso(iso: string, agora = new Date()): string {
  const data = new Date(iso)
  if (Number.isNaN(data.getTime())) return ''
  const proximo = diaProximo(data, agora)
  if (proximo) return proximo === 'hoje' ? 'Hoje' : 'Ontem'
  const dia = DIA_POR_EXTENSO.format(data).replace('-feira', '')
  return data.getFullYear() === agora.getFullYear() ? dia : `${dia} de ${data.getFullYear()}`
}

/** Dia e mês; de um texto que não é data sobra o começo. */
export function diaCurto(iso: string): string {
  const data = new Date(iso)
  return Number.isNaN(data.getTime()) ? iso.slice(0, 10) : SO_DIA.format(data)
}
