import iconv from 'iconv-lite'
import pg from 'pg'
import type { PedidoAoBanco } from './pedido'

/** O erro de quem recebe letras de uma base antiga, que as guarda sem dizer em que codificação. */
export const NAO_E_UTF8 = '22021'

const { TEXT, VARCHAR, BPCHAR } = pg.types.builtins
const DE_TEXTO: number[] = [TEXT, VARCHAR, BPCHAR]

/** Ou um nome entre aspas, para que uma aspa simples dentro dele não comece um texto. */
const TEXTO_NO_SQL = /"[^"]*"|'(?:[^']|'')*'/g

export type PedidoEmBytes = Omit<PedidoAoBanco, 'valores'> & {
  valores: (string | Buffer)[]
  /** Ausente: a da ligação, que é UTF-8. */
  codificacao?: 'LATIN1'
}

export const foraDoAscii = (valor: string): boolean => /[^\0-\x7f]/.test(valor)

export async function semCodificacao(cliente: pg.Client): Promise<boolean> {
  const { rows } = await cliente.query('SHOW server_encoding')
  return rows[0]?.server_encoding === 'SQL_ASCII'
}

/** O servidor não converte nada em uma base assim: é a consulta que passa cada texto para UTF-8. */
export async function lerEmLatin1(
  pedido: PedidoAoBanco,
  cliente: pg.Client,
  ler: (pedido: PedidoEmBytes) => Promise<pg.QueryArrayResult>,
): Promise<pg.QueryArrayResult> {
  await cliente.query('ROLLBACK')
  const valores = pedido.valores.map((valor) =>
    foraDoAscii(valor) ? iconv.encode(valor, 'windows-1252') : valor,
  )
  // Com esta codificação, ele deixa passar qualquer letra, nos dois sentidos.
  const emBytes: PedidoEmBytes = { ...pedido, valores, codificacao: 'LATIN1' }
  const consulta = pedido.sql.replace(/;\s*$/, '').replace(TEXTO_NO_SQL, textoEmBytes)
  const { fields } = await ler({ ...emBytes, sql: `select * from (${consulta}) t limit 0` })
  const colunas = fields.map(({ dataTypeID }, posicao) =>
    DE_TEXTO.includes(dataTypeID) ? emUtf8(`c${posicao}`) : `c${posicao}`,
  )
  const nomes = fields.map((_, posicao) => `c${posicao}`)
  const sql = `select ${colunas} from (${consulta}) t(${nomes})`
  return { ...(await ler({ ...emBytes, sql })), fields }
}

/** O cliente só manda o SQL em UTF-8: nele, cada letra de fora do ASCII vai pelo código. */
function textoEmBytes(texto: string): string {
  if (texto.startsWith('"') || !foraDoAscii(texto)) return texto
  const emCodigo = (letra: string) => `\\x${iconv.encode(letra, 'windows-1252').toString('hex')}`
  return `E${texto.replaceAll('\\', '\\\\').replace(/[^\0-\x7f]/gu, emCodigo)}`
}

const emUtf8 = (coluna: string): string =>
  `convert_from(convert(convert_to(${coluna}, 'SQL_ASCII'), 'WIN1252', 'UTF8'), 'SQL_ASCII')`
