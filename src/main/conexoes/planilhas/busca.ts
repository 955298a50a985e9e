import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { type MotivoDaConexao, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { recortarTabela } from '#main/conexoes/tabela'
import { registroDePlanilha } from '#main/conexoes/usos'
import { abrirPlanilha, type PlanilhaAberta } from './abertura'
import { posicaoDaColuna } from './colunas'
import { leitorDeMomentos } from './datas'
import { filtrarPelaFaixa } from './faixa'
import {
  buscaVaziaEmUmaAba,
  buscaVaziaEmUmPedaco,
  colunaQueNaoExiste,
  descreverBuscaVazia,
  type Filtradas,
  type Filtro,
  filtrarLinhas,
} from './filtro'
import type { Linha } from './grade'
import { resumir } from './resumo'
import { descreverSituacao, type Situacao } from './situacao'
import { separarTotais } from './totais'

const TETO_BYTES_PADRAO = 16 * 1024
const TETO_BYTES_DE_QUEM_FOLHEIA = 32 * 1024
/** Quem tem mais, como um mês com várias colunas por dia, ainda as alcança pelo filtro. */
const TETO_COLUNAS_DA_RESPOSTA = 100
/** Mil e tantos para um brasileiro, e um e pouco para o Excel. */
const NUMERO_DE_DUAS_LEITURAS = /^-?\d{1,3}\.\d{3}$/

type Achadas = (Extract<Filtradas, { ok: true }> & { semLer: number }) | Extract<Filtradas, { ok: false }>
/** O que responder, antes dos tetos. */
type Resposta = { colunas: string[]; linhas: Linha[] } & Pick<Situacao, 'conta' | 'deTotal' | 'soltas'>

export type Achado = { colunas: string[]; linhas: { at: (coluna: number) => string | undefined }[] }
export type Conferencia = (achado: Achado) => { motivo: MotivoDaConexao; detalhe: string } | undefined

/** Nada fica guardado: cada busca lê o arquivo como ele está agora. */
export async function buscarNaPlanilha(
  planilha: PlanilhaPublica,
  caminho: string,
  filtro: Filtro,
  conferir?: Conferencia,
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
  const { visao, truncado, abas } = aberta

  const achadas = await acharLinhas(aberta, filtro)
  if (!achadas.ok) return recusar(achadas.motivo, achadas.recusa)
  const barrada = conferir?.({ colunas: visao.colunas, linhas: achadas.linhas })
  if (barrada) return recusar(barrada.motivo, barrada.detalhe)
  // As que casam podem ser só de total, e delas não se faz conta.
  const resposta = await responder(aberta, achadas, filtro)
  if (resposta.linhas.length === 0) {
    const vazia = recusar('vazia', descreverBuscaVazia(visao, filtro))
    if (truncado) return { ...vazia, recusa: buscaVaziaEmUmPedaco(planilha.nome, visao, filtro) }
    if (abas?.continua) return { ...vazia, recusa: buscaVaziaEmUmaAba(planilha.nome, abas, visao, filtro) }
    return vazia
  }

  const total = resposta.linhas.length
  if (filtro.desde && filtro.desde > total)
    return recusar('parametro', `só há ${total} linha(s), e você pediu a partir da ${filtro.desde}`)
  const { tabela, bytes, desde } = recortarPagina(resposta, planilha, filtro)
  const ate = desde - 1 + tabela.linhas.length
  const situacao = descreverSituacao({
    ...resposta,
    total,
    de: desde,
    ate,
    colunasDeFora: resposta.colunas.length - tabela.colunas.length,
    folheia: filtro.desde !== undefined,
    semLer: achadas.semLer,
    pontoDecimal:
      aberta.doExcel && tabela.linhas.flat().some((celula) => NUMERO_DE_DUAS_LEITURAS.test(celula)),
    aba: abas?.lida,
    lidas: truncado ? visao.linhas.length : undefined,
  })
  const aviso = [situacao, achadas.aviso].filter(Boolean).join(' ')
  return {
    ok: true,
    tabela: {
      ...tabela,
      truncado: truncado || tabela.truncado || tabela.linhas.length < total,
      aviso,
      titulo: visao.titulo,
    },
    registro: { ...registro(), linhas: tabela.linhas.length, bytes, desfecho: 'ok' },
  }
}

async function acharLinhas({ visao, doExcel }: PlanilhaAberta, filtro: Filtro): Promise<Achadas> {
  const { faixa, igualA, coluna, resumo } = filtro
  const falta = [resumo?.somar, resumo?.por, faixa && coluna].find(
    (nome) => nome && posicaoDaColuna(visao.colunas, nome) < 0,
  )
  if (falta) return { ok: false, motivo: 'parametro', recusa: colunaQueNaoExiste(falta, visao) }

  const achadas = await filtrarLinhas(visao, faixa && !igualA ? { ...filtro, coluna: '' } : filtro)
  if (!achadas.ok) return achadas
  if (!faixa) return { ...achadas, semLer: 0 }
  const { linhas } = await separarTotais({ ...visao, linhas: achadas.linhas })
  const naFaixa = await filtrarPelaFaixa(linhas, posicaoDaColuna(visao.colunas, coluna), faixa, doExcel)
  return naFaixa ? { ...achadas, ...naFaixa } : { ok: false, motivo: 'parametro', recusa: SEM_LIMITES }
}

const SEM_LIMITES =
  'de e ate precisam ser dois dias (2026-12-01, ou 2026-12-01 18:00), duas horas ou dois números'

async function responder(
  { visao, doExcel }: PlanilhaAberta,
  { linhas, variosValores }: Extract<Filtradas, { ok: true }>,
  { resumo, coluna }: Filtro,
): Promise<Resposta> {
  const { colunas } = visao
  const { linhas: semOsTotais, ...foraDaConta } = await separarTotais({ colunas, linhas })
  if (!resumo) return { colunas, linhas, ...foraDaConta, conta: undefined }
  // Uma conta só esconderia o que foi somado junto.
  const pedido = variosValores ? { ...resumo, por: resumo.por || coluna } : resumo
  const { semNumero, ...tabela } = await resumir({ colunas, linhas: semOsTotais }, pedido, doExcel)
  return { ...tabela, ...foraDaConta, conta: { linhas: semOsTotais.length, semNumero } }
}

function recortarPagina({ colunas, linhas }: Resposta, { tetoLinhas }: PlanilhaPublica, filtro: Filtro) {
  const folheia = filtro.desde !== undefined
  const pedidas = filtro.linhas > 0 ? Math.ceil(filtro.linhas) : tetoLinhas
  const quantas = folheia ? pedidas : Math.min(pedidas, tetoLinhas)
  // Quem não folheia fica com as mais novas: é a última compra que um cliente quer saber.
  const doFim = !folheia && linhas.length > quantas && asNovasEstaoNoFim(linhas)
  const comeco = (filtro.desde ?? 1) - 1
  const escolhidas = doFim ? linhas.slice(-quantas).reverse() : linhas.slice(comeco, comeco + quantas)
  const pagina = { colunas, linhas: escolhidas.map(primeirasCelulas), truncado: false }
  const tetoBytes = folheia ? TETO_BYTES_DE_QUEM_FOLHEIA : TETO_BYTES_PADRAO
  const cabem = recortarTabela(pagina, quantas, tetoBytes, TETO_COLUNAS_DA_RESPOSTA)
  // Uma linha sempre cabe: sem nenhuma, a resposta diria que não há nada.
  const { tabela, bytes } =
    cabem.tabela.linhas.length > 0
      ? cabem
      : recortarTabela(pagina, 1, Number.POSITIVE_INFINITY, TETO_COLUNAS_DA_RESPOSTA)
  if (!doFim) return { tabela, bytes, desde: comeco + 1 }
  const desde = linhas.length - tabela.linhas.length + 1
  return { tabela: { ...tabela, linhas: tabela.linhas.toReversed() }, bytes, desde }
}

/** Pela primeira coluna de datas. */
function asNovasEstaoNoFim(linhas: Linha[]): boolean {
  const [primeira, ultima] = [linhas[0], linhas.at(-1)]
  for (const coluna of primeira?.keys() ?? []) {
    const celulas = [primeira?.at(coluna) ?? '', ultima?.at(coluna) ?? '']
    const [antes, depois] = celulas.map(leitorDeMomentos(celulas, new Date()))
    if (antes?.comAno && depois?.comAno && antes.dia !== depois.dia) return antes.dia < depois.dia
  }
  return false
}

const primeirasCelulas = (linha: Linha): string[] =>
  Array.from(
    { length: Math.min(linha.length, TETO_COLUNAS_DA_RESPOSTA) },
    (_, coluna) => linha.at(coluna) ?? '',
  )
