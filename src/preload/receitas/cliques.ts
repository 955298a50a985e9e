import { type AlvoDoPasso, ehONumeroDoDia } from '#shared/receitas'
import { diasDeClicar } from './calendarios'
import { casa, soEtiquetas } from './caminhos'
import { nomeInterno, rotuloDe } from './campos'
import { assinaturaDe, CLICAVEIS, clicavelEm, limpar, resumo, todos, vemAntes } from './elementos'
import { ehDeMenu } from './escolhidos'
import type { Achados } from './leituras'
import {
  cartaoEm,
  cartaoEmVolta,
  ehAEscolhida,
  ehCartao,
  irmasDe,
  LINHAS,
  linhaDe,
  podeSerOTotal,
  temOsTextos,
  tituloDaColuna,
} from './linhas'
import { afunilar, chaveDe, comOTexto, soPalavras, temAsPalavras } from './palavras'
import { pedacosDe, textoAVista } from './pedacos'
import { estaNaSecao, titulosAcimaDe } from './titulos'
import { type Trecho, trechosDe } from './trechos'

/** Uma caixa com mais textos é a própria página. */
const TETO_DA_CAIXA = 12
const BOTOES_DE_FORMULARIO = 'input[type="submit"], input[type="button"], input[type="reset"]'

/** O caminho de um botão ou de um link. */
const DE_CLICAR = /(?:^|> )(?:a|button|input)\b[^>]*$/

/** Pelas palavras, pelo rótulo ou, sem uns nem outros, pelo desenho ou pelo id; em uma lista, só na linha escolhida. */
export function acharClicaveis(alvo: AlvoDoPasso, hoje: string): Achados<Element> {
  const { qual, altura, css = '' } = alvo
  const dia = qual && 'dia' in qual && (qual.dia === 'hoje' ? hoje : qual.dia)
  const numeros = diasDeClicar().flatMap(({ data, numero }) => (data === dia ? [numero] : []))
  if (ehONumeroDoDia(alvo) && numeros.length > 0) return { achados: numeros, falha: 'sem-dia' }

  const clicaveis = todos(CLICAVEIS)
  const grupos = [clicaveis.filter((elemento) => elemento.checkVisibility({ visibilityProperty: true }))]
  // Há página que escuta o clique em um texto qualquer.
  if (!DE_CLICAR.test(css)) {
    const escritos = pedacosDe(document.body).map(({ elemento }) => elemento)
    grupos.push([...new Set(escritos.flatMap((elemento) => cartaoEm(elemento) ?? []))])
    if (alvo.texto) grupos.push(escritos)
  }
  // E menu que só aparece com o mouse em cima. Em um cartão, o botão escondido é o de um produto esgotado.
  if (!qual) grupos.push(clicaveis)

  const serve = (elemento: Element) => {
    const linha = qual && linhaDe({ elemento, nos: [], ehClique: true }, altura)
    const daLinha =
      !qual || (linha && ehAEscolhida(linha, qual, hoje) && !('ponta' in qual && podeSerOTotal(linha)))
    const daColuna =
      !alvo.colunas || (linha && chaveDe(tituloDaColuna(elemento, linha)) === chaveDe(alvo.colunas[0] ?? ''))
    return daLinha && daColuna && estaNaSecao(linha?.elemento ?? elemento, alvo)
  }
  const daCaixa = (elemento: Element) => {
    if (!alvo.caixa || (qual && !('ponta' in qual))) return true
    const linha = qual && linhaDe({ elemento, nos: [], ehClique: true }, altura)
    return temAsPalavras((linha ? cartaoEmVolta(linha) : nomeDaCaixa(elemento)) ?? '', alvo.caixa)
  }
  for (const grupo of grupos) {
    const achados = semRepetir(comAsPalavras(grupo.filter(serve), alvo).filter(daCaixa))
    if (achados.length > 0)
      return { achados: afunilar(achados, ({ id }) => id !== '' && id === alvo.id), falha: 'nao-achei' }
  }
  return { achados: [], falha: dia ? 'sem-dia' : qual ? 'sem-linha' : 'nao-achei' }
}

/**
 * O começo do que está escrito antes dele, como o nome de uma conta ou uma pergunta. O que há nas linhas de uma lista
 * muda, e um botão do alto do site serve à página toda.
 */
export function nomeDaCaixa(botao: Element): string {
  if (ehDeMenu(botao)) return ''
  const [titulo] = titulosAcimaDe(botao)
  const daNome = ({ dono, texto, nos: [primeiro] }: Trecho) =>
    soPalavras(texto) &&
    primeiro &&
    vemAntes(primeiro.no, botao) &&
    !clicavelEm(dono) &&
    !(titulo && (titulo.titulo.contains(dono) || vemAntes(dono, titulo.titulo))) &&
    !estaEmLista(dono, botao)
  for (let caixa = botao.parentElement; caixa; caixa = caixa.parentElement) {
    if (pedacosDe(caixa).length > TETO_DA_CAIXA || caixa.matches('header, nav')) return ''
    const escritos = trechosDe(document.body).filter(({ nos: [um] }) => um && caixa?.contains(um.no))
    const nome = escritos.find(daNome)
    if (nome || caixa.matches('form, dialog, [role="dialog"]')) return nome?.texto ?? ''
  }
  return ''
}

function estaEmLista(elemento: Element, botao: Element): boolean {
  for (let nivel = elemento; !nivel.contains(botao) && nivel.parentElement; nivel = nivel.parentElement)
    if (nivel.matches(LINHAS) || (pedacosDe(nivel).length > 1 && irmasDe(nivel, elemento).length > 1))
      return true
  return false
}

function comAsPalavras(grupo: Element[], { texto, rotulo, id, css, desenho, qual }: AlvoDoPasso): Element[] {
  const doTexto = texto ? comOTexto(grupo, palavrasDe, texto) : []
  if (doTexto.length > 0) return doTexto
  if (rotulo) return comOTexto(grupo, rotuloDe, rotulo)
  // Na linha escolhida, o número de um pedido pode ser outro.
  if (texto)
    return qual && !('dia' in qual)
      ? grupo.filter((elemento) => soPalavras(palavrasDe(elemento)) === soPalavras(texto))
      : []
  if (desenho)
    return grupo.filter((elemento) => [nomeInterno(elemento), desenhoDe(elemento)].includes(desenho))
  if (id) return qual ? grupo.filter((elemento) => elemento.id === id) : todos(`#${CSS.escape(id)}`)
  // Um cartão que se clica inteiro só se reconhece pela linha dele.
  return grupo.filter((elemento) =>
    qual && 'linha' in qual && qual.linha
      ? temOsTextos(elemento, qual.linha)
      : qual && ehCartao(elemento) && casa(elemento, soEtiquetas(css)),
  )
}

export const palavrasDe = (elemento: Element): string =>
  textoAVista(elemento) ||
  limpar(elemento.matches(BOTOES_DE_FORMULARIO) ? elemento.getAttribute('value') : elemento.textContent) ||
  limpar(elemento.querySelector('img[alt]:not([alt=""])')?.getAttribute('alt'))

/** Dois links para o mesmo lugar são um só, e o que está dentro de outro é o mesmo botão. */
function semRepetir(achados: Element[]): Element[] {
  const [primeiro, ...outros] = [...new Set(achados)].filter(
    (um) => !achados.some((outro) => outro !== um && um.contains(outro)),
  )
  if (!primeiro) return []
  const destino = primeiro instanceof HTMLAnchorElement ? primeiro.href : ''
  const ehOMesmo = (outro: Element) => outro instanceof HTMLAnchorElement && outro.href === destino
  return destino && outros.every(ehOMesmo) ? [primeiro] : [primeiro, ...outros]
}

/** O que reconhece um ícone. Muda se ele virar outro. */
export function desenhoDe(elemento: Element): string {
  const tracos = [elemento, ...elemento.querySelectorAll('*')]
    .map(
      (parte) =>
        assinaturaDe(parte) +
        ['d', 'href', 'xlink:href', 'src', 'points']
          .map((nome) => (parte === elemento ? '' : parte.getAttribute(nome)))
          .join(),
    )
    .join(' ')
  return resumo(tracos)
}
