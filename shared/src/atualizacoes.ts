export type NotasDaVersao = {
  versao: string
  data: string
  bugs: string[]
  melhorias: string[]
  novidades: string[]
}

/** `historico` vem da versão mais nova para a mais antiga. */
export type EstadoDeAtualizacao = {
  instalada: string
  disponivel: string | null
  temNova: boolean
  verificadoEm: string | null
  url: string | null
  historico: NotasDaVersao[]
  offline: boolean
}
