import type { FalhaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso, Qual } from '#shared/receitas'
import { casa, semPosicoes, soEtiquetas } from './caminhos'
import { lerData } from './datas'
import { limpar, todos } from './elementos'
import { daTabela, ehAEscolhida, type Linha, linhaDe } from './linhas'
import { afunilar, comOTexto, temAsPalavras } from './palavras'
import { type Pedaco, pedacosDe, rotuloDoLado, textoAVista } from './pedacos'
import { TABELAS, tabelaEm } from './tabelas'
import { estaNaSecao, titulosAcimaDe } from './titulos'
import { type Trecho, trechosDe } from './trechos'

/** Mais de um, quando a página não os distingue; sem nenhum, a falha diz o que faltou. */
export type Achados<T> = { achados: T[]; falha: FalhaDoTocador }

export function acharLeitura(alvo: AlvoDoPasso, hoje: string): Achados<Pedaco> {
  const { achados, falha } = alvo.qual ? naEscolhida(alvo, alvo.qual, hoje) : foraDeLista(alvo)
  return { achados: juntarDaFrase(achados), falha }
}

/** Onde ele marcou um número, um selo ou um "••••" não é o valor; sob o título de uma coluna, "Esgotado" é. */
const soDaEspecie = (pedacos: Pedaco[], { texto = '', colunas }: AlvoDoPasso): Pedaco[] =>
  pedacos.filter((pedaco) => colunas || !/\d/.test(texto) || /\d/.test(pedaco.texto))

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
  const naSecao = soDaEspecie(pedacosDe(document.body), alvo).filter(({ elemento }) =>
    estaNaSecao(elemento, alvo),
  )
  const doRotulo = afunilar(comOTexto(naSecao, rotuloDoPedaco, rotulo), ...parecidosCom(alvo))
  const achados = doRotulo.length !== 1 && lugarUnico ? noLugar(alvo) : doRotulo
  return { achados, falha: 'nao-achei' }
}

export function noLugar(alvo: AlvoDoPasso): Pedaco[] {
  const caminho = semPosicoes(alvo.css) || (alvo.id && `#${CSS.escape(alvo.id)}`)
  const doCaminho = todos('*').filter((elemento) => casa(elemento, caminho) && estaNaSecao(elemento, alvo))
  const elementos = doCaminho.length > 0 || !alvo.tabela ? doCaminho : porTabela(alvo.tabela)
  const pedacos = elementos.map((elemento) => ({ elemento, texto: oQueMostra(elemento), nos: [elemento] }))
  return soDaEspecie(pedacos, alvo).filter((pedaco) => temORotulo(pedaco, alvo))
}

/** Ao lado dele ou, de um produto, no título. */
const temORotulo = (pedaco: Pedaco, { rotulo }: AlvoDoPasso): boolean =>
  !rotulo ||
  [rotuloDoPedaco(pedaco), ...titulosAcimaDe(pedaco.elemento).map(({ texto }) => texto)].some((texto) =>
    temAsPalavras(texto, rotulo),
  )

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

function naEscolhida(alvo: AlvoDoPasso, qual: Qual, hoje: string): Achados<Pedaco> {
  const { colunas, altura } = alvo
  // A ponta de outra lista não serve.
  const caminho = 'ponta' in qual && !colunas ? soEtiquetas(alvo.css) : ''
  const naLinha = soDaEspecie(pedacosDe(document.body), alvo).flatMap((pedaco) => {
    if (caminho && !casa(pedaco.elemento, caminho)) return []
    const linha = linhaDe({ ...pedaco, ehClique: false }, altura)
    return linha && ehAEscolhida(linha, qual, hoje) ? [{ pedaco, linha }] : []
  })
  const naSecao = naLinha.filter(({ linha }) => estaNaSecao(linha.elemento, alvo))
  const naColuna = naSecao
    .filter(({ pedaco, linha }) => 'dia' in qual || estaNaColuna(pedaco, linha, alvo))
    .map(({ pedaco }) => pedaco)
  return {
    achados: afunilar(naColuna, ...parecidosCom(alvo)),
    falha: naSecao.length > 0 ? 'sem-coluna' : 'dia' in qual ? 'sem-dia' : 'sem-linha',
  }
}

function estaNaColuna({ elemento }: Pedaco, linha: Linha, { colunas, tabela }: AlvoDoPasso): boolean {
  const { celulas } = daTabela(linha) ?? {}
  if (!celulas) return !colunas
  const { childElementCount: quantas } = linha.elemento
  const { coluna: numero = 0, celulas: gravadas = quantas } = tabela ?? {}
  const [titulo] = colunas ?? []
  if (!titulo) return quantas === gravadas && celulas[numero - 1]?.contains(elemento) === true
  const { titulos } = tabelaEm(linha.elemento.closest(TABELAS) ?? elemento)
  // "Nov/26" não é "Out/26".
  const doTitulo = lerData(titulo)
    ? [...titulos.keys()].filter((i) => titulos[i] === titulo)
    : comOTexto([...titulos.keys()], (i) => titulos[i] ?? '', titulo)
  return afunilar(doTitulo, (i) => i === numero - 1).some((i) => celulas[i]?.contains(elemento))
}

/** O que ainda distingue os que estão na mesma linha, ou que têm o mesmo rótulo. */
function parecidosCom({ rotulo = '', css = '' }: AlvoDoPasso): ((pedaco: Pedaco) => boolean)[] {
  return [
    (pedaco) => rotulo !== '' && comOTexto([rotuloDoPedaco(pedaco)], (outro) => outro, rotulo).length > 0,
    ({ elemento }) => casa(elemento, semPosicoes(css)),
    ({ elemento }) => casa(elemento, css.split(' > ').at(-1)),
  ]
}

const oQueMostra = (elemento: Element): string =>
  textoAVista(elemento) || limpar(elemento.getAttribute('content'))
