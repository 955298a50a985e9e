import { type Conferir, linhasSemDono } from '#main/conexoes/pessoas'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { type MotivoDaConexao, type UsoDeConexao, usoRecusado } from '#main/conexoes/recusas'
import { recortarTabela } from '#main/conexoes/tabela'
import { registroDePlanilha } from '#main/conexoes/usos'
import { abrirPlanilha } from './abertura'
import { posicaoDaColuna, type Visao } from './colunas'
import { dataDa, diaDa } from './datas'
import { type EmVolta, ehTitulo, olharEmVolta } from './em-volta'
import { contarSemDDD, type Filtro, filtrarLinhas } from './filtro'
import { comRisco, type Linha, type Riscadas, textoDa } from './grade'
import { numeroDa } from './numeros'
import { eDeOutraAba } from './outra-aba'
import { resumir } from './resumo'
import { buscaVaziaEmUmPedaco, descreverBuscaVazia, descreverSituacao, type Situacao } from './situacao'
import { acharTotais } from './totais'

const TETO_BYTES_PADRAO = 16 * 1024
const TETO_BYTES_DE_QUEM_FOLHEIA = 32 * 1024
/** Quem tem mais, como um mês com várias colunas por dia, ainda as alcança pelo filtro. */
const TETO_COLUNAS_DA_RESPOSTA = 100
const TETO_DE_TOTAIS_CITADOS = 20
const AMOSTRA_DOS_DIAS = 20

/** O que responder, antes dos tetos. */
type Resposta = { colunas: string[]; linhas: Linha[]; titulo: string | undefined } & Pick<Situacao, 'conta'>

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

  const aberta = await abrirPlanilha(planilha, caminho, filtro.doGestor)
  if (!aberta.ok) return recusar(aberta.motivo, aberta.recusa)
  const { visao, truncado } = aberta
  if (eDeOutraAba(planilha, aberta.aba) && conferir) return recusar('falta-dizer-de-quem', '')
  const achadas = await filtrarLinhas(visao, filtro)
  if (!achadas.ok) return recusar('parametro', achadas.recusa)
  const { linhas, ondeCasa, deOutroAno, tabela: daPedida } = achadas
  const fora = await acharTotais(visao, daPedida)
  const ehAnotacao = (linha: Linha) => fora.anotacoes.has(linha) || fora.emDuvida.has(linha)
  const daLista = (linha: Linha) =>
    !(fora.totais.has(linha) || ehAnotacao(linha) || ehTitulo(linha, daPedida))
  const deFora = {
    semLer: achadas.semLer.filter(daLista).length,
    semDDD: await contarSemDDD(visao.linhas, linhas, filtro),
    semDono: conferir ? linhasSemDono(visao, planilha.linhasDe).filter(daLista).length : 0,
  }
  if (linhas.length === 0) {
    const vazia = recusar('vazia', descreverBuscaVazia(aberta, filtro, deFora))
    if (!truncado) return vazia
    return { ...vazia, recusa: buscaVaziaEmUmPedaco(planilha.nome, visao.linhas.length, filtro) }
  }
  const por = posicaoDaColuna(visao.colunas, filtro.resumo?.por ?? '')
  const emVolta = await olharEmVolta(
    visao,
    daPedida,
    linhas,
    fora,
    por < 0 ? ondeCasa : (linha) => (textoDa(linha, por).trim() ? por : -1),
  )
  const porqueNao = conferir?.({ colunas: visao.colunas, linhas, ...emVolta })
  if (porqueNao) return recusar(porqueNao.motivo, porqueNao.detalhe)
  // Para um cliente, uma delas ainda pode ser a linha dele.
  for (const linha of filtro.doGestor ? linhas : []) if (ehAnotacao(linha)) emVolta.totais.add(linha)

  const resposta = await responder(visao, linhas, emVolta, filtro)
  const total = resposta.linhas.length
  if (filtro.desde && filtro.desde > total)
    return recusar('parametro', `só há ${total} linha(s), e você pediu a partir da ${filtro.desde}`)
  const { tabela, bytes, de } = recortarPagina(resposta, visao.riscadas, planilha, filtro)
  const ate = de - 1 + tabela.linhas.length
  const { conta } = resposta
  const colunasDeFora = resposta.colunas.length - tabela.colunas.length
  const lidas = conta ? linhas : resposta.linhas.slice(de - 1, ate)
  const situacao = { total, de, ate, colunasDeFora, conta, emVolta, deFora, deOutroAno, lidas }
  return {
    ok: true,
    tabela: {
      ...tabela,
      truncado: truncado || tabela.truncado || tabela.linhas.length < total,
      aviso: descreverSituacao(situacao, aberta, filtro),
      titulo: resposta.titulo,
    },
    registro: { ...registro(), linhas: tabela.linhas.length, bytes, desfecho: 'ok' },
  }
}

async function responder(
  { colunas, titulo, riscadas, linhas: todas }: Visao,
  linhas: Linha[],
  { totais, titulos }: EmVolta,
  { resumo, doGestor }: Filtro,
): Promise<Resposta> {
  // Acima da tabela ele também anota o que é só dele, como quem está devendo.
  if (!resumo && !doGestor) return { colunas, linhas, titulo: undefined, conta: undefined }
  if (!resumo) {
    for (const titulo of [...titulos.values()].flat()) totais.add(titulo)
    const comTitulos = linhas.flatMap((linha) => [...(titulos.get(linha) ?? []), linha])
    return { colunas, linhas: comTitulos, titulo, conta: undefined }
  }
  // Se são só elas, foi delas que se perguntou.
  const fora = totais.size < linhas.length ? [...totais] : []
  const contadas = fora.length > 0 ? linhas.filter((linha) => !totais.has(linha)) : linhas
  const { semNumero, ...tabela } = await resumir({ colunas, riscadas, linhas: contadas }, resumo)
  // O texto delas é da planilha, e vai com o que é dela. De muitos números, só um seria somado.
  const somada = resumo.somar ? posicaoDaColuna(colunas, resumo.somar) : -1
  const citar = (linha: Linha) =>
    textoDa(linha, somada).trim()
      ? linha.filter((celula, coluna) => coluna === somada || numeroDa(celula) === undefined)
      : linha
  const citadas = fora.slice(-TETO_DE_TOTAIS_CITADOS).map((linha) => citar(linha).join(' ').trim())
  const foraDaConta = citadas.length > 0 && `fora da conta: ${citadas.join('; ')}`
  // Uma "Média" com tudo o que as linhas têm, só quem lê o nome dela a conhece.
  const ultima = resumo.somar && contadas.at(-1) === todas.at(-1) && contadas.at(-1)
  const ultimaDaConta = ultima && `a última somada: ${ultima.join(' ').trim()}`
  return {
    ...tabela,
    titulo: [titulo, foraDaConta, ultimaDaConta].filter(Boolean).join(' · '),
    conta: { linhas: contadas.length, fora: fora.length, semNumero, comAUltima: Boolean(ultima) },
  }
}

function recortarPagina(
  { colunas, linhas }: Resposta,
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
    .map((linha) => primeirasCelulas(linha, riscadas.get(linha)))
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

const primeirasCelulas = (linha: Linha, riscadas?: ReadonlySet<number>): string[] =>
  Array.from({ length: Math.min(linha.length, TETO_COLUNAS_DA_RESPOSTA) }, (_, coluna) =>
    riscadas?.has(coluna) ? comRisco(textoDa(linha, coluna)) : textoDa(linha, coluna),
  )
