import { executarNoBanco } from '#main/conexoes/bancos/consultas'
import { type UsoDeConexao, type UsoRecusado, usoRecusado } from '#main/conexoes/recusas'
import { destinoEsperandoSenha } from '#main/conexoes/registro/liberadas'
import { marcadoresDoSql } from '#main/conexoes/sql/marcadores'
import { classificarSql, INVISIVEL_NO_SQL } from '#main/conexoes/sql/portao'
import {
  type QuemUsa,
  type RegistroDeConexao,
  registroDeBanco,
  registroSemConexao,
} from '#main/conexoes/usos'
import type { Dialeto } from '#shared/conexoes'
import { bancoDeQuemCadastra, nomeNoRegistro } from './cadastro'
import { type Recusa, recusaDoCadastro } from './recusas'

const ESTRUTURA = '(estrutura)'
const TETO_DE_TABELAS = 200
const TETO_DE_COLUNAS = 150
const TETO_DO_NOME_DA_TABELA = 128

// Com as visões: o usuário mais seguro é o que só lê as que foram feitas para ele.
const TABELAS = 'SELECT table_schema, table_name FROM information_schema.tables'
const COLUNAS =
  'SELECT table_schema, column_name, data_type, is_nullable FROM information_schema.columns WHERE table_name = :tabela'
const FORA_DO_SISTEMA = "table_schema NOT IN ('pg_catalog', 'information_schema')"
/** As visões materializadas do PostgreSQL só estão no catálogo dele. */
const COLUNAS_MATERIALIZADAS =
  "SELECT schemaname, attname, typname, 'YES' FROM pg_matviews JOIN pg_class ON relname = matviewname JOIN pg_attribute ON attrelid = pg_class.oid JOIN pg_type ON pg_type.oid = atttypid WHERE relkind = 'm' AND attnum > 0 AND matviewname = :tabela"

const SQL_DE_ESTRUTURA: Record<Dialeto, { tabelas: string; colunas: string }> = {
  postgres: {
    tabelas: `${TABELAS} WHERE ${FORA_DO_SISTEMA} UNION SELECT schemaname, matviewname FROM pg_matviews ORDER BY 1, 2`,
    colunas: `SELECT * FROM (${COLUNAS} AND ${FORA_DO_SISTEMA} ORDER BY table_schema, ordinal_position) c UNION ALL ${COLUNAS_MATERIALIZADAS}`,
  },
  mysql: {
    tabelas: `${TABELAS} WHERE table_schema = :base ORDER BY table_name`,
    colunas: `${COLUNAS} AND table_schema = :base ORDER BY ordinal_position`,
  },
  sqlserver: {
    tabelas: `${TABELAS} ORDER BY table_schema, table_name`,
    colunas: `${COLUNAS} ORDER BY table_schema, ordinal_position`,
  },
}

/** As colunas da `tabela`, ou, com ela vazia, as tabelas do banco. Nunca uma linha de dado. */
export async function explorarBanco(
  entrada: QuemUsa & { banco: string; tabela: string },
): Promise<UsoDeConexao> {
  const banco = bancoDeQuemCadastra(entrada, entrada.banco)
  if ('motivo' in banco) return semBanco(entrada.banco, banco)

  const { nome, dialeto } = banco.publico
  const registro = registroDeBanco(banco.publico, ESTRUTURA, false)
  const tabela = entrada.tabela.trim()
  if (tabela.length > TETO_DO_NOME_DA_TABELA || INVISIVEL_NO_SQL.test(tabela))
    return usoRecusado(
      registro,
      'parametro',
      'esse nome de tabela é grande demais ou tem caractere invisível',
      nome,
    )

  const modelo = SQL_DE_ESTRUTURA[dialeto][tabela ? 'colunas' : 'tabelas']
  const classificado = classificarSql(modelo, dialeto)
  if (!classificado.ok || classificado.classe !== 'leitura') {
    console.error('[cadastro] o SQL de estrutura do app não passou no validador de leitura')
    const detalhe = 'a consulta de estrutura do próprio app não passou na conferência de segurança'
    return usoRecusado(registro, 'banco', detalhe, nome)
  }
  const { texto: sql, ordem } = marcadoresDoSql(modelo, dialeto)
  const valores = ordem.map((marca) => (marca === 'base' ? banco.base : tabela))
  const tetoLinhas = tabela ? TETO_DE_COLUNAS : TETO_DE_TABELAS
  return executarNoBanco(banco, { registro, nome, sql, valores, escrita: false, tetoLinhas })
}

export const registroDaEstruturaRecusada = (banco: string): RegistroDeConexao => ({
  ...registroSemConexao(ESTRUTURA, 'banco'),
  conexao: nomeNoRegistro(banco),
  motivo: 'desconhecida',
})

function semBanco(nome: string, { motivo }: Recusa): UsoRecusado {
  const registro = { ...registroDaEstruturaRecusada(nome), destino: destinoEsperandoSenha(nome) }
  return {
    ok: false,
    registro: motivo === 'sem-permissao' ? registro : { ...registro, motivo },
    recusa: recusaDoCadastro(motivo, '', registro.conexao),
  }
}
