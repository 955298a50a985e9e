import type { Dialeto } from '#shared/conexoes'

/** Uma aspa dobrada lê-se como dois trechos seguidos, o que dá no mesmo; o que não fecha vai até o fim. */
export const ENTRE_ASPAS = /'[^']*'?|"[^"]*"?|`[^`]*`?/g

const MARCADOR = new RegExp(`${ENTRE_ASPAS.source}|::|:([a-z_]\\w*)`, 'gi')

/** Troca cada `:nome` pelo marcador do dialeto; os valores vão à parte, na `ordem`, e nunca entram no texto. */
export function marcadoresDoSql(sql: string, dialeto: Dialeto): { texto: string; ordem: string[] } {
  const ordem: string[] = []
  const texto = sql.replace(MARCADOR, (trecho, escrito: string | undefined) => {
    if (!escrito) return trecho
    const nome = escrito.toLowerCase()
    if (dialeto === 'mysql' || !ordem.includes(nome)) ordem.push(nome)
    const numero = ordem.indexOf(nome) + 1
    return { mysql: '?', postgres: `$${numero}`, sqlserver: `@p${numero}` }[dialeto]
  })
  return { texto, ordem }
}
