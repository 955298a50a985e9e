import { buscaEntraNoProibido } from '#main/caminhos/alcance-da-busca'
import {
  caminhosDaEntrada,
  conferirCaminho,
  expandirComoOCli,
  type LugarConferido,
} from '#main/caminhos/caminhos-da-ferramenta'
import { moldeDeLeitura } from '#main/caminhos/recusas-de-caminho'
import { formatoFechado } from '#shared/formatos-fechados'
import type { AcessoEfetivo } from './acesso'
import {
  anexoPodeSerContado,
  porQueNaoAbrirAnexo,
  porQueNaoAbrirDocumento,
  porQueNaoAbrirRecebido,
} from './arquivos-do-aplicativo'
import { porQueNaoAbrirDeContato } from './arquivos-dos-contatos'
import type { Entrada, ExecucaoGuardada } from './execucao-guardada'
import { anotarArquivoDaEmpresa, anotarEntrega, origemDoLugar } from './leitura-marcada'
import { planilhaNoLugar } from './planilhas-cadastradas'
import {
  buscaComPlanilha,
  buscaComProibida,
  formatoQueElaNaoAbre,
  planilhaCadastrada,
  respostaDeOutraTarefa,
  semCadastroDeConexoes,
} from './recusas-de-arquivo'
import { ehRespostaDaSessao, ehRespostaGuardada } from './respostas-guardadas'

/** As ferramentas de leitura, e o único campo em que cada uma procura o lugar que vai ler. */
const FERRAMENTAS_DE_LEITURA = new Map([
  ['Read', 'file_path'],
  ['NotebookRead', 'notebook_path'],
  ['Grep', 'path'],
  ['Glob', 'path'],
])

export const ehLeitura = (ferramenta: string): boolean => FERRAMENTAS_DE_LEITURA.has(ferramenta)

export async function porQueNaoLer(
  ferramenta: string,
  entrada: Entrada,
  acesso: AcessoEfetivo,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  // O que a Grep procura é uma expressão: "/03/2025" e "\d+" não são lugares.
  const { pattern, ...semExpressao } = entrada
  const caminhos = caminhosDaEntrada(ferramenta === 'Grep' ? semExpressao : entrada)
  const lugar = entrada[FERRAMENTAS_DE_LEITURA.get(ferramenta) ?? '']
  // Sem ele, a busca varre a pasta de trabalho, ainda que outro campo traga um caminho liberado.
  const temLugar = typeof lugar === 'string' && lugar.trim() !== ''
  for (const caminho of temLugar ? caminhos : [execucao.cwd, ...caminhos]) {
    const recusa = await porQueNaoAbrir(ferramenta, caminho, acesso, execucao)
    if (recusa !== null) return recusa
  }
  return null
}

async function porQueNaoAbrir(
  ferramenta: string,
  caminho: string,
  acesso: AcessoEfetivo,
  execucao: ExecucaoGuardada,
): Promise<string | null> {
  const { arquivos, bases, cwd } = execucao
  const { anexos, recebidos, doGestor } = arquivos
  const abs = expandirComoOCli(caminho, cwd, bases.maquina) ?? ''
  // O que há na dela, ela já recebeu; a de outra execução passaria por fora do ferrolho.
  if (ehRespostaGuardada(abs))
    return ehRespostaDaSessao(abs, execucao.sessao) ? null : respostaDeOutraTarefa(abs)

  const alcance = [...acesso.pastasLeitura, anexos, recebidos, doGestor]
  const lugar = await conferirCaminho(caminho, alcance, cwd, bases, moldeDeLeitura(acesso))
  if (!lugar.ok) return lugar.recusa
  // Antes de armar: o que ela não chegou a ler não prende a resposta a um cliente.
  if (ferramenta === 'Read' && formatoFechado(lugar.abs))
    return (await porQueNaoAbrirPlanilha(lugar, acesso, execucao)) ?? formatoQueElaNaoAbre(lugar.abs)

  if (await bases.contem(lugar.chave, [doGestor])) return porQueNaoAbrirDocumento(lugar, execucao)
  if (await bases.contem(lugar.chave, [recebidos])) return porQueNaoAbrirRecebido(lugar, execucao)
  if (await bases.contem(lugar.chave, [anexos])) {
    const recusa = await porQueNaoAbrirAnexo(lugar, execucao)
    if (recusa === null && !(await anexoPodeSerContado(lugar, execucao)))
      await anotarArquivoDaEmpresa(lugar.chave, execucao.ferrolho)
    return recusa
  }

  if (await buscaEntraNoProibido(lugar.chave, bases.maquina)) return buscaComProibida(lugar.abs)
  const recusa = await porQueNaoAbrirPlanilha(lugar, acesso, execucao)
  if (recusa !== null) return recusa
  const marcado = await origemDoLugar(lugar.chave)
  // Antes de armar: recusada, ela ainda responde a quem está na conversa.
  const deOutro = await porQueNaoAbrirDeContato(lugar.abs, marcado, execucao)
  if (deOutro !== null) return deOutro
  if (await bases.contem(lugar.chave, acesso.pastasEntrega)) anotarEntrega(marcado, execucao.ferrolho)
  else await anotarArquivoDaEmpresa(lugar.chave, execucao.ferrolho)
  return null
}

/** A leitura comum mostraria as colunas que o gestor escolheu esconder. */
async function porQueNaoAbrirPlanilha(
  { abs, chave }: LugarConferido,
  acesso: AcessoEfetivo,
  { bases }: ExecucaoGuardada,
): Promise<string | null> {
  if (!acesso.conexoesLegiveis) return semCadastroDeConexoes(abs)
  const planilha = await planilhaNoLugar(chave, acesso.planilhas, bases.maquina)
  if (!planilha) return null
  return planilha.eOProprio ? planilhaCadastrada(planilha.nome) : buscaComPlanilha(abs, planilha.nome)
}
