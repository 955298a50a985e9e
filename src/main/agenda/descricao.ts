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

/** O fim só perde a data quando é no mesmo dia. */
export function quando(inicio: string, fim: string, fuso: string): string {
  const [comeco, termino] = [new Date(inicio), new Date(fim)]
  if (Number.isNaN(comeco.getTime()) || Number.isNaN(termino.getTime())) return `${inicio} às ${fim}`
  const noMesmoDia = diaEm(comeco, fuso) === diaEm(termino, fuso)
  return `${horaLocal(inicio, fuso)} às ${noMesmoDia ? soHora(fim, fuso) : horaLocal(fim, fuso)}`
}

/** "03/09 15:00"; o que não se deixa ler volta como veio. */
export function horaLocal(iso: string, fuso: string): string {
  const partes = partesNoFuso(fuso, new Date(iso))
  return partes ? `${partes.day}/${partes.month} ${partes.hour}:${partes.minute}` : iso
}

/** Do começo ao fim: quem lê só o começo de umas férias cancela três semanas por um dia. */
export function quandoInteiro({ inicio, fim, diaInteiro }: Duracao, fuso: string): string {
  if (!diaInteiro) return quando(inicio, fim, fuso)
  const [primeiro, ultimo] = [inicio, fim ? ultimoDia(fim) : inicio].map((dia) =>
    dia.split('-').slice(1).reverse().join('/'),
  )
  return ultimo === primeiro ? `${primeiro} (dia inteiro)` : `${primeiro} a ${ultimo} (dias inteiros)`
}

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
