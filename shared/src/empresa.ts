export type PessoaDaEmpresa = { nome: string; quemE: string; chatId?: string }

/** `logo` é o nome do arquivo que ele escolheu. */
export type MarcaDaEmpresa = { logo?: string; cores?: string[]; fonte?: string; estilo?: string }

/** O que toda Obrela sabe da empresa desde a primeira mensagem. */
export type MemoriaEmpresa = {
  nome: string
  oQueFaz: string
  tomDeVoz: string
  naoQuero: string[]
  pessoas: PessoaDaEmpresa[]
  regras: string[]
  cnpj?: string
  fundadaEm?: string
  fundador?: string
  missao?: string
  valores?: string
  proposito?: string
  site?: string
  marca?: MarcaDaEmpresa
  atualizadoEm: string
}

/** Quanto da ficha cabe no pedido de uma execução. */
export const TETO_TOKENS_EMPRESA = 1000
export const MAX_NAO_QUERO = 3
