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

/** O primeiro campo que ainda impede o cadastro; nada, quando ele pode seguir. */
export function oQueFaltaNaConta({ nome, email, documento }: DadosDaConta): string | undefined {
  if (nome.trim().length < 2) return 'Falta o seu nome ou o da empresa.'
  if (!FORMA_DE_EMAIL.test(email)) return 'Falta um e-mail completo, com @ e ponto.'
  if (soDigitos(documento).length < MINIMO_DOCUMENTO) return 'Falta o CPF (11 dígitos) ou o CNPJ (14).'
  return undefined
}
