import { linhasDoEscopo } from '#main/agents/kit/escopo'
import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import { escopoDa } from '#main/agents/origens/servido'
import type { BancoPublico, ConsultaPublica, EndpointPublico, PlanilhaPublica } from '#main/conexoes/publicas'
import type { ParametroDeConsulta } from '#shared/conexoes'

/** Para quem escreve o SQL: onde o fuso deste computador, que vai em cada consulta, não chega. */
export const HORA_NO_BANCO = `
O banco responde no dia e na hora deste computador, menos em dois casos: no SQL Server, getdate() é a hora do
servidor (na nuvem, UTC); e uma coluna sem fuso (datetime, timestamp) vem como o sistema a gravou, e alguns gravam em
UTC. Se o que é da noite aparecer no dia seguinte, desconte a diferença no próprio SQL: no PostgreSQL,
coluna at time zone 'UTC'; no MySQL, coluna - interval 3 hour; no SQL Server, dateadd(hour, -3, coluna).`.trim()

/** O texto fixo de uma ferramenta e o que ela alcança nesta execução. */
export const descricaoComLista = (texto: string, resumos: string[]): string =>
  [texto.trim(), ...resumos.map((resumo) => `  · ${resumo}`)].join('\n')

/** Em uma opção do menu a lista só tem o alvo dela, e os limites da opção vêm em seguida. */
export function descricaoComEscopo<Conexao extends { nome: string }>(
  texto: string,
  conexoes: Conexao[],
  resumir: (conexao: Conexao) => string,
  fatos: FatosDaExecucao,
): string {
  const limites = linhasDoEscopo(escopoDa(fatos), conexoes[0]?.nome ?? '')
  return [descricaoComLista(texto, conexoes.map(resumir)), ...limites].join('\n')
}

/** Serve à integração e à consulta, cujos campos são todos obrigatórios. */
export function resumirComCampos(conexao: EndpointPublico | ConsultaPublica): string {
  const { nome, escrita, descricao, parametros } = conexao
  const muda = escrita ? ' [MUDA DADOS no sistema]' : ''
  const campos = parametros.map(resumirCampo).join('; ') || 'sem campos'
  return `${nome}${muda}${marcaDoGestor(conexao)} — ${descricao} · campos: ${campos}`
}

export const resumirBanco = ({ nome, dialeto, descricao }: BancoPublico): string =>
  `${nome} (${dialeto}) — ${descricao}`

export function resumirPlanilha(planilha: PlanilhaPublica): string {
  const { nome, descricao, aba, colunasVisiveis } = planilha
  const colunas =
    colunasVisiveis.length > 0 ? `colunas: ${colunasVisiveis.join(', ')}` : 'todas as colunas da planilha'
  return `${nome}${marcaDoGestor(planilha)} — ${descricao}${aba && ` (aba "${aba}")`} · ${colunas}`
}

const resumirCampo = ({ nome, obrigatorio, descricao }: ParametroDeConsulta): string =>
  `${nome}${obrigatorio ? '' : ' (opcional)'}${descricao && `: ${descricao}`}`

const marcaDoGestor = ({ somenteGestor }: { somenteGestor: boolean }): string =>
  somenteGestor ? ' [só quando o gestor pedir]' : ''
