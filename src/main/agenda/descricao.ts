import { diaLocal, partesNoFuso } from '#main/base/fuso'
import { doisDigitos } from '#main/base/tempo'
import type { EventoDaAgenda } from './eventos'
import { ultimoDia } from './periodo'

type EventoNumerado = EventoDaAgenda & { numero?: number }
type Duracao = Pick<EventoDaAgenda, 'inicio' | 'fim' | 'diaInteiro'>

export function descreverEventos(eventos: readonly EventoNumerado[], fuso: string): string {
  if (eventos.length === 0) return 'Nenhum compromisso nesse período.'
  return eventos.map((evento) => linhaDoEvento(evento, fuso)).join('\n')
}

export const quando = (inicio: string, fim: string, fuso: string): string =>
  pontasDe({ inicio, fim, diaInteiro: false }, fuso).join(' às ')

/** "03/09 15:00"; o que não se deixa ler volta como veio. */
export function horaLocal(iso: string, fuso: string): string {
  const partes = partesNoFuso(fuso, new Date(iso))
  return partes ? `${partes.day}/${partes.month} ${partes.hour}:${partes.minute}` : iso
}

/** Do começo ao fim: quem lê só o começo de umas férias cancela três semanas por um dia. */
export function quandoInteiro(evento: Duracao, fuso: string): string {
  const [comeco, termino] = pontasDe(evento, fuso)
  if (!evento.diaInteiro) return `${comeco} às ${termino}`
  return comeco === termino ? `${comeco} (dia inteiro)` : `${comeco} a ${termino} (dias inteiros)`
}

/** O fim só perde a data quando é no mesmo dia; no dia inteiro não há hora, e ele vai até o fim do último. */
export function pontasDe({ inicio, fim, diaInteiro }: Duracao, fuso: string): [string, string] {
  if (diaInteiro) return [diaEMes(inicio), diaEMes(fim ? ultimoDia(fim) : inicio)]
  const [comeco, termino] = [new Date(inicio), new Date(fim)]
  if (Number.isNaN(comeco.getTime()) || Number.isNaN(termino.getTime())) return [inicio, fim]
  const noMesmoDia = diaEm(comeco, fuso) === diaEm(termino, fuso)
  return [horaLocal(inicio, fuso), noMesmoDia ? soHora(fim, fuso) : horaLocal(fim, fuso)]
}

const diaEMes = (data: string): string => data.split('-').slice(1).reverse().join('/')

function diasDe(inicio: string, fim: string): string {
  const ultimo = fim && ultimoDia(fim)
  return ultimo > inicio ? `${inicio} a ${ultimo}` : inicio
}

function soHora(iso: string, fuso: string): string {
  const partes = partesNoFuso(fuso, new Date(iso))
  return partes ? `${partes.hour}:${partes.minute}` : iso
}

/** AAAA-MM-DD. */
export function diaEm(instante: Date, fuso: string): string {
  const { ano, mes, dia } = diaLocal(fuso, instante)
  return `${ano}-${doisDigitos(mes)}-${doisDigitos(dia)}`
}

function linhaDoEvento(evento: EventoNumerado, fuso: string): string {
  const { numero, inicio, fim, titulo, local, convidados, organizador, daSerie } = evento
  const marca = numero ? `[${numero}]` : '•'
  const deQuem = organizador ? ` · quem organiza: ${organizador}` : ''
  const serie = daSerie ? ' · se repete' : ''
  if (evento.diaInteiro) return `${marca} ${diasDe(inicio, fim)} — ${titulo} (dia inteiro)${deQuem}${serie}`
  const onde = local ? ` · local: ${local}` : ''
  const comQuem = convidados.length > 0 ? ` · com ${convidados.join(', ')}` : ''
  return `${marca} ${quando(inicio, fim, fuso)} — ${titulo}${onde}${comQuem}${deQuem}${serie}`
}
