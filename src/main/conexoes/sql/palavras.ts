export const lista = (palavras: string): readonly string[] => palavras.trim().split(/\s+/)

export const PALAVRAS_PROIBIDAS_NO_SQL = lista(`
  drop truncate alter create grant revoke attach detach vacuum reindex cluster comment rename copy load
  infile outfile dumpfile bulk openrowset opendatasource openquery xp_cmdshell sp_executesql pg_read_file
  pg_ls_dir pg_sleep pg_terminate_backend lo_import lo_export dblink benchmark waitfor sleep shutdown backup
  restore prepare deallocate declare execute exec call savepoint begin commit rollback lock unlock listen
  notify reset use grants`)

export const PALAVRAS_DE_ESCRITA_NO_SQL = lista('insert update delete merge replace upsert into set')

export const FUNCOES_DE_LEITURA_NO_SQL = lista(`
  count sum avg min max stddev variance array_agg string_agg row_number rank dense_rank ntile lag lead
  first_value last_value
  coalesce nullif greatest least ifnull isnull nvl iif
  upper lower initcap trim btrim ltrim rtrim length char_length character_length substring substr replace
  regexp_replace translate concat concat_ws left right lpad rpad position strpos split_part reverse repeat md5
  round floor ceil ceiling abs mod power sqrt sign trunc
  now current_date current_time current_timestamp getdate sysdate curdate curtime date time year month day
  hour minute second date_trunc date_part datepart extract age datediff dateadd to_char to_date to_timestamp
  to_number date_format str_to_date timestampdiff unix_timestamp
  cast convert json_extract json_value`)

export const SINTAXE_ANTES_DO_PARENTESE = lista(`
  in values on and or not where having select from when then else case end by as over partition order group
  exists all any some between like union join using with distinct is null if returning limit offset fetch`)

export const NOME_DE_TABELA_DEPOIS_DE = lista('into as table update')

/** A primeira da lista que está inteira no texto. O "$" faz parte de um nome; um acento, não. */
export function contemPalavra(texto: string, palavras: readonly string[]): string | undefined {
  const presentes = new Set(texto.match(/[\w$]+/g)?.map((palavra) => palavra.toLowerCase()))
  return palavras.find((palavra) => presentes.has(palavra))
}

/** Também a que vem colada a um número: para os bancos, "1e0into" e "1drop" são duas coisas. */
export function usaPalavra(sql: string, palavras: readonly string[]): string | undefined {
  const coladas = (sql.match(/(?<![\w$])[\d$][\w$.]*/g) ?? []).flatMap((numero) =>
    numero.toLowerCase().split('.'),
  )
  return (
    contemPalavra(sql, palavras) ??
    palavras.find((palavra) => coladas.some((colada) => colada.endsWith(palavra)))
  )
}
