import { emVolta, perto, TITULOS } from './elementos'
import { estaEmOutraLinha } from './linhas'
import { lembrar } from './memoria'
import { type Coisa, pagina, pedacosDe, todos } from './pagina'
import { ehContador } from './palavras'

const CAMADAS = 'dialog, [role="dialog"], [role="menu"], [role="listbox"]'

/** Os títulos sob os quais ela está, do mais perto para o mais longe. Um título dá nome a tudo, até o próximo. */
export const titulosDe = ({ elemento, faixa: [lugar] }: Coisa): Element[] =>
  lembrar('títulos dela', elemento, () => {
    const acima: Element[] = []
    const proprio = perto(elemento, TITULOS)
    for (const titulo of todos(TITULOS).toReversed())
      if (
        pagina().faixaDe(titulo)[0] < lugar &&
        nivelDe(titulo) < nivelDe(acima.at(-1) ?? proprio) &&
        escritoNoTitulo(titulo) &&
        camadaDe(titulo) === camadaDe(elemento) &&
        !estaEmOutraLinha(titulo, elemento)
      )
        acima.push(titulo)
    return acima
  })

export const escritoNoTitulo = (titulo: Element): string =>
  pedacosDe(titulo)
    .flatMap(({ texto }) => (ehContador(texto) ? [] : texto))
    .join(' ')

/** Um menu ou uma pergunta que se abre por cima da página não está sob os títulos dela. */
export const camadaDe = (elemento: Element): Element | undefined =>
  lembrar('camada', elemento, () =>
    emVolta(elemento).find((nivel) => nivel.matches(CAMADAS) || getComputedStyle(nivel).position === 'fixed'),
  )

const nivelDe = (titulo: Element | undefined): number =>
  titulo ? Number(/^h(\d)$/.exec(titulo.localName)?.[1] ?? titulo.ariaLevel ?? 7) : 8
