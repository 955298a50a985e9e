import * as frases from './frases'
import { contemPalavra, lista } from './palavras'

/** Um texto, um nome entre aspas, um número ou marcador, um nome, ou qualquer outro sinal. */
const PECA = /'[^']*'|(?:"[^"]*")+|\$\d+|\d+\.?\d*(?:e[+-]?\d+)?|[a-z_\u0080-\uFFFF][\w$\u0080-\uFFFF]*|\S/gi
const NOME = /^["a-z_\u0080-\uFFFF]/

const VISOES_DE_ARQUIVO = lista('pg_hba_file_rules pg_ident_file_mappings pg_file_settings')
/** As que leem arquivos, param o servidor ou prendem algo, com um só argumento; outras já são palavras proibidas. */
const FUNCOES_DO_SERVIDOR = lista(`
  lo_close lo_creat lo_create lo_get lo_tell lo_tell64 lo_unlink pg_advisory_lock pg_advisory_lock_shared
  pg_advisory_unlock pg_advisory_unlock_shared pg_advisory_xact_lock pg_advisory_xact_lock_shared
  pg_backup_start pg_backup_stop pg_cancel_backend pg_create_physical_replication_slot
  pg_create_restore_point pg_current_logfile pg_drop_replication_slot pg_import_system_collations
  pg_log_backend_memory_contexts pg_ls_tmpdir pg_promote pg_read_binary_file pg_sleep_for pg_sleep_until
  pg_stat_file pg_try_advisory_lock pg_try_advisory_lock_shared pg_try_advisory_xact_lock
  pg_try_advisory_xact_lock_shared`)
const FUNCOES_SEM_PARENTESE = lista(`
  user current_user session_user system_user current_role current_catalog current_schema current_date
  current_time current_timestamp localtime localtimestamp`)
const FUNCOES_COM_FROM = lista('extract substring trim')
/** Só palavras reservadas: qualquer outra pode ser o apelido de uma tabela. O WITHIN GROUP é parte de uma conta. */
const ENCERRAM_O_FROM = lista('select group order returning')

/**
 * No PostgreSQL `x.f` é o mesmo que `f(x)`: chama-se uma função sem parêntese nenhum depois do nome.
 * O `x` pode ser `(valor)`, `lista[1]`, um marcador ou o apelido de uma função posta no FROM.
 */
export function recusaDoPostgres(sql: string): string | undefined {
  const pecas = (sql.match(PECA) ?? []).map((peca) => peca.toLowerCase())
  // Sem estas formas, as aspas se leem aqui como no servidor, qualquer que seja a configuração dele.
  if (/u&["']|\\'/i.test(sql) || pecas.includes('$')) return frases.ASPAS_AMBIGUAS

  const visao = contemPalavra(sql, VISOES_DE_ARQUIVO)
  if (visao) return frases.palavraProibida(visao)
  const campo = campoQueEhFuncao(pecas)
  if (campo) return frases.funcaoProibida(campo)
  const funcao = funcaoNoFrom(pecas)
  return funcao && frases.funcaoNoFrom(funcao)
}

function campoQueEhFuncao(pecas: string[]): string | undefined {
  const campo = pecas.find((peca, posicao) => {
    if (pecas[posicao - 1] !== '.' || !NOME.test(peca)) return false
    const dono = pecas[posicao - 2] ?? ''
    return /^[)\]$]/.test(dono) || FUNCOES_DO_SERVIDOR.includes(semAspas(peca))
  })
  return campo && semAspas(campo)
}

function funcaoNoFrom(pecas: string[]): string | undefined {
  const niveis = [{ noFrom: false, abertoPor: '' }]
  let cabeTabela = false
  for (const [posicao, peca] of pecas.entries()) {
    const nivel = niveis.at(-1)
    if (!nivel) return undefined
    const anterior = pecas[posicao - 1] ?? ''
    const proxima = pecas[posicao + 1]

    if (peca === '(' || peca === '[') niveis.push({ noFrom: cabeTabela, abertoPor: anterior })
    else if (peca === ')' || peca === ']') {
      niveis.pop()
      cabeTabela = false
    } else if (ENCERRAM_O_FROM.includes(peca) && !['.', 'within'].includes(anterior))
      nivel.noFrom = cabeTabela = false
    else if (abreOFrom(pecas, posicao) && !FUNCOES_COM_FROM.includes(nivel.abertoPor))
      nivel.noFrom = cabeTabela = true
    else if (peca === ',') cabeTabela = nivel.noFrom
    else if (cabeTabela && ehChamada(peca, proxima, anterior)) return semAspas(peca)
    else cabeTabela &&= peca === 'lateral' || peca === '.' || proxima === '.'
  }
  return undefined
}

function abreOFrom(pecas: string[], posicao: number): boolean {
  const ateAqui = pecas.slice(Math.max(0, posicao - 4), posicao + 1).join(' ')
  if (pecas[posicao] === 'from') return !/(?<!\.) is (?:not )?distinct from$/.test(ateAqui)
  // O USING de um DELETE traz tabelas; o de um JOIN, só nomes de colunas.
  return pecas[posicao] === 'join' || pecas[posicao] === 'using'
}

/** `public.user` é uma tabela: depois de um esquema, nenhuma função dispensa o parêntese. */
const ehChamada = (peca: string, proxima: string | undefined, anterior: string): boolean =>
  proxima === '('
    ? peca !== 'values' && peca !== 'lateral'
    : anterior !== '.' && FUNCOES_SEM_PARENTESE.includes(peca)

const semAspas = (nome: string): string => nome.replaceAll('"', '')
