/*
 * Writes the Portuguese text that goes with a search result, so that whoever reads the rows also
 * knows what they leave out. One function covers a search that found rows and another an empty
 * one, and both take their shared caveats from oQueNaoSeSabe. Each builds an array in which a
 * caveat that does not apply is a falsy entry, then drops those and joins the rest, so the order
 * of the array is the order of the text.
 */
import type { Tabela } from '#main/conexoes/tabela'
import type { PlanilhaAberta } from './abertura'
import type { Conta } from './conta'
import { ANO_QUE_NAO_APARECE } from './datas'
import type { Duvidas } from './duvidas'
import { cabeEm, citarFaixa } from './faixa'
import { type Achadas, citarColunas, type Filtro } from './filtro'
import { type Celula, type Linha, Numero, textoDa } from './grade'
import { DUAS_LEITURAS } from './numeros'

/**
 * Has no final stop because it is used in two ways: descreverSituacao adds one, and
 * descreverBuscaVazia joins its pieces with ". ".
 */
const PONTO_EM_DUVIDA =
  'Li o ponto como o dos milhares (4.599 é quatro mil e tantos), e nada na planilha diz se ele separa os centavos: diga como leu'

/** Em quantas linhas da lista não se sabe se está o que se procura. */
export type DeFora = Pick<Achadas, 'semAno'> & {
  semLer: number
  /** O telefone está nela sem o DDD. */
  semDDD: number
  /** Não diz de que cliente é. */
  semDono: number
}

export type Situacao = {
  /** Tudo o que casa com o pedido, e a página dele que coube, com a posição da primeira linha. */
  resposta: Conta
  tabela: Tabela
  /**
   * Counts from 1, which is why the slice below starts at de - 1.
   */
  de: number
  /**
   * Looked up by the row object itself, so the rows in resposta must be the same arrays that were
   * put in here, not copies.
   */
  duvidas: Duvidas
  abaixo: Linha[]
  deFora: DeFora
}

/** Sem isto ela tomaria o que veio pela planilha inteira. */
export function descreverSituacao(situacao: Situacao, aberta: PlanilhaAberta, filtro: Filtro): string {
  const { resposta, tabela, de, duvidas, abaixo, deFora } = situacao
  const { desde, doGestor, resumo } = filtro
  const { visao } = aberta
  // With de = 21 and 20 rows on the page, ate is 20 + 20 = 40. An empty page gives de - 1.
  const [total, ate] = [resposta.linhas.length, de - 1 + tabela.linhas.length]
  const colunasDeFora = resposta.colunas.length - tabela.colunas.length
  // Stays 0 when the answer is not for the manager, which also silences the sentence about
  // doubtful rows.
  const emDuvida = doGestor ? resposta.linhas.filter((linha) => duvidas.has(linha)).length : 0
  // When the answer is a calculation, the warnings below must look at the rows that were counted,
  // not at the lines of the result. Otherwise they look only at the rows of this page.
  const lidas = resposta.contadas ?? resposta.linhas.slice(de - 1, ate)
  const tem = (qual: (celula: Celula) => boolean) => lidas.some((linha) => linha.some(qual))
  // Rows with the phone lacking its DDD, or with no owner stated, may belong to the same search.
  // While there are such rows, the text must not claim that everything is here.
  const podeHaverMais = deFora.semDDD + deFora.semDono > 0
  // The page is complete when ate - de + 1 equals total: 5 rows from position 1 give 5 - 1 + 1 =
  // 5. With 45 in total and a page from 21 to 40, the text says which ones came and, if desde is
  // set, asks for a_partir_de: 41. A complete page says nothing about completeness when it is a
  // summary or when there may be more rows.
  const frases = [
    resposta.contadas && `É a conta de ${resposta.contadas.length} linha(s) da planilha.`,
    ate - de + 1 === total
      ? !resumo &&
        !podeHaverMais &&
        (total === 1 ? 'Só há esta.' : `São ${total} ao todo, e aqui estão todas.`)
      : `São ${total} ao todo, e aqui só estão as de ${de} a ${ate}: não complete de cabeça o que não veio.`,
    desde &&
      ate < total &&
      `Para ler as seguintes, chame de novo com a_partir_de: ${ate + 1}${resumo ? '' : '; para um total, use somar ou por'}.`,
    colunasDeFora > 0 &&
      `Faltam aqui ${colunasDeFora} coluna(s) do fim da planilha: não diga que o que há nelas não existe.`,
    resposta.citadas?.length &&
      'Antes da conta estão as linhas que a explicam: as que ficaram FORA dela, as que deixavam dúvida e as últimas que entraram. Depois delas, se houver, em que as da conta diferem, com o número de linhas: todas foram contadas, também as canceladas. Se uma delas está do lado errado (entrou um saldo, uma média ou algo que já está nas outras, ou ficou fora uma que é da lista), a conta não vale: peça-a de novo, com os números certos em fora.',
    resposta.semNumero && `Fora da soma: ${resposta.semNumero} linha(s) sem um número. Diga isso.`,
    emDuvida > 0 &&
      `Das ${total}, ${emDuvida} linha(s) podem não ser da lista, mas um título, um total ou outra anotação: não as conte nem as some sem as ler.`,
    abaixo.length > 0 &&
      `ATENÇÃO: logo abaixo há ${abaixo.length} linha(s) que não dizem de quem são, e podem ser da mesma pessoa ou coisa. ${desde ? `Antes de responder, leia-as: sem filtro, com a_partir_de: ${visao.linhas.indexOf(abaixo[0] ?? []) + 1}.` : 'Não afirme um total.'}`,
    doGestor &&
      lidas.some((um) => !duvidas.has(um) && (visao.deCima?.has(um) ?? !textoDa(um, 0).trim())) &&
      'Em algumas destas linhas, o começo está em branco na planilha: ele pode ser o da linha de cima.',
    podeHaverMais && 'Não diga que é tudo, nem que é o total: é o que consta com o dado que você procurou.',
    ...oQueNaoSeSabe(aberta, deFora, doGestor).map((frase) => frase && `${frase}.`),
    tem((celula) => celula instanceof Numero && DUAS_LEITURAS.test(celula.escrito)) &&
      'O ponto separa os centavos: 4.599 é quatro e pouco, e não quatro mil.',
    // A um cliente, ela diria isso de todo preço redondo.
    doGestor &&
      visao.pontoEmDuvida &&
      tem((celula) => typeof celula === 'string' && DUAS_LEITURAS.test(celula)) &&
      `${PONTO_EM_DUVIDA}.`,
    tem((celula) => String(celula).endsWith(ANO_QUE_NAO_APARECE)) &&
      'Onde há "(ano?)", a planilha só mostra o dia e o mês: o ano é o que o Excel guardou, e pode ser outro.',
    lidas.some((linha) => visao.riscadas.has(linha)) &&
      'O que está entre ~~ a planilha mostra riscado: em geral, já foi pago, feito ou cancelado. Não o cobre nem o some com o resto.',
    new Set(lidas.map((linha) => visao.cores?.get(linha) ?? '')).size > 1 &&
      'Estas linhas têm cores de fundo diferentes, e eu não leio cores: se elas marcam o que já foi pago ou cancelado, isso não se vê aqui. Não afirme que algo está em aberto.',
  ]
  // Besides false, this drops the 0 and undefined that counts such as semNumero and
  // citadas?.length leave when there is nothing to say.
  return frases.filter(Boolean).join(' ')
}

export function descreverBuscaVazia(aberta: PlanilhaAberta, filtro: Filtro, deFora: DeFora): string {
  const { colunas, linhas, pontoEmDuvida } = aberta.visao
  const { igualA, procurar, doGestor } = filtro
  // The code hint needs both a space and a digit in igualA: "pedido 123" gets it, while "123" and
  // "Ana Souza" do not. semDono is zeroed before the shared caveats, so the sentence about rows
  // without an owner never appears in an empty search.
  const ressalvas = [
    /\s/.test(igualA) && /\d/.test(igualA) && 'Se é um código, ele precisa vir inteiro e sem outras palavras',
    /\s/.test(procurar.trim()) && 'Estas palavras podem estar separadas: procure só pela que mais diz',
    filtro.faixa && pontoEmDuvida && PONTO_EM_DUVIDA,
    filtro.faixa && cabeEm(31, filtro.faixa) && 'Se é um aniversário, peça os dias sem o ano, como 28/12',
    ...oQueNaoSeSabe(aberta, { ...deFora, semDono: 0 }, doGestor),
    // Muita loja tem uma aba por mês.
    aberta.outras && 'O que falta pode estar em outra: diga isso, e não que não existe',
  ]
  // Giving the row count and the column names lets the reader tell a wrong filter from a sheet
  // with no data.
  const achado = `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${citarColunas(colunas)})`
  // Joining with ". " puts a stop between the pieces but none after the last one.
  return [achado, ...ressalvas].filter(Boolean).join('. ')
}

/** Não ter achado não quer dizer que não há. */
function oQueNaoSeSabe(aberta: PlanilhaAberta, deFora: DeFora, doGestor = false) {
  // Returns pieces without a final stop, some of them falsy: both callers must filter them and add
  // the punctuation.
  const { visao, aba, outras, ressalva, truncado } = aberta
  const { semLer, semDDD, semDono, semAno } = deFora
  // Only an answer that is not for the manager is told that someone from the company has to
  // confirm.
  const quemConfirma = doGestor ? '' : ': quem confirma é uma pessoa da empresa'
  // The names of the other tabs are shown to the manager alone; anyone else learns only that there
  // are others.
  const nomes = doGestor ? ` (${outras})` : ''
  return [
    truncado &&
      `ATENÇÃO: a planilha é maior do que eu consigo ler, e só procurei nas primeiras ${visao.linhas.length} linhas. Pode haver mais no fim dela, onde costumam estar as mais novas: diga isso, e não que algo não existe nem quanto é o total`,
    semDDD &&
      `Em ${semDDD} linha(s) há este mesmo telefone sem o DDD, e não se sabe se é o dela${quemConfirma}`,
    semDono && `Em ${semDono} linha(s) não se diz de quem são, e podem ser da mesma pessoa`,
    semLer &&
      `Em ${semLer} linha(s) essa coluna está em branco, ou tem algo que não se compara com o pedido, ou um dia cujo ano a planilha não mostra, e elas ficaram de fora: diga isso`,
    doGestor &&
      visao.linhasEscondidas > 0 &&
      `Em ${visao.linhasEscondidas} linha(s) que ele escondeu no Excel eu não procurei: para lê-las também, com_o_que_e_dele`,
    ...semAno,
    ressalva,
    outras && `Só li a aba "${aba}", e o arquivo tem outras${nomes}, que eu não alcanço`,
  ]
}

function oQueNaoHa({ coluna, igualA, procurar, faixa }: Filtro): string {
  // Conditions add up, so each one in use has its own piece. With coluna "Cidade", igualA "Belém"
  // and procurar "Ana", the result is: nenhuma linha com Cidade = "Belém" e nenhuma linha contendo
  // "Ana".
  const partes = [
    coluna && igualA && `nenhuma linha com ${coluna} = "${igualA}"`,
    faixa && `nenhuma linha com ${coluna} ${citarFaixa(faixa)}`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  // With no condition at all, an empty result can only mean that the sheet has no data rows.
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
