import type { Dialeto } from '#shared/conexoes'
import * as frases from './frases'
import { funcaoForaDaLista } from './funcoes'
import { marcadoresDoSql } from './marcadores'
import { contemPalavra, PALAVRAS_DE_ESCRITA_NO_SQL, PALAVRAS_PROIBIDAS_NO_SQL, usaPalavra } from './palavras'
import { recusaDoPostgres } from './postgres'
import { recusaDoSqlServer } from './sqlserver'

type Classificacao = { ok: true; classe: 'leitura' | 'escrita' } | { ok: false; erro: string }

const TETO_SQL = 4_000

/** Com o parêntese logo depois, é a função que troca um texto; `replace into` escreve. */
const CHAMADA_DE_REPLACE = /(?<![\w$])replace(?=\s*\()/gi

/** O que só um dialeto entende, além do que se recusa em todos. */
const RECUSAS: Record<Dialeto, (sql: string) => string | undefined> = {
  postgres: recusaDoPostgres,
  mysql: () => undefined,
  sqlserver: recusaDoSqlServer,
}

/** Os de controle e de formato, menos as quebras de linha e o tab, e as letras que parecem um branco. */
export const INVISIVEL_NO_SQL =
  /(?![\n\r\t])\p{C}|[\u115F\u1160\u2800\u3164\uFFA0]|\u034F|\u17B4|\u17B5|[\u180B-\u180F]/u

/** Todo SQL passa por aqui antes de ir a um banco. É um exame do texto, não um analisador: na dúvida, recusa. */
export function classificarSql(bruto: string, dialeto: Dialeto): Classificacao {
  const inteiro = bruto.trim()
  if (!inteiro) return recusar(frases.VAZIO)
  if (inteiro.length > TETO_SQL) return recusar(frases.longoDemais(TETO_SQL))
  if (INVISIVEL_NO_SQL.test(inteiro)) return recusar(frases.INVISIVEL)
  if (/--|\/\*|\*\/|#/.test(inteiro)) return recusar(frases.COMENTARIO)

  const sql = inteiro.replace(/;$/, '')
  if (sql.includes(';')) return recusar(frases.DOIS_COMANDOS)
  const proibida = usaPalavra(sql, PALAVRAS_PROIBIDAS_NO_SQL)
  if (proibida) return recusar(frases.palavraProibida(proibida))
  const funcao = funcaoForaDaLista(sql)
  if (funcao) return recusar((funcao.chamada ? frases.funcaoProibida : frases.parenteseDepoisDe)(funcao.nome))

  const classificacao = pelaPrimeiraPalavra(sql)
  const erro = classificacao.ok && recusaDoDialeto(sql, dialeto)
  return erro ? recusar(erro) : classificacao
}

const recusar = (erro: string): Classificacao => ({ ok: false, erro })

function pelaPrimeiraPalavra(sql: string): Classificacao {
  const primeira = /^[a-z_]*/i.exec(sql)?.[0].toLowerCase() ?? ''
  switch (primeira) {
    case 'select':
    case 'with': {
      const escrita = usaPalavra(sql.replace(CHAMADA_DE_REPLACE, ''), PALAVRAS_DE_ESCRITA_NO_SQL)
      return escrita ? recusar(frases.leituraQueEscreve(escrita)) : { ok: true, classe: 'leitura' }
    }
    case 'insert':
      return { ok: true, classe: 'escrita' }
    case 'update':
    case 'delete':
      return contemPalavra(sql, ['where'])
        ? { ok: true, classe: 'escrita' }
        : recusar(frases.semWhere(primeira))
    default:
      return recusar(frases.comecoDesconhecido(primeira))
  }
}

function recusaDoDialeto(sql: string, dialeto: Dialeto): string | undefined {
  // O texto que o banco vai ler: um marcador chamado ":order" não é a palavra ORDER.
  return RECUSAS[dialeto](marcadoresDoSql(sql, dialeto).texto)
}
