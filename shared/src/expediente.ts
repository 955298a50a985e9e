import type { Expediente } from '#shared/obrelas'

export const FORMA_DA_HORA = /^([01]\d|2[0-3]):[0-5]\d$/

/** Por quanto tempo, depois do fim do horário, ela ainda termina as conversas que já tinha começado. */
export const MINUTOS_PARA_TERMINAR = 15

type Horas = Pick<Expediente, 'days' | 'start' | 'end'>

const NOMES_DIAS = ['dom', 'seg', 'ter', 'qua', 'qui', 'sex', 'sáb']

/** "HH:MM" se compara como texto; o minuto do fim já está fora. */
function dentroDoHorario(agora: string, inicio: string, fim: string): boolean {
  if (inicio === fim) return true
  return inicio < fim ? agora >= inicio && agora < fim : agora >= inicio || agora < fim
}

/** A madrugada de um turno que vira o dia pertence ao dia em que ele começou. */
function diaDoExpediente(agora: string, horas: Horas, diaDeHoje: number): number {
  return horas.start > horas.end && agora < horas.end ? (diaDeHoje + 6) % 7 : diaDeHoje
}

export function deveTrabalhar(horas: Horas, agora: string, diaDeHoje: number): boolean {
  if (!dentroDoHorario(agora, horas.start, horas.end)) return false
  return horas.days.includes(diaDoExpediente(agora, horas, diaDeHoje))
}

/** Há uma hora da semana que está nos dois horários: nela, um deles está começando. */
export const seCruzam = (um: Horas, outro: Horas): boolean =>
  comecaDurante(um, outro) || comecaDurante(outro, um)

const comecaDurante = ({ days, start, end }: Horas, outro: Horas): boolean =>
  days.some((dia) => deveTrabalhar(outro, start === end ? '00:00' : start, dia))

/** Quando a duração terá corrido, contada só dentro do horário; sem nenhum dia nele, conta o tempo todo. */
export function fimNoHorario(horas: Horas, desde: number, duracao: number): number {
  if (horas.days.length === 0) return desde + duracao
  let falta = duracao
  const dia = new Date(desde)
  // Começa na véspera: o turno dela pode ter virado o dia.
  dia.setHours(-24, 0, 0, 0)
  for (; !Number.isNaN(dia.getTime()); dia.setDate(dia.getDate() + 1)) {
    if (!horas.days.includes(dia.getDay())) continue
    const [inicio, fim] = turnoDoDia(horas, dia)
    const comeco = Math.max(inicio, desde)
    if (fim - comeco >= falta) return comeco + falta
    falta -= Math.max(0, fim - comeco)
  }
  return Number.NaN
}

function turnoDoDia({ start, end }: Horas, dia: Date): [inicio: number, fim: number] {
  const as = (texto: string, diasDepois = 0): number => {
    const [hora = 0, minuto = 0] = texto.split(':').map(Number)
    return new Date(dia.getFullYear(), dia.getMonth(), dia.getDate() + diasDepois, hora, minuto).getTime()
  }
  if (start === end) return [as('00:00'), as('00:00', 1)]
  return [as(start), as(end, start < end ? 0 : 1)]
}

export function descreverExpediente(horas: Horas): string {
  const horario = horas.start === horas.end ? '24 horas' : `${horas.start} às ${horas.end}`
  return `${descreverDias([...horas.days].sort((a, b) => a - b))}, ${horario}`
}

/** "seg a sex"; os dias vêm em ordem. */
export function descreverDias(dias: readonly number[]): string {
  if (dias.length === 7) return 'todos os dias'
  if (dias.length === 0) return 'nenhum dia'
  const nomes = dias.map((dia) => NOMES_DIAS[dia] ?? '')
  const seguidos = dias.every((dia, i) => i === 0 || dia === (dias[i - 1] ?? dia) + 1)
  return seguidos && dias.length > 2 ? `${nomes[0]} a ${nomes.at(-1)}` : nomes.join(', ')
}
