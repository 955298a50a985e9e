import { extensaoReal } from '#main/caminhos/escrita'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { type MotivoDaConexao, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { recortarTabela, TETO_COLUNAS } from '#main/conexoes/tabela'
import { registroDePlanilha } from '#main/conexoes/usos'
import { bytesDaPlanilha } from './arquivo'
import { somenteColunasVisiveis, type Visao } from './colunas'
import { buscaVaziaEmUmPedaco, descreverBuscaVazia, type Filtro, filtrarLinhas } from './filtro'
import type { LeituraDaGrade, Linha } from './grade'

const TETO_BYTES_PADRAO = 16 * 1024

type PlanilhaAberta =
  { ok: true; visao: Visao; truncado: boolean } | { ok: false; motivo: 'arquivo' | 'formato'; recusa: string }

/** Nada fica guardado: cada busca lê o arquivo como ele está agora. */
export async function buscarNaPlanilha(
  planilha: PlanilhaPublica,
  caminho: string,
  filtro: Filtro,
): Promise<UsoDeConexao> {
  const inicio = performance.now()
  const registro = () => ({
    ...registroDePlanilha(planilha.nome, planilha),
    duracaoMs: Math.round(performance.now() - inicio),
  })
  const recusar = (motivo: MotivoDaConexao, detalhe: string) =>
    usoRecusado(registro(), motivo, detalhe, planilha.nome)

  const aberta = await abrirPlanilha(planilha, caminho)
  if (!aberta.ok) return recusar(aberta.motivo, aberta.recusa)
  const { visao, truncado } = aberta

  const teto =
    filtro.linhas > 0 ? Math.min(planilha.tetoLinhas, Math.ceil(filtro.linhas)) : planilha.tetoLinhas
  const achadas = await filtrarLinhas(visao, filtro)
  if (!achadas.ok) return recusar(achadas.motivo, achadas.recusa)
  if (achadas.linhas.length === 0) {
    const vazia = recusar('vazia', descreverBuscaVazia(visao, filtro))
    return truncado ? { ...vazia, recusa: buscaVaziaEmUmPedaco(planilha.nome, visao, filtro) } : vazia
  }

  const inteira = {
    colunas: visao.colunas,
    // Uma além do teto: é ela que diz que a resposta foi cortada.
    linhas: achadas.linhas.slice(0, teto + 1).map(primeirasCelulas),
    truncado,
    aviso: achadas.aviso,
  }
  const { tabela, bytes } = recortarTabela(inteira, teto, TETO_BYTES_PADRAO)
  return {
    ok: true,
    tabela,
    registro: { ...registro(), linhas: tabela.linhas.length, bytes, desfecho: 'ok' },
  }
}

/** O que o gestor deixou à vista; `truncado`: o arquivo tem mais do que se leu. */
export async function abrirPlanilha(planilha: PlanilhaPublica, caminho: string): Promise<PlanilhaAberta> {
  const arquivo = await bytesDaPlanilha(caminho)
  if (!arquivo.ok) return { ...arquivo, motivo: 'arquivo' }
  const grade = await lerGrade(arquivo.bytes, caminho, planilha)
  if (!grade.ok) return { ...grade, motivo: 'formato' }
  const visao = await somenteColunasVisiveis(grade.linhas, planilha)
  if (visao.colunas.length === 0) return { ok: false, motivo: 'formato', recusa: semColunas(planilha) }
  return { ok: true, visao, truncado: grade.truncado }
}

/** Os leitores trazem bibliotecas que a abertura do aplicativo não carrega. */
async function lerGrade(
  bytes: Buffer,
  caminho: string,
  { aba, colunasVisiveis }: PlanilhaPublica,
): Promise<LeituraDaGrade> {
  if (extensaoReal(caminho) === 'xlsx') return (await import('./xlsx')).lerXlsx(bytes, aba)
  return (await import('./csv')).lerSeparadoPorTexto(bytes, colunasVisiveis.length > 0)
}

const semColunas = ({ colunasVisiveis }: PlanilhaPublica): string =>
  colunasVisiveis.length > 0
    ? `nenhuma das colunas cadastradas (${colunasVisiveis.join(', ')}) existe nesta planilha`
    : 'a planilha não tem coluna nenhuma'

const primeirasCelulas = (linha: Linha): string[] =>
  Array.from({ length: Math.min(linha.length, TETO_COLUNAS) }, (_, coluna) => linha.at(coluna) ?? '')
