import * as frases from './frases'
import { lista, usaPalavra } from './palavras'

const ENTRE_ASPAS_OU_COLCHETES = /'[^']*'|"[^"]*"|\[(?:[^\]]|\]\])*\]/g
const PARENTESE_DE_DENTRO = /\([^()]*\)/g
const SELECT_SOLTO = /(?<![\w$@]|\b(?:union|all|except|intersect)\s+)select(?![\w$])/gi

const COMECAM_UM_COMANDO = lista(`
  insert update delete merge set kill dbcc checkpoint reconfigure deny disable enable add dump save setuser
  revert readtext writetext updatetext send receive conversation open close print raiserror throw if while
  goto return`)

/** O SQL Server não precisa de ";" entre dois comandos: `select 1 kill 52` são dois. */
export function recusaDoSqlServer(sql: string): string | undefined {
  const codigo = sql.replace(ENTRE_ASPAS_OU_COLCHETES, " '' ")
  // Desfazer a transação não devolve o número tirado de uma sequência.
  if (/^(?:select|with)/i.test(codigo) && /next\s+value\s+for/i.test(codigo))
    return frases.leituraQueEscreve('next value for')

  const semOPrimeiro = codigo.replace(/^(?:insert|delete|update(.*?)\bset\b)/is, '$1')
  const outro = usaPalavra(semOPrimeiro, COMECAM_UM_COMANDO)
  if (outro) return frases.outroComando(outro)

  const selects = foraDosParenteses(codigo).match(SELECT_SOLTO)?.length ?? 0
  return selects > (/^(?:update|delete)/i.test(codigo) ? 0 : 1) ? frases.outroComando('select') : undefined
}

function foraDosParenteses(codigo: string): string {
  const deFora = codigo.replace(PARENTESE_DE_DENTRO, " '' ")
  return deFora === codigo ? codigo : foraDosParenteses(deFora)
}
