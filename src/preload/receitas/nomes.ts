import { emVolta, perto, TITULOS } from './elementos'
import { lembrar, umaVez } from './memoria'
import {
  type Coisa,
  estaEm,
  type Faixa,
  naMesmaLinha,
  type Pedaco,
  pagina,
  pedacosDe,
  textoAVista,
  todos,
} from './pagina'
import { especieDe } from './palavras'

const BOTOES = 'button, [role="button"], input, select, textarea'
/** "5 kg" é parte do nome de um produto. */
export const MEDIDA = /^\d[\d,]*\s?(?:\p{Ll}{1,2}|L)$/u
const LINHAS = 'li, tr, article, [role="row"], [role="listitem"]'
const CAMADAS = 'dialog, [role="dialog"], [role="menu"], [role="listbox"]'

/**
 * Entre coisas da mesma espécie, uma palavra é da menor caixa que a tem e tem uma delas: aí, dá nome às da sua linha ou,
 * sem nenhuma, às que vêm a seguir. Um título dá nome a tudo, até o próximo.
 */
export function vizinhancaDe(coisas: Coisa[], saoBotoes: boolean) {
  const { pedacos, faixaDe } = pagina()
  const donas: Coisa[] = []
  const antes: number[] = Array(pedacos.length + 1).fill(0)
  for (const coisa of coisas) {
    for (let i = coisa.faixa[0]; i < coisa.faixa[1]; i++) donas[i] = coisa
    antes[coisa.faixa[0] + 1] = (antes[coisa.faixa[0] + 1] ?? 0) + 1
  }
  for (let i = 1; i < antes.length; i++) antes[i] = (antes[i] ?? 0) + (antes[i - 1] ?? 0)
  const entre = ([de, ate]: Faixa): Coisa[] => coisas.slice(antes[de], antes[ate])
  const caixaDe = (elemento: Element, propria?: Coisa) =>
    emVolta(elemento).find((nivel) => {
      const faixa = faixaDe(nivel)
      const quantas = (antes[faixa[1]] ?? 0) - (antes[faixa[0]] ?? 0)
      return quantas > Number(propria !== undefined && estaEm(propria.faixa[0], faixa))
    })

  const soltos = Map.groupBy(pedacos, (pedaco) =>
    caixaDe(celulaMesclada(pedaco)?.closest('table') ?? pedaco.elemento, donas[pedaco.lugar]),
  )
  const nomesNa = umaVez((caixa: Element) =>
    nomear(caixa, soltos.get(caixa) ?? [], entre(faixaDe(caixa)), saoBotoes),
  )
  const secaoDe = umaVez((titulo: Element) => faixaDe(caixaDe(titulo, donas[faixaDe(titulo)[0]]) ?? titulo))

  /** Os títulos sob os quais ela está, do mais perto para o mais longe. */
  const titulos = ({ elemento, faixa: [lugar] }: Coisa): Titulo[] => {
    const acima: Titulo[] = []
    const camada = camadaDe(elemento)
    const proprio = perto(elemento, TITULOS)
    const teto = proprio ? nivelDe(proprio) : 8
    for (const titulo of titulosDaPagina())
      if (
        camadaDe(titulo.titulo) === camada &&
        titulo.onde < lugar &&
        titulo.nivel < (acima.at(-1)?.nivel ?? teto) &&
        estaEm(lugar, secaoDe(titulo.titulo))
      )
        acima.push(titulo)
    return acima
  }

  return {
    titulos,
    /** O que está escrito em volta dela e lhe dá nome, da menor caixa para a maior. */
    nomes: (coisa: Coisa): Pedaco[][] =>
      emVolta(coisa.elemento, camadaDe(coisa.elemento)).flatMap((caixa) => {
        const nomes = soltos.has(caixa) ? nomesNa(caixa).get(coisa.faixa[0]) : undefined
        return nomes ? [nomes] : []
      }),
  }
}

/** Um menu ou uma pergunta que se abre por cima da página não está sob os títulos dela. */
export const camadaDe = (elemento: Element): Element | undefined =>
  lembrar('camada', elemento, () =>
    emVolta(elemento).find((nivel) => nivel.matches(CAMADAS) || getComputedStyle(nivel).position === 'fixed'),
  )

export type Titulo = { titulo: Element; texto: string; nivel: number; onde: number }

/** Do último para o primeiro. */
const titulosDaPagina = (): Titulo[] =>
  lembrar('títulos', document.body, () =>
    todos(TITULOS)
      .flatMap((titulo) => {
        const texto = textoAVista(titulo)
        return texto ? [{ titulo, texto, nivel: nivelDe(titulo), onde: pagina().faixaDe(titulo)[0] }] : []
      })
      .toReversed(),
  )

const nivelDe = (titulo: Element): number =>
  Number(/^h(\d)$/.exec(titulo.localName)?.[1] ?? titulo.ariaLevel ?? 7)

/** Uma coisa, ou o que está escrito sem nenhuma ao lado: dá nome às seguintes, ou as separa do que veio antes. */
type Parada = { lugar: number; coisa?: Coisa; nome?: Pedaco }

/** Os nomes de cada coisa da caixa, por onde ela começa. */
function nomear(caixa: Element, soltos: Pedaco[], coisas: Coisa[], saoBotoes: boolean) {
  const nomes = new Map<number, Pedaco[]>()
  const dar = (nome: Pedaco, { faixa: [lugar] }: Coisa) =>
    nomes.set(lugar, [...(nomes.get(lugar) ?? []), nome])
  const paradas: Parada[] = coisas.map((coisa) => ({ lugar: coisa.faixa[0], coisa }))
  const comecos = new Set(paradas.map(({ lugar }) => lugar))
  for (const pedaco of soltos) {
    const ehDado =
      comecos.has(pedaco.lugar) && especieDe(pedaco.texto) !== 'texto' && !MEDIDA.test(pedaco.texto)
    const nome = daNome(pedaco, saoBotoes) && !ehDado ? pedaco : undefined
    const aoLado = coisasAoLado(pedaco, coisas)
    if (nome) for (const coisa of aoLado) dar(nome, coisa)
    // Outro valor separa um valor do rótulo. A um botão, o que o separa do nome não importa, mas uma lista muda.
    const separa = saoBotoes ? ehTitulo(pedaco) : pedaco.texto && !ehDado && !perto(pedaco.elemento, BOTOES)
    if (aoLado.length === 0 && (nome || separa)) paradas.push({ lugar: pedaco.lugar, nome })
  }
  let aSeguir: Pedaco[] = []
  let foramDados = false
  for (const { coisa, nome } of emOrdem(paradas, saoBotoes)) {
    if (coisa) for (const um of aSeguir) if (!saoDeOutraLinha(um, coisa, caixa)) dar(um, coisa)
    if (!coisa) aSeguir = nome ? [...(foramDados ? [] : aSeguir), nome] : []
    foramDados = coisa !== undefined
  }
  return nomes
}

function coisasAoLado(pedaco: Pedaco, coisas: Coisa[]): Coisa[] {
  if (ehTitulo(pedaco)) return []
  const onde = celulaMesclada(pedaco) ?? pedaco.elemento
  return coisas.filter(({ elemento, faixa }) => !estaEm(pedaco.lugar, faixa) && naMesmaLinha(onde, elemento))
}

/** Em uma caixa que começa pelo valor, o nome vem depois dele. */
function emOrdem(paradas: Parada[], saoBotoes: boolean): Parada[] {
  const inicio = pagina().pedacos[Math.min(...paradas.map(({ lugar }) => lugar))]
  const sentido = !saoBotoes && ehValor(inicio) ? -1 : 1
  return paradas.toSorted(
    (uma, outra) => sentido * (uma.lugar - outra.lugar) || Number(!uma.coisa) - Number(!outra.coisa),
  )
}

/** De uma lista, feitas do mesmo jeito. */
export const mesmoFeitio = (uma: Element, outra: Element): boolean =>
  uma !== outra &&
  uma.localName === outra.localName &&
  uma.className === outra.className &&
  (uma.className !== '' || uma.matches(LINHAS))

/** O que está escrito em uma linha não é o nome do que há na seguinte, a não ser que seja o título de um grupo. */
function saoDeOutraLinha(nome: Pedaco, { elemento }: Coisa, caixa: Element): boolean {
  const [uma, outra] = [nome.elemento, elemento].map((dentro) => emVolta(dentro, caixa).at(-2))
  if (!uma || !outra || !mesmoFeitio(uma, outra)) return false
  return pedacosDe(uma).length > 1 || pedacosDe(outra).length === 1
}

const ehValor = (pedaco: Pedaco | undefined): boolean =>
  pedaco !== undefined &&
  ['dinheiro', 'número'].includes(especieDe(pedaco.texto)) &&
  !perto(pedaco.elemento, BOTOES)

const ehTitulo = ({ elemento }: Pedaco): boolean => perto(elemento, TITULOS) !== undefined

/** O preço ao lado de um botão diz qual é ele; o que está ao lado de um valor muda com ele. */
const daNome = (pedaco: Pedaco, aUmBotao: boolean): boolean =>
  (['texto', 'data'].includes(especieDe(pedaco.texto)) ||
    (aUmBotao && pedaco.texto !== '') ||
    MEDIDA.test(pedaco.texto)) &&
  !ehTitulo(pedaco) &&
  !perto(pedaco.elemento, BOTOES)

/** A que ocupa várias linhas dá nome a todas. */
const celulaMesclada = ({ elemento }: Pedaco): Element | null =>
  elemento.closest('[rowspan]:not([rowspan="1"])')
