import { TITULOS } from './linhas'
import { lembrar } from './memoria'
import { chaveDoNome, comoRotulo, ehSelo, semValores, UNIDADES } from './nomes'
import { ehOMesmoTrecho, estaEm, type Trecho, trechosDe } from './trechos'

const ROTULOS_DE_NASCENCA = `${TITULOS}, label, dt, th`
/** Outro produto teria o mesmo rótulo. */
const DE_QUALQUER_UM = new RegExp(
  String.raw`\d\s?(${UNIDADES})\b|^(caixa|fardo|unidade|pacote|sac[oa]|cx|un|pct|atacado|varejo|a vista|a prazo|custo|venda|compra|estoque|quantidade)\b`,
)

/** Debaixo de um preço sozinho, diz qual dos preços do produto ele é. */
const QUALIFICA =
  /^(?!ou\b|em ate\b|ate\b|parcele\b).{0,40}\b(pix|cartao|boleto|a vista|a prazo|vezes|parcelas?|sem juros|cada|unidade|por (kg|litro|metro)|quilo|litro|socio|clube|assinantes?|atacado|varejo|minimo|a partir|cupom|no app|dinheiro|debito|credito|limite|bloquead[oa]|mensa(l|is)|mes|anual|ano)\b/

/** O que dá nome a um valor que nada embrulha com ele: o rótulo ao lado, o de cima, ou a legenda de baixo. */
export function vizinhoDe(trecho: Trecho, limite: readonly Element[]): string {
  const alcance = alcanceDe(trecho, limite)
  const aqui = alcance.findIndex((outro) => ehOMesmoTrecho(outro, trecho))
  const comOAnterior = (rotulo: Trecho | undefined) => {
    const anterior = rotulo && alcance.slice(0, alcance.indexOf(rotulo)).findLast(daNome)
    // O título da página já diz de que ela é.
    return anterior && !rotulo.dono.closest('h1') && DE_QUALQUER_UM.test(chaveDoNome(rotulo.texto))
      ? `${nomeDe(anterior)} · ${nomeDe(rotulo)}`
      : nomeDe(rotulo)
  }
  const naColuna = aoLado(trecho, alcance)
  if (naColuna) return comOAnterior(naColuna)

  const titulo = alcance.slice(0, aqui).findLast(ehTitulo)
  const comeco = titulo ? alcance.indexOf(titulo) + 1 : 0
  const seguinte = alcance.findIndex((outro, i) => i > aqui && ehTitulo(outro))
  const secao = alcance.slice(comeco, seguinte < 0 ? undefined : seguinte)
  const depois = secao.slice(aqui - comeco + 1).find((outro) => daNome(outro) && !estaEm(outro, 'a'))
  if (secao[0] && ehSoValor(secao[0])) {
    const comLegendas = !titulo || secao.filter(ehSoValor).length > 1
    const legenda = depois && (comLegendas || QUALIFICA.test(chaveDoNome(depois.texto))) ? depois : undefined
    return legenda ? nomeDe(legenda) : comOAnterior(titulo)
  }
  // O rótulo de outro valor não é o dele.
  const antes = secao
    .slice(0, aqui - comeco)
    .findLast((outro, i, todos) => daNome(outro) && !todos.slice(i + 1).some(ehSoValor))
  if (!antes) return comOAnterior(titulo) || nomeDe(depois)
  const ultimo = secao.at(-1)
  const soDeAntes = !depois || /:$/.test(antes.texto) || (ultimo && ehSoValor(ultimo))
  return soDeAntes ? comOAnterior(antes) : `${nomeDe(antes)} … ${nomeDe(depois)}`
}

/** Os títulos sob os quais ele está, do mais perto para o mais longe. */
export function titulosAcimaDe(elemento: Element): string[] {
  const titulos: string[] = []
  // As linhas de uma tabela não são título umas das outras.
  for (
    let nivel: Element | null = elemento.closest('table') ?? elemento;
    nivel && nivel !== document.body;
    nivel = nivel.parentElement
  ) {
    let achou = false
    for (let antes = nivel.previousElementSibling; antes; antes = antes.previousElementSibling) {
      const nome = lembrar('título', antes, () => tituloEm(antes))
      if (nome) titulos.push(nome)
      // Dois títulos seguidos são o título e o subtítulo.
      if (achou && !nome) break
      achou ||= nome !== ''
    }
  }
  return titulos
}

/** Vazio, se há nele mais do que um título. */
function tituloEm(elemento: Element): string {
  const titulo = elemento.matches(TITULOS) ? elemento : elemento.querySelector(TITULOS)
  const texto = titulo?.textContent ?? ''
  const soEle = texto.trim() === elemento.textContent?.trim()
  return soEle && !ehSelo(texto) ? chaveDoNome(comoRotulo(texto)) : ''
}

/** A menor caixa em volta dele que tem um nome. */
function alcanceDe(trecho: Trecho, limite: readonly Element[]): Trecho[] {
  const proprio = trecho.nos.map(({ no }) => no)
  for (let nivel: Element | null = trecho.dono; nivel; nivel = nivel.parentElement) {
    if (trechosDe([nivel], proprio).some(daNome)) return trechosDe([nivel])
    if (limite.includes(nivel)) break
  }
  return limite.length > 1 ? trechosDe(limite) : []
}

/** Um valor não dá nome a outro, nem o que muda todo dia. */
const daNome = ({ texto, dono }: Trecho): boolean =>
  comoRotulo(texto) !== '' &&
  !ehSelo(texto) &&
  !/^de\s*:?$/i.test(texto) &&
  !/R\$|\d,\d|\bcookies?\b/i.test(texto) &&
  !dono.closest('button, script')

const ehTitulo = (trecho: Trecho): boolean =>
  trecho.dono.closest(ROTULOS_DE_NASCENCA) !== null && daNome(trecho)

const ehSoValor = ({ texto }: Trecho): boolean => /\d/.test(texto) && comoRotulo(texto) === ''

/** Em duas colunas, a dos nomes e a dos valores, o dele é o da mesma altura. */
function aoLado({ dono }: Trecho, alcance: readonly Trecho[]): Trecho | undefined {
  const { top, bottom, left } = dono.getBoundingClientRect()
  const meio = (top + bottom) / 2
  return alcance.findLast((outro) => {
    const caixa = outro.dono.getBoundingClientRect()
    return daNome(outro) && caixa.top < meio && caixa.bottom > meio && caixa.right <= left + 1
  })
}

const nomeDe = (trecho: Trecho | undefined): string => semValores(trecho?.texto ?? '')
