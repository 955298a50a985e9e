/*
 * Turns one raw saved query into its public description plus the SQL to run, or into the first
 * problem found. The connection it belongs to supplies the dialect, the permission to write and
 * the default row ceiling. The SQL is classified first, then compared with the write flags, and
 * its markers are matched against the declared parameters.
 */
import { apara, ehRegistro, listaDe } from '#main/base/texto'
import type { BancoPublico, ConsultaPublica } from '#main/conexoes/publicas'
import { marcadoresDoSql } from '#main/conexoes/sql/marcadores'
import { classificarSql } from '#main/conexoes/sql/portao'
import { NOME_DE_CONEXAO, type ParametroDeConsulta } from '#shared/conexoes'
import {
  aceito,
  comRotulo,
  descricaoDe,
  emMinusculas,
  type Interpretado,
  type Linha,
  lerLinhasDe,
  lerParametro,
  rejeitado,
  tetoDeLinhas,
} from './campos'

export type ConsultaCadastrada = { publico: ConsultaPublica; sql: string }

export function interpretarConsulta(linha: unknown, banco: BancoPublico): Interpretado<ConsultaCadastrada> {
  if (!ehRegistro(linha)) return rejeitado('consulta que não é um objeto.')
  const nome = emMinusculas(linha.nome)
  if (!NOME_DE_CONEXAO.test(nome)) return rejeitado(`consulta com nome inválido ("${nome || '(vazio)'}").`)
  const rotulo = `consulta "${nome}"`

  const sql = apara(linha.sql)
  const classificado = classificarSql(sql, banco.dialeto)
  if (!classificado.ok) return rejeitado(`${rotulo}: ${classificado.erro}.`)
  const escrita = classificado.classe === 'escrita'
  // Writing takes two consents, on the query and on the connection, and only a literal `true`
  // counts on the query.
  if (escrita && linha.escrita !== true) {
    // For `delete from pedidos`, the first 12 characters give `DELETE FROM `, enough to recognise
    // the statement.
    const comeco = sql.slice(0, 12).toUpperCase()
    return rejeitado(
      `${rotulo}: o SQL escreve (${comeco}…), então o cadastro dela precisa de "escrita": true.`,
    )
  }
  if (escrita && !banco.escrita) {
    return rejeitado(
      `${rotulo} escreve, mas a conexão está como somente-leitura. Marque "escrita": true também na conexão se é isso mesmo.`,
    )
  }
  if (!escrita && linha.escrita === true) {
    return rejeitado(`${rotulo}: está marcada como "escrita" mas o SQL é de leitura.`)
  }
  const parametros = comRotulo(
    rotulo,
    lerParametros(linha.parametros, marcadoresDoSql(sql, banco.dialeto).ordem),
  )
  if (!parametros.ok) return parametros

  // `consultaSoDoGestor` reads the flag from the raw line, which is sound only here: the checks
  // above have made it agree with the classified SQL.
  const publico: ConsultaPublica = {
    nome,
    conexao: banco.nome,
    descricao: descricaoDe(linha),
    escrita,
    somenteGestor: consultaSoDoGestor(linha),
    parametros: parametros.valor,
    linhasDe: lerLinhasDe(linha.linhasDe),
    tetoLinhas: tetoDeLinhas(linha.tetoLinhas, banco.tetoLinhas),
  }
  return aceito({ publico, sql })
}

/** A que escreve só vale em atendimento quando o gestor abriu com todas as letras. */
export const consultaSoDoGestor = ({ escrita, somenteGestor }: Linha): boolean =>
  escrita === true ? somenteGestor !== false : somenteGestor === true

/**
 * Markers and parameters must match both ways. `select :cpf` with no parameter fails, and so does
 * a declared `cpf` that appears only inside a quoted `':cpf'`.
 */
function lerParametros(lista: unknown, marcas: string[]): Interpretado<ParametroDeConsulta[]> {
  const parametros: ParametroDeConsulta[] = []
  const declarado = (nome: string) => parametros.some((parametro) => parametro.nome === nome)
  for (const item of listaDe(lista)) {
    // The list built so far goes along so that a repeated name is refused.
    const lido = lerParametro(item, parametros)
    if (!lido.ok) return lido
    parametros.push(lido.valor)
  }

  const solta = marcas.find((marca) => !declarado(marca))
  if (solta) return rejeitado(`o SQL usa :${solta} e não existe parâmetro com esse nome.`)
  for (const { nome, obrigatorio } of parametros) {
    if (!marcas.includes(nome)) return rejeitado(`o parâmetro "${nome}" não aparece como :${nome} no SQL.`)
    if (!obrigatorio) {
      return rejeitado(
        `o parâmetro "${nome}" não pode ser opcional (todo :marcador do SQL precisa de valor).`,
      )
    }
  }
  return aceito(parametros)
}
