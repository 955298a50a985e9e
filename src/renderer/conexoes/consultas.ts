export function camposDe<Campo>(consulta: { parametros?: Campo[] | null }): Campo[] {
  return Array.isArray(consulta.parametros) ? consulta.parametros : []
}

/** `null` quer dizer que a conexão veio sem a lista de consultas salvas. */
export function consultasDe<Consulta>(conexao: { consultas?: Consulta[] | null }): Consulta[] | null {
  return Array.isArray(conexao.consultas) ? conexao.consultas : null
}
