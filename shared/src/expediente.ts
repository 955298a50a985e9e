import type { Expediente } from '#shared/obrelas'

export const FORMA_DA_HORA = /^([01]\d|2[0-3]):[0-5]\d$/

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

export function descreverExpediente(horas: Horas): string {
  const horario = horas.start === horas.end ? '24 horas' : `${horas.start} às ${horas.end}`
  return `${descreverDias([...horas.days].sort((a, b) => a - b))}, ${horario}`
}

function descreverDias(dias: number[]): string {
  if (dias.length === 7) return 'todos os dias'
  if (dias.length === 0) return 'nenhum dia'
  const nomes = dias.map((dia) => NOMES_DIAS[dia] ?? '')
  const seguidos = dias.every((dia, i) => i === 0 || dia === (dias[i - 1] ?? dia) + 1)
  return seguidos && dias.length > 2 ? `${nomes[0]} a ${nomes.at(-1)}` : nomes.join(', ')
}
