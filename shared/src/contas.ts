/** Uma conta lembrada neste computador; a chave dela nunca chega à página. */
export type ContaNaTela = {
  id: string
  cliente: string
  ultimoAcessoEm: string
  ativa: boolean
  /** Fechada, com números de WhatsApp que ela atendia. */
  deixouDeAtender: boolean
}

export const BOAS_VINDAS = '🐜 Talvim ligado'

export type DadosDaConta = { nome: string; email: string; documento: string }

export type ContaCriada = { ok: true; chave: string } | { ok: false; erro: string }

/** `offline`: o serviço não respondeu, e ninguém sabe se a chave vale. */
export type ChaveNaoConferida = { ok: false; motivo: 'recusada' | 'offline' }

export type Entrada = { ok: true; cliente: string } | ChaveNaoConferida

export type EstadoDaConta = { ativa: true; cliente: string } | { ativa: false; erro?: 'recusada' }

export type DadosApagados = { ok: true } | { ok: false; erro: string }

/** Entrar de novo não adianta: a chave seria a mesma. */
export const chaveNaoAceita = (contatoDoSuporte: string): string =>
  `O serviço do Talvim não está aceitando a chave da sua conta. Escreva para ${contatoDoSuporte}; os seus dados continuam aqui.`
