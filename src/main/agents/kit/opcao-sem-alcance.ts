import type { EscopoDaOpcao } from '../contratos'
import { type Conexao, conexoesAqui, nomeComparavel } from './condicoes'
import type { FatosDaExecucao } from './fatos'

/** A execução segue só com o recado ao gestor; sem esta linha ninguém saberia por que a opção não responde. */
export function avisarOpcaoSemAlcance(obrelaId: string, fatos: FatosDaExecucao): void {
  const { escopo } = fatos
  const motivo = escopo && porQueNaoAlcanca(escopo, fatos)
  if (!motivo) return
  const alvo = nomeComparavel(escopo.alvo) || '(vazio)'
  console.warn(
    `[escopo] ${obrelaId}: a opção do menu pede ${escopo.ferramenta} "${alvo}" (${motivo}) e esta Obrela não alcança isso — nenhuma ferramenta de conexão foi registrada nesta execução.`,
  )
}

function porQueNaoAlcanca({ ferramenta }: EscopoDaOpcao, fatos: FatosDaExecucao) {
  const { apis, consultas, planilhas } = fatos.acesso
  const liberadas = { chamar_api: apis, consultar_banco: consultas, ler_planilha: planilhas }
  if (conexoesAqui<Conexao>(liberadas[ferramenta], fatos, ferramenta).length === 0) return 'desconhecida'
  return ferramenta === 'consultar_banco' && !fatos.temMotorDeBanco ? 'sem-motor' : null
}
