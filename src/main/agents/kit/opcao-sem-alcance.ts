import type { EscopoDaOpcao } from '../contratos'
import {
  linhaDeRegistro,
  linhaDeRegistroDeConexao,
  type RegistroDeChamada,
  type RegistroDeConexao,
} from '../execucao/registro-de-conexoes'
import { type Conexao, conexoesAqui, nomeComparavel } from './condicoes'
import type { FatosDaExecucao } from './fatos'
import type { ExecucaoDasFerramentas } from './ferramenta'

const NADA_SAIU = { destino: '', duracaoMs: 0, bytes: 0, desfecho: 'recusado' } as const

/** A execução segue só com o recado ao gestor; é no relatório que ele vê por que a opção não responde. */
export function avisarOpcaoSemAlcance(execucao: ExecucaoDasFerramentas): void {
  const { fatos, obterAnt } = execucao
  const motivo = fatos.escopo && porQueNaoAlcanca(fatos.escopo, fatos)
  if (!fatos.escopo || !motivo) return
  const { ferramenta } = fatos.escopo
  const alvo = nomeComparavel(fatos.escopo.alvo)
  console.warn(
    `[escopo] ${obterAnt().id}: a opção do menu pede ${ferramenta} "${alvo || '(vazio)'}" (${motivo}) e esta Obrela não alcança isso — nenhuma ferramenta de conexão foi registrada nesta execução.`,
  )
  if (ferramenta === 'chamar_api') {
    avisarApi({ ...NADA_SAIU, endpoint: alvo, metodo: 'GET', motivo: 'endpoint-desconhecido' }, execucao)
    return
  }
  const tipo = ferramenta === 'ler_planilha' ? 'planilha' : 'banco'
  avisarConexao(
    { ...NADA_SAIU, tipo, conexao: '', consulta: alvo, escrita: false, linhas: 0, motivo },
    execucao,
  )
}

function porQueNaoAlcanca({ ferramenta }: EscopoDaOpcao, fatos: FatosDaExecucao) {
  const { apis, consultas, planilhas } = fatos.acesso
  const liberadas = { chamar_api: apis, consultar_banco: consultas, ler_planilha: planilhas }
  if (conexoesAqui<Conexao>(liberadas[ferramenta], fatos, ferramenta).length === 0) return 'desconhecida'
  return ferramenta === 'consultar_banco' && !fatos.temDriver ? 'sem-motor' : null
}

function avisarApi(registro: RegistroDeChamada, { ganchos, obterAnt }: ExecucaoDasFerramentas): void {
  console.log(`[chamar_api] ${obterAnt().id}: ${linhaDeRegistro(registro)}`)
  ganchos.aoChamarApi?.(registro)
}

function avisarConexao(registro: RegistroDeConexao, { ganchos, obterAnt }: ExecucaoDasFerramentas): void {
  console.log(`[conexao] ${obterAnt().id}: ${linhaDeRegistroDeConexao(registro)}`)
  ganchos.aoUsarConexao?.(registro)
}
