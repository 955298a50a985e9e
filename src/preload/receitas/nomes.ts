import { altoDe } from './colunas'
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

  const soltos = new Map<Element, number[]>()
  for (const [i, pedaco] of pedacos.entries()) {
    const caixa = caixaDe(celulaMesclada(pedaco)?.closest('table') ?? pedaco.elemento, donas[i])
    if (caixa) soltos.set(caixa, [...(soltos.get(caixa) ?? []), i])
  }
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

/** Por onde começa cada coisa. */
function nomear(caixa: Element, soltos: number[], coisas: Coisa[], saoBotoes: boolean) {
  const { pedacos } = pagina()
  // O que está no alto de uma coluna é o nome dela, e não o da primeira linha.
  const colunas = new Set(saoBotoes ? [] : altoDe(caixa))
  const nomes = new Map<number, Pedaco[]>()
  const dar = (nome: Pedaco, { faixa }: Coisa) => nomes.set(faixa[0], [...(nomes.get(faixa[0]) ?? []), nome])
  const comecos = new Set(coisas.map(({ faixa }) => faixa[0]))
  const ordem: { i: number; coisa?: Coisa; nome?: Pedaco }[] = coisas.map((coisa) => ({
    i: coisa.faixa[0],
    coisa,
  }))
  for (const i of soltos) {
    const pedaco = pedacos[i] as Pedaco
    if (colunas.has(pedaco)) continue
    const ehDado = comecos.has(i) && especieDe(pedaco.texto) !== 'texto' && !MEDIDA.test(pedaco.texto)
    const nome = daNome(pedaco, saoBotoes) && !ehDado ? pedaco : undefined
    const onde = celulaMesclada(pedaco) ?? pedaco.elemento
    const daLinha = ehTitulo(pedaco)
      ? []
      : coisas.filter(({ elemento, faixa }) => !estaEm(i, faixa) && naMesmaLinha(onde, elemento))
    if (nome) for (const coisa of daLinha) dar(nome, coisa)
    // Outro valor separa um valor do rótulo. A um botão, o que o separa do nome não importa, mas uma lista muda.
    const separa = saoBotoes ? ehTitulo(pedaco) : pedaco.texto && !ehDado && !perto(pedaco.elemento, BOTOES)
    if (daLinha.length === 0 && (separa || nome)) ordem.push({ i, nome })
  }
  const inicio = ordem.reduce((um, outro) => (outro.i < um.i ? outro : um), { i: pedacos.length })
  // Em uma caixa que começa pelo valor, o nome vem depois dele.
  const sentido = !saoBotoes && ehValor(pedacos[inicio.i]) ? -1 : 1
  ordem.sort(
    (um, outro) =>
      sentido * (um.i - outro.i) || Number(um.coisa === undefined) - Number(outro.coisa === undefined),
  )
  let aSeguir: Pedaco[] = []
  let foramDados = false
  for (const { i, coisa, nome } of ordem) {
    if (coisa)
      for (const um of aSeguir) if (um.lugar !== i && !saoDeOutraLinha(um, coisa, caixa)) dar(um, coisa)
    if (!coisa) aSeguir = nome ? [...(foramDados ? [] : aSeguir), nome] : []
    foramDados = coisa !== undefined
  }
  return nomes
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
