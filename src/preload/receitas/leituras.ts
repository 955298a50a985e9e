import type { FalhaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso, Qual } from '#shared/receitas'
import { casa, semPosicoes, soEtiquetas } from './caminhos'
import { semDatas } from './datas'
import { limpar, todos } from './elementos'
import { daTabela, ehAEscolhida, type Linha, linhaDe } from './linhas'
import { afunilar, comOTexto } from './palavras'
import { type Pedaco, pedacosDe, rotuloDoLado, textoAVista } from './pedacos'
import { TABELAS, tabelaEm } from './tabelas'
import { estaNaSecao } from './titulos'
import { type Trecho, trechosDe } from './trechos'

/** Mais de um, quando a página não os distingue; sem nenhum, a falha diz o que faltou. */
export type Achados<T> = { achados: T[]; falha: FalhaDoTocador }

export function acharLeitura(alvo: AlvoDoPasso): Achados<Pedaco> {
  const { achados, falha } = alvo.qual ? naEscolhida(alvo, alvo.qual) : foraDeLista(alvo)
  return { achados: juntarDaFrase(achados), falha }
}

/** "De R$ 100 por R$ 80": sem nada que diga qual dos dois é, ele vê a frase. */
function juntarDaFrase(achados: Pedaco[]): Pedaco[] {
  const [primeiro] = achados
  const temTodos = ({ nos }: Trecho) =>
    achados.every((achado) => nos.some(({ no }) => achado.nos.includes(no)))
  const frase = achados.length > 1 && trechosDe(document.body).find(temTodos)
  return primeiro && frase ? [{ ...primeiro, elemento: frase.dono, texto: frase.texto }] : achados
}

/** Pelo que está junto dele ou, se isso já bastava na gravação, pelo lugar na página. */
function foraDeLista(alvo: AlvoDoPasso): Achados<Pedaco> {
  const { rotulo = '', lugarUnico = true } = alvo
  const naSecao = pedacosDe(document.body).filter(({ elemento }) => estaNaSecao(elemento, alvo))
  const doRotulo = afunilar(comOTexto(naSecao, rotuloDoPedaco, rotulo), ...parecidosCom(alvo))
  const achados = doRotulo.length !== 1 && lugarUnico ? noLugar(alvo) : doRotulo
  return { achados, falha: 'nao-achei' }
}

export function noLugar(alvo: AlvoDoPasso): Pedaco[] {
  const caminho = semPosicoes(alvo.css) || (alvo.id && `#${CSS.escape(alvo.id)}`)
  const doCaminho = todos('*').filter((elemento) => casa(elemento, caminho) && estaNaSecao(elemento, alvo))
  const elementos = doCaminho.length > 0 || !alvo.tabela ? doCaminho : porTabela(alvo.tabela)
  return elementos.map((elemento) => ({ elemento, texto: oQueMostra(elemento), nos: [elemento] }))
}

function porTabela({ linha, coluna, dentroDe }: NonNullable<AlvoDoPasso['tabela']>): Element[] {
  const tabelas = [...document.querySelectorAll('table')]
  const daLegenda = tabelas.find(({ caption }) => dentroDe && limpar(caption?.textContent).includes(dentroDe))
  return [(daLegenda ?? tabelas[0])?.querySelectorAll('tr')[linha - 1]?.children[coluna - 1] ?? []].flat()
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
  const doLugar = todos('*').filter((elemento) => casa(elemento, semPosicoes(css)))
  return afunilar(naSecao, (tabela) => doLugar.some((elemento) => tabela.contains(elemento)))
}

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
    return linha && ehAEscolhida(linha, qual) ? [{ pedaco, linha }] : []
  })
  const naSecao = naLinha.filter(({ linha }) => estaNaSecao(linha.elemento, alvo))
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
function noMesmoLugar(pedacos: Pedaco[], { css = '' }: AlvoDoPasso): Pedaco[] {
  const daClasse = afunilar(pedacos, ({ elemento }) => casa(elemento, semPosicoes(css)))
  const naPosicao = daClasse.filter(({ elemento }) => casa(elemento, css.split(' > ').at(-1)))
  return daClasse.length > 1 ? naPosicao : daClasse
}

function estaNaColuna({ elemento }: Pedaco, linha: Linha, { colunas, tabela }: AlvoDoPasso): boolean {
  const { celulas } = daTabela(linha) ?? {}
  if (!celulas) return !colunas
  const { childElementCount: quantas } = linha.elemento
  const { coluna: numero = 0, celulas: gravadas = quantas } = tabela ?? {}
  const [titulo] = colunas ?? []
  if (!titulo) return quantas === gravadas && celulas[numero - 1]?.contains(elemento) === true
  const { titulos } = tabelaEm(linha.elemento.closest(TABELAS) ?? elemento)
  // A coluna do dia tem outra data amanhã, no mesmo lugar.
  const doTitulo = comOTexto([...titulos.keys()], (i) => semDatas(titulos[i] ?? ''), semDatas(titulo))
  return afunilar(doTitulo, (i) => i === numero - 1).some((i) => celulas[i]?.contains(elemento))
}

/** O que ainda distingue os que estão na mesma linha, ou que têm o mesmo rótulo. */
function parecidosCom({ texto = '', rotulo = '', css = '' }: AlvoDoPasso): ((pedaco: Pedaco) => boolean)[] {
  return [
    (pedaco) => rotulo !== '' && comOTexto([rotuloDoPedaco(pedaco)], (outro) => outro, rotulo).length > 0,
    ({ elemento }) => casa(elemento, semPosicoes(css)),
    (pedaco) => /\d/.test(pedaco.texto) === /\d/.test(texto),
    ({ elemento }) => casa(elemento, css.split(' > ').at(-1)),
  ]
}

const oQueMostra = (elemento: Element): string =>
  textoAVista(elemento) || limpar(elemento.getAttribute('content'))
