import type { DadosDaConta } from '#shared/contas'
import { soDigitos } from '../formatos/digitos'

const DIA_MS = 86_400_000
const MINIMO_DOCUMENTO = 11
const FORMA_DE_EMAIL = /.@.+\../s

/** Conta períodos de 24 horas, não dias do calendário. */
export function quandoFoi(iso: string, agora: number): string {
  const momento = new Date(iso)
  if (Number.isNaN(momento.getTime())) return 'nunca usada aqui'
  const dias = Math.floor((agora - momento.getTime()) / DIA_MS)
  if (dias <= 0) return 'usada hoje'
  if (dias === 1) return 'usada ontem'
  if (dias < 30) return `usada há ${dias} dias`
  return `usada em ${momento.toLocaleDateString('pt-BR', { day: '2-digit', month: '2-digit', year: 'numeric' })}`
}

export function contaCompleta({ nome, email, documento }: DadosDaConta): boolean {
  const digitos = soDigitos(documento).length
  return nome.trim().length >= 2 && FORMA_DE_EMAIL.test(email) && digitos >= MINIMO_DOCUMENTO
}
