/** A página muda entre um passo e outro, e nunca no meio de um: o que já se leu dela vale até o fim dele. */
const lido = new Map<string, WeakMap<Element, unknown>>()

export const comecarDeNovo = (): void => lido.clear()

export function lembrar<T>(oQue: string, de: Element, ler: () => T): T {
  const lembrados = lido.get(oQue) ?? new WeakMap<Element, unknown>()
  lido.set(oQue, lembrados)
  if (!lembrados.has(de)) lembrados.set(de, ler())
  return lembrados.get(de) as T
}
