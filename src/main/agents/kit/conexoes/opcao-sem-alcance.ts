import { type AcessoEfetivo, resolverAcesso } from '#main/agents/guarda/acesso'
import type { Conexao } from '#main/agents/kit/condicoes'
import { type AlvoDaOpcao, nomeComparavel, restringirAoAlvo } from '#main/agents/kit/escopo'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import { escopoDa } from '#main/agents/origens/servido'
import { conferirCaminho, criarBases, pastaDeTrabalho } from '#main/caminhos/caminhos-da-ferramenta'
import { olharNoDisco } from '#main/caminhos/escrita'
import { registroDeChamada, registroSemConexao } from '#main/conexoes/usos'
import type { Ant } from '#shared/obrelas'
import { moldeDePlanilha } from './molde-de-planilha'
import { avisarApi, avisarConexao } from './uso-de-conexao'

/** Antes de abrir um agente: sem a consulta, ele só teria como inventar a resposta. */
export async function porQueNaoAlcanca(
  ant: Ant,
  alvo: AlvoDaOpcao,
): Promise<'consulta-sem-alcance' | 'arquivo-sumiu' | undefined> {
  const acesso = resolverAcesso(ant)
  if (!alcanca(alvo, acesso)) return 'consulta-sem-alcance'
  const [planilha] = alvo.ferramenta === 'ler_planilha' ? conexoesDaOpcao(acesso.planilhas, alvo) : []
  if (!planilha) return undefined
  const { pastasLeitura } = acesso
  const [cwd, molde] = [pastaDeTrabalho(), moldeDePlanilha(planilha.nome, pastasLeitura)]
  const conferido = await conferirCaminho(planilha.arquivo, pastasLeitura, cwd, criarBases(cwd), molde)
  if (!conferido.ok) return 'consulta-sem-alcance'
  return (await olharNoDisco(conferido.abs)).estado === 'ausente' ? 'arquivo-sumiu' : undefined
}

/** O alcance se perdeu depois da conferência: a execução segue só com o recado ao gestor, e o relatório diz por quê. */
export function avisarOpcaoSemAlcance(execucao: ExecucaoDasFerramentas): void {
  const { fatos, obterAnt } = execucao
  const escopo = escopoDa(fatos)
  if (!escopo || alcanca(escopo, fatos.acesso)) return
  const { ferramenta } = escopo
  const alvo = nomeComparavel(escopo.alvo)
  console.warn(
    `[escopo] ${obterAnt().id}: a opção do menu pede ${ferramenta} "${alvo || '(vazio)'}" (desconhecida) e esta Obrela não alcança isso — nenhuma ferramenta de conexão foi registrada nesta execução.`,
  )
  if (ferramenta === 'chamar_api') {
    avisarApi({ ...registroDeChamada(alvo), motivo: 'endpoint-desconhecido' }, execucao)
    return
  }
  const tipo = ferramenta === 'ler_planilha' ? 'planilha' : 'banco'
  avisarConexao({ ...registroSemConexao(alvo, tipo), motivo: 'desconhecida' }, execucao)
}

function alcanca(escopo: AlvoDaOpcao, { apis, consultas, planilhas }: AcessoEfetivo): boolean {
  const liberadas = { chamar_api: apis, consultar_banco: consultas, ler_planilha: planilhas }
  return conexoesDaOpcao<Conexao>(liberadas[escopo.ferramenta], escopo).length > 0
}

const conexoesDaOpcao = <T extends Conexao>(liberadas: T[], escopo: AlvoDaOpcao): T[] =>
  restringirAoAlvo(
    escopo,
    escopo.ferramenta,
    liberadas.filter(({ somenteGestor }) => !somenteGestor),
  )
