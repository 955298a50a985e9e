import { extensaoReal } from '#main/caminhos/escrita'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { bytesDaPlanilha } from './arquivo'
import { somenteColunasVisiveis, type Visao } from './colunas'
import type { Abas, LeituraDaGrade } from './grade'

/** O que o gestor deixou à vista. */
export type PlanilhaAberta = {
  visao: Visao
  /** O arquivo tem mais do que se leu. */
  truncado: boolean
  /** A que foi lida; vazia fora do Excel. */
  aba: string
  abas: Abas | undefined
}
type Abertura = ({ ok: true } & PlanilhaAberta) | { ok: false; motivo: 'arquivo' | 'formato'; recusa: string }

/** `comEscondidas`: só o gestor vê as colunas que ele escondeu no Excel. */
export async function abrirPlanilha(
  planilha: PlanilhaPublica,
  caminho: string,
  comEscondidas = false,
): Promise<Abertura> {
  const arquivo = await bytesDaPlanilha(caminho)
  if (!arquivo.ok) return { ...arquivo, motivo: 'arquivo' }
  const grade = await lerGrade(arquivo.bytes, extensaoReal(caminho) === 'xlsx', planilha)
  if (!grade.ok) return { ...grade, motivo: 'formato' }
  const escondidas = comEscondidas ? undefined : grade.escondidas
  const visao = await somenteColunasVisiveis({ ...grade, escondidas }, planilha)
  if (visao.colunas.length === 0) return { ok: false, motivo: 'formato', recusa: semColunas(planilha) }
  const { truncado, aba = '', abas } = grade
  return { ok: true, visao, truncado, aba, abas }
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
