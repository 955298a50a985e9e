/** A lista depois de uma caixa marcada ou desmarcada; o que entra vai para o fim. */
export const comOuSem = (lista: string[], item: string, com: boolean): string[] =>
  com ? [...lista, item] : lista.filter((outro) => outro !== item)
