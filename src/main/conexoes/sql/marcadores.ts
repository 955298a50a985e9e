import type { Dialeto } from '#shared/conexoes'

/** Uma aspa dobrada lê-se como dois trechos seguidos, o que dá no mesmo; o que não fecha vai até o fim. */
export const ENTRE_ASPAS = /'[^']*'?|"[^"]*"?|`[^`]*`?/g

const MARCADOR = new RegExp(`${ENTRE_ASPAS.source}|::|:([a-z_]\\w*)`, 'gi')

/** O que não leva número pede o valor de novo a cada vez que aparece. */
const MARCADORES: Record<Dialeto, { sinal: string; numerado: boolean }> = {
  postgres: { sinal: '$', numerado: true },
  mysql: { sinal: '?', numerado: false },
  sqlserver: { sinal: '@p', numerado: true },
}

/** Para saber as colunas de uma consulta sem procurar ninguém: nada é igual a um nulo. */
export const semValores = (sql: string): string =>
  sql.replace(MARCADOR, (trecho, escrito: string | undefined) => (escrito ? 'null' : trecho))

/** Troca cada `:nome` pelo marcador do dialeto; os valores vão à parte, na `ordem`, e nunca entram no texto. */
export function marcadoresDoSql(sql: string, dialeto: Dialeto): { texto: string; ordem: string[] } {
  const { sinal, numerado } = MARCADORES[dialeto]
  const ordem: string[] = []
  const texto = sql.replace(MARCADOR, (trecho, escrito: string | undefined) => {
    if (!escrito) return trecho
    const nome = escrito.toLowerCase()
    if (!numerado || !ordem.includes(nome)) ordem.push(nome)
    return numerado ? `${sinal}${ordem.indexOf(nome) + 1}` : sinal
  })
  return { texto, ordem }
}
