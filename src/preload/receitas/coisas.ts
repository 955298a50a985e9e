import { diaEm } from './calendarios'
import { semDatas } from './datas'
import { ehCampo, ehCampoDeSenha, limpar, resumo } from './elementos'
import { estaLigado } from './gestos'
import { irmasDe } from './linhas'
import { type Coisa, type Pedaco, pagina, pedacosDe, textoAVista, todos, type Uso } from './pagina'
import { ehContador, especieDe, saoParecidos, semContagens, semDinheiro } from './palavras'

const ROTULOS = ['aria-label', 'title', 'placeholder', 'alt']
const TABELAS = 'table, [role="table"], [role="grid"], [role="treegrid"]'
const TABELA = '(tabela)'
export const TEXTO = '(texto)'

/** O que uma coisa é: as palavras dela ou, do que muda todo dia e do que não tem nenhuma, a espécie. */
export function oQueE({ elemento, texto }: Coisa, uso: Uso): string {
  if (uso === 'ler') return elemento.matches(TABELAS) && !texto ? TABELA : oQueSeLe(texto)
  if (uso === 'digitar' || ehCampo(elemento))
    return ehCampoDeSenha(elemento) ? '(senha)' : rotuloDe(elemento) || '(campo)'
  if (ehCartao(elemento)) return '(cartão)'
  if (semDatas(texto) === '…' || (/^\d\d?$/.test(texto) && diaEm(elemento))) return '(dia)'
  const ehChave = estaLigado(elemento) !== undefined && !elemento.closest('[aria-expanded]')
  return palavrasDe(elemento) || (ehChave ? '(chave)' : desenhoDe(elemento))
}

/** Uma frase diz o que é o valor dela: "Total: R$ 350,00". */
function oQueSeLe(texto: string): string {
  const especie = especieDe(texto)
  return especie === 'frase' ? semDinheiro(texto) : `(${especie})`
}

/** Todas as da página que são o mesmo que ela. */
export function coisasComo(coisa: string, uso: Uso): Coisa[] {
  if (!coisa) return []
  if (coisa === TABELA) return todos(TABELAS).map((elemento) => comoCoisa(elemento, ''))
  if (uso === 'ler')
    return pagina()
      .pedacos.filter(({ texto }) => saoParecidos(oQueSeLe(texto), coisa))
      .map(doPedaco)
  const candidatas =
    uso === 'digitar'
      ? todos('*').filter((elemento) => ehCampo(elemento) && !ehOutraCaixa(elemento))
      : pagina().clicaveis
  const comEla = candidatas.map((elemento) => comoCoisa(elemento))
  const iguais = soAsMesmas(comEla, coisa, uso)
  // Há página que escuta o clique em um texto qualquer.
  return iguais.length > 0 || uso === 'digitar'
    ? iguais
    : soAsMesmas(pagina().pedacos.map(doPedaco), coisa, uso)
}

/** Uma vez cada uma: o que começa no mesmo lugar é o mesmo botão, e dois links para a mesma página são um só. */
function soAsMesmas(coisas: Coisa[], coisa: string, uso: Uso): Coisa[] {
  const vistos = new Set<number | string>()
  return coisas
    .filter((uma) => saoParecidos(oQueE(uma, uso), coisa))
    .toSorted(({ faixa: uma }, { faixa: outra }) => uma[0] - outra[0] || outra[1] - uma[1])
    .filter(({ elemento, faixa }) => {
      const destino = elemento instanceof HTMLAnchorElement && !/#$/.test(elemento.href) ? elemento.href : ''
      const repetida = vistos.has(faixa[0]) || (destino !== '' && vistos.has(destino))
      vistos.add(faixa[0]).add(destino)
      return !repetida
    })
}

export const comoCoisa = (elemento: Element, texto = textoAVista(elemento)): Coisa => ({
  elemento,
  texto,
  faixa: pagina().faixaDe(elemento),
})

export const doPedaco = ({ elemento, texto, lugar }: Pedaco): Coisa => ({
  elemento,
  texto,
  faixa: [lugar, lugar + 1],
})

/** Clicado inteiro, como o de um produto: tem várias linhas de texto, e nenhuma é o nome do botão. */
const ehCartao = (elemento: Element): boolean =>
  !ehCampo(elemento) &&
  new Set(pedacosDe(elemento).flatMap(({ texto, trecho }) => (texto && !ehContador(texto) ? trecho : [])))
    .size > 1

/** Em uma página que escuta os cartões inteiros, o que todos têm, como um "Excluir", é um botão de cada um. */
export function ehBotaoDoCartao(elemento: Element, cartao: Element): boolean {
  const texto = textoAVista(elemento)
  if (elemento === cartao || !texto || cartao.matches('a, button') || !ehCartao(cartao)) return false
  const outros = irmasDe(cartao).filter((outro) => outro !== cartao)
  return outros.length > 0 && outros.every((outro) => pedacosDe(outro).some((um) => um.texto === texto))
}

/** Um número de coisas, como em "Salgados, 2 itens", muda sem que o botão seja outro. */
export const palavrasDe = (elemento: Element): string =>
  limpar(
    pedacosDe(elemento)
      .map(({ texto }) => (ehContador(texto) ? '' : semContagens(texto)))
      .join(' '),
  ) ||
  textoAVista(elemento) ||
  rotuloDe(elemento) ||
  limpar(elemento.matches('input') ? elemento.getAttribute('value') : '') ||
  limpar(
    elemento.querySelector('svg title')?.textContent ??
      elemento.querySelector('img[alt]')?.getAttribute('alt'),
  )

/** Como a página chama um elemento, por um atributo ou por um rótulo. */
export function rotuloDe(elemento: Element): string {
  const { labels } = elemento as Partial<HTMLInputElement>
  const rotulos = [...(labels ?? [])].map((rotulo) =>
    pedacosDe(rotulo)
      .flatMap((pedaco) => (elemento.contains(pedaco.elemento) ? [] : pedaco.texto))
      .join(' '),
  )
  // "0,00" é só um exemplo do que se digita.
  return (
    [...rotulos, ...ROTULOS.map((nome) => limpar(elemento.getAttribute(nome)))].find((rotulo) =>
      /\p{L}/u.test(rotulo),
    ) ?? ''
  )
}

/** De uma senha com uma caixa para cada letra, só a primeira conta: a página passa sozinha para as outras. */
const ehOutraCaixa = (campo: Element): boolean =>
  campo.matches('[maxlength="1"]') && ehCampoDeSenha(campo) && primeiraCaixa(campo) !== campo

export const primeiraCaixa = (campo: Element): Element =>
  (campo.matches('[maxlength="1"]') &&
    todos('[maxlength="1"]').find((outro) => ehCampoDeSenha(outro) && outro.checkVisibility())) ||
  campo

/** O que se reconhece em uma figura sem palavras. Uma caixa que só tem cor não diz o que faz. */
function desenhoDe(elemento: Element): string {
  const tracos = [...elemento.querySelectorAll('path, use, img, polygon, polyline, circle, rect, line')].map(
    (parte) =>
      ['d', 'href', 'src', 'points', 'r', 'x1', 'y1', 'width'].map((nome) => parte.getAttribute(nome)).join(),
  )
  const escrito = getComputedStyle(elemento.firstElementChild ?? elemento, '::before').content
  const tudo = tracos.join(' ') + (/^"/.test(escrito) ? escrito : '')
  return tudo && `(figura ${resumo(tudo)})`
}
