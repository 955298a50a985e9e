import { extensaoReal } from '#main/caminhos/escrita'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { bytesDaPlanilha } from './arquivo'
import { somenteColunasVisiveis, type Visao } from './colunas'
import { type DeOnde, type LeituraDaGrade, recusar } from './grade'

/** O que o gestor deixou à vista. */
export type PlanilhaAberta = DeOnde & {
  visao: Visao
  /** O arquivo tem mais do que se leu. */
  truncado: boolean
}

/** `comEscondidas`: só o gestor vê as colunas que ele escondeu no Excel. */
export async function abrirPlanilha(planilha: PlanilhaPublica, caminho: string, comEscondidas = false) {
  const arquivo = await bytesDaPlanilha(caminho)
  if (!arquivo.ok) return { ...arquivo, motivo: 'arquivo' } as const
  // Os leitores trazem bibliotecas que a abertura do aplicativo não carrega.
  const grade: LeituraDaGrade =
    extensaoReal(caminho) === 'xlsx'
      ? await (await import('./xlsx')).lerXlsx(arquivo.bytes, planilha.aba)
      : await (await import('./csv')).lerSeparadoPorTexto(arquivo.bytes, planilha.colunasVisiveis.length > 0)
  if (!grade.ok) return { ...grade, motivo: 'formato' } as const
  const escondidas = comEscondidas ? undefined : grade.escondidas
  const visao = await somenteColunasVisiveis({ ...grade, escondidas }, planilha)
  if (visao.colunas.length === 0) return { ...recusar(semColunas(planilha)), motivo: 'formato' } as const
  const { contas, ressalva } = grade
  const valeAqui = !contas || visao.linhas.some((linha) => contas.has(linha))
  return { aba: '', outras: '', ...grade, visao, ressalva: valeAqui ? ressalva : undefined }
}

const semColunas = ({ colunasVisiveis }: PlanilhaPublica): string =>
  colunasVisiveis.length > 0
    ? `nenhuma das colunas cadastradas (${colunasVisiveis.join(', ')}) existe nesta planilha`
    : 'a planilha não tem coluna nenhuma'
