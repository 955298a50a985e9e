import { type Conexao, conexoesAqui } from '#main/agents/kit/condicoes'
import { nomeComparavel } from '#main/agents/kit/escopo'
import type { FatosDaExecucao } from '#main/agents/kit/fatos'
import type { ExecucaoDasFerramentas } from '#main/agents/kit/ferramenta'
import type { EscopoDaOpcao } from '#main/agents/runtime/contratos'
import { registroDeChamada, registroSemConexao } from '#main/conexoes/usos'
import { avisarApi, avisarConexao } from './uso-de-conexao'

/** A execução segue só com o recado ao gestor; é no relatório que ele vê por que a opção não responde. */
export function avisarOpcaoSemAlcance(execucao: ExecucaoDasFerramentas): void {
  const { fatos, obterAnt } = execucao
  if (!fatos.escopo || alcanca(fatos.escopo, fatos)) return
  const { ferramenta } = fatos.escopo
  const alvo = nomeComparavel(fatos.escopo.alvo)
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

function alcanca({ ferramenta }: EscopoDaOpcao, fatos: FatosDaExecucao): boolean {
  const { apis, consultas, planilhas } = fatos.acesso
  const liberadas = { chamar_api: apis, consultar_banco: consultas, ler_planilha: planilhas }
  return conexoesAqui<Conexao>(liberadas[ferramenta], fatos, ferramenta).length > 0
}
