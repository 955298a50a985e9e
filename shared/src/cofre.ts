export const MINIMO_DO_APELIDO = 2

/** Uma senha de site como a tela a vê: sem a senha. */
export type CredencialNaTela = {
  id: string
  apelido: string
  usuario: string
  /** Onde ela pode ser digitada, com os subdomínios de cada um. */
  dominios: string[]
  criadaEm: string
  usadaEm?: string
}

/** `danificado`: as que havia se perderam, e o gestor as cadastra de novo. */
export type CofreNaTela = { danificado: boolean; credenciais: CredencialNaTela[] }

/** Com `id`, troca a credencial que o tem. Cada domínio pode vir como um endereço inteiro. */
export type EntradaDoCofre = {
  id?: string
  apelido: string
  usuario: string
  senha: string
  dominios: string[]
}

export type CredencialGuardada = { ok: true; id: string } | { ok: false; erro: string }
