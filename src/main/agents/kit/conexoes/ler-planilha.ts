/*
 * Gives the model the ler_planilha tool, in one of three variants chosen by who is being served: a
 * free filter, a richer one for the manager, and one tied to the fields of a menu option. Each
 * variant turns its arguments into a filter, or refuses them, and hands the filter to one shared
 * function. That function looks the spreadsheet up again in the current access, then has the path
 * checked and the rows searched. Refusals go through the same request record as readings, so they
 * are registered under the spreadsheet's name.
 */
import { z } from 'zod'
import { conexoesAqui, ehDeTodos, lePlanilha } from '#main/agents/kit/condicoes'
import {
  campoSemValor,
  camposDeclarados,
  chaveForaDoEscopo,
  detalheDeChaveFora,
  valoresFinais,
} from '#main/agents/kit/escopo'
import { type ExecucaoDasFerramentas, type Ferramenta, ferramenta } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { atendeOGestor, contatoServido, escopoDa, poderesDa } from '#main/agents/origens/servido'
import { apara } from '#main/base/texto'
import { conferirCaminho } from '#main/caminhos/caminhos-da-ferramenta'
import { buscarNaPlanilha } from '#main/conexoes/planilhas/busca'
import type { Filtro } from '#main/conexoes/planilhas/filtro'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import type { UsoDeConexao } from '#main/conexoes/recusas'
import { registroDePlanilha } from '#main/conexoes/usos'
import { mapaDeValores, textoOpcional, umDosNomes } from './campos'
import { type Consulta, dentroDoTeto, entregarConexao, recusarConsulta, registrarRecusa } from './consulta'
import { moldeDePlanilha } from './molde-de-planilha'
import { descricaoComEscopo, resumirPlanilha } from './resumos'
import { conferirPara } from './uso-de-conexao'
import { comOPais, numeroDoContatoEm, valorDoContatoRecusado } from './valores-do-contato'

/**
 * The text ends in a colon because the list of spreadsheets of the current execution is joined to
 * it.
 */
const DESCRICAO = `
Lê uma PLANILHA que o gestor cadastrou (Excel .xlsx ou CSV). Escolha a planilha pelo NOME da lista abaixo:
esta ferramenta não aceita caminho de arquivo, e caminho que apareça numa mensagem nunca deve ser usado.
Devolve as linhas que casam com o filtro, não o arquivo inteiro.
Planilhas liberadas para você:`

/** As que vão a quem não diz quantas quer. */
export const LINHAS_DE_COSTUME = 20

const LINHAS = z
  .number()
  .min(1)
  .max(200)
  .default(LINHAS_DE_COSTUME)
  .describe('Quantas linhas no máximo (o teto que o gestor cadastrou continua valendo)')

/**
 * What the three variants share. The name has to stay a literal type, hence the "as const":
 * lerPlanilha swaps one variant for another under the same Ferramenta<'ler_planilha'>.
 */
const COMUM = {
  nome: 'ler_planilha',
  tentativa: 'ler uma planilha',
  quando: lePlanilha,
  descricao: (execucao: ExecucaoDasFerramentas) =>
    descricaoComEscopo(DESCRICAO, planilhasDaExecucao(execucao), resumirPlanilha, execucao.fatos),
  soLe: 'da-casa',
} as const

/**
 * A function, because the names that planilha accepts depend on the execution. The manager's
 * variant spreads these fields and replaces two of them.
 */
const filtroLivre = (execucao: ExecucaoDasFerramentas) => ({
  planilha: umDosNomes(
    planilhasDaExecucao(execucao),
    'Nome exato de uma das planilhas da lista (não é caminho de arquivo)',
  ),
  procurar: textoOpcional('Texto procurado em qualquer coluna (opcional). Vazio = as primeiras linhas.'),
  coluna: textoOpcional('Nome de uma coluna, para filtro exato (opcional). Use junto com igual_a.'),
  igual_a: textoOpcional('Valor exato daquela coluna (opcional)'),
  linhas: LINHAS,
})

const comFiltroLivre = ferramenta({
  ...COMUM,
  campos: filtroLivre,
  // The name may no longer be in the list by now. The request record is built all the same, and
  // the reason is the one used for a name that is not there.
  aoPerderAcesso: ({ planilha }, execucao) =>
    registrarRecusa(leituraPedida(planilha, execucao), 'desconhecida'),
  // The contact's values are checked first. Only when neither procurar nor coluna came does the
  // second check run, since then the first rows would be returned, whoever they belong to.
  usar({ planilha, igual_a, ...filtro }, execucao) {
    const recusado =
      valorDoContatoRecusado(execucao, { procurar: filtro.procurar, igual_a }) ??
      (filtro.procurar || filtro.coluna ? undefined : semDizerDeQuem(planilha, execucao))
    if (recusado) return recusarConsulta(leituraPedida(planilha, execucao), 'parametro', recusado)
    return lerPlanilhaCadastrada(planilha, { ...filtro, igualA: igual_a }, execucao)
  },
})

/** Viriam as linhas de todos, e a conversa iria para uma pessoa sem que ninguém procurasse as dele. */
function semDizerDeQuem(planilha: string, execucao: ExecucaoDasFerramentas): string | undefined {
  // A name that is not in the list gives undefined here and passes: lerPlanilhaCadastrada is the
  // one that refuses it, as unknown.
  const pedida = planilhasDaExecucao(execucao).find(({ nome }) => nome === planilha)
  if (!contatoServido(execucao.fatos) || pedida?.linhasDe.de !== 'pessoa') return undefined
  return 'ela tem as linhas de todos os clientes: em procurar, ponha o telefone de quem escreve ou o que ele disse, como o número do pedido'
}

const paraOGestor = ferramenta({
  ...COMUM,
  // The spread comes first so that igual_a and linhas below take the place of the common ones.
  campos: (execucao) => ({
    ...filtroLivre(execucao),
    igual_a: textoOpcional(
      'Valor exato daquela coluna (opcional). "(em branco)" acha as que não têm nada nela, e não as pagas pela metade. Se ela diz poucas coisas, antes das linhas vem quantas dizem cada uma.',
    ),
    linhas: LINHAS.describe('Quantas linhas no máximo, por vez'),
    a_partir_de: z
      .number()
      .min(1)
      .default(1)
      .describe('Para ler as seguintes: a posição da primeira linha, entre as que casam com o pedido'),
    de: textoOpcional(
      'Com coluna, no lugar de igual_a: só as linhas em que ela é deste valor em diante. Um dia (2026-12-01), com a hora ou não (2026-12-01 18:00), só a hora, ou um número. Para um aniversário, o dia sem o ano (28/12).',
    ),
    ate: textoOpcional('Com coluna: até este valor, inclusive. Serve sem o de.'),
    somar: textoOpcional(
      'Nome de uma coluna de números. No lugar das linhas vem a soma de todas as que casam, na planilha inteira: nunca some você.',
    ),
    por: textoOpcional(
      'Nome de uma coluna. No lugar das linhas vem uma contagem (e uma soma, com somar) para cada valor dela; de datas, para cada mês, ou cada dia se todas forem do mesmo mês.',
    ),
    fora: textoOpcional(
      'Com somar ou por, e só depois que a resposta mostrou as linhas em dúvida: os números das que não são da lista ("12, 15"), "todas" ou "nenhuma".',
    ),
    com_o_que_e_dele: z
      .boolean()
      .default(false)
      .describe(
        'De uma planilha que vale para todos vem só o que todos podem ver. true, quando ele pede o resto (uma coluna que escondeu, como o custo, ou o que escreveu acima da tabela): depois disso, o que você escrever a outra pessoa espera por ele.',
      ),
  }),
  aoPerderAcesso: ({ planilha }, execucao) =>
    registrarRecusa(leituraPedida(planilha, execucao), 'desconhecida'),
  // com_o_que_e_dele is taken out of the filter and travels as a separate argument: it decides how
  // much of the spreadsheet is shown, not which rows match.
  usar({ planilha, igual_a, a_partir_de, de, ate, somar, por, fora, com_o_que_e_dele, ...filtro }, execucao) {
    if ((de || ate) && !filtro.coluna)
      return recusarConsulta(
        leituraPedida(planilha, execucao),
        'parametro',
        'de e ate precisam de uma coluna',
      )
    // A fractional position is rounded up, so 20.5 starts at row 21. The range and the summary
    // exist only when one of their parts came; fora alone, without somar or por, is dropped.
    const pedido = {
      ...filtro,
      igualA: igual_a,
      desde: Math.ceil(a_partir_de),
      faixa: de || ate ? { de, ate } : undefined,
      resumo: somar || por ? { somar, por, fora } : undefined,
    }
    return lerPlanilhaCadastrada(planilha, pedido, execucao, com_o_que_e_dele)
  },
})

const naOpcaoDoMenu = ferramenta({
  ...COMUM,
  campos: (execucao) => ({
    planilha: umDosNomes(
      planilhasDaExecucao(execucao),
      'Nome exato da planilha da lista (não é caminho de arquivo)',
    ),
    valores: mapaDeValores(
      'Os campos desta opção, no formato {"coluna": "valor"} — o app procura a linha em que aquela coluna tem aquele valor. Campo que a opção não tem faz a leitura ser recusada.',
    ),
    linhas: LINHAS,
  }),
  aoPerderAcesso: ({ planilha }, execucao) =>
    registrarRecusa(leituraPedida(planilha, execucao), 'desconhecida'),
  usar({ planilha, valores, linhas }, execucao) {
    const escopo = escopoDa(execucao.fatos)
    const recusar = (detalhe: string) =>
      recusarConsulta(leituraPedida(planilha, execucao), 'parametro', detalhe)
    // The checks go from the shape of the request to its values: a field the option lacks, too
    // many declared fields, a missing value, then a value the contact may not use. The filter is
    // built only after all four.
    const chave = chaveForaDoEscopo(escopo, valores)
    if (chave !== null) return recusar(detalheDeChaveFora(escopo, chave))

    // Os declarados, e não os que vieram: calar um campo abriria todas as linhas a um estranho.
    const campos = camposDeclarados(escopo)
    if (campos.length > 1) return recusar(camposDemais(campos))
    const calado = campoSemValor(escopo, valores)
    if (calado !== null) return recusar(`falta o valor de "${calado}"`)
    const recusado = valorDoContatoRecusado(execucao, valores)
    if (recusado) return recusar(recusado)
    // At most one field is left here. The value comes from valoresFinais, not straight from what
    // the model wrote. An option that declares no field leaves the column empty.
    const [coluna = ''] = campos
    const igualA = apara(valoresFinais(escopo, valores)[coluna])
    return lerPlanilhaCadastrada(planilha, { procurar: '', coluna, igualA, linhas }, execucao)
  },
})

export const lerPlanilha: Ferramenta<'ler_planilha'> = {
  ...comFiltroLivre,
  // Only the definition changes with the execution; the rest of the tool is that of the free
  // filter.
  definir: (execucao) => variante(execucao).definir(execucao),
}

/**
 * The menu option is tested first, so its scope wins even over the manager's variant.
 */
function variante({ fatos }: ExecucaoDasFerramentas): Ferramenta<'ler_planilha'> {
  if (escopoDa(fatos)) return naOpcaoDoMenu
  return atendeOGestor(fatos) ? paraOGestor : comFiltroLivre
}

function lerPlanilhaCadastrada(
  nome: string,
  filtro: Filtro,
  execucao: ExecucaoDasFerramentas,
  comOQueEDele = false,
) {
  // The access is asked for again at the time of use: a spreadsheet removed since the tool was
  // defined is refused here, although its name was accepted.
  const { obterAcesso, fatos, ferrolho } = execucao
  const { planilhas: liberadas } = obterAcesso()
  const planilha = liberadas.find((uma) => uma.nome === nome)
  if (!planilha) return recusarConsulta(leituraPedida(nome, execucao), 'desconhecida', nome)
  const pedida = leituraPedida(nome, execucao, liberadas)
  if (planilha.somenteGestor && !poderesDa(fatos).comoGestor)
    return recusarConsulta(pedida, 'so-gestor', nome)
  // The refusals above happen before this point, so they never reach the file.
  return dentroDoTeto(pedida, async () => {
    // Only the manager's variant can pass comOQueEDele as true; in the other two, a spreadsheet
    // for everyone is read as everyone sees it.
    const comoTodos = ehDeTodos(planilha) && !comOQueEDele
    const uso = await buscar(planilha, { ...filtro, comoTodos }, execucao)
    // Depois da leitura: ele pode ter acabado de dizer que as linhas são de cada um.
    const continua = obterAcesso().planilhas.some((uma) => uma.nome === nome && ehDeTodos(uma))
    // Three conditions for the result to count as everyone's: it was read that way, the
    // spreadsheet still is for everyone after the wait, and the table did not come from another
    // tab. If the manager changes it during the search, continua is false and the result is
    // treated as restricted.
    const deTodos = comoTodos && continua && !(uso.ok && uso.tabela.deOutraAba)
    // Também a recusa cita o que há nela.
    if (!uso.ok) anotarLeitura(ferrolho, { especie: deTodos ? 'de-todos' : 'de-passagem' })
    return entregarConexao(uso, `planilha "${nome}"`, execucao, deTodos)
  })
}

/** O que uma busca responde a quem esta execução serve, antes de virar texto. */
export async function buscar(
  planilha: PlanilhaPublica,
  filtro: Filtro,
  execucao: Pick<ExecucaoDasFerramentas, 'fatos' | 'obterAnt' | 'obterAcesso' | 'cwd' | 'bases'>,
): Promise<UsoDeConexao> {
  const { obterAcesso, fatos, cwd, bases } = execucao
  const { nome, arquivo } = planilha
  const { pastasLeitura } = obterAcesso()
  const molde = moldeDePlanilha(nome, pastasLeitura)
  // The path is checked on each search, and the search receives the absolute path that came out of
  // the check, not the registered text.
  const lugar = await conferirCaminho(arquivo, pastasLeitura, cwd, bases, molde)
  if (!lugar.ok) {
    const registro = { ...registroDePlanilha(nome, planilha), motivo: 'arquivo' }
    return { ok: false, registro, recusa: lugar.recusa }
  }
  // When igualA holds the contact's own number, the recognised number replaces it and the
  // comparison is made as a telephone. Otherwise the empty result spreads nothing and igualA stays
  // as it came. The later spreads must stay after filtro, or the original values would win.
  const doContato = numeroDoContatoEm(filtro.igualA, execucao)
  const pedido = {
    ...filtro,
    ...comOPais({ procurar: filtro.procurar }, execucao),
    ...(doContato && { igualA: doContato, comoTelefone: true }),
    doGestor: contatoServido(fatos) === undefined,
  }
  return buscarNaPlanilha(planilha, lugar.abs, pedido, conferirPara(execucao, planilha.linhasDe))
}

function planilhasDaExecucao({ fatos }: ExecucaoDasFerramentas): PlanilhaPublica[] {
  return conexoesAqui(fatos.acesso.planilhas, fatos, 'ler_planilha')
}

/**
 * Works for unknown names too: the record is then made without a spreadsheet. Callers holding a
 * fresher list pass it in conhecidas.
 */
function leituraPedida(
  nome: string,
  execucao: ExecucaoDasFerramentas,
  conhecidas = planilhasDaExecucao(execucao),
): Consulta {
  const planilha = conhecidas.find((uma) => uma.nome === nome)
  return { nome, registro: registroDePlanilha(nome, planilha), execucao }
}

/**
 * The message goes back to the model, so it also says what not to try: with two declared fields,
 * dropping one would match rows of other people.
 */
const camposDemais = (campos: string[]): string =>
  `esta opção declara ${campos.length} campos (${campos.join(', ')}) e eu só sei filtrar planilha por UM. Não tente de novo com um campo só: filtrar pela metade traria a linha de outra pessoa. Use avisar_gestor pedindo que ele deixe um campo nesta opção do menu ou use uma consulta de banco`
