import type { FalhaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso, Qual } from '#shared/receitas'
import { casa, semPosicoes, soEtiquetas } from './caminhos'
import { lerData } from './datas'
import { clicavelEm, limpar, TETO_DO_TEXTO, TITULOS, todos, vemAntes } from './elementos'
import { escolhidosPara } from './escolhidos'
import { destaquesDe, etapaEm } from './etapas'
import { daTabela, ehAEscolhida, type Linha, linhaDe, textoDaLinha, tituloDaColuna } from './linhas'
import { afunilar, comOTexto, ehSoNumero, soPalavras, temAsPalavras } from './palavras'
import { type Pedaco, pedacosDe, rotuloDoLado, textoAVista } from './pedacos'
import { CELULAS, TABELAS, tabelaEm } from './tabelas'
import { estaNaSecao, titulosAcimaDe } from './titulos'
import { type Trecho, trechosDe } from './trechos'

/** Como em "R$ 25,00 à vista". */
const PALAVRAS_AO_LADO_DE_UM_NUMERO = 3
const TETO_DO_LUGAR = 200
const TETO_DE_ESCOLHIDOS = 3
const PESO_DO_NEGRITO = 600

/** Mais de um, quando a página não os distingue; sem nenhum, a falha diz o que faltou. */
export type Achados<T> = { achados: T[]; falha: FalhaDoTocador }

export function acharLeitura(alvo: AlvoDoPasso, hoje: string): Achados<Pedaco> {
  if (alvo.destaque) return { achados: destacados(alvo, alvo.destaque), falha: 'nao-achei' }
  const { achados, falha } = alvo.qual ? naEscolhida(alvo, alvo.qual, hoje) : foraDeLista(alvo)
  return { achados: alvo.vez ? naVez(achados, alvo.vez) : juntarDaFrase(achados), falha }
}

const destacados = (alvo: AlvoDoPasso, destaque: string): Pedaco[] =>
  pedacosDe(document.body).filter(({ elemento }) => {
    const etapa = casa(elemento, soEtiquetas(alvo.css)) && estaNaSecao(elemento, alvo) && etapaEm(elemento)
    return etapa && destaquesDe(etapa, false).includes(destaque)
  })

/** Em uma linha sem títulos, o segundo de três números. Se agora são quatro, já não se sabe qual era. */
const naVez = (achados: Pedaco[], { numero, de }: NonNullable<AlvoDoPasso['vez']>): Pedaco[] =>
  achados.length === de ? achados.slice(numero - 1, numero) : achados.length === 1 ? [] : achados

/** Onde ele marcou um número, um selo ou um "••••" não é o valor; sob o título de uma coluna, "Esgotado" é. */
function soDaEspecie(pedacos: Pedaco[], { texto = '', colunas }: AlvoDoPasso): Pedaco[] {
  const ehFrase = soPalavras(texto).split(' ').length > PALAVRAS_AO_LADO_DE_UM_NUMERO
  const especie = /\d/.test(texto) && !ehFrase ? /\d/ : /[\p{L}\d]|^$/u
  return pedacos.filter((pedaco) => colunas || especie.test(pedaco.texto))
}

/** "De R$ 100 por R$ 80": sem nada que diga qual dos dois é, ele vê a frase. */
function juntarDaFrase(achados: Pedaco[]): Pedaco[] {
  const [primeiro] = achados
  const soltoEntre = ({ dono, nos }: Trecho, de: number, ate: number) =>
    nos.slice(de + 1, ate).some(({ no }) => no.parentElement === dono)
  const temTodos = (trecho: Trecho) => {
    const lugares = achados.map((achado) => trecho.nos.findIndex(({ no }) => achado.nos.includes(no)))
    return lugares.every(
      (lugar, i) => lugar >= 0 && (i === 0 || soltoEntre(trecho, lugares[i - 1] ?? 0, lugar)),
    )
  }
  const frase = achados.length > 1 && trechosDe(document.body).find(temTodos)
  return primeiro && frase ? [{ ...primeiro, elemento: frase.dono, texto: frase.texto }] : achados
}

/** Pelo que está junto dele ou, se isso já bastava na gravação, pelo lugar na página. */
function foraDeLista(alvo: AlvoDoPasso): Achados<Pedaco> {
  const { rotulo = '', lugarUnico = true } = alvo
  const naSecao = soDaEspecie(pedacosDe(document.body), alvo).filter(({ elemento }) =>
    estaNaSecao(elemento, alvo),
  )
  const escritos = pedacosDe(document.body)
  const vemDepois = (pedaco: Pedaco) => escritos[escritos.indexOf(pedaco) - 1]?.texto === rotulo
  const doRotulo = afunilar(comOTexto(naSecao, rotuloDoPedaco, rotulo), ...parecidosCom(alvo), vemDepois)
  // O título da página não é o nome de nenhum valor dela.
  const soOLugar = doRotulo.length !== 1 || ehTitulo(rotulo)
  const achados = soOLugar && lugarUnico ? noLugar(alvo) : doRotulo
  return { achados, falha: 'nao-achei' }
}

export const ehTitulo = (texto: string): boolean =>
  todos(TITULOS).some((titulo) => textoAVista(titulo).startsWith(texto))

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
  const { celulas, titulos } = daTabela(linha) ?? {}
  if (!celulas || !titulos) return !colunas
  const { childElementCount: quantas } = linha.elemento
  const { coluna: numero = 0, celulas: gravadas = quantas } = tabela ?? {}
  const [titulo] = colunas ?? []
  if (!titulo) return quantas === gravadas && celulas[numero - 1]?.contains(elemento) === true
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
  ]
}

const oQueMostra = (elemento: Element): string =>
  textoAVista(elemento) || limpar(elemento.getAttribute('content'))

/** Como o gestor o vê: o que está escolhido, os títulos de cima e a linha dele ou, fora de uma, o rótulo. */
export function lugarDe(pedaco: Pedaco, linha: Linha | undefined, ehEtapa: boolean): string {
  const titulos = titulosAcimaDe(linha?.elemento ?? pedaco.elemento).map(({ texto }) => texto)
  const rotulo = ehEtapa ? '' : rotuloDoLado(pedaco)
  const emVolta = linha ? textoDaLinha(linha) : rotulo
  const { titulos: colunas = [] } = (linha && daTabela(linha)) ?? {}
  const acima = [
    escolhidosEmUmaLinha(pedaco.elemento, linha),
    ...titulos.toReversed(),
    deQuemE(linha?.irmas[0] ?? pedaco.elemento),
  ].filter((texto) => !emVolta.startsWith(texto) && !colunas.includes(texto))
  const coluna = linha ? tituloDaColuna(pedaco.elemento, linha) : ''
  const partes = [...acima, emVolta, coluna].filter((parte) => parte && parte !== pedaco.texto)
  return partes.join(' › ').slice(0, TETO_DO_LUGAR) || document.title || location.hostname
}

export const lugarDaTabela = (tabela: Element): string =>
  [escolhidosEmUmaLinha(tabela), titulosAcimaDe(tabela)[0]?.texto].filter(Boolean).join(' › ') ||
  document.title

const escolhidosEmUmaLinha = (elemento: Element, linha?: Linha): string =>
  escolhidosPara(elemento, linha, 'mostrar').slice(-TETO_DE_ESCOLHIDOS).join(' · ')

/** O último nome em destaque acima dele, como o de um aluno, ou algo como "Loja: Centro", que não são títulos. */
function deQuemE(elemento: Element): string {
  // Em uma ficha, o primeiro dado diz de quem ela é.
  const ficha = elemento.closest('dl, table')
  const [rotulo, dono] = ficha ? trechosDe(ficha).map(({ texto }) => texto) : []
  const ehFicha = ficha?.matches('dl') || (ficha && tabelaEm(ficha).titulos.length === 0)
  if (ehFicha && rotulo && dono && !/\d/.test(rotulo + dono)) return `${rotulo}: ${dono}`
  const acima = trechosDe(document.body).filter(
    ({ dono }) => vemAntes(dono, elemento) && !dono.contains(elemento),
  )
  const nome = acima.findLast(
    ({ dono, texto, nos }, i) =>
      texto.length <= TETO_DO_TEXTO &&
      !clicavelEm(dono) &&
      !dono.closest(`${TITULOS}, ${CELULAS}`) &&
      // O rótulo de outro valor não diz nada deste.
      !ehSoNumero(acima[i + 1]?.texto ?? '0') &&
      (/^\p{L}[^:]*: \p{L}/u.test(texto) || (soPalavras(texto) && nos.every(({ no }) => estaEmDestaque(no)))),
  )
  return nome?.texto ?? ''
}

function estaEmDestaque({ parentElement }: Node): boolean {
  if (!parentElement) return false
  const { fontWeight, fontSize } = getComputedStyle(parentElement)
  const comum = Number.parseFloat(getComputedStyle(document.body).fontSize)
  return Number(fontWeight) >= PESO_DO_NEGRITO || Number.parseFloat(fontSize) > comum
}
