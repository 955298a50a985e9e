export const PROVEDORES_DE_AGENDA = ['google', 'microsoft'] as const
export type IdDoProvedor = (typeof PROVEDORES_DE_AGENDA)[number]

export type ProvedorNaTela = { id: IdDoProvedor; nome: string; aviso: string }

/** Tudo o que as telas e as Obrelas sabem da conta: nunca um token. */
export type ResumoDaConta = {
  provedor: IdDoProvedor
  nomeDoProvedor: string
  email: string
  conectadaEm: string
}

export type EstadoDaAgenda =
  | { situacao: 'sem-configuracao' }
  | { situacao: 'sem-cofre' }
  | { situacao: 'desconectada'; disponiveis: ProvedorNaTela[] }
  | { situacao: 'conectada'; conta: ResumoDaConta }

export type ResultadoDaConexao = { ok: true; conta: ResumoDaConta } | { ok: false; motivo: string }

export type ResultadoDaDesconexao = {
  ok: true
  /** Só quando o provedor confirmou. */
  revogado: boolean
  /** Onde o gestor tira o acesso à mão; ausente quando não havia conta. */
  ondeRevogar?: string
  cancelado?: boolean
}
