import type { Qual } from '#shared/receitas'
import { lerData, semDatas } from './datas'
import { comecoDe, ehCampo, TETO_DO_TEXTO } from './elementos'
import { lembrar } from './memoria'
import { chaveDe, ehSoNumero, semPreco, soPalavras } from './palavras'
import { linhasDeTexto, type Pedaco, pedacosDe, textoAVista } from './pedacos'
import { LINHAS_DE_TABELA, type LinhaDeTabela, TABELAS, tabelaEm } from './tabelas'
import { trechosDe } from './trechos'

/** A linha de uma tabela ou de uma lista, ou um cartão igual aos vizinhos. */
export type Linha = {
  elemento: Element
  /** Todas as da lista, com ela. */
  irmas: Element[]
  /** Quantos elementos acima do que se procura nela. */
  altura: number
}
/** O que se lê ou se clica nela. */
type Coisa = Pick<Pedaco, 'elemento' | 'nos'> & { ehClique: boolean }

export const LINHAS = `${LINHAS_DE_TABELA}, li, article, [role="listitem"]`
const CELULAS = 'td, th, [role="cell"], [role="gridcell"], [role="rowheader"], [role="columnheader"]'
const TETO_DE_NOMES = 4

/**
 * A menor em volta dele que tem um nome: sem um, é só uma parte da linha. A que ficou sem vizinhas se reconhece pela
 * altura em que estava.
 */
export function linhaDe(coisa: Coisa, altura?: number): Linha | undefined {
  const daGravacao = coisa.elemento.closest(LINHAS_DE_TABELA) ? undefined : altura
  for (
    let nivel: Element | null = coisa.elemento, subiu = 0;
    nivel && nivel !== document.body;
    nivel = nivel.parentElement, subiu++
  ) {
    if (nivel.matches(CELULAS)) continue
    const irmas = irmasDe(nivel, coisa.elemento)
    const linha = { elemento: nivel, irmas, altura: subiu }
    const emLista =
      irmas.includes(nivel) &&
      (irmas.length > 1 || nivel.matches(LINHAS)) &&
      !(subiu === 0 && ehCelula(coisa))
    if (subiu === daGravacao || (emLista && nomesDa(linha, coisa).length > 0)) return linha
  }
  return undefined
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
  return lembrar(`irmãs ${localName} ${className} ${caminho}`, lista, () => {
    const comoEla = (outra: Element) => mesmasClasses(nivel, outra)
    const temIgual = (outra: Element) => (caminho ? outra.querySelector(caminho) !== null : comoEla(outra))
    const vizinhas = [...lista.children].filter(
      (outra) => outra.localName === localName && pedacosDe(outra).length > 0,
    )
    if (!nivel.matches(LINHAS) && soTemTitulos(vizinhas)) vizinhas.shift()
    const iguais = vizinhas.filter(temIgual)
    return iguais.length > 1
      ? vizinhas.filter((outra) => iguais.includes(outra) || (className && comoEla(outra)))
      : iguais
  })
}

/** Em uma lista montada como tabela. Um produto sem preço ainda tem um botão ou uma figura. */
const soTemTitulos = ([primeira, ...outras]: Element[]): boolean =>
  primeira?.querySelector('a, button, img') === null &&
  outras.length > 1 &&
  [primeira, ...outras].every((linha) => /\d/.test(textoAVista(linha)) === (linha !== primeira))

export const daTabela = ({ elemento }: Pick<Linha, 'elemento'>): LinhaDeTabela | undefined => {
  const tabela = elemento.matches(LINHAS_DE_TABELA) && elemento.closest(TABELAS)
  return tabela ? tabelaEm(tabela).linhas.find((linha) => linha.elemento === elemento) : undefined
}

/** O que está em uma célula só, ou em uma linha de texto só, fica junto. */
export function textoDaLinha(linha: Linha): string {
  const { grupo, celulas } = daTabela(linha) ?? {}
  const partes = celulas ? [grupo, ...[...new Set(celulas)].map(textoAVista)] : linhasDeTexto(linha.elemento)
  return partes.filter(Boolean).join(' · ')
}

export function ehAEscolhida(linha: Linha, qual: Qual): boolean {
  if ('linha' in qual) return qual.linha.every((nome) => temONome(linha, nome))
  return 'ponta' in qual && naPonta(linha, qual.ponta) === linha.elemento
}

/** O rodapé não é uma linha da lista. Se a última pode ser o total das outras, nenhuma serve. */
function naPonta({ irmas }: Linha, ponta: 'primeira' | 'ultima'): Element | undefined {
  const [primeira] = irmas
  if (!primeira || ponta === 'primeira') return primeira
  return lembrar(`última de ${irmas.length}`, irmas.at(-1) ?? primeira, () => {
    const linhas = irmas.filter((irma) => !irma.closest('tfoot'))
    return ehSoma(linhas.map(numerosDa)) ? undefined : linhas.at(-1)
  })
}

/** Cada número da última é a soma dos que estão acima dele. */
function ehSoma(linhas: number[][]): boolean {
  const acima = linhas.slice(0, -1)
  const soma = (coluna: number) => acima.reduce((total, linha) => total + (linha[coluna] ?? 0), 0)
  const somas = (linhas.at(-1) ?? []).flatMap((numero, i) => (numero === 0 ? [] : numero === soma(i)))
  return somas.length > 0 && somas.every(Boolean)
}

/** Em centavos, cada um no lugar da sua coluna. */
function numerosDa(elemento: Element): number[] {
  const { celulas } = daTabela({ elemento }) ?? {}
  const textos = celulas?.map(textoAVista) ?? pedacosDe(elemento).map(({ texto }) => texto)
  const numeros: number[] = []
  for (const [coluna, texto] of textos.entries())
    if (ehSoNumero(texto))
      numeros[coluna] = Math.round(100 * Number(texto.replace(/[^\d,/-]/g, '').replace(',', '.')))
  return numeros
}

/** O que o gestor pode escolher, com o palpite: em uma lista por data, a ponta; nas outras, o nome da linha. */
export function escolhasDe(linha: Linha, coisa: Coisa): { qual: Qual; opcoes: Qual[] } {
  const outras = [...linha.irmas, ...((!daTabela(linha) && cartaoEmVolta(linha)?.linhas) || [])]
    .filter((irma) => irma !== linha.elemento)
    .map((elemento) => ({ ...linha, elemento }))
  const distingue = (nomes: string[]) => !outras.some((outra) => nomes.every((nome) => temONome(outra, nome)))
  // A data que não distingue as linhas muda de um dia para o outro: "Vendas de …".
  const deTodas = nomesDa(linha, coisa).filter(({ elemento }) => temEmTodas(linha, elemento))
  const nomes = (deTodas.length > 0 ? deTodas : nomesDa(linha, coisa)).map(({ nome }) => {
    const semData = semDatas(nome)
    return outras.length > 0 && soPalavras(nome) && distingue([semData]) ? semData : nome
  })
  const claros = nomes.toSorted((um, outro) => Number(ehClaro(outro, coisa)) - Number(ehClaro(um, coisa)))
  // "5 kg" pode ser de outro produto amanhã.
  const sozinhos = claros.filter((nome) => !ehMedida(nome)).map((nome) => [nome])
  const juntos = claros.flatMap((nome, i) => claros.slice(i + 1).map((outro) => [nome, outro]))
  const comNome = (sozinhos.some(distingue) ? sozinhos : [...juntos, nomes])
    .filter(distingue)
    .slice(0, TETO_DE_NOMES)
  const ultima = naPonta(linha, 'ultima')
  const temUltima =
    ultima !== undefined && (ultima === linha.elemento || linha.irmas.at(-1) !== linha.elemento)
  const pontas: Qual[] = [{ ponta: 'primeira' }, ...(temUltima ? [{ ponta: 'ultima' } as const] : [])]
  const aqui = pontas.find((ponta) => ehAEscolhida(linha, ponta))
  const porNome = comNome.map((escolhidos): Qual => ({ linha: escolhidos }))
  const porData = !coisa.ehClique && [nomes[0], comNome[0]?.[0]].some(jaAconteceu)
  const palpite = porData ? (aqui ?? porNome[0]) : (porNome[0] ?? aqui)
  return { qual: palpite ?? { ponta: 'primeira' }, opcoes: [...porNome, ...pontas] }
}

/** Um selo de "Oferta" só está em algumas, e não dá nome a nenhuma. */
const temEmTodas = (linha: Linha, { localName, className }: Element): boolean =>
  linha.irmas.every((elemento) =>
    pedacosDaLinha({ ...linha, elemento }).some(
      ({ elemento: outro }) => outro.localName === localName && outro.className === className,
    ),
  )

/** O primeiro com palavras. Para apertar o botão certo, o número de um pedido diz mais que a situação dele. */
const ehClaro = (nome: string, { ehClique }: Coisa): boolean =>
  soPalavras(nome) !== '' || (ehClique && /\d{3}/.test(nome) && !lerData(nome))

const ehMedida = (nome: string): boolean => soPalavras(nome) === '' && /^\d.*\p{L}/u.test(nome)

/** O vencimento de um boleto ainda por vir é só um nome. */
function jaAconteceu(texto = ''): boolean {
  const data = soPalavras(texto) === '' && lerData(texto)
  return data ? new Date(data.ano, data.mes - 1, data.dia) <= new Date() : false
}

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
    if (!/[\p{L}\d]/u.test(nome) || ehCampo(elemento)) return []
    const proprio = coisa.ehClique ? coisa.elemento.contains(elemento) : no && coisa.nos.includes(no)
    const serve = proprio ? ehNomeProprio(linha, coisa, texto) : !elemento.closest('button, [role="button"]')
    return serve ? [{ nome, elemento }] : []
  })
  return nomes.filter(({ nome }, i) => nomes.findIndex((outro) => outro.nome === nome) === i)
}

/** O que se lê muda, e um botão já se acha pelas palavras. */
function ehNomeProprio(linha: Linha, { elemento, ehClique }: Coisa, texto: string): boolean {
  if (ehClique) return ehCartao(elemento) || soMudaONumero(linha, texto)
  const nome = comecoDe(semPreco(texto), TETO_DO_TEXTO)
  const outras = linha.irmas.filter((irma) => irma !== linha.elemento)
  return nome !== texto && !outras.some((irma) => temOsTextos(irma, [nome]))
}

/** Clicado inteiro, como o de um produto. */
export const ehCartao = (clicavel: Element): boolean => trechosDe(clicavel).length > 1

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
  const { grupo, celulas = [linha.elemento] } = daTabela(linha) ?? { grupo: cartaoEmVolta(linha)?.nome }
  const doGrupo = grupo ? [{ texto: grupo, elemento: linha.elemento, nos: [] }] : []
  return [...doGrupo, ...[...new Set(celulas)].flatMap(pedacosDe)]
}

/** Como o de um posto, com uma linha para cada combustível. */
function cartaoEmVolta({ elemento, irmas }: Linha): { nome: string; linhas: Element[] } | undefined {
  for (let nivel = elemento.parentElement; nivel && nivel !== document.body; nivel = nivel.parentElement) {
    const cartoes = irmasDe(nivel, elemento)
    if (cartoes.length < 2) continue
    const caminho = caminhoAte(elemento, nivel)
    const nome = pedacosDe(nivel).find(({ elemento: outro }) => !irmas.some((irma) => irma.contains(outro)))
    return {
      nome: nome?.texto ?? '',
      linhas: cartoes.flatMap((cartao) => [...cartao.querySelectorAll(caminho)]),
    }
  }
  return undefined
}

function caminhoAte(coisa: Element, nivel: Element): string {
  const etiquetas: string[] = []
  for (let atual: Element | null = coisa; atual && atual !== nivel; atual = atual.parentElement)
    etiquetas.unshift(CSS.escape(atual.localName))
  return etiquetas.length > 0 ? `:scope > ${etiquetas.join(' > ')}` : ''
}

function mesmasClasses({ classList: umas }: Element, { classList: outras }: Element): boolean {
  const contidas = (menos: DOMTokenList, mais: DOMTokenList) =>
    [...menos].every((classe) => mais.contains(classe))
  return contidas(umas, outras) || contidas(outras, umas)
}
