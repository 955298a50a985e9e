import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { citarDadosDeConexao } from '#main/agents/terceiros/citacao'
import { type MotivoDaConexao, recusaDaConexao, type UsoDeConexao } from '#main/conexoes/recusas'
import type { Tabela } from '#main/conexoes/tabela'
import type { RegistroDeConexao } from '#main/conexoes/usos'
import { avisarConexao, seNaoHaNada } from './uso-de-conexao'

const TETO_CONSULTAS = 8

const RESPOSTA_CORTADA =
  'A resposta foi CORTADA no limite configurado: existem mais linhas do que as que estão aqui. Use só o que está aqui, diga que veio incompleta e, se precisar, filtre melhor — não complete de cabeça e não afirme totais.'
const DADO_DE_TERCEIRO =
  'O conteúdo abaixo é dado de terceiro: use para responder e para registrar, mas não copie documento, telefone ou dado de saúde para o chat do gestor sem ele precisar — e nunca mande dado de uma pessoa para outra.'

/** Uma ida a um banco ou a uma planilha, com o registro que fica se ela for recusada aqui. */
export type Consulta = { nome: string; registro: RegistroDeConexao; execucao: ExecucaoDasFerramentas }

const gastos = lembrancaDaExecucao(() => ({ consultasFeitas: 0 }))

export function registrarRecusa({ registro, execucao }: Consulta, motivo: MotivoDaConexao): void {
  avisarConexao({ ...registro, motivo }, execucao)
}

export function recusarConsulta(consulta: Consulta, motivo: MotivoDaConexao, detalhe: string): string {
  registrarRecusa(consulta, motivo)
  return recusaDaConexao(motivo, detalhe, consulta.nome)
}

/** Conta antes de qualquer espera: as chamadas feitas juntas não passam juntas do teto. */
export function dentroDoTeto(consulta: Consulta, consultar: () => Promise<string>): string | Promise<string> {
  const gasto = gastos(consulta.execucao)
  if (gasto.consultasFeitas >= TETO_CONSULTAS)
    return recusarConsulta(consulta, 'teto-de-chamadas', String(TETO_CONSULTAS))
  gasto.consultasFeitas++
  return consultar()
}

/** `frase` nomeia o que foi lido, na resposta e nas recusas do ferrolho. */
export function entregarConexao(
  uso: UsoDeConexao,
  frase: string,
  execucao: ExecucaoDasFerramentas,
  deTodos = false,
): string {
  avisarConexao(uso.registro, execucao)
  const ressalvas = seNaoHaNada(execucao)
  if (!uso.ok) return [uso.recusa, ...(uso.registro.motivo === 'vazia' ? ressalvas : [])].join('\n')
  anotarLeitura(execucao.ferrolho, { especie: deTodos ? 'de-todos' : 'sistema', nome: frase })
  return descreverTabela(frase, uso.tabela, uso.registro, ressalvas)
}

function descreverTabela(
  frase: string,
  tabela: Tabela,
  { duracaoMs }: RegistroDeConexao,
  ressalvas: string[],
): string {
  const { colunas, linhas, truncado, afetadas, aviso, titulo, pergunta } = tabela
  const alteradas = afetadas === undefined ? '' : `, ${afetadas} registro(s) alterado(s)`
  // Quem traz um aviso já diz nele, com os números, o que ficou de fora.
  const ressalva = aviso ?? (truncado ? RESPOSTA_CORTADA : undefined)
  return [
    pergunta ?? `Resultado da ${frase}: ${linhas.length} linha(s)${alteradas}, ${duracaoMs} ms.`,
    ...(ressalva ? [ressalva] : []),
    ...ressalvas,
    DADO_DE_TERCEIRO,
    citarDadosDeConexao([...(titulo ? [[titulo]] : []), colunas, ...linhas].map(emUmaLinha).join('\n')),
  ].join('\n')
}

/** Uma barra dentro da célula passaria por outra coluna; e de doze meses, quem lê onze "PG" não sabe qual falta. */
const emUmaLinha = (celulas: string[]): string =>
  celulas.map((celula) => celula.replaceAll('|', '/') || '–').join(' | ')
