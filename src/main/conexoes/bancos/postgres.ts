import pg from 'pg'
import Cursor from 'pg-cursor'
import { ignorar, mensagemDoErro } from '#main/base/erros'
import { deslocamentoDoFuso, fusoDoComputador } from '#main/base/fuso'
import { ENTRE_ASPAS } from '#main/conexoes/sql/marcadores'
import { Coletor } from './coletor'
import { codigosDaFalha } from './falhas'
import type { Ligacao, Motor, PedidoAoBanco } from './pedido'
import {
  foraDoAscii,
  lerEmLatin1,
  NAO_E_UTF8,
  type PedidoEmBytes,
  semCodificacao,
} from './postgres-em-latin1'

const SERVIDOR_SEM_TLS = 'The server does not support SSL connections'

// Convertidos pelo cliente, as horas mudariam de fuso e os números longos de um JSON perderiam dígitos.
const { DATE, TIMESTAMP, TIMESTAMPTZ, INTERVAL, JSON: JSON_EM_TEXTO, JSONB, TEXT } = pg.types.builtins
const COMO_TEXTO = [DATE, TIMESTAMP, TIMESTAMPTZ, INTERVAL, JSON_EM_TEXTO, JSONB]
/** Em `concat('%', :nome, '%')` qualquer tipo serviria, e ele não escolhe um. */
const TIPO_INDEFINIDO = '42P18'
const FUSO_DESCONHECIDO = '22023'
/** As listas de datas, de horas com e sem fuso, de intervalos e de decimais. */
const COMO_LISTA_DE_TEXTOS = [1182, 1115, 1185, 1187, 1231]
const LISTA_DE_TEXTOS: number = 1009

const types: pg.CustomTypesConfig = {
  getTypeParser: (tipo) => {
    if (COMO_LISTA_DE_TEXTOS.includes(tipo)) return pg.types.getTypeParser(LISTA_DE_TEXTOS)
    return pg.types.getTypeParser(COMO_TEXTO.includes(tipo) ? TEXT : tipo)
  },
}

export const consultar: Motor = async (pedido, ligacao) => {
  const cliente = await conectar(pedido, ligacao, { rejectUnauthorized: !pedido.confiarNoCertificado }).catch(
    (erro: unknown) => {
      // Qualquer outra falha do TLS pode ser alguém no caminho, esperando a senha em claro.
      if (mensagemDoErro(erro) !== SERVIDOR_SEM_TLS) throw erro
      return conectar(pedido, ligacao, false)
    },
  )
  try {
    const { fields, rows, rowCount } = await responder(cliente, pedido)
    const coletor = new Coletor(pedido)
    for (const linha of rows) if (!coletor.aceitar(linha)) break
    const afetadas = pedido.escrita ? (rowCount ?? undefined) : undefined
    return { ...coletor.tabela, colunas: fields.map(({ name }) => name), afetadas }
  } finally {
    cliente.end(ignorar)
  }
}

async function conectar(
  pedido: PedidoAoBanco,
  ligacao: Ligacao,
  ssl: pg.ClientConfig['ssl'],
): Promise<pg.Client> {
  const cliente = new pg.Client({
    host: pedido.host,
    port: pedido.porta,
    database: pedido.base,
    user: pedido.usuario,
    // Um texto vazio faria o cliente mandar a senha de PGPASSWORD ou de ~/.pgpass.
    password: () => pedido.segredo,
    ssl,
    // Nenhum ajuste a mais aqui: quem reparte ligações entre vários clientes, como o PgBouncer, recusaria a entrada.
    application_name: 'Talvim',
    stream: ligacao.novoSoquete,
    types,
  })
  await cliente.on('error', ligacao.caiu).connect()
  return cliente
}

async function responder(cliente: pg.Client, pedido: PedidoAoBanco): Promise<pg.QueryArrayResult> {
  if (pedido.escrita) return comTiposDitos(cliente, pedido, escrever)
  const emLatin1 = () => lerEmLatin1(pedido, cliente, (outro) => comTiposDitos(cliente, outro, ler))
  try {
    const resultado = await comTiposDitos(cliente, pedido, ler)
    const talvezEmLatin1 = resultado.rows.length === 0 && [pedido.sql, ...pedido.valores].some(foraDoAscii)
    return talvezEmLatin1 && (await semCodificacao(cliente)) ? await emLatin1() : resultado
  } catch (erro) {
    if (!codigosDaFalha(erro).includes(NAO_E_UTF8)) throw erro
    return emLatin1()
  }
}

/** O valor de que o servidor não sabe o tipo vai como texto. */
async function comTiposDitos<Pedido extends PedidoEmBytes>(
  cliente: pg.Client,
  pedido: Pedido,
  fazer: (cliente: pg.Client, pedido: Pedido) => Promise<pg.QueryArrayResult>,
): Promise<pg.QueryArrayResult> {
  try {
    return await fazer(cliente, pedido)
  } catch (erro) {
    const [marcador] =
      (codigosDaFalha(erro).includes(TIPO_INDEFINIDO) && /\$\d+/.exec(mensagemDoErro(erro))) || []
    const sql = marcador ? comoTexto(pedido.sql, marcador) : pedido.sql
    if (sql === pedido.sql) throw erro
    await cliente.query('ROLLBACK')
    return comTiposDitos(cliente, { ...pedido, sql }, fazer)
  }
}

const comoTexto = (sql: string, marcador: string): string =>
  sql.replace(new RegExp(`${ENTRE_ASPAS.source}|\\$\\d+`, 'g'), (peca) =>
    peca === marcador ? `${marcador}::text` : peca,
  )

async function ler(cliente: pg.Client, pedido: PedidoEmBytes): Promise<pg.QueryArrayResult> {
  const { sql, valores, tetoLinhas } = pedido
  await comecar(cliente, pedido)
  const cursor = cliente.query(new Cursor(sql, valores, { rowMode: 'array', types }))
  const resultado = await new Promise<pg.QueryArrayResult>((resolver, rejeitar) => {
    // Uma além do teto: é ela que diz se ficou alguma de fora.
    cursor.read(tetoLinhas + 1, (erro, _linhas, lido) => (erro ? rejeitar(erro) : resolver(lido)))
  })
  await cursor.close()
  await cliente.query('ROLLBACK')
  return resultado
}

async function escrever(cliente: pg.Client, pedido: PedidoEmBytes): Promise<pg.QueryArrayResult> {
  await comecar(cliente, pedido)
  const resultado = await cliente.query({ text: pedido.sql, values: pedido.valores, rowMode: 'array' })
  await cliente.query('COMMIT')
  return resultado
}

/** Os ajustes acabam com a transação: a ligação pode ser de outro sistema logo depois. */
async function comecar(cliente: pg.Client, { escrita, prazoMs, codificacao }: PedidoEmBytes): Promise<void> {
  const comFuso = (fuso: string) =>
    [
      escrita ? 'BEGIN' : 'BEGIN TRANSACTION READ ONLY',
      `SET LOCAL statement_timeout = ${prazoMs}`,
      `SET LOCAL TIME ZONE ${fuso}`,
      // Na maioria dos servidores, 10/03 seria 3 de outubro.
      "SET LOCAL DateStyle = 'ISO, DMY'",
      ...(codificacao ? [`SET LOCAL client_encoding = '${codificacao}'`] : []),
    ].join(';')
  const fuso = fusoDoComputador()
  try {
    await cliente.query(comFuso(`'${fuso}'`))
  } catch (erro) {
    if (!codigosDaFalha(erro).includes(FUSO_DESCONHECIDO)) throw erro
    await cliente.query('ROLLBACK')
    const agora = deslocamentoDoFuso(fuso, new Date())
    await cliente.query(comFuso(`INTERVAL '${agora}' HOUR TO MINUTE`))
  }
}
