/*
 * Answers one search in a sheet: opens it, filters the rows, checks whose they are, optionally
 * sums them up, and only then cuts a page to size. Each stage can end in a refusal, and the
 * ownership check comes before anything is put in the answer. Doubts, titles and struck-out cells
 * are looked up by the row array itself, so rows must travel uncopied until the page is turned
 * into text.
 */
import { type Conferir, linhasSemDono, linhasSemTelefone } from '#main/conexoes/pessoas'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { type MotivoDaConexao, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { recortarTabela } from '#main/conexoes/tabela'
import { registroDePlanilha } from '#main/conexoes/usos'
import { abrirPlanilha } from './abertura'
import { posicaoDaColuna, type Visao } from './colunas'
import { type Conta, contar, dividir } from './conta'
import { dataDa, diaDa } from './datas'
import { acharDuvidas, ehTotal } from './duvidas'
import { completarComADeCima, olharEmVolta } from './em-volta'
import { contarSemDDD, type Filtro, filtrarLinhas } from './filtro'
import { type Celula, comRisco, type Linha } from './grade'
import { numeroDa } from './numeros'
import { eDeOutraAba } from './outra-aba'
import { descreverBuscaVazia, descreverSituacao } from './situacao'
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
  // A function rather than a value, so the duration runs up to the moment of the refusal or the
  // answer.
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
  // The result is discarded, so the filling happens in visao itself and has to finish before the
  // filter reads it. With conferir it is skipped, and blank owners stay blank.
  if (!conferir) await completarComADeCima(visao)
  const deOutraAba = eDeOutraAba(planilha, aberta.aba)
  if (deOutraAba && conferir) return recusar('falta-dizer-de-quem', '')
  const achadas = await filtrarLinhas(visao, filtro)
  if (!achadas.ok) return recusar('parametro', achadas.recusa)
  const { linhas, ondeCasa, semAno, tabela: daPedida } = achadas
  const ehValor = (celula: Celula = '') => numeroDa(celula) !== undefined && !temTelefone(celula)
  // The rightmost column whose cell in the first found row is a number but no phone: with such
  // cells at positions 1 and 3, it is 3. It gives -1 when there is none or nothing was found.
  const doValor = visao.colunas.findLastIndex((_, coluna) => ehValor(linhas[0]?.[coluna]))
  const somada = resumo?.somar ? posicaoDaColuna(visao.colunas, resumo.somar) : doValor
  const duvidas = await acharDuvidas(visao, daPedida, somada, somada < 0 || resumo?.somar === '')
  const daLista = (linha: Linha) => !ehTotal(duvidas.get(linha))
  const deFora = {
    semAno,
    semLer: achadas.semLer.filter((linha) => daLista(linha) && ondeCasa(linha) >= 0).length,
    semDDD: await contarSemDDD(visao.linhas, linhas, filtro),
    semDono: conferir ? linhasSemDono(visao, planilha.linhasDe).filter(daLista).length : 0,
  }
  // In a file read only in part, the row may be in the rest, so the reason can't be that nothing
  // exists.
  if (linhas.length === 0)
    return recusar(truncado ? 'formato' : 'vazia', descreverBuscaVazia(aberta, filtro, deFora))
  const emVolta = await olharEmVolta(visao, achadas, duvidas)
  // Holds the same arrays as linhas, because conferir tests membership by reference.
  const totais = new Set(linhas.filter((linha) => !daLista(linha)))
  const porqueNao = conferir?.({ colunas: visao.colunas, linhas, totais, ...emVolta })
  if (porqueNao) return recusar(porqueNao.motivo, porqueNao.detalhe)
  // Rows with the same name but no phone escaped the filter, so conferir couldn't see them; one is
  // enough to refuse.
  if (conferir && (await linhasSemTelefone(visao, planilha.linhasDe, linhas, ondeCasa)).length > 0)
    return recusar('varias-pessoas', '')
  // Acima da tabela ele também anota o que é só dele, como quem está devendo.
  const comTitulos = (linha: Linha) => [...(emVolta.titulos.get(linha) ?? []), linha]
  // Title rows count as rows from here on, so the total, desde and the page size include them for
  // the manager.
  const daPlanilha = { colunas: visao.colunas, linhas: doGestor ? linhas.flatMap(comTitulos) : linhas }
  const resposta: Conta = resumo ? await contar(visao, achadas, duvidas, filtro) : daPlanilha
  const total = resposta.linhas.length
  // With 12 rows, desde 12 brings the last one and 13 is refused.
  if (desde && desde > total)
    return recusar('parametro', `só há ${total} linha(s), e você pediu a partir da ${desde}`)
  const pedida = posicaoDaColuna(visao.colunas, filtro.igualA && filtro.coluna)
  const nela = await dividir(visao, visao.linhas.filter(daLista), pedida)
  const acima = [comoTodos ? '' : visao.titulo, ...(resposta.citadas ?? []), ...nela]
  const { tabela, bytes, de } = recortarPagina(resposta, visao, planilha.tetoLinhas, filtro)
  const situacao = { resposta, tabela, de, duvidas, deFora, abaixo: emVolta.abaixo }
  return {
    ok: true,
    tabela: {
      ...tabela,
      linhas: [...tabela.linhas, ...(resposta.juntas ?? [])],
      truncado: truncado || tabela.truncado || tabela.linhas.length < total,
      aviso: descreverSituacao(situacao, aberta, filtro),
      titulo: doGestor ? acima.filter(Boolean).join('\n') : undefined,
      deOutraAba,
      pergunta: resposta.pergunta,
    },
    registro: { ...registro(), linhas: tabela.linhas.length, bytes, desfecho: 'ok' },
  }
}

/**
 * Positions start at 1, and de tells the caller where the page begins.
 */
function recortarPagina({ colunas, linhas }: Conta, { riscadas }: Visao, tetoLinhas: number, filtro: Filtro) {
  const { desde, procurar, coluna } = filtro
  const pedidas = Math.ceil(filtro.linhas)
  // Someone paging with desde gets as many rows as asked, even above tetoLinhas; the byte ceiling
  // still holds.
  const quantas = desde ? pedidas : Math.min(pedidas, tetoLinhas)
  // De quem não folheia, as mais novas: é a última compra que um cliente quer saber.
  const asDoFim = (procurar || coluna) && linhas.length > quantas && !novasEmCima(linhas)
  // With 120 rows and 20 wanted, de is 101 and the slice takes rows 101 to 120.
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
  // Below 40 rows the two samples overlap, which does no harm: just the first and last dates
  // count.
  const pontas = [...linhas.slice(0, AMOSTRA_DOS_DIAS), ...linhas.slice(-AMOSTRA_DOS_DIAS)]
  for (const coluna of pontas[0]?.keys() ?? []) {
    const datas = pontas.flatMap((linha) => dataDa(linha[coluna] ?? '') ?? []).filter(({ ano }) => ano)
    const [primeiro = '', ultimo = ''] = [datas[0], datas.at(-1)].map((um) => um && diaDa(um, new Date()))
    // The leftmost column whose end dates differ decides. No date, or the same one at both ends,
    // moves on to the next column.
    if (primeiro !== ultimo) return primeiro > ultimo
  }
  return false
}
