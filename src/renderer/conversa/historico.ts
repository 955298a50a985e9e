import type { HillMessage } from '#shared/mensagens'

/** Um áudio transcrito depois volta com o mesmo id: troca a linha em vez de repetir. */
export function comChegada(lista: HillMessage[], mensagem: HillMessage): HillMessage[] {
  return lista.some(({ id }) => id === mensagem.id) ? comTroca(lista, mensagem) : [...lista, mensagem]
}

/** A resposta da Obrela pode chegar antes do pedido a que ela responde. */
export function comEnvio(lista: HillMessage[], mensagem: HillMessage): HillMessage[] {
  if (lista.some(({ id }) => id === mensagem.id)) return lista
  const lugar = lista.findLastIndex(({ createdAt }) => createdAt < mensagem.createdAt) + 1
  return lista.toSpliced(lugar, 0, mensagem)
}

export const comTroca = (lista: HillMessage[], mensagem: HillMessage): HillMessage[] =>
  lista.map((outra) => (outra.id === mensagem.id ? mensagem : outra))

export function jaRespondida(lista: HillMessage[], { id }: HillMessage): boolean {
  const depois = lista.findIndex((outra) => outra.id === id) + 1
  return lista.slice(depois).some(({ from }) => from.kind !== 'gestor')
}
