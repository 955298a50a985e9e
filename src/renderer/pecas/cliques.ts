import type { MouseEvent } from 'react'

/** Para o botão que vira o seu contrário: o segundo clique de um clique duplo desfaria o primeiro. */
export const soNoPrimeiroClique =
  (fazer: () => void) =>
  ({ detail: cliques }: MouseEvent): void => {
    if (cliques <= 1) fazer()
  }
