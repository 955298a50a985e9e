import type { PlanilhaAberta } from './abertura'
import type { Conta } from './conta'
import { ANO_QUE_NAO_APARECE } from './datas'
import type { Duvidas } from './duvidas'
import type { EmVolta } from './em-volta'
import { cabeEm, citarFaixa } from './faixa'
import { type Achadas, citarColunas, type Filtro } from './filtro'
import { type Celula, type Linha, Numero, textoDa } from './grade'
import { DUAS_LEITURAS } from './numeros'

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

/** De tudo o que casa com o pedido, o que está na resposta. */
export type Situacao = {
  /** Quantas linhas a resposta inteira teria, e a posição da primeira e da última que vieram. */
  total: number
  de: number
  ate: number
  /** As últimas, que não couberam. */
  colunasDeFora: number
  /** O que veio é uma conta com estas linhas da planilha. */
  conta: Conta | undefined
  duvidas: Duvidas
  emVolta: EmVolta
  deFora: DeFora
  /** As da planilha que estão na resposta, ou na conta. */
  lidas: Linha[]
}

/** Sem isto ela tomaria o que veio pela planilha inteira. */
export function descreverSituacao(
  { total, de, ate, colunasDeFora, conta, duvidas, emVolta, deFora, lidas }: Situacao,
  aberta: PlanilhaAberta,
  { desde, doGestor, procurar, coluna, resumo }: Filtro,
): string {
  const { visao, truncado } = aberta
  const { abaixo, primeiraAbaixo } = emVolta
  const tem = (qual: (celula: Celula) => boolean) => lidas.some((linha) => linha.some(qual))
  const filtradas = desde && (procurar || coluna) ? lidas : []
  const semNome = filtradas.find((linha) => !duvidas.has(linha) && !textoDa(linha, 0).trim())
  const emDuvida = doGestor && !resumo ? lidas.filter((linha) => duvidas.has(linha)).length : 0
  const podeHaverMais = deFora.semDDD + deFora.semDono > 0
  const frases = [
    conta?.contadas && `É a conta de ${conta.contadas.length} linha(s) da planilha.`,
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
    conta?.citadas?.length &&
      'Antes da conta estão as linhas que a explicam: as que ficaram FORA dela, as que deixavam dúvida e as últimas que entraram. Se uma delas está do lado errado (entrou um saldo, uma média ou algo que já está nas outras, ou ficou fora uma que é da lista), a conta não vale: peça-a de novo, com os números certos em fora.',
    conta?.semNumero && `Fora da soma: ${conta.semNumero} linha(s) sem um número. Diga isso.`,
    emDuvida > 0 &&
      `Entre elas, ${emDuvida} linha(s) podem não ser da lista, mas um título, um total ou outra anotação: não as conte nem as some sem as ler.`,
    abaixo.length > 0 &&
      `ATENÇÃO: logo abaixo há ${abaixo.length} linha(s) que não dizem de quem são, e podem ser da mesma pessoa ou coisa. ${desde ? `Antes de responder, leia-as: sem filtro, com a_partir_de: ${primeiraAbaixo}.` : 'Não afirme um total.'}`,
    !conta &&
      semNome &&
      `Onde "${visao.colunas[0]}" está em branco, ela pode só estar escrita em uma linha acima: sem filtro, a primeira destas é a ${visao.linhas.indexOf(semNome) + 1}.`,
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
    truncado &&
      `ATENÇÃO: a planilha é maior do que eu consigo ler, e só procurei nas primeiras ${visao.linhas.length} linhas. Pode haver mais no fim dela, onde costumam estar as mais novas: diga isso, e não afirme um total.`,
  ]
  return frases.filter(Boolean).join(' ')
}

export function descreverBuscaVazia(aberta: PlanilhaAberta, filtro: Filtro, deFora: DeFora): string {
  const { colunas, linhas, pontoEmDuvida } = aberta.visao
  const { igualA, procurar, doGestor } = filtro
  const ressalvas = [
    /\s/.test(igualA) && /\d/.test(igualA) && 'Se é um código, ele precisa vir inteiro e sem outras palavras',
    /\s/.test(procurar.trim()) && 'Estas palavras podem estar separadas: procure só pela que mais diz',
    filtro.faixa && pontoEmDuvida && PONTO_EM_DUVIDA,
    filtro.faixa && cabeEm(31, filtro.faixa) && 'Se é um aniversário, peça os dias sem o ano, como 28/12',
    ...oQueNaoSeSabe(aberta, { ...deFora, semDono: 0 }, doGestor),
    // Muita loja tem uma aba por mês.
    aberta.outras && 'O que falta pode estar em outra: diga isso, e não que não existe',
  ]
  const achado = `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${citarColunas(colunas)})`
  return [achado, ...ressalvas].filter(Boolean).join('. ')
}

/** Quem só leu um pedaço não pode dizer que a linha não está no arquivo. */
export const buscaVaziaEmUmPedaco = (nome: string, lidas: number, filtro: Filtro): string =>
  `A planilha "${nome}" é maior do que eu consigo ler, e só procurei em uma PARTE dela (${lidas} linha(s)). Nela, ${oQueNaoHa(filtro)}. O dado pode estar no que eu não li: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele divida a planilha ou confira no arquivo.`

/** Não ter achado não quer dizer que não há. */
function oQueNaoSeSabe({ visao, aba, outras, ressalva }: PlanilhaAberta, deFora: DeFora, doGestor = false) {
  const { semLer, semDDD, semDono, semAno } = deFora
  const quemConfirma = doGestor ? '' : ': quem confirma é uma pessoa da empresa'
  const nomes = doGestor ? ` (${outras})` : ''
  return [
    semDDD &&
      `Em ${semDDD} linha(s) há este mesmo telefone sem o DDD, e não se sabe se é o dela${quemConfirma}`,
    semDono && `Em ${semDono} linha(s) não se diz de quem são, e podem ser da mesma pessoa`,
    semLer &&
      `Em ${semLer} linha(s) essa coluna tem algo que não se compara com o pedido, ou um dia cujo ano a planilha não mostra, e elas ficaram de fora: diga isso`,
    doGestor &&
      visao.linhasEscondidas > 0 &&
      `Em ${visao.linhasEscondidas} linha(s) que ele escondeu no Excel eu não procurei: para lê-las também, com_o_que_e_dele`,
    ...semAno,
    ressalva,
    outras && `Só li a aba "${aba}", e o arquivo tem outras${nomes}, que eu não alcanço`,
  ]
}

function oQueNaoHa({ coluna, igualA, procurar, faixa }: Filtro): string {
  const partes = [
    coluna && igualA && `nenhuma linha com ${coluna} = "${igualA}"`,
    faixa && `nenhuma linha com ${coluna} ${citarFaixa(faixa)}`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
