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
  const grade = await lerGrade(arquivo.bytes, extensaoReal(caminho) === 'xlsx', planilha)
  if (!grade.ok) return { ...grade, motivo: 'formato' } as const
  const escondidas = comEscondidas ? undefined : grade.escondidas
  const visao = await somenteColunasVisiveis({ ...grade, escondidas }, planilha)
  if (visao.colunas.length === 0) return { ...recusar(semColunas(planilha)), motivo: 'formato' } as const
  const { contas, ressalva } = grade
  const valeAqui = !contas || visao.linhas.some((linha) => contas.has(linha))
  return { aba: '', outras: '', ...grade, visao, ressalva: valeAqui ? ressalva : undefined }
}

/** Os leitores trazem bibliotecas que a abertura do aplicativo não carrega. */
async function lerGrade(
  bytes: Buffer,
  doExcel: boolean,
  { aba, colunasVisiveis }: PlanilhaPublica,
): Promise<LeituraDaGrade> {
  if (doExcel) return (await import('./xlsx')).lerXlsx(bytes, aba)
  return (await import('./csv')).lerSeparadoPorTexto(bytes, colunasVisiveis.length > 0)
}

const semColunas = ({ colunasVisiveis }: PlanilhaPublica): string =>
  colunasVisiveis.length > 0
    ? `nenhuma das colunas cadastradas (${colunasVisiveis.join(', ')}) existe nesta planilha`
    : 'a planilha não tem coluna nenhuma'
