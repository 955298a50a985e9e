import type { FalhaDoTocador } from '#shared/na-pagina'
import { type AlvoDoPasso, JEITOS_DE_ACHAR, type JeitoDeAchar, type Qual } from '#shared/receitas'
import { casa, semPosicoes, soEtiquetas } from './caminhos'
import { limpar, todos } from './elementos'
import { daTabela, ehAEscolhida, LINHAS, type Linha, linhaDe } from './linhas'
import { afunilar, comOTexto, moldeDe, semPreco, soPalavras } from './palavras'
import { type Pedaco, pedacosDe, rotuloDoLado, textoAVista } from './pedacos'
import { TABELAS, tabelaEm } from './tabelas'
import { estaNaSecao } from './titulos'

/** Mais de um, quando a página não os distingue; sem nenhum, a falha diz o que faltou. */
export type Achados<T> = { achados: T[]; falha: FalhaDoTocador }

export function acharLeitura(alvo: AlvoDoPasso): Achados<Pedaco> {
  if (alvo.qual) return naEscolhida(alvo, alvo.qual)
  let achados: Pedaco[] = []
  for (const jeito of alvo.unico ?? JEITOS_DE_ACHAR) {
    achados = porUmJeito(alvo, jeito)
    if (achados.length === 1) break
  }
  return { achados, falha: 'nao-achei' }
}

/** Pelos títulos das colunas: as linhas mudam todo dia. */
export function acharTabelas(alvo: AlvoDoPasso): Element[] {
  const { colunas = [], css } = alvo
  const aVista = todos(TABELAS).filter((tabela) => textoAVista(tabela) !== '')
  const comOsTitulos = aVista.filter((tabela) => {
    const { titulos } = tabelaEm(tabela)
    return colunas.every((coluna) => comOTexto(titulos, (titulo) => titulo, coluna).length > 0)
  })
  const naSecao = comOsTitulos.filter((tabela) => estaNaSecao(tabela, alvo))
  const noLugar = todos('*').filter((elemento) => casa(elemento, semPosicoes(css)))
  return afunilar(naSecao, (tabela) => noLugar.some((elemento) => tabela.contains(elemento)))
}

/** Fora de uma lista: pelo que está escrito nele, pelo que está junto dele ou pelo lugar na página. */
export function porUmJeito(alvo: AlvoDoPasso, jeito: JeitoDeAchar): Pedaco[] {
  const { texto = '', rotulo = '', id, css, tabela } = alvo
  const pedacos = pedacosDe(document.body).filter(({ elemento }) => estaNaSecao(elemento, alvo))
  switch (jeito) {
    case 'texto':
      // O número é o valor daquele dia: só as palavras dizem qual é.
      if (!/\d/.test(texto) || !soPalavras(texto)) return []
      return pedacos.filter((pedaco) => soPalavras(pedaco.texto) === soPalavras(texto))
    case 'rotulo': {
      const comValor = rotulo ? pedacos.filter((pedaco) => ehDaMesmaEspecie(pedaco, texto)) : []
      return afunilar(comOTexto(comValor, rotuloDoPedaco, rotulo), ...parecidosCom(alvo))
    }
    case 'css': {
      const caminho = semPosicoes(css) || (id && `#${CSS.escape(id)}`)
      const noLugar = todos('*').filter((elemento) => casa(elemento, caminho) && estaNaSecao(elemento, alvo))
      const elementos = noLugar.length > 0 || !tabela ? noLugar : porTabela(tabela)
      return elementos.map((elemento) => ({ elemento, texto: oQueMostra(elemento), nos: [elemento] }))
    }
  }
}

/** Onde havia um preço, só serve outro; onde havia um número, outro número. */
const ehDaMesmaEspecie = ({ texto: um }: Pedaco, outro: string): boolean =>
  [/R\$/, /\d/].every((marca) => !marca.test(outro) || marca.test(um) || /[•*]{2}/.test(um))

/** O atributo que lhe dá nome, ou o que está escrito junto dele. */
export const rotuloDoPedaco = (pedaco: Pedaco): string =>
  limpar(pedaco.elemento.getAttribute('aria-label') ?? pedaco.elemento.getAttribute('title')) ||
  rotuloDoLado(pedaco)

function naEscolhida(alvo: AlvoDoPasso, qual: Qual): Achados<Pedaco> {
  const { colunas, altura } = alvo
  // A ponta de outra lista não serve.
  const caminho = 'ponta' in qual && !colunas ? soEtiquetas(alvo.css) : ''
  const naLinha = pedacosDe(document.body).flatMap((pedaco) => {
    if (caminho && !casa(pedaco.elemento, caminho)) return []
    const linha = linhaDe({ ...pedaco, ehClique: false }, altura)
    return (linha ? ehAEscolhida(linha, qual) : estaJunto(pedaco, qual)) ? [{ pedaco, linha }] : []
  })
  const naSecao = naLinha.filter(({ pedaco, linha }) => estaNaSecao(linha?.elemento ?? pedaco.elemento, alvo))
  const naColuna = naSecao
    .filter(({ pedaco, linha }) => estaNaColuna(pedaco, linha, alvo))
    .map(({ pedaco }) => pedaco)
  const achados = caminho ? noMesmoLugar(naColuna, alvo) : naColuna
  return {
    achados: afunilar(achados, ...parecidosCom(alvo)),
    falha: naSecao.length > 0 ? 'sem-coluna' : 'sem-linha',
  }
}

/** Na linha de uma ponta tudo é outro: sem classes que o digam, vale a posição dele nela. */
function noMesmoLugar(pedacos: Pedaco[], { css = '', texto = '' }: AlvoDoPasso): Pedaco[] {
  const daClasse = afunilar(pedacos, ({ elemento }) => casa(elemento, semPosicoes(css)))
  const naPosicao = daClasse.filter(({ elemento }) => casa(elemento, css.split(' > ').at(-1)))
  return (daClasse.length > 1 ? naPosicao : daClasse).filter((pedaco) => ehDaMesmaEspecie(pedaco, texto))
}

/** Sem vizinhas, nada marca onde a linha acaba: vale o que está ao lado do nome dela. */
function estaJunto(pedaco: Pedaco, qual: Qual): boolean {
  const emLinha = pedaco.elemento.closest(LINHAS) !== null
  const nomes = 'linha' in qual && qual.linha.length === 1 && !emLinha ? qual.linha : []
  const doProprio = semPreco(pedaco.texto) === pedaco.texto ? '' : semPreco(pedaco.texto)
  return nomes.some((nome) => comOTexto([doProprio, rotuloDoLado(pedaco)], (texto) => texto, nome).length > 0)
}

function estaNaColuna(
  { elemento }: Pedaco,
  linha: Linha | undefined,
  { colunas, tabela }: AlvoDoPasso,
): boolean {
  const { celulas } = (linha && daTabela(linha)) ?? {}
  if (!celulas) return !colunas
  const { titulos } = tabelaEm(linha?.elemento.closest(TABELAS) ?? elemento)
  const aMesma = (tabela?.coluna ?? 0) - 1
  const comOTitulo = colunas
    ? comOTexto([...titulos.keys()], (coluna) => titulos[coluna] ?? '', colunas[0] ?? '')
    : [aMesma]
  return afunilar(comOTitulo, (coluna) => coluna === aMesma).some((coluna) =>
    celulas[coluna]?.contains(elemento),
  )
}

/** O que ainda distingue os que estão na mesma linha, ou que têm o mesmo rótulo. */
function parecidosCom({ texto = '', rotulo = '', css = '' }: AlvoDoPasso): ((pedaco: Pedaco) => boolean)[] {
  return [
    (pedaco) => rotulo !== '' && comOTexto([rotuloDoPedaco(pedaco)], (outro) => outro, rotulo).length > 0,
    ({ elemento }) => casa(elemento, semPosicoes(css)),
    (pedaco) => moldeDe(pedaco.texto) === moldeDe(texto),
    (pedaco) => /\d/.test(texto) && moldeDe(pedaco.texto).includes(moldeDe(texto)),
    ({ elemento }) => casa(elemento, css.split(' > ').at(-1)),
  ]
}

const oQueMostra = (elemento: Element): string =>
  textoAVista(elemento) || limpar(elemento.getAttribute('content'))

function porTabela({ linha, coluna, dentroDe }: NonNullable<AlvoDoPasso['tabela']>): Element[] {
  const tabelas = [...document.querySelectorAll('table')]
  const daLegenda = tabelas.find(({ caption }) => dentroDe && limpar(caption?.textContent).includes(dentroDe))
  return [(daLegenda ?? tabelas[0])?.querySelectorAll('tr')[linha - 1]?.children[coluna - 1] ?? []].flat()
}
