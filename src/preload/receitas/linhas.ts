import { diaLocal } from '#shared/dias'
import { type AlvoDoPasso, escolhasDoDia, PONTAS, type Ponta, type Qual } from '#shared/receitas'
import { diasAVista, diasDeClicar } from './calendarios'
import { lerData, semDatas } from './datas'
import { CLICAVEIS, clicavelEm, comecoDe, TETO_DO_TEXTO, TITULOS, vemAntes } from './elementos'
import { lembrar } from './memoria'
import { chaveDe, ehSoNumero, semPreco, soPalavras } from './palavras'
import { type Pedaco, pedacosDe, textoAVista } from './pedacos'
import {
  CELULAS,
  comoTabela,
  gradeSemLinhas,
  LINHAS_DE_TABELA,
  type LinhaDeTabela,
  TABELAS,
  tabelaEm,
  temNumero,
} from './tabelas'
import { trechosDe } from './trechos'

/** A linha de uma tabela ou de uma lista, um cartão igual aos vizinhos ou um dia de um calendário. */
export type Linha = {
  elemento: Element
  /** Todas as da lista, com ela; de um dia, nenhuma. */
  irmas: Element[]
  /** Quantos elementos acima do que se procura nela. */
  altura: number
  /** A data que está no calendário ou no alto da coluna. */
  dia?: string
}
/** O que se lê ou se clica nela. */
type Coisa = Pick<Pedaco, 'elemento' | 'nos'> & { ehClique: boolean }

export const LINHAS = `${LINHAS_DE_TABELA}, li, article, [role="listitem"]`
const TETO_DE_NOMES = 4

/**
 * A menor em volta dele que tem um nome ou um título de coluna: sem eles, é só uma parte da linha. A que ficou sem
 * vizinhas se reconhece pela altura em que estava.
 */
export function linhaDe(coisa: Coisa, altura?: number): Linha | undefined {
  const dias = coisa.ehClique ? diasDeClicar() : diasAVista()
  const dia = dias.find(({ celula }) => celula.contains(coisa.elemento))
  if (dia) return { elemento: dia.celula, irmas: [], altura: 0, dia: dia.data }
  const daGravacao = coisa.elemento.closest(LINHAS_DE_TABELA) ? undefined : altura
  for (
    let nivel: Element | null = coisa.elemento, subiu = 0;
    nivel && nivel !== document.body;
    nivel = nivel.parentElement, subiu++
  ) {
    if (nivel.matches(CELULAS)) continue
    const daGrade = nivel.parentElement ? gradeSemLinhas(nivel.parentElement) : []
    const naGrade = daGrade.find(({ celulas }) => celulas.includes(nivel))
    if (naGrade) {
      const linha = {
        elemento: naGrade.elemento,
        irmas: daGrade.map(({ elemento }) => elemento),
        altura: subiu,
      }
      return { ...linha, dia: diaDaColuna(coisa.elemento, linha) }
    }
    const irmas = irmasDe(nivel, coisa.elemento)
    const linha = { elemento: nivel, irmas, altura: subiu }
    const emLista =
      irmas.includes(nivel) &&
      (irmas.length > 1 || nivel.matches(LINHAS) || daTabela(linha) !== undefined) &&
      !(subiu === 0 && ehCelula(coisa))
    const diz = () =>
      nomesDa(linha, coisa).length > 0 ||
      ehOTextoTodo(linha, coisa) ||
      tituloDaColuna(coisa.elemento, linha) !== ''
    if (subiu === daGravacao || (emLista && diz()))
      return { ...linha, dia: diaDaColuna(coisa.elemento, linha) }
  }
  return undefined
}

/** Em uma lista de avisos, só a ponta diz qual é o dele. */
const ehOTextoTodo = ({ elemento, irmas }: Linha, { ehClique }: Coisa): boolean =>
  !ehClique &&
  elemento.matches('li, [role="listitem"]') &&
  irmas.length > 1 &&
  new Set(irmas.map((irma) => `${pedacosDe(irma).length} ${temNumero([irma])}`)).size === 1 &&
  pedacosDe(elemento).length === 1

function diaDaColuna(elemento: Element, linha: Linha): string | undefined {
  const { dia, mes = 0, ano = 0 } = lerData(tituloDaColuna(elemento, linha)) ?? {}
  return dia ? diaLocal(new Date(ano, mes - 1, dia)) : undefined
}

/** Um texto sozinho, ao lado de outros que não são da espécie dele, é só uma parte da linha. */
const ehCelula = ({ elemento, ehClique }: Coisa): boolean =>
  !ehClique &&
  !elemento.matches(LINHAS) &&
  new Set([...(elemento.parentElement?.children ?? [])].map((irma) => /\d/.test(textoAVista(irma)))).size > 1

/** As da mesma tabela, ou as vizinhas que têm algo igual no mesmo lugar. */
export function irmasDe(nivel: Element, coisa: Element): Element[] {
  const tabela = nivel.matches(LINHAS_DE_TABELA) && nivel.closest(TABELAS)
  if (tabela) return tabelaEm(tabela).linhas.map(({ elemento }) => elemento)
  const caminho = caminhoAte(coisa, nivel)
  const { parentElement: lista, localName, className } = nivel
  if (!lista) return [nivel]
  // Um título no meio começa outra lista.
  const titulos = lembrar('títulos no meio', lista, () =>
    [...lista.children].filter((outra) => outra.matches(TITULOS)),
  )
  const temOMesmo = (outra: Element) => !caminho || outra.querySelector(caminho) !== null
  const parteDe = (outra: Element) => titulos.findLastIndex((titulo) => vemAntes(titulo, outra))
  const parte = parteDe(nivel)
  return lembrar(`irmãs ${localName} ${className} ${caminho} ${parte}`, lista, () => {
    const vizinhas = [...lista.children].filter(
      (outra) => outra.localName === localName && pedacosDe(outra).length > 0 && parteDe(outra) === parte,
    )
    if (nivel.matches(LINHAS)) return vizinhas.filter(temOMesmo)
    if (soTemTitulos(vizinhas)) vizinhas.shift()
    // As abas logo acima dos cartões têm uma classe, e não a deles.
    const iguais = vizinhas.map((outra) => !className || !outra.className || temClasseEmComum([nivel, outra]))
    return vizinhas.slice(iguais.indexOf(true), iguais.lastIndexOf(true) + 1).filter(temOMesmo)
  })
}

/** Em uma lista montada como tabela. Um produto sem preço ainda tem um botão ou uma figura. */
const soTemTitulos = ([primeira, ...outras]: Element[]): boolean =>
  primeira?.querySelector('a, button, img') === null &&
  (outras.length > 1 || primeira.className !== outras[0]?.className) &&
  [primeira, ...outras].every((linha) => temNumero([linha]) === (linha !== primeira))

/** Caixas da mesma lista têm uma classe em comum, ou nenhuma. */
export const saoIguais = (caixas: Element[]): boolean =>
  caixas.every(({ classList }) => classList.length === 0) || temClasseEmComum(caixas)

export const temClasseEmComum = (caixas: Element[]): boolean =>
  [...(caixas[0]?.classList ?? [])].some((classe) =>
    caixas.every(({ classList }) => classList.contains(classe)),
  )

export const daTabela = ({ elemento, irmas }: Linha): LinhaDeTabela | undefined => {
  const tabela = elemento.matches(LINHAS_DE_TABELA) && elemento.closest(TABELAS)
  return tabela
    ? tabelaEm(tabela).linhas.find((linha) => linha.elemento === elemento)
    : lembrar(
        'como tabela',
        elemento,
        () =>
          (elemento.parentElement ? gradeSemLinhas(elemento.parentElement) : []).find(
            (linha) => linha.elemento === elemento,
          ) ?? comoTabela(elemento, irmas),
      )
}

/** O que está no alto da coluna dele. */
export const tituloDaColuna = (elemento: Element, linha: Linha): string => {
  const { titulos = [], celulas = [] } = daTabela(linha) ?? {}
  return titulos[celulas.findIndex((celula) => celula.contains(elemento))] ?? ''
}

export const escritosEm = (linha: Linha): string[] => pedacosDaLinha(linha).map(({ texto }) => texto)

export const textoDaLinha = (linha: Linha): string => [...new Set(escritosEm(linha))].join(' · ')

/** Cada um no seu lugar; o que outra linha também tem, como "Novo", fica vazio. */
export const escritosSoNela = (linha: Linha): string[] =>
  escritosEm(linha).map((texto) =>
    linha.irmas.some((irma) => irma !== linha.elemento && temOsTextos(irma, [texto]))
      ? ''
      : comecoDe(texto, TETO_DO_TEXTO),
  )

export function ehAEscolhida(linha: Linha, qual: Qual, hoje: string): boolean {
  if ('dia' in qual && linha.dia !== (qual.dia === 'hoje' ? hoje : qual.dia)) return false
  if ('ponta' in qual) return naPonta(linha, qual.ponta) === linha.elemento
  return (qual.linha ?? []).every((nome) => temONome(linha, nome))
}

/** Há outra com o mesmo nome, e nada diz qual ele quis. */
export const temIgual = (linha: Linha | undefined, { qual }: AlvoDoPasso, hoje: string): boolean =>
  linha !== undefined &&
  qual !== undefined &&
  linha.irmas.some(
    (elemento) => elemento !== linha.elemento && ehAEscolhida({ ...linha, elemento }, qual, hoje),
  )

/** O rodapé não é uma linha da lista. */
function naPonta({ irmas }: Linha, ponta: Ponta): Element | undefined {
  if (ponta === 'primeira') return irmas[0]
  return irmas.filter((irma) => !irma.closest('tfoot')).at(ponta === 'ultima' ? -1 : -2)
}

/** Um número da última é a soma dos que estão acima dele: o botão dela pode ser o de todas. */
export function podeSerOTotal(linha: Linha): boolean {
  const { elemento, irmas } = linha
  const numeros = irmas.map((irma) =>
    pedacosDaLinha({ ...linha, elemento: irma })
      .filter(({ texto }) => ehSoNumero(texto))
      .map(({ texto }) => Math.round(100 * Number(texto.replace(/[^\d,/-]/g, '').replace(',', '.'))))
      .toReversed(),
  )
  const acima = numeros.slice(0, -1)
  const soma = (coluna: number) => acima.reduce((total, linha) => total + (linha[coluna] ?? 0), 0)
  return elemento === irmas.at(-1) && (numeros.at(-1) ?? []).some((numero, i) => numero && numero === soma(i))
}

/** O que o gestor pode escolher, com o palpite na frente: em uma lista por data, a ponta; nas outras, o nome da linha. */
export function escolhasDe(linha: Linha, coisa: Coisa): { qual: Qual; opcoes: Qual[] } {
  const outras = linha.irmas
    .filter((irma) => irma !== linha.elemento)
    .map((elemento) => ({ ...linha, elemento }))
  const distingue = (nomes: string[]) => !outras.some((outra) => nomes.every((nome) => temONome(outra, nome)))
  const deTodas = nomesDa(linha, coisa).filter(({ elemento }) => temEmTodas(linha, elemento))
  const escritos = (deTodas.length > 0 ? deTodas : nomesDa(linha, coisa)).map(({ nome }) => {
    // A data que não distingue as linhas muda de um dia para o outro: "Vendas de …".
    const semData = semDatas(nome)
    return soPalavras(nome) && distingue([semData]) ? semData : nome
  })
  // O 50 de hoje pode ser de outro amanhã; de um botão, ele é o número do pedido.
  const ehNumero = (nome: string) => !coisa.ehClique && ehSoNumero(nome) && !ehData(nome)
  const nomes = escritos.toSorted((um, outro) => Number(ehNumero(um)) - Number(ehNumero(outro)))
  // De cada texto em diante, os que bastam para ser só dela.
  const porNome = nomes.flatMap((_nome, i) => {
    const bastam = nomes.findIndex((_ultimo, fim) => fim >= i && distingue(nomes.slice(i, fim + 1)))
    return bastam < 0 ? [] : [{ linha: nomes.slice(i, bastam + 1) }]
  })
  if (linha.dia)
    return escolhasDoDia(linha.dia, diaLocal(new Date()), outras.length > 0 ? porNome[0]?.linha : undefined)
  const pontas = PONTAS.filter(
    (ponta) => naPonta(linha, ponta) === linha.elemento && (ponta !== 'penultima' || linha.irmas.length > 2),
  ).map((ponta) => ({ ponta }))
  const porData = !coisa.ehClique && porNome[0]?.linha.some(ehData)
  const comNome = porNome.slice(0, TETO_DE_NOMES)
  const opcoes: Qual[] = porData ? [...pontas, ...comNome] : [...comNome, ...pontas]
  return { qual: opcoes[0] ?? { ponta: 'primeira' }, opcoes }
}

/** Um selo de "Oferta" só está em algumas, e não dá nome a nenhuma. */
const temEmTodas = (linha: Linha, { localName, className }: Element): boolean =>
  linha.irmas.every((elemento) =>
    pedacosDaLinha({ ...linha, elemento }).some(
      ({ elemento: outro }) => outro.localName === localName && outro.className === className,
    ),
  )

const ehData = (texto: string): boolean => soPalavras(texto) === '' && lerData(texto) !== undefined

const temONome = (linha: Linha, nome: string): boolean =>
  lembrar('nomes', linha.elemento, () => comoNomes(pedacosDaLinha(linha))).includes(chaveDe(nome))

export const temOsTextos = (elemento: Element, nomes: string[]): boolean =>
  nomes.every((nome) => comoNomes(pedacosDe(elemento)).includes(chaveDe(nome)))

const comoNomes = (pedacos: Pedaco[]): string[] =>
  pedacos.flatMap(({ texto }) => {
    const nome = comecoDe(semPreco(texto), TETO_DO_TEXTO)
    return [chaveDe(nome), chaveDe(semDatas(nome))]
  })

/** Os textos dela. Os da própria coisa, só quando são o nome da linha, como em "Açaí: R$ 18,90". */
function nomesDa(linha: Linha, coisa: Coisa): { nome: string; elemento: Element }[] {
  const nomes = pedacosDaLinha(linha).flatMap(({ texto, elemento, nos: [no] }) => {
    const nome = comecoDe(semPreco(texto), TETO_DO_TEXTO)
    if (!/[\p{L}\d]/u.test(nome)) return []
    const proprio = coisa.ehClique ? coisa.elemento.contains(elemento) : no && coisa.nos.includes(no)
    const serve = proprio ? ehNomeProprio(linha, coisa, texto) : !elemento.closest('button, [role="button"]')
    return serve ? [{ nome, elemento }] : []
  })
  return nomes.filter(({ nome }, i) => nomes.findIndex((outro) => outro.nome === nome) === i)
}

/** O que se lê muda, e um botão já se acha pelas palavras. */
function ehNomeProprio(linha: Linha, { elemento, ehClique }: Coisa, texto: string): boolean {
  if (ehClique) return ehCartao(elemento) || soMudaONumero(linha, texto)
  return comecoDe(semPreco(texto), TETO_DO_TEXTO) !== texto
}

/** Clicado inteiro, como o de um produto. */
export const ehCartao = (clicavel: Element): boolean =>
  trechosDe(clicavel).length > 1 || cartaoEm(clicavel) === clicavel

/** Em uma página que escuta a lista toda, o cartão vai até onde a seta do mouse é a mesma. */
export function cartaoEm(elemento: Element): Element | undefined {
  const cartao = elemento.closest(CLICAVEIS) ? undefined : clicavelEm(elemento)
  return cartao && (cartao.matches(LINHAS) || trechosDe(cartao).length > 1) ? cartao : undefined
}

/** "Pedido 7001" e "Pedido 7002", ou os horários de uma agenda. */
function soMudaONumero({ elemento, irmas }: Linha, texto: string): boolean {
  const [chave, palavras] = [chaveDe(texto), soPalavras(texto)]
  const escritosEm = (irma: Element) =>
    lembrar('escritos', irma, () =>
      pedacosDe(irma).map((pedaco) => ({ chave: chaveDe(pedaco.texto), palavras: soPalavras(pedaco.texto) })),
    )
  return irmas.some(
    (irma) =>
      irma !== elemento &&
      escritosEm(irma).some((outro) => outro.palavras === palavras && outro.chave !== chave),
  )
}

/** Com o título do grupo dela: o da categoria, em uma tabela, ou o do cartão em que ela está. */
function pedacosDaLinha(linha: Linha): Pedaco[] {
  const { grupo: categoria, celulas = [linha.elemento] } = daTabela(linha) ?? {}
  const grupo = categoria || (linha.irmas.length > 0 && cartaoEmVolta(linha))
  const doGrupo = grupo ? [{ texto: grupo, elemento: linha.elemento, nos: [] }] : []
  return [...doGrupo, ...[...new Set(celulas)].flatMap(pedacosDe)]
}

/** O nome do cartão em que ela está, como o de um posto, com uma linha para cada combustível. */
export function cartaoEmVolta({ elemento, irmas }: Linha): string | undefined {
  for (let nivel = elemento.parentElement; nivel && nivel !== document.body; nivel = nivel.parentElement)
    if (irmasDe(nivel, elemento).length > 1)
      return pedacosDe(nivel).find(({ elemento: outro }) => !irmas.some((irma) => irma.contains(outro)))
        ?.texto
  return undefined
}

function caminhoAte(coisa: Element, nivel: Element): string {
  const etiquetas: string[] = []
  for (let atual: Element | null = coisa; atual && atual !== nivel; atual = atual.parentElement)
    etiquetas.unshift(CSS.escape(atual.localName))
  return etiquetas.length > 0 ? `:scope > ${etiquetas.join(' > ')}` : ''
}
