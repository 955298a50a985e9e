import { type Conferir, linhasSemDono, linhasSemTelefone } from '#main/conexoes/pessoas'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { type MotivoDaConexao, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { recortarTabela } from '#main/conexoes/tabela'
import { registroDePlanilha } from '#main/conexoes/usos'
import { abrirPlanilha } from './abertura'
import { posicaoDaColuna } from './colunas'
import { contar } from './conta'
import { dataDa, diaDa } from './datas'
import { acharDuvidas, ehTotal } from './duvidas'
import { olharEmVolta } from './em-volta'
import { contarSemDDD, type Filtro, filtrarLinhas } from './filtro'
import { type Celula, comRisco, type Linha, type Riscadas, textoDa } from './grade'
import { numeroDa } from './numeros'
import { eDeOutraAba } from './outra-aba'
import { buscaVaziaEmUmPedaco, descreverBuscaVazia, descreverSituacao } from './situacao'
import { temTelefone } from './telefones'

const TETO_BYTES_PADRAO = 16 * 1024
const TETO_BYTES_DE_QUEM_FOLHEIA = 32 * 1024
/** Quem tem mais, como um mês com várias colunas por dia, ainda as alcança pelo filtro. */
const TETO_COLUNAS_DA_RESPOSTA = 100
const AMOSTRA_DOS_DIAS = 20

/** Nada fica guardado: cada busca lê o arquivo como ele está agora. `conferir` vê tudo o que casa, antes dos tetos. */
export async function buscarNaPlanilha(
  planilha: PlanilhaPublica,
  caminho: string,
  filtro: Filtro,
  conferir?: Conferir,
): Promise<UsoDeConexao> {
  const inicio = performance.now()
  const registro = () => ({
    ...registroDePlanilha(planilha.nome, planilha),
    duracaoMs: Math.round(performance.now() - inicio),
  })
  const recusar = (motivo: MotivoDaConexao, detalhe: string) =>
    usoRecusado(registro(), motivo, detalhe, planilha.nome)

  const { resumo, doGestor, comoTodos, desde } = filtro
  const aberta = await abrirPlanilha(planilha, caminho, doGestor && !comoTodos)
  if (!aberta.ok) return recusar(aberta.motivo, aberta.recusa)
  const { visao, truncado } = aberta
  const deOutraAba = eDeOutraAba(planilha, aberta.aba)
  if (deOutraAba && conferir) return recusar('falta-dizer-de-quem', '')
  const achadas = await filtrarLinhas(visao, filtro)
  if (!achadas.ok) return recusar('parametro', achadas.recusa)
  const { linhas, ondeCasa, semAno, tabela: daPedida } = achadas
  const ehValor = (celula: Celula = '') => numeroDa(celula) !== undefined && !temTelefone(celula)
  const doValor = visao.colunas.findLastIndex((_, coluna) => ehValor(linhas[0]?.[coluna]))
  const somada = resumo?.somar ? posicaoDaColuna(visao.colunas, resumo.somar) : doValor
  const duvidas = await acharDuvidas(visao, daPedida, somada, somada < 0 || resumo?.somar === '')
  const daLista = (linha: Linha) => !ehTotal(duvidas.get(linha))
  const deFora = {
    semAno,
    semLer: achadas.semLer.filter(daLista).length,
    semDDD: await contarSemDDD(visao.linhas, linhas, filtro),
    semDono: conferir ? linhasSemDono(visao, planilha.linhasDe).filter(daLista).length : 0,
  }
  if (linhas.length === 0) {
    const vazia = recusar('vazia', descreverBuscaVazia(aberta, filtro, deFora))
    if (!truncado) return vazia
    return { ...vazia, recusa: buscaVaziaEmUmPedaco(planilha.nome, visao.linhas.length, filtro) }
  }
  const por = posicaoDaColuna(visao.colunas, resumo?.por ?? '')
  const ondeHaUmNome = por < 0 ? ondeCasa : (linha: Linha) => (textoDa(linha, por).trim() ? por : -1)
  const emVolta = await olharEmVolta(visao, daPedida, linhas, duvidas, ondeHaUmNome)
  const totais = new Set(linhas.filter((linha) => !daLista(linha)))
  const porqueNao = conferir?.({ colunas: visao.colunas, linhas, totais, ...emVolta })
  if (porqueNao) return recusar(porqueNao.motivo, porqueNao.detalhe)
  if (conferir && (await linhasSemTelefone(visao, planilha.linhasDe, linhas, ondeCasa)).length > 0)
    return recusar('varias-pessoas', '')
  const conta = resumo && (await contar(visao, achadas, duvidas, resumo, filtro.procurar.trim() !== ''))
  // Acima da tabela ele também anota o que é só dele, como quem está devendo.
  const comTitulos = (linha: Linha) => [...(emVolta.titulos.get(linha) ?? []), linha]
  const resposta = conta ?? { colunas: visao.colunas, linhas: doGestor ? linhas.flatMap(comTitulos) : linhas }
  const total = resposta.linhas.length
  if (desde && desde > total)
    return recusar('parametro', `só há ${total} linha(s), e você pediu a partir da ${desde}`)
  const titulo = comoTodos ? '' : visao.titulo
  const { tabela, bytes, de } = recortarPagina(resposta, visao.riscadas, planilha, filtro)
  const ate = de - 1 + tabela.linhas.length
  const colunasDeFora = resposta.colunas.length - tabela.colunas.length
  const lidas = conta?.contadas ?? resposta.linhas.slice(de - 1, ate)
  const situacao = { total, de, ate, colunasDeFora, conta, duvidas, emVolta, deFora, lidas }
  return {
    ok: true,
    tabela: {
      ...tabela,
      linhas: [...tabela.linhas, ...(conta?.juntas ?? [])],
      truncado: truncado || tabela.truncado || tabela.linhas.length < total,
      aviso: descreverSituacao(situacao, aberta, filtro),
      titulo: doGestor ? [titulo, ...(conta?.citadas ?? [])].filter(Boolean).join('\n') : undefined,
      deOutraAba,
      pergunta: conta?.pergunta,
    },
    registro: { ...registro(), linhas: tabela.linhas.length, bytes, desfecho: 'ok' },
  }
}

function recortarPagina(
  { colunas, linhas }: { colunas: string[]; linhas: Linha[] },
  riscadas: Riscadas,
  { tetoLinhas }: PlanilhaPublica,
  filtro: Filtro,
) {
  const { desde, procurar, coluna } = filtro
  const pedidas = Math.ceil(filtro.linhas)
  const quantas = desde ? pedidas : Math.min(pedidas, tetoLinhas)
  // De quem não folheia, as mais novas: é a última compra que um cliente quer saber.
  const asDoFim = (procurar || coluna) && linhas.length > quantas && !novasEmCima(linhas)
  const de = desde ?? (asDoFim ? linhas.length - quantas + 1 : 1)
  const escolhidas = linhas
    .slice(de - 1, de - 1 + quantas)
    .map((linha) =>
      linha.map((celula, coluna) => (riscadas.get(linha)?.has(coluna) ? comRisco : String)(String(celula))),
    )
  const pagina = { colunas, linhas: escolhidas, truncado: false }
  const tetoBytes = desde ? TETO_BYTES_DE_QUEM_FOLHEIA : TETO_BYTES_PADRAO
  const cabem = recortarTabela(pagina, quantas, tetoBytes, TETO_COLUNAS_DA_RESPOSTA)
  if (cabem.tabela.linhas.length > 0) return { ...cabem, de }
  // Uma linha sempre cabe: sem nenhuma, a resposta diria que não há nada.
  return { ...recortarTabela(pagina, 1, Number.POSITIVE_INFINITY, TETO_COLUNAS_DA_RESPOSTA), de }
}

/** Quase toda planilha cresce no fim; o que diz o contrário são os dias dela. */
function novasEmCima(linhas: Linha[]): boolean {
  const pontas = [...linhas.slice(0, AMOSTRA_DOS_DIAS), ...linhas.slice(-AMOSTRA_DOS_DIAS)]
  for (const coluna of pontas[0]?.keys() ?? []) {
    const datas = pontas.map((linha) => dataDa(linha[coluna] ?? '')).filter((data) => data?.ano)
    const [primeiro = '', ultimo = ''] = [datas[0], datas.at(-1)].map(
      (data) => data && diaDa(data, new Date()),
    )
    if (primeiro !== ultimo) return primeiro > ultimo
  }
  return false
}
