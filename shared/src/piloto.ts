import type { QuemEscreveu } from '#shared/contatos'

/** `numero` ou `chatId` pode estar vazio, nunca os dois. */
export type ContatoDoPiloto = { numero: string; apelido: string; em: string; chatId: string }

/** `ligadoEm` traz os números da empresa em teste; `atualizadoEm` vazio é nunca configurado. */
export type ConfigPiloto = { ligadoEm: number[]; contatos: ContatoDoPiloto[]; atualizadoEm: string }

/** `recusados` conta os contatos enviados que ficaram de fora de `config`. */
export type PilotoSalvo = { config: ConfigPiloto; recusados: number }

export type CandidatoAoPiloto = QuemEscreveu & { liberado: boolean }

export const TETO_CONTATOS_PILOTO = 20
export const TETO_CARACTERES_APELIDO = 40

/** Por que o piloto deixa passar ou segura uma conversa. */
export type MotivoQueLibera = 'modo-desligado' | 'na-lista' | 'gestor' | 'grupo-guardado'
export type MotivoQueSegura = 'fora-da-lista' | 'sem-numero' | 'grupo'
