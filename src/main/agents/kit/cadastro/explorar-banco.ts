/*
 * Shows the model the structure of a registered bank: the table list when no name is given, or the
 * columns of each named table. Names are cleaned and capped, then looked up one after another, and
 * the answers are joined into one text. Each lookup passes through `olhar`, which adds who is
 * asking and hands the result over for delivery.
 */
import { z } from 'zod'
import { cadastraConexao } from '#main/agents/kit/condicoes'
import { listaDeTextos } from '#main/agents/kit/conexoes/campos'
import { entregarConexao } from '#main/agents/kit/conexoes/consulta'
import { avisarConexao, quemUsa } from '#main/agents/kit/conexoes/uso-de-conexao'
import { type ExecucaoDasFerramentas, ferramenta } from '#main/agents/kit/ferramenta'
import * as estrutura from '#main/conexoes/cadastro/estrutura'
import { comOsBancos } from './cadastro'

const TETO_TABELAS_POR_CHAMADA = 25

const DESCRICAO = `
Mostra a ESTRUTURA de um banco cadastrado: sem "tabelas", devolve a lista de tabelas;
com "tabelas", as colunas de cada uma (nome, tipo e se aceita vazio). É assim que você entende um banco
que nunca viu, para escrever a consulta certa.
PEÇA VÁRIAS DE UMA VEZ (até ${TETO_TABELAS_POR_CHAMADA}): de uma em uma, cada tabela gasta um passo, a tarefa tem poucos passos e
o mapa de um banco grande para no meio. Uma chamada com a lista inteira custa UM passo.
Não devolve dado NENHUM das tabelas, nem linha de exemplo: uma linha é dado de gente de verdade e ficaria
na sua memória. Se for preciso confirmar um valor, o gestor confere no sistema dele.
Você não escreve SQL aqui: o app monta a consulta de estrutura certa para cada tipo de banco.`

const O_BANCO_NOVO =
  'Um banco que você acabou de cadastrar nesta conversa também vale, se a senha já foi guardada.'

export const explorarBanco = ferramenta({
  nome: 'explorar_banco',
  tentativa: 'conhecer um banco de dados',
  quando: cadastraConexao,
  // Built per execution because the bank list differs from task to task. The closing sentence
  // covers banks registered after that list was taken.
  descricao: (execucao) => `${comOsBancos(DESCRICAO, execucao)}\n${O_BANCO_NOVO}`,
  campos: {
    banco: z.string().describe('Nome cadastrado da conexão de banco (não é endereço nem nome de base)'),
    tabelas: listaDeTextos(
      'Vazio = lista as tabelas do banco. Com nomes = as colunas de cada uma delas, numa chamada só (é o jeito certo de mapear um banco inteiro).',
    ),
  },
  soLe: true,
  // Lets a call blocked by a lost licence still leave a record, as `usar` doesn't get to write
  // one.
  aoPerderAcesso: ({ banco }, execucao) =>
    avisarConexao(estrutura.registroDaEstruturaRecusada(banco), execucao),
  async usar({ banco, tabelas }, execucao) {
    const nomes = tabelas
      .map((tabela) => tabela.trim())
      .filter(Boolean)
      .slice(0, TETO_TABELAS_POR_CHAMADA)
    // A list of nothing but blanks ends here too, so [' '] gives the table list.
    if (nomes.length === 0) return olhar(banco, '', execucao)

    const partes: string[] = []
    for (const tabela of nomes) {
      // Com o servidor fora do ar, cada tabela espera o prazo inteiro.
      if (execucao.cancelada?.()) break
      // Awaited one at a time, so a cancellation takes effect before the next table and the
      // answers keep the order asked.
      partes.push(await olhar(banco, tabela, execucao))
    }
    // Covers both the cap and a cancellation: 30 names give 25 parts plus this notice.
    if (tabelas.length > partes.length)
      partes.push(
        `(pedi ${tabelas.length} tabelas e abri as ${partes.length} primeiras — chame de novo com o resto.)`,
      )
    return partes.join('\n\n')
  },
})

async function olhar(banco: string, tabela: string, execucao: ExecucaoDasFerramentas): Promise<string> {
  // An empty `tabela` asks for the table list.
  const uso = await estrutura.explorarBanco({ ...quemUsa(execucao), banco, tabela })
  const frase = tabela
    ? `estrutura da tabela "${tabela}" no banco "${banco}"`
    : `lista de tabelas do banco "${banco}"`
  return entregarConexao(uso, frase, execucao)
}
