import { once } from 'node:events'
import type { Socket } from 'node:net'
import mysql from 'mysql2'
import { codigoDoErro, ignorar } from '#main/base/erros'
import { deslocamentoDoFuso, fusoDoComputador } from '#main/base/fuso'
import { ENTRE_ASPAS } from '#main/conexoes/sql/marcadores'
import type { Tabela } from '#main/conexoes/tabela'
import { trocouUmValor } from './avisos'
import { Coletor, comoFoiGravado } from './coletor'
import { ValorTrocado } from './falhas'
import type { Motor, PedidoAoBanco } from './pedido'

const COMECO_DA_VERSAO = 5
const DA_VERSAO_AS_CAPACIDADES = 14
const CAPAZ_DE_TLS = 0x800
/** O máximo dos dois servidores. */
const TETO_DE_AVISOS = 65_535
/** Em um `limit` só cabe o marcador sozinho. */
const MARCADOR = new RegExp(
  `${ENTRE_ASPAS.source}|\\b(?:limit|offset|first|next)\\s+[?\\d]+(?:\\s*,\\s*\\?)?|\\?`,
  'gi',
)
const AJUSTE_RECUSADO = ['ER_WRONG_VALUE_FOR_VAR', 'ER_UNKNOWN_SYSTEM_VARIABLE', 'ER_PARSE_ERROR']

export const consultar: Motor = async (recebido, ligacao) => {
  const pedido = { ...recebido, sql: comAvisoNoIndice(recebido.sql) }
  const soquete = ligacao.novoSoquete().on('error', ligacao.caiu).connect(pedido.porta, pedido.host)
  const conexao = abrirCliente(pedido, soquete).on('error', ligacao.caiu)
  // Antes que o cliente a leia: tentar o TLS e desistir deixaria um aviso no servidor a cada consulta.
  soquete.prependOnceListener('data', (saudacao: Buffer) => {
    if (naoTemTls(saudacao)) conexao.config.ssl = undefined
  })
  const [{ serverVersion }] = await once(conexao, 'connect')
  try {
    const lida =
      serverVersion.includes('MariaDB') && !pedido.escrita && (await lerEmUmComando(conexao, pedido))
    if (lida) return lida
    await comandar(conexao, ajustesDaSessao(pedido))
    if (pedido.escrita) return await escrever(conexao, pedido)
    await comandar(conexao, 'START TRANSACTION READ ONLY')
    return await ler(conexao, pedido)
  } finally {
    // Sem esperar: no teto, a despedida só sairia depois de chegar o resultado inteiro.
    conexao.end(ignorar)
  }
}

/** Em uma coluna com índice, o servidor troca o valor de um marcador sem avisar; o de uma função, não. */
const comAvisoNoIndice = (sql: string): string =>
  sql.replace(MARCADOR, (trecho) => (trecho === '?' ? 'concat(?)' : trecho))

function abrirCliente(pedido: PedidoAoBanco, soquete: Socket): mysql.Connection {
  const verificar = !pedido.confiarNoCertificado
  return mysql.createConnection({
    ssl: { rejectUnauthorized: verificar, verifyIdentity: verificar },
    host: pedido.host,
    port: pedido.porta,
    database: pedido.base,
    user: pedido.usuario,
    password: pedido.segredo,
    stream: soquete,
    // O prazo de quem chama o motor já cobre a entrada.
    connectTimeout: 0,
    multipleStatements: false,
    namedPlaceholders: false,
    rowsAsArray: true,
    dateStrings: true,
    jsonStrings: true,
    supportBigNumbers: true,
    bigNumberStrings: true,
  })
}

function naoTemTls(saudacao: Buffer): boolean {
  const fimDaVersao = saudacao.indexOf(0, COMECO_DA_VERSAO)
  const capacidades = saudacao.subarray(fimDaVersao + DA_VERSAO_AS_CAPACIDADES)
  return fimDaVersao > 0 && capacidades.length >= 2 && (capacidades.readUInt16LE() & CAPAZ_DE_TLS) === 0
}

const comandar = (conexao: mysql.Connection, sql: string): Promise<void> =>
  new Promise((resolver, rejeitar) => conexao.query(sql, (erro) => (erro ? rejeitar(erro) : resolver())))

/** O prazo tem um nome no MariaDB e outro no MySQL, e cada um só executa o comentário que é para ele. */
const ajustesDaSessao = (pedido: PedidoAoBanco): string =>
  `SET /*M!100101 max_statement_time = ${pedido.prazoMs / 1_000}, */ /*!50708 max_execution_time = ${pedido.prazoMs}, */ autocommit = 0, ${ajustesComuns(pedido)}`

/** Os avisos só vêm depois da última linha, e com este teto dá para esperá-la. A que vem a mais prova o corte. */
const ajustesComuns = ({ escrita, tetoLinhas }: PedidoAoBanco): string =>
  `time_zone = ${fusoNoServidor(new Date())}, lc_messages = 'en_US', max_error_count = ${TETO_DE_AVISOS}, sql_select_limit = ${escrita ? 'default' : tetoLinhas + 1}`

/**
 * Pelo nome, cada data vem com o horário de verão do dia dela. Muito servidor não conhece os nomes, ou tem
 * regras de outra época: se não concorda com este computador sobre a hora de agora, vale a diferença de agora.
 */
function fusoNoServidor(agora: Date): string {
  const fuso = fusoDoComputador()
  const diferenca = deslocamentoDoFuso(fuso, agora)
  const instante = `'${agora.toISOString().slice(0, 19).replace('T', ' ')}'`
  const convertido = (para: string) => `convert_tz(${instante}, '+00:00', '${para}')`
  return `if(${convertido(fuso)} = ${convertido(diferenca)}, '${fuso}', '${diferenca}')`
}

/** Com o prazo e a trava de escrita no próprio comando, poupa duas idas ao servidor. `null`: ele não os aceitou. */
async function lerEmUmComando(conexao: mysql.Connection, pedido: PedidoAoBanco): Promise<Tabela | null> {
  // Em uma transação que o servidor já abriu (`init_connect`) a trava não valeria: ali a soma dá 2, que ele recusa.
  const ajustes = `max_statement_time = ${pedido.prazoMs / 1_000}, tx_read_only = 1 + @@in_transaction, ${ajustesComuns(pedido)}`
  try {
    return await ler(conexao, { ...pedido, sql: `SET STATEMENT ${ajustes} FOR ${pedido.sql}` })
  } catch (erro) {
    if (AJUSTE_RECUSADO.includes(String(codigoDoErro(erro)))) return null
    throw erro
  }
}

/** Sempre por `execute`: o `query` põe os valores no texto, até no "?" que está entre aspas. */
async function ler(conexao: mysql.Connection, pedido: PedidoAoBanco): Promise<Tabela> {
  const coletor = new Coletor(pedido)
  let campos: mysql.FieldPacket[] = []
  await new Promise<void>((resolver, rejeitar) => {
    conexao
      .execute(pedido.sql, pedido.valores)
      .on('fields', (anunciados: mysql.FieldPacket[] = []) => {
        campos = anunciados
      })
      .on('result', (linha) => {
        if (!Array.isArray(linha)) return
        if (coletor.aceitar(linha.map((valor, coluna) => legivel(valor, campos[coluna])))) return
        if (pedido.valores.length > 0) return
        conexao.pause()
        resolver()
      })
      .on('error', rejeitar)
      .on('end', resolver)
  })
  if (await trocou(conexao, pedido)) throw new ValorTrocado()
  return { ...coletor.tabela, colunas: campos.map(({ name }) => name) }
}

async function escrever(conexao: mysql.Connection, pedido: PedidoAoBanco): Promise<Tabela> {
  const [resposta] = await conexao
    .promise()
    .execute<mysql.ResultSetHeader | mysql.RowDataPacket[]>(pedido.sql, pedido.valores)
  const linhas = Array.isArray(resposta)
  const afetadas = linhas ? resposta.length : Number(resposta.affectedRows)
  if ((linhas || resposta.warningStatus > 0) && (await trocou(conexao, pedido))) {
    const [{ warningStatus }] = await conexao.promise().query<mysql.ResultSetHeader>('ROLLBACK')
    // Ele também só avisa quando a tabela não tem transações.
    throw new ValorTrocado(warningStatus > 0 ? afetadas : 0)
  }
  await comandar(conexao, 'COMMIT')
  return { colunas: [], linhas: [], truncado: false, afetadas }
}

async function trocou(conexao: mysql.Connection, { valores }: PedidoAoBanco): Promise<boolean> {
  if (valores.length === 0) return false
  const [avisos] = await conexao.promise().query<mysql.RowDataPacket[][]>('SHOW WARNINGS')
  // Cheia, a lista pode ter deixado de fora o aviso que importa.
  return avisos.length >= TETO_DE_AVISOS || trocouUmValor(avisos, valores)
}

function legivel(valor: unknown, campo: mysql.FieldPacket | undefined): unknown {
  if (campo?.columnType === mysql.Types.FLOAT) return comoFoiGravado(valor)
  // O sim ou não de muitos sistemas é um BIT, que sairia como "[1 bytes]".
  if (campo?.columnType === mysql.Types.BIT && Buffer.isBuffer(valor))
    return BigInt(`0x0${valor.toString('hex')}`)
  return valor
}
