import { apara, listaDe, primeirosCaracteres } from '#main/base/texto'
import { extensaoReal } from '#main/caminhos/escrita'
import { caminhoProibido } from '#main/caminhos/pastas-protegidas'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { EXTENSOES_DE_PLANILHA } from '#shared/conexoes'
import {
  aceito,
  comRotulo,
  descricaoDe,
  ehUmDe,
  type Interpretado,
  type Linha,
  lerLinhasDe,
  lerNome,
  obrelasLiberadas,
  rejeitado,
  SEM_OBRELAS,
  tetoDeLinhas,
} from './campos'

export type PlanilhaCadastrada = { publico: PlanilhaPublica; obrelas: string[] }

const TETO_DE_COLUNAS_VISIVEIS = 30

const COM_PONTO = EXTENSOES_DE_PLANILHA.map((extensao) => `.${extensao}`)
const QUALQUER_DELAS = new Intl.ListFormat('pt-BR', { type: 'disjunction' }).format(COM_PONTO)
/** Para o gestor que escolheu outro arquivo. */
export const SO_ABRO_PLANILHA = `Só abro planilha ${QUALQUER_DELAS}. Planilha antiga (.xls) precisa ser salva como .xlsx`

export function interpretarPlanilha(linha: Linha): Interpretado<PlanilhaCadastrada> {
  const nome = lerNome(linha, 'Planilha')
  return nome.ok ? comRotulo(`Planilha "${nome.valor}"`, lerPlanilha(nome.valor, linha)) : nome
}

export const ehPlanilha = (arquivo: string): boolean => ehUmDe(EXTENSOES_DE_PLANILHA, extensaoReal(arquivo))

function lerPlanilha(nome: string, linha: Linha): Interpretado<PlanilhaCadastrada> {
  const arquivo = apara(linha.arquivo)
  if (!arquivo) return rejeitado('falta o caminho do arquivo.')
  const proibido = caminhoProibido(arquivo)
  if (proibido) return rejeitado(proibido)
  if (!ehPlanilha(arquivo)) {
    return rejeitado(
      `só abro ${EXTENSOES_DE_PLANILHA.toSorted().join(', ')} (veio ".${extensaoReal(arquivo)}"). Planilha do Excel antiga (.xls) precisa ser salva como .xlsx ou .csv.`,
    )
  }
  const obrelas = obrelasLiberadas(linha.obrelas)
  if (obrelas.length === 0) return rejeitado(SEM_OBRELAS)

  const colunas = new Set(listaDe(linha.colunasVisiveis).map(apara).filter(Boolean))
  const publico: PlanilhaPublica = {
    nome,
    descricao: descricaoDe(linha),
    arquivo,
    aba: primeirosCaracteres(apara(linha.aba), 120),
    temCabecalho: linha.temCabecalho !== false,
    colunasVisiveis: [...colunas].slice(0, TETO_DE_COLUNAS_VISIVEIS),
    linhasDe: lerLinhasDe(linha.linhasDe),
    somenteGestor: linha.somenteGestor === true,
    tetoLinhas: tetoDeLinhas(linha.tetoLinhas),
  }
  return aceito({ publico, obrelas })
}
