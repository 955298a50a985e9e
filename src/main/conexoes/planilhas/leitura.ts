/**
 * Um texto se lê à brasileira, a menos que a coluna inteira só se deixe ler de outro jeito: um "31" no lugar do mês
 * diz que um sistema americano o põe na frente, e "0.5", que ele separa os centavos com um ponto.
 */
export function escritaDaColuna<Escrita extends (texto: string) => unknown>(
  textos: string[],
  [brasileira, ...outras]: [Escrita, ...Escrita[]],
): Escrita {
  const leTodos = (ler: Escrita) => textos.every((texto) => ler(texto) !== undefined)
  return [brasileira, ...outras].find(leTodos) ?? brasileira
}
